#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <future>
#include <span>
#include <vector>

#include "platform/result.h"

/// Makes a zlib stream out of bytes that come in any pieces, on all processors. The sink gets it in order, on the calling
/// thread.
class Deflater {
public:
    using Sink = std::function<Status(std::span<const uint8_t>)>;
    explicit Deflater(Sink sink) : m_sink(std::move(sink)) {}
    Deflater(const Deflater&) = delete;
    Deflater& operator=(const Deflater&) = delete;

    Status Add(std::span<const uint8_t> bytes);
    Status Finish();

private:
    /// A part of the stream; it refers to the end of the one before it.
    struct Block {
        std::vector<uint8_t> bytes, before;
        bool last = false;
    };
    struct Coded {
        std::vector<uint8_t> bytes;
        uint32_t checksum = 0;
        size_t size = 0;  // before it was coded
        bool done = false;
    };
    static Coded Code(const Block& block);
    void Start(bool last);
    void Take(Coded&& coded);

    const Sink m_sink;
    Block m_block;
    std::deque<std::future<Coded>> m_work;
    uint32_t m_checksum = 1;
    bool m_started = false;
    Status m_failure;
};

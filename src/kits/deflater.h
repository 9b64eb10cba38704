#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <future>
#include <span>
#include <vector>

#include "platform/result.h"

/// Compresses bytes that come in any pieces, on all processors. The sink gets them in order, on the calling thread.
class Deflater {
public:
    using Sink = std::function<Status(std::span<const uint8_t>)>;
    enum class Form { Zlib, ZipEntry };
    explicit Deflater(Sink sink, Form form = Form::Zlib)
        : m_sink(std::move(sink)), m_form(form), m_checksum(form == Form::Zlib) {}
    Deflater(const Deflater&) = delete;
    Deflater& operator=(const Deflater&) = delete;

    Status Add(std::span<const uint8_t> bytes);
    Status Finish();
    /// The checksum of what was added, after Finish; for a zip entry its CRC-32.
    uint32_t Checksum() const { return m_checksum; }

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
    static Coded Code(const Block& block, Form form);
    void Start(bool last);
    void Take(Coded&& coded);

    const Sink m_sink;
    const Form m_form;
    Block m_block;
    std::deque<std::future<Coded>> m_work;
    uint32_t m_checksum;
    bool m_started = false;
    Status m_failure;
};

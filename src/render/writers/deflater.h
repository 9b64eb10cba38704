#pragma once

#include <functional>
#include <memory>
#include <span>

#include "platform/result.h"

/// Makes a zlib stream out of bytes that come in any pieces.
class Deflater {
public:
    using Sink = std::function<Status(std::span<const uint8_t>)>;
    explicit Deflater(Sink sink);
    ~Deflater();
    Deflater(const Deflater&) = delete;
    Deflater& operator=(const Deflater&) = delete;

    Status Add(std::span<const uint8_t> bytes) { return Code(bytes, false); }
    Status Finish() { return Code({}, true); }

private:
    Status Code(std::span<const uint8_t> bytes, bool last);
    struct State;
    const std::unique_ptr<State> m_state;
};

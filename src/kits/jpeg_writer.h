#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>

#include "platform/result.h"

/// Codes a picture as JPEG, row by row from the top: greys or red, green, blue. The bytes come as they are made.
class JpegWriter {
public:
    using Sink = std::function<Status(std::span<const uint8_t>)>;
    static Result<std::unique_ptr<JpegWriter>> Create(int width, int height, int channels, Sink sink);
    virtual ~JpegWriter() = default;
    virtual Status AddRow(std::span<const uint8_t> row) = 0;
    /// After the last row.
    virtual Status Finish() = 0;
    /// The longest side that the format knows, pixels.
    static constexpr int kMostPixels = 65500;
};

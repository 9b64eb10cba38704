#pragma once

#include <cstdint>
#include <span>

/// Unpacks the bitonal pictures of older drawings. Rows of `stride` bytes, top row first; the highest bit is the first
/// pixel. False when the data end or go wrong; the rest stays as it was.
bool DecodeGroup3X(std::span<const uint8_t> data, uint32_t width, uint32_t height, std::span<uint8_t> bits,
                   size_t stride);

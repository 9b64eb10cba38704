#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <span>

/// Where a decoder puts rows: a place in a block of rows, each of which holds one plane or several one after another.
/// Without bits a decoder only measures what the data would fill.
struct RasterRows {
    uint8_t* bits = nullptr;  // the first row of the whole block
    size_t stride = 0;        // bytes from row to row
    uint32_t height = 0;      // of the block
    uint32_t row = 0;         // the next one to fill
    size_t planeBytes = 0;    // of a row of one plane
    uint32_t planes = 1;
    uint32_t plane = 0;       // the one to fill, for decoders of single planes
    /// Where the dots above it lie: that many planes further on, in the row above or (0) in the same one.
    int32_t planesToAbove = 0, rowsToAbove = 1;
    bool zeroFills = false;   // rows that are shorter end in zeros; else what lies there stays

    bool Measures() const { return bits == nullptr; }
    /// A plane of a row counted from the next one (-1 is the row above); empty outside the block.
    std::span<uint8_t> At(int64_t offset, uint32_t whichPlane) const {
        const int64_t index = int64_t{row} + offset;
        const size_t start = planeBytes * whichPlane;
        if (!bits || index < 0 || index >= height || start >= stride) return {};
        return {bits + static_cast<size_t>(index) * stride + start, std::min(planeBytes, stride - start)};
    }
    std::span<uint8_t> Current() const { return At(0, plane); }
    std::span<const uint8_t> Above() const { return At(-rowsToAbove, plane + static_cast<uint32_t>(planesToAbove)); }
};

/// What a transfer holds: the longest row in bytes, and the rows.
struct DecodedRows {
    uint32_t width = 0, rows = 0;
    bool operator==(const DecodedRows&) const = default;
};

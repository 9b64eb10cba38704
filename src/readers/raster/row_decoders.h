#pragma once

#include <vector>

#include "readers/raster/raster_rows.h"

// The compression methods of raster transfers but for the fax codings. No decoder reports an error: what can't be read
// ends the transfer, and bytes beyond a row are read and dropped.

/// Method 0.
DecodedRows RtlRowCopy(std::span<const uint8_t> data, const RasterRows& rows);
/// Method 1: pairs of a repeat count and a byte.
DecodedRows RtlRowRunLength(std::span<const uint8_t> data, const RasterRows& rows);
/// Method 2.
DecodedRows RtlRowPackBits(std::span<const uint8_t> data, const RasterRows& rows);
/// Method 3: changes to the row above, or to an empty one.
DecodedRows RtlRowDeltaRow(std::span<const uint8_t> data, const RasterRows& rows, bool fromEmptyRow);
/// Method 4: whole uncompressed rows. `bitsPerPixel` of a row without planes.
DecodedRows RtlRowBlock(std::span<const uint8_t> data, const RasterRows& rows, uint32_t bitsPerPixel);
/// Method 5: blocks in the methods 0 to 3, empty and repeated rows.
DecodedRows DecodeAdaptiveRows(std::span<const uint8_t> data, const RasterRows& rows);
/// Method 9.
DecodedRows DecodeReplacementDeltaRow(std::span<const uint8_t> data, const RasterRows& rows, bool fromEmptyRow);

struct RasterColour {
    uint8_t red = 0, green = 0, blue = 0;
    bool operator==(const RasterColour&) const = default;
};

/// Method 10: rows of red, green, blue as changes to the row above. One object per raster transfer stream.
class NearLosslessRows {
public:
    /// `pixels` per row; only they are decoded.
    DecodedRows DecodeNearLosslessDeltaRow(std::span<const uint8_t> data, const RasterRows& rows, size_t pixels,
                                           bool fromWhiteRow);

private:
    std::vector<RasterColour> m_row;   // the one being decoded
    std::vector<RasterColour> m_seed;  // the one above it
};

#pragma once

#include "drawing/plot.h"
#include "drawing/targets/band_copy.h"
#include "platform/gdi/bitmap.h"

/// The pixels of somebody else's picture: 1, 4, 8 or 24 bits (blue, green, red).
struct PictureView {
    int width = 0, height = 0, bitsPerPixel = 0;
    const uint8_t* top = nullptr;        // the first row
    ptrdiff_t step = 0;                  // from a row to the one below
    std::vector<PaletteEntry> palette;   // 2, 16 or 256 entries up to 8 bits

    /// Empty (without a width) when the record doesn't hold what it says.
    static PictureView Of(const _tagPlotImage& image);
    static PictureView Of(const DeviceBitmap& bitmap);

    const uint8_t* Row(int y) const { return top + step * y; }
    /// Without padding.
    size_t RowBytes() const { return (static_cast<size_t>(width) * static_cast<size_t>(bitsPerPixel) + 7) / 8; }
    /// White is the paper: see band_copy.h.
    bool HasWhitePaper() const;
};

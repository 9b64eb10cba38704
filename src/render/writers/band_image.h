#pragma once

#include <vector>

#include "drawing/engine/age_region.h"
#include "platform/gdi/bitmap.h"

/// A picture or an area on a sheet.
struct BandLayer {
    enum Kind { kFill = 1, kBitmap = 2 };
    static constexpr uint32_t kCopyPen = 13;

    /// White paper over the rectangle.
    static BandLayer White(const AgeRect& rectangle);
    /// The picture with its upper left corner at (left, top). `operation` as in age_blit.h: a copy hides what lies
    /// below it, kRopSrcPaint adds its black.
    static BandLayer Picture(BitmapPtr picture, int32_t left, int32_t top, uint32_t operation);

    AgeRect rectangle;  // pixels of the sheet; may reach beyond it
    Kind kind = kFill;
    uint32_t rasterOperation = kCopyPen;
    AgeTile pattern{};  // of fills
    BitmapPtr picture;
    AgeRegion region;   // where the layer is visible
};

/// A sheet, or a horizontal band of it, as layers from the bottom up.
struct BandImage {
    int32_t resolution = 400;  // dots per inch
    AgeRect imageRect;         // top and left are 0
    AgeRect pageRect;          // nothing shows outside
    bool invert = false;
    std::vector<BandLayer> layers = {};

    int32_t Width() const { return imageRect.right - imageRect.left; }
    int32_t Height() const { return imageRect.bottom - imageRect.top; }
};

/// Finds out what is visible of every layer. Has to be called before rows are composed.
void ComposeVisibleRegions(BandImage& image);

/// Draws the rows [top, bottom) of a one-bit sheet into the buffer of (width + 7) / 8 bytes a row. Different threads
/// may compose the same sheet.
void ComposeRows(const BandImage& image, int32_t top, int32_t bottom, std::span<uint8_t> rows);
/// The same for rows of another length, such as those of bitmaps.
void ComposeRows(const BandImage& image, int32_t top, int32_t bottom, uint8_t* rows, size_t stride);

/// The whole image in greys (8) or colours (24 bits per pixel). Pictures of that depth darken what lies below them.
/// The bitmap may be that of a layer.
Result<BitmapPtr> ComposeColorBand(BandImage& image, int bitsPerPixel);

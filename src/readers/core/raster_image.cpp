/*
 * Puts a picture of the display list on the target: it checks the picture's size and data,
 * converts its palette and leaves scaling and dithering to the band copy.
 */
#include "readers/core/raster_image.h"

#include <algorithm>
#include <cmath>

#include "drawing/targets/band_copy.h"
#include "drawing/targets/bitmap_layout.h"

void DrawRasterImage(MDC& target, IntPoint first, IntPoint second, const PlotImageNode& node, int ditherType,
                     int intensity) {
    if (!node.image) return;
    const _tagPlotImage& image = *node.image;
    // The corners may come in any order; the picture itself isn't mirrored by it.
    const IntRect place = IntRect{first.x, first.y, second.x, second.y}.Normalized();
    if (place.IsEmpty() || image.width < 1 || image.height < 1 || image.bitsPerPixel < 1) return;
    const size_t stride = BitmapRowBytes(image.width, image.bitsPerPixel, true);
    // Dividing instead of multiplying can't overflow. With 1000 bytes and rows of 100 there are 10
    // rows, so a height of 11 is turned down.
    if (image.bits.size() / stride < static_cast<size_t>(image.height)) return;

    std::vector<PaletteEntry> palette;
    // The lowest byte of an entry goes first, so 0x00030201 becomes {1, 2, 3, 0}.
    for (const uint32_t entry : image.palette)
        palette.push_back(
            {static_cast<uint8_t>(entry), static_cast<uint8_t>(entry >> 8), static_cast<uint8_t>(entry >> 16), 0});
    const BandSource source{image.bits.data(), image.bitsPerPixel, palette, image.width, image.height};
    // The whole place, not its visible part: every strip of a sheet then scales the picture in the same way.
    BlitBitsToDC(target, place.left, place.top, place.Width(), place.Height(), source, 0, 0, image.width, image.height,
                 {.rasterOperation = node.rasterOperation, .transparent = node.opaque == 0, .method = ditherType,
                  .contrast = intensity});
}

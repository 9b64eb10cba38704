/*
 * Gives the pixels of plot images and device bitmaps one common form without copying them. A view
 * points to the top row and has a signed step to the row below, so readers need not know which way
 * rows are stored. The pixels must outlive the view.
 */
#include "render/writers/picture_view.h"

#include "drawing/targets/bitmap_layout.h"

namespace {

void CompletePalette(std::vector<PaletteEntry>& palette, int bitsPerPixel) {
    if (bitsPerPixel > 8) return palette.clear();
    // Missing entries keep their default: a 4-bit picture with 3 colours gets 16 entries, the last
    // 13 from the grey scale. Surplus ones are dropped.
    std::vector<PaletteEntry> whole =
        bitsPerPixel == 1 ? std::vector<PaletteEntry>{{255, 255, 255, 0}, {}} : GreyPalette(1 << bitsPerPixel);
    std::copy_n(palette.begin(), std::min(palette.size(), whole.size()), whole.begin());
    palette = std::move(whole);
}

}  // namespace

PictureView PictureView::Of(const _tagPlotImage& image) {
    const int depth = image.bitsPerPixel;
    if (image.width < 1 || image.height < 1 || (depth != 1 && depth != 4 && depth != 8 && depth != 24)) return {};
    const size_t stride = BitmapRowBytes(image.width, depth, true);
    // Dividing avoids the overflow that stride times height could have.
    if (image.bits.size() / stride < static_cast<size_t>(image.height)) return {};
    PictureView view{image.width,
                     image.height,
                     depth,
                     image.bits.data() + stride * static_cast<size_t>(image.height - 1),
                     -static_cast<ptrdiff_t>(stride),
                     {}};
    for (const uint32_t entry : image.palette)
        view.palette.push_back(
            {static_cast<uint8_t>(entry), static_cast<uint8_t>(entry >> 8), static_cast<uint8_t>(entry >> 16), 0});
    CompletePalette(view.palette, depth);
    return view;
}

PictureView PictureView::Of(const DeviceBitmap& bitmap) {
    const auto stride = static_cast<ptrdiff_t>(bitmap.Stride());
    const auto palette = bitmap.Palette();
    return {bitmap.Width(),
            bitmap.Height(),
            bitmap.BitsPerPixel(),
            bitmap.Row(0),
            bitmap.IsTopDown() ? stride : -stride,
            {palette.begin(), palette.end()}};
}

bool PictureView::HasWhitePaper() const {
    // Passes the row that comes first in memory, which is the bottom one when the step is
    // negative.
    return HasWhiteBackground({step < 0 ? Row(height - 1) : top, bitsPerPixel, palette, width, height});
}

/*
 * Scales and turns the bitmaps selected into two device contexts. Scaling goes to the included
 * blit, bit and dither routines, chosen by factor and by how tone is to be treated. Rotate passes
 * one-bit pictures to bit routines and moves whole-byte pixels itself: WalkOver describes a bitmap
 * as a start and two memory steps, Turned bends the target's steps, and CopyPixels follows both in
 * the source's order. Nothing is kept between calls.
 */
#include "drawing/targets/mirror_bitmap.h"

#include <cstring>

#include "drawing/engine/age_transforms.h"
#include "drawing/targets/band_copy.h"
#include "drawing/targets/bitmap_layout.h"
#include "drawing/targets/dither.h"
#include "drawing/targets/mdc.h"

namespace {

/// Walks over pixels of whole bytes: how far the next one to the right and the next one below lie in memory.
struct PixelWalk {
    // Pixel (x, y) lies at first + right * x + below * y, counted in bytes. Negative steps express
    // bottom-up bitmaps and turned targets, so the copy needs no special cases.
    uint8_t* first;
    ptrdiff_t right, below;
};

/// Blocks keep rows and columns in the cache.
template <size_t Bytes>
void CopyPixels(const PixelWalk& from, const PixelWalk& to, int width, int height) {
    constexpr int kBlock = 64;
    // In a quarter turn one side moves a whole row in memory per pixel, hence the squares. With
    // width 100 the second square covers columns 64 to 99.
    for (int top = 0; top < height; top += kBlock)
        for (int left = 0; left < width; left += kBlock)
            for (int y = top; y < std::min(height, top + kBlock); ++y) {
                const uint8_t* in = from.first + from.below * y + from.right * left;
                uint8_t* out = to.first + to.below * y + to.right * left;
                for (int x = left; x < std::min(width, left + kBlock); ++x, in += from.right, out += to.right)
                    std::memcpy(out, in, Bytes);
            }
}

PixelWalk WalkOver(DeviceBitmap& bitmap) {
    const auto stride = static_cast<ptrdiff_t>(bitmap.Stride());
    // Row 0 is the picture's top row, so in a bottom-up bitmap the row below it lies one stride
    // earlier in memory.
    return {bitmap.Row(0), bitmap.BitsPerPixel() / 8, bitmap.IsTopDown() ? stride : -stride};
}

/// The way through the target that the source's rows take when the picture turns clockwise.
PixelWalk Turned(const PixelWalk& walk, int width, int height, int quarters) {
    uint8_t* const last = walk.first + walk.right * (width - 1) + walk.below * (height - 1);
    // Width and height are the target's. After one quarter the source's top left pixel stands at
    // the target's top right, its row runs down and its next row lies to the left.
    switch (quarters) {
        case 1: return {walk.first + walk.right * (width - 1), walk.below, -walk.right};
        case 2: return {last, -walk.right, -walk.below};
        case 3: return {walk.first + walk.below * (height - 1), -walk.below, walk.right};
        default: return walk;
    }
}

}  // namespace

int CMirrorDIBitmap::GetBitmapWidth(const DeviceContext& context) {
    return context.GetCurrentBitmap() ? context.GetCurrentBitmap()->Width() : 0;
}
int CMirrorDIBitmap::GetBitmapHeight(const DeviceContext& context) {
    return context.GetCurrentBitmap() ? context.GetCurrentBitmap()->Height() : 0;
}

bool CMirrorDIBitmap::CopyScaled(DeviceContext& target, const DeviceContext& source, IntRect part) {
    if (!target.GetCurrentBitmap() || !source.GetCurrentBitmap()) return false;
    const int height = GetBitmapHeight(source);
    part = part.Intersected({0, 0, GetBitmapWidth(source), height});
    if (part.IsEmpty()) return false;
    // The blit counts source rows from the bottom, the part from the top: rows 10 to 30 of a
    // bitmap 100 high start at 100 - 30 = 70.
    BlitBitmapToDC(target, 0, 0, GetBitmapWidth(target), GetBitmapHeight(target), source, part.left,
                   height - part.bottom, part.Width(), part.Height(), 252, false, 50);
    return true;
}

bool CMirrorDIBitmap::DrawScaled(DeviceContext& target, const DeviceContext& source) {
    return CopyScaled(target, source, {0, 0, GetBitmapWidth(source), GetBitmapHeight(source)});
}

bool CMirrorDIBitmap::ScaleMono(DeviceContext& target, const DeviceContext& source, int percentage, bool grey) {
    const BitmapPtr &to = target.GetCurrentBitmap(), &from = source.GetCurrentBitmap();
    if (!to || !from || to->BitsPerPixel() != 1 || from->BitsPerPixel() != 1) return false;
    const AgeBitmap in = DescribeBitmap(*from), out = DescribeBitmap(*to);
    // Percentages without a branch of their own merely lead to the general routines, where the
    // sizes of the two bitmaps set the scale.
    if (percentage == 200 || percentage == 300 || percentage == 400) {
        ExpandBits(in, out, percentage / 100);
    } else if (percentage == 25 || percentage == 50) {
        if (grey)
            ReduceMonoByFactor(100 / percentage, in.firstRow, in.rowStep, in.Width(), in.Height(), out.firstRow,
                               out.rowStep, out.Width(), out.Height());
        else
            ReduceBits(in, out, 100 / percentage);
    } else if (grey) {
        static constexpr PaletteEntry kWhiteThenBlack[] = {{255, 255, 255, 0}, {0, 0, 0, 0}};
        ScaleBitmap(to->Bits(), {.targetWidth = to->Width(),
                                 .targetHeight = to->Height(),
                                 .source = from->Bits(),
                                 .bitsPerPixel = 1,
                                 .width = from->Width(),
                                 .height = from->Height(),
                                 .sourceWidth = from->Width(),
                                 .sourceHeight = from->Height(),
                                 .palette = kWhiteThenBlack});
        // ScaleBitmap sees bare memory, so its result runs in the source's direction and has to be
        // flipped when the target runs the other way.
        if (to->IsTopDown() != from->IsTopDown()) FlipBitmapVertical(to->Bits(), to->Width(), to->Height(), 1, true);
    } else {
        ScaleMonoBitmap(in, out);
    }
    return true;
}

bool CMirrorDIBitmap::Rotate(DeviceContext& target, const DeviceContext& source, int angle) {
    const BitmapPtr &to = target.GetCurrentBitmap(), &from = source.GetCurrentBitmap();
    if (!to || !from || to == from || to->BitsPerPixel() != from->BitsPerPixel()) return false;
    if (angle % 90 != 0 || angle < -360 || angle > 360) return false;
    // Adding 4 keeps negative angles in range: -90 gives (-1 + 4) % 4 = 3, and 360 gives 8 % 4 =
    // 0.
    const int quarters = (angle / 90 + 4) % 4, width = from->Width(), height = from->Height();
    // CopyPixels checks no bounds and relies on this exact match.
    if (to->Width() != (quarters % 2 ? height : width) || to->Height() != (quarters % 2 ? width : height)) return false;

    if (from->BitsPerPixel() == 1) {
        static constexpr void (*kTurns[])(const AgeBitmap&, const AgeBitmap&) = {CopyRows, RotateBitsQuarterBack,
                                                                                 RotateBitsHalf, RotateBitsQuarter};
        kTurns[quarters](DescribeBitmap(*from), DescribeBitmap(*to));
        return true;
    }
    const PixelWalk in = WalkOver(*from), out = Turned(WalkOver(*to), to->Width(), to->Height(), quarters);
    switch (from->BitsPerPixel()) {
        case 8: CopyPixels<1>(in, out, width, height); return true;
        case 16: CopyPixels<2>(in, out, width, height); return true;
        case 24: CopyPixels<3>(in, out, width, height); return true;
        case 32: CopyPixels<4>(in, out, width, height); return true;
        default: return false;
    }
}

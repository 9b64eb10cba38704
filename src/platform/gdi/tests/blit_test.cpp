/*
 * Compares block transfers between device contexts with results worked out pixel by pixel or by
 * hand. Sources are mostly noise from a fixed seed, so a second call with the same arguments
 * yields the picture as it was before the transfer. The raster operations are checked on raw pixel
 * values against a slow bitwise model, while the stretching and transparent copies are checked on
 * colours.
 */
#include <random>

#include <gtest/gtest.h>

#include "platform/gdi/device_context.h"

namespace {

// Equal arguments give equal pictures, which lets a test rebuild the state before a transfer
// instead of copying it.
DeviceContext Noise(int width, int height, int depth, unsigned seed) {
    DeviceContext dc =
        std::move(CreateBitmapContext({.width = width, .height = height, .bitsPerPixel = depth}).Value());
    std::mt19937 random(seed);
    DeviceBitmap& bitmap = *dc.GetCurrentBitmap();
    // Pixels of 16 bits carry 15 bits of colour, so the top bit stays clear. The shift needs a
    // depth below 32.
    const uint32_t mask = depth == 16 ? 0x7FFF : (1u << depth) - 1;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) bitmap.SetPixelValue(x, y, static_cast<uint32_t>(random()) & mask);
    return dc;
}

uint32_t Ternary(int code, uint32_t p, uint32_t s, uint32_t d, int depth) {
    uint32_t result = 0;
    for (int bit = 0; bit < depth; ++bit) {
        // The three bits select one bit of the code, pattern highest and target lowest. With code
        // 0xCC, a set source bit alone gives index 2, and 0xCC >> 2 ends in 1; the result is the
        // source whatever the others hold.
        const int index = static_cast<int>((p >> bit & 1) << 2 | (s >> bit & 1) << 1 | (d >> bit & 1));
        result |= static_cast<uint32_t>(code >> index & 1) << bit;
    }
    return result;
}

}  // namespace

TEST(Blits, EveryOperationAtEveryDepthAndOffset) {
    std::mt19937 random(7);
    for (int depth : {1, 4, 8, 16, 24}) {
        DeviceContext source = Noise(83, 9, depth, 1), tile = Noise(32, 32, depth, 2);
        for (int code = 0; code < 256; ++code) {
            SCOPED_TRACE(depth * 1000 + code);
            if (code == 0 || code == 255) continue;  // black and white are colours, not bits
            DeviceContext target = Noise(90, 9, depth, 3);
            const DeviceContext before = Noise(90, 9, depth, 3);
            target.SelectBrush(DeviceBrush::Pattern(*tile.GetCurrentBitmap()));
            // The ranges keep the transfer inside both bitmaps: x + width is at most 19 + 59 = 78
            // of 90 columns, and fromX + width at most 78 of 83. A width of 0 can occur and must
            // change nothing.
            const int x = static_cast<int>(random() % 20), fromX = static_cast<int>(random() % 20),
                      width = static_cast<int>(random() % 60);
            ASSERT_TRUE(target.BitBlt(x, 1, width, 6, &source, fromX, 2, static_cast<uint32_t>(code) << 16));
            for (int row = 0; row < 9; ++row)
                for (int column = 0; column < 90; ++column) {
                    uint32_t expected = before.GetCurrentBitmap()->GetPixelValue(column, row);
                    // The pattern is anchored at the origin of the target, not at x, hence column
                    // % 32. Source rows start at 2 and target rows at 1, hence row + 1. Pixels
                    // outside the rectangle must keep their old value.
                    if (column >= x && column < x + width && row >= 1 && row < 7)
                        expected = Ternary(code, tile.GetCurrentBitmap()->GetPixelValue(column % 32, row),
                                           source.GetCurrentBitmap()->GetPixelValue(column - x + fromX, row + 1),
                                           expected, depth);
                    ASSERT_EQ(target.GetCurrentBitmap()->GetPixelValue(column, row), expected) << column << "," << row;
                }
        }
    }
}

TEST(Blits, PartsOutsideTheSourceLeaveTheTarget) {
    DeviceContext source = Noise(4, 4, 24, 1);
    source.FillSolidRect({0, 0, 4, 4}, kBlack);
    DeviceContext target = std::move(CreateBitmapContext({.width = 10, .height = 10}).Value());
    // Source pixel (0, 0) lands on (3, 3), so only columns and rows 3 to 6 have a source; the
    // others stay white.
    target.BitBlt(0, 0, 10, 10, &source, -3, -3, kSrcCopy);
    EXPECT_EQ(target.GetPixel(2, 5), kWhite);
    EXPECT_EQ(target.GetPixel(3, 3), kBlack);
    EXPECT_EQ(target.GetPixel(6, 6), kBlack);
    EXPECT_EQ(target.GetPixel(7, 6), kWhite);
}

TEST(Blits, OverlappingCopyKeepsThePicture) {
    DeviceContext dc = Noise(50, 50, 1, 5);
    const DeviceContext before = Noise(50, 50, 1, 5);
    // The target lies below and to the right of the source, so a plain copy from the top would
    // read rows it had already overwritten. The shift of 3 also crosses byte limits at one bit per
    // pixel.
    dc.BitBlt(3, 2, 40, 40, &dc, 0, 0, kSrcCopy);
    for (int y = 0; y < 40; ++y)
        for (int x = 0; x < 40; ++x) ASSERT_EQ(dc.GetPixel(x + 3, y + 2), before.GetPixel(x, y));
}

TEST(Blits, HalftoneAverages) {
    // Two columns of three: the middle one counts half for each.
    DeviceContext source = std::move(CreateBitmapContext({.width = 3, .height = 1}).Value());
    source.SetPixel(0, 0, Rgb(30, 0, 0));
    source.SetPixel(1, 0, Rgb(90, 60, 0));
    source.SetPixel(2, 0, Rgb(0, 0, 240));
    DeviceContext target = std::move(CreateBitmapContext({.width = 2, .height = 1}).Value());
    target.SetStretchBltMode(StretchMode::Halftone);
    // Each target pixel covers one and a half columns. Red on the left is (30 + 90 / 2) / 1.5 =
    // 50, blue on the right 240 / 1.5 = 160.
    target.StretchBlt(0, 0, 2, 1, &source, 0, 0, 3, 1, kSrcCopy);
    EXPECT_EQ(target.GetPixel(0, 0), Rgb(50, 20, 0));
    EXPECT_EQ(target.GetPixel(1, 0), Rgb(30, 20, 160));
    // A negative width mirrors the picture: starting from edge 2 and going left, the first average
    // ends up in column 1.
    target.StretchBlt(2, 0, -2, 1, &source, 0, 0, 3, 1, kSrcCopy);
    EXPECT_EQ(target.GetPixel(1, 0), Rgb(50, 20, 0));
}

TEST(Blits, OneBitAveragesEqualThoseOfItsColours) {
    DeviceContext bits = Noise(700, 300, 1, 9);
    DeviceContext colours = std::move(CreateBitmapContext({.width = 700, .height = 300}).Value());
    colours.BitBlt(0, 0, 700, 300, &bits, 0, 0, kSrcCopy);
    // The sizes cover whole and broken ratios, a height that stays as it is, and enlargement.
    for (const IntSize size : {IntSize{100, 50}, {61, 47}, {699, 300}, {900, 700}}) {
        SCOPED_TRACE(size.cx);
        DeviceContext a =
            std::move(CreateBitmapContext({.width = size.cx, .height = size.cy, .bitsPerPixel = 8}).Value());
        DeviceContext b =
            std::move(CreateBitmapContext({.width = size.cx, .height = size.cy, .bitsPerPixel = 8}).Value());
        a.SetStretchBltMode(StretchMode::Halftone);
        b.SetStretchBltMode(StretchMode::Halftone);
        a.StretchBlt(0, 0, size.cx, size.cy, &bits, 0, 0, 700, 300, kSrcCopy);
        b.StretchBlt(0, 0, size.cx, size.cy, &colours, 0, 0, 700, 300, kSrcCopy);
        // The two ways may round differently, so a difference of one level is accepted.
        int worst = 0;
        for (int y = 0; y < size.cy; ++y)
            for (int x = 0; x < size.cx; ++x)
                worst = std::max(worst, std::abs(RedOf(a.GetPixel(x, y)) - RedOf(b.GetPixel(x, y))));
        EXPECT_LE(worst, 1);
    }
}

TEST(Blits, KeyColourStaysTransparent) {
    DeviceContext source = std::move(CreateBitmapContext({.width = 2, .height = 1, .bitsPerPixel = 1}).Value());
    source.SetPixel(1, 0, kBlack);
    DeviceContext target = std::move(CreateBitmapContext({.width = 4, .height = 1}).Value());
    target.FillSolidRect({0, 0, 4, 1}, Rgb(255, 0, 0));
    // Each source column fills two target columns. The white one equals the key and leaves 0 and 1
    // red; the black one covers 2 and 3.
    target.TransparentBlt(0, 0, 4, 1, &source, 0, 0, 2, 1, kWhite);
    EXPECT_EQ(target.GetPixel(1, 0), Rgb(255, 0, 0));
    EXPECT_EQ(target.GetPixel(2, 0), kBlack);
}

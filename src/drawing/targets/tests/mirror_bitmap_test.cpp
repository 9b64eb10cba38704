/*
 * Checks turning by quarters, scaling of one-bit pictures and stretching of a part of a picture.
 * Each test paints a source whose pixels are known, lets CMirrorDIBitmap fill a target of the
 * right size, and works out for itself where the pixels should have gone. Targets that don't suit
 * the job, and parts outside the source, must be refused with false.
 */
#include <gtest/gtest.h>

#include "drawing/targets/mirror_bitmap.h"

namespace {

DeviceContext Picture(int width, int height, int depth) {
    DeviceContext context;
    context.SelectBitmap(DeviceBitmap::Create({.width = width, .height = height, .bitsPerPixel = depth}).Value());
    return context;
}

// The term x * y % 5 keeps the marks from rising evenly, so shifted rows show. At 32 bits the
// value is returned uncut, because shifting a 32-bit 1 by 32 is undefined.
uint32_t Mark(int x, int y, int depth) {
    const auto value = static_cast<uint32_t>(x * 7 + y * 13 + x * y % 5);
    return depth == 32 ? value : value & ((1u << depth) - 1);
}

DeviceContext MarkedPicture(int width, int height, int depth) {
    DeviceContext context = Picture(width, height, depth);
    for (int y = 0; y < std::abs(height); ++y)
        for (int x = 0; x < width; ++x) context.GetCurrentBitmap()->SetPixelValue(x, y, Mark(x, y, depth));
    return context;
}

TEST(MirrorBitmap, TurnsClockwiseAtEveryDepth) {
    // A width of 77 is no multiple of 8, so one-bit rows end within a byte; unequal sides expose
    // swapped ones.
    constexpr int kWidth = 77, kHeight = 70;
    for (const int depth : {1, 8, 16, 24, 32})
        for (const int topDown : {1, -1})
            for (const int angle : {0, 90, 180, 270, 360, -90, -180, -270}) {
                SCOPED_TRACE(std::to_string(depth) + " bits, " + std::to_string(angle) + " degrees");
                const DeviceContext source = MarkedPicture(kWidth, kHeight * topDown, depth);
                // Adding 360 keeps the remainder from being negative: -90 gives 270 / 90 = 3, the
                // same as 270 does.
                const int quarters = (angle + 360) / 90 % 4;
                DeviceContext target = quarters % 2 ? Picture(kHeight, kWidth, depth) : Picture(kWidth, kHeight, depth);
                ASSERT_TRUE(CMirrorDIBitmap::Rotate(target, source, angle));
                int wrong = 0;
                for (int y = 0; y < kHeight; ++y)
                    for (int x = 0; x < kWidth; ++x) {
                        // Where source pixel (x, y) lands after 0 to 3 quarters. After one, (0, 0)
                        // is at (69, 0), the upper right.
                        const IntPoint to[] = {
                            {x, y}, {kHeight - 1 - y, x}, {kWidth - 1 - x, kHeight - 1 - y}, {y, kWidth - 1 - x}};
                        wrong += target.GetCurrentBitmap()->GetPixelValue(to[quarters].x, to[quarters].y) !=
                                 Mark(x, y, depth);
                    }
                EXPECT_EQ(wrong, 0);
            }
    const DeviceContext source = MarkedPicture(8, 4, 8);
    DeviceContext target = Picture(8, 4, 8), four = Picture(8, 4, 4);
    EXPECT_FALSE(CMirrorDIBitmap::Rotate(target, source, 45));
    EXPECT_FALSE(CMirrorDIBitmap::Rotate(target, source, 90));  // has no room for it
    EXPECT_FALSE(CMirrorDIBitmap::Rotate(four, source, 0));
}

// A black square in the upper left quarter stays there at every size, with and without greys.
TEST(MirrorBitmap, ScaleMonoKeepsThePicture) {
    constexpr int kSize = 96;
    for (const int topDown : {1, -1}) {
        DeviceContext source = Picture(kSize, kSize * topDown, 1);
        source.FillSolidRect({0, 0, kSize / 2, kSize / 2}, kBlack);
        for (const bool grey : {false, true})
            for (const int percentage : {25, 33, 50, 75, 130, 200, 300, 400}) {
                SCOPED_TRACE(std::to_string(percentage) + (grey ? " grey" : ""));
                // Rounds up: 96 at 33 percent is 31.68 and becomes 32.
                const int size = (kSize * percentage + 99) / 100;
                DeviceContext target = Picture(size, size, 1);
                ASSERT_TRUE(CMirrorDIBitmap::ScaleMono(target, source, percentage, grey));
                int wrong = 0;
                for (int y = 0; y < size; ++y)
                    for (int x = 0; x < size; ++x) {
                        // The edge of the square may fall within a pixel, at 15.84 for 33 percent,
                        // so the rows and columns next to the middle are left out.
                        if (std::abs(x - size / 2) <= 1 || std::abs(y - size / 2) <= 1) continue;
                        wrong += target.GetCurrentBitmap()->GetPixelValue(x, y) != (x < size / 2 && y < size / 2);
                    }
                EXPECT_EQ(wrong, 0);
            }
    }
}

TEST(MirrorBitmap, CopyScaledCutsThePartToTheSource) {
    DeviceContext source = Picture(40, 40, 24), target = Picture(20, 20, 24);
    source.FillSolidRect({0, 0, 40, 40}, kWhite);
    source.FillSolidRect({30, 0, 40, 10}, Rgb(200, 10, 10));
    // Cut to the source, the part is {30, 0, 40, 10}, just the coloured block, which then fills
    // the whole target.
    ASSERT_TRUE(CMirrorDIBitmap::CopyScaled(target, source, {30, -20, 90, 10}));
    EXPECT_EQ(target.GetPixel(0, 0), Rgb(200, 10, 10));
    EXPECT_EQ(target.GetPixel(19, 19), Rgb(200, 10, 10));
    ASSERT_TRUE(CMirrorDIBitmap::DrawScaled(target, source));
    // The whole picture at half size puts the block at 15 to 20 across and 0 to 5 down.
    EXPECT_EQ(target.GetPixel(18, 2), Rgb(200, 10, 10));
    EXPECT_EQ(target.GetPixel(18, 10), kWhite);
    EXPECT_FALSE(CMirrorDIBitmap::CopyScaled(target, source, {50, 50, 60, 60}));
}

}  // namespace

/*
 * Draws triangles and lines with a colour at each vertex into small bitmaps in memory and reads
 * the pixels back. DrawTriangle and DrawLine keep one order: target and halftone first, then
 * vertices, then Draw. At one bit a grey shows as a share of inked pixels, at greater depths as a
 * colour between those of the corners. Further tests cover clipping, far vertices and lines cut by
 * the edge of the bitmap.
 */
#include <gtest/gtest.h>

#include "drawing/targets/gouraud.h"
#include "target_fixture.h"

namespace {

DeviceContext Paper(int width, int height, int depth) {
    return std::move(CreateBitmapContext({.width = width, .height = height, .bitsPerPixel = depth}).Value());
}

void DrawTriangle(DeviceContext& dc, int halftone, std::array<ColorRef, 3> colours, std::array<IntPoint, 3> points) {
    CGouraudTriangle triangle;
    triangle.SetTarget(dc, halftone);
    triangle.SetDeviceVertices(colours, points);
    triangle.Draw();
}

void DrawLine(DeviceContext& dc, int halftone, PlotVertex from, PlotVertex to) {
    CGouraudLine line;
    line.SetTarget(dc, halftone);
    line.SetVertices(std::array{from, to});
    line.Draw();
}

constexpr std::array<ColorRef, 3> kGrey{0x808080, 0x808080, 0x808080};
// The long side runs along x + y = 200. The farthest pixel of a 64 x 64 bitmap has 63 + 63 = 126,
// so such a bitmap is covered whole.
constexpr std::array<IntPoint, 3> kWhole{{{0, 0}, {200, 0}, {0, 200}}};  // covers the upper left

TEST(GouraudTriangle, MiddleGreyAsDots) {
    for (const int halftone : {1, 2, 3}) {
        SCOPED_TRACE(halftone);
        DeviceContext dc = Paper(64, 64, 1);
        DrawTriangle(dc, halftone, kGrey, kWhole);
        const DeviceBitmap& picture = *dc.GetCurrentBitmap();
        // Halftone 1 must ink half of the 4096 pixels, give or take 80; 2 and 3 must ink exactly
        // 31 in 64, which is 1984.
        EXPECT_NEAR(CountInked(picture), halftone == 1 ? 2048 : 31 * 64, halftone == 1 ? 80 : 0);
        if (halftone == 1) {
            EXPECT_FALSE(IsInked(picture, 0, 0));
            EXPECT_TRUE(IsInked(picture, 1, 0));
        }
    }
}

TEST(GouraudTriangle, ColoursRunFromCornerToCorner) {
    for (const int depth : {16, 24, 32}) {
        SCOPED_TRACE(depth);
        DeviceContext dc = Paper(101, 101, depth);
        DrawTriangle(dc, 2, {0x0000FF, 0x00FF00, 0xFF0000}, {{{0, 0}, {100, 0}, {0, 100}}});
        const auto near = [&](int x, int y, ColorRef expected) {
            const ColorRef c = dc.GetPixel(x, y);
            EXPECT_NEAR(RedOf(c), RedOf(expected), 10) << x << ", " << y;
            EXPECT_NEAR(GreenOf(c), GreenOf(expected), 10) << x << ", " << y;
            EXPECT_NEAR(BlueOf(c), BlueOf(expected), 10) << x << ", " << y;
        };
        near(0, 0, 0x0000FF);
        // Red sits in the lowest byte. At 99 of 100 steps green has reached 252 (FC) and red has
        // fallen to 3.
        near(99, 0, 0x00FC03);
        near(0, 99, 0xFC0003);
        near(50, 0, 0x008080);
        // A quarter of the way to green and half of the way to blue leave a quarter of red: 64, 64
        // and 128.
        near(25, 50, 0x804040);
        EXPECT_EQ(dc.GetPixel(90, 90), kWhite);
    }
}

TEST(GouraudTriangle, RespectsClippingAndIgnoresTheMapping) {
    DeviceContext dc = Paper(50, 50, 8);
    dc.SetMapMode(MapMode::Anisotropic);
    dc.SetWindowExt(500, 500);
    dc.SetViewportExt(50, 50);
    const DeviceRegion clip(IntRect{0, 0, 20, 50});
    dc.SelectClipRgn(&clip);
    CGouraudTriangle triangle;
    triangle.SetTarget(dc, 2);
    triangle.SetVertices(
        std::array{PlotVertex{0x0000FF, 0, 0}, PlotVertex{0x0000FF, 490, 0}, PlotVertex{0x0000FF, 0, 490}});
    triangle.Draw();
    dc.SelectClipRgn(nullptr);
    EXPECT_EQ(dc.GetPixel(100, 100), Rgb(77, 77, 77));  // the grey of red
    // Ten units make a pixel, so this is pixel (25, 10): inside the triangle, but right of the
    // clip edge at 20.
    EXPECT_EQ(dc.GetPixel(250, 100), kWhite);
}

// The visible part of a triangle with far corners is that of the plane through them.
TEST(GouraudTriangle, FarCorners) {
    for (const int depth : {1, 24}) {
        DeviceContext dc = Paper(40, 40, depth);
        // The corners lie up to 4,000,000,000 apart, a difference that doesn't fit into a 32-bit
        // int.
        DrawTriangle(dc, 1, kGrey, {{{-2000000000, -2000000000}, {2000000000, -2000000000}, {0, 2000000000}}});
        EXPECT_GT(CountInked(*dc.GetCurrentBitmap()), 700);
    }
}

TEST(GouraudLine, LastPixelStaysOpenAndGreyRuns) {
    DeviceContext dc = Paper(64, 8, 1);
    DrawLine(dc, 2, {0, 0, 0}, {0, 5, 0});
    // A threshold of 0 is below black, too.
    EXPECT_EQ(CountInked(*dc.GetCurrentBitmap()), 4);
    EXPECT_FALSE(IsInked(*dc.GetCurrentBitmap(), 5, 0));
    // Black fades to white over 64 pixels, so the left half should hold about 24 inked pixels and
    // the right about 8.
    DrawLine(dc, 2, {0, 0, 3}, {0xFFFFFF, 64, 3});
    int left = 0, right = 0;
    for (int x = 0; x < 32; ++x) {
        left += IsInked(*dc.GetCurrentBitmap(), x, 3);
        right += IsInked(*dc.GetCurrentBitmap(), 32 + x, 3);
    }
    EXPECT_GT(left, right + 10);
}

TEST(GouraudLine, CutLinesMeetTheWholeLine) {
    for (const int depth : {1, 8, 16, 24}) {
        DeviceContext whole = Paper(300, 300, depth), part = Paper(100, 100, depth);
        DrawLine(whole, 2, {0, 10, 290}, {0x404040, 280, 3});
        // The same line moved by -100 both ways: 10 becomes -90 and 290 becomes 190.
        DrawLine(part, 2, {0, -90, 190}, {0x404040, 180, -97});
        int met = 0;
        for (int y = 0; y < 100; ++y)
            for (int x = 0; x < 100; ++x) {
                const bool inked = IsInked(*part.GetCurrentBitmap(), x, y);
                met += inked;
                // At one bit the halftone also decides which pixels of the line get ink, and the
                // shift needn't keep them, so only the count is checked.
                if (depth != 1) {
                    EXPECT_EQ(inked, IsInked(*whole.GetCurrentBitmap(), x + 100, y + 100));
                }
            }
        EXPECT_GT(met, 50);
    }
}

}  // namespace

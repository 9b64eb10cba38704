/*
 * Draws lines, shapes, text and paths through device contexts and checks the pixels, first against
 * small pictures written as text, then against other renderings of the same scene. One shared
 * scene is drawn whole, in strips and on several threads, and the bytes must be identical each
 * time. Further tests feed extreme coordinates, follow the stack of saved states and the handover
 * of a context, and combine polygon regions. Helpers create the canvas, map plot units to pixels
 * and turn a bitmap into text or bytes.
 */
#include <chrono>
#include <cmath>
#include <limits>
#include <string>
#include <thread>

#include <gtest/gtest.h>

#include "platform/gdi/device_context.h"

namespace {

DeviceContext Canvas(int width, int height, int depth = 1) {
    return std::move(CreateBitmapContext({.width = width, .height = height, .bitsPerPixel = depth}).Value());
}

/// Black pixels as "#", rows separated by "/".
std::string Picture(const DeviceContext& dc) {
    const DeviceBitmap& bitmap = *dc.GetCurrentBitmap();
    std::string text;
    for (int y = 0; y < bitmap.Height(); ++y) {
        if (y) text += '/';
        // The comparison goes through the colour, so it doesn't depend on which pixel value stands
        // for black.
        for (int x = 0; x < bitmap.Width(); ++x)
            text += bitmap.ColorOf(bitmap.GetPixelValue(x, y)) == kBlack ? '#' : '.';
    }
    return text;
}

std::vector<uint8_t> BitsOf(const DeviceContext& dc) {
    const DeviceBitmap& bitmap = *dc.GetCurrentBitmap();
    std::vector<uint8_t> bits;
    // Rows are taken from the top down whatever their order in memory, so the bytes of successive
    // strips can simply be appended. Whole strides are copied; at 800 pixels wide neither 1 nor 24
    // bits leave any padding.
    for (int y = 0; y < bitmap.Height(); ++y) bits.insert(bits.end(), bitmap.Row(y), bitmap.Row(y) + bitmap.Stride());
    return bits;
}

/// Some of everything, in plot units on a sheet of 4 x 3 inches.
void DrawScene(DeviceContext& dc) {
    dc.SetBkTransparent(true);
    dc.SetTextAlign(TextAlign::BaselineLeft);
    // 24 spokes at 0.27 radians reach 6.21, just short of a full turn, so lines and text run in
    // nearly all directions.
    for (int i = 0; i < 24; ++i) {
        const int x = 2000 + static_cast<int>(1900 * std::cos(i * 0.27)),
                  y = 1500 + static_cast<int>(1400 * std::sin(i * 0.27));
        // The style repeats after 3 spokes and the width after 4, so 12 spokes bring every pairing
        // of the two. Width 0 is among them, and the dash of length 0 makes a dot.
        dc.SelectPen({.style = i % 3 ? PenStyle::User : PenStyle::Solid,
                      .width = i % 4 * 12,
                      .cap = i % 2 ? PenCap::Flat : PenCap::Round,
                      .dashes = {90, 30, 0, 30},
                      .ink = DeviceBrush::Solid(Rgb(i * 10, 0, 120))});
        dc.MoveTo(2000, 1500);
        dc.LineTo(x, y);
        // The escapement grows by 150 tenths of a degree, so the 24 texts go round the full
        // circle, each in a height of its own.
        dc.SelectFont({.height = 90 + i,
                       .escapement = i * 150,
                       .italic = i % 5 == 0,
                       .faceName = i % 2 ? "Arial" : "Times New Roman"});
        dc.TextOut(x, y, u"Plan 1:50 Ø");
    }
    dc.SelectPen({.width = 25, .join = PenJoin::Miter});
    // A hatch shows at once when the brush origin doesn't move along with the strip.
    dc.SelectBrush(DeviceBrush::Hatch(HatchStyle::DiagCross, Rgb(0, 128, 0)));
    dc.Ellipse({500, 400, 3300, 2700});
    const IntPoint star[] = {{2000, 200}, {2900, 2800}, {300, 1100}, {3700, 1100}, {1100, 2800}};
    dc.SelectPen(DevicePen::Create(PenStyle::DashDot, 0, kBlack));
    dc.Polygon(star);
}

void MapPlotUnits(DeviceContext& dc, int pixelsPerInch, int top) {
    // The mode comes first, because the extents can be set freely only in a mapping mode that
    // allows it.
    dc.SetMapMode(MapMode::Anisotropic);
    // 1016 units make an inch, 40 to the millimetre. At 200 pixels per inch the sheet of 4 x 3
    // inches becomes 800 x 600 pixels.
    dc.SetWindowExt(1016, 1016);
    dc.SetViewportExt(pixelsPerInch, pixelsPerInch);
    // Moves the picture up so that its row `top` becomes row 0 of the strip. The brush origin has
    // to follow, or patterns would start anew in each strip.
    dc.SetViewportOrg(0, -top);
    dc.SetBrushOrg(0, -top);
}

}  // namespace

TEST(Drawing, ShapesCoverExactlyTheirPixels) {
    struct Case { const char* name; void (*draw)(DeviceContext&); const char* picture; };
    const Case cases[] = {
        {"thin line without its last pixel",
         [](DeviceContext& dc) {
             dc.MoveTo(1, 1);
             dc.LineTo(4, 1);
         },
         "....../.###../....../......"},
        {"two pixels wide, flat ends",
         [](DeviceContext& dc) {
             // Two pixels around y = 2 reach from 1 to 3, which are rows 1 and 2. Flat ends add
             // nothing to columns 1 to 3.
             dc.SelectPen({.width = 2, .cap = PenCap::Flat});
             dc.MoveTo(1, 2);
             dc.LineTo(4, 2);
         },
         "....../.###../.###../......"},
        {"a steep line",
         [](DeviceContext& dc) {
             // The line starts on row 4, below the canvas, and leaves out its end on row 0. Column
             // 2 holds up to the middle of the line; only the step on row 1 is nearer to column 1.
             dc.MoveTo(2, 4);
             dc.LineTo(1, 0);
         },
         "....../.#..../..#.../..#..."},
        {"a rectangle without pen ends one pixel earlier",
         [](DeviceContext& dc) {
             dc.SelectPen(DevicePen::Null());
             dc.SelectBrush(DeviceBrush::Solid(kBlack));
             dc.Rectangle({1, 0, 5, 4});
         },
         ".###../.###../.###../......"},
        {"with a pen it is whole",
         [](DeviceContext& dc) {
             dc.Rectangle({1, 0, 5, 4});
         },
         ".####./.#..#./.#..#./.####."},
        {"a filled rectangle has no edge",
         [](DeviceContext& dc) {
             // The corners are given in reverse and must be put in order: columns 1 to 3, rows 1
             // and 2.
             dc.FillSolidRect({4, 3, 1, 1}, kBlack);
         },
         "....../.###../.###../......"},
        {"alternate filling",
         [](DeviceContext& dc) {
             // Both rectangles end one pixel earlier, as without a pen: the outer one fills
             // columns 0 to 4, the inner one cuts out columns 1 and 2. Pixels inside both count as
             // outside.
             dc.BeginPath();
             dc.Rectangle({0, 0, 6, 5});
             dc.Rectangle({1, 1, 4, 4});
             dc.EndPath();
             dc.SelectBrush(DeviceBrush::Solid(kBlack));
             dc.FillPath();
         },
         "#####./#..##./#..##./#####."},
        {"a clip path keeps the rest",
         [](DeviceContext& dc) {
             dc.BeginPath();
             dc.Rectangle({1, 1, 5, 4});
             dc.EndPath();
             dc.SelectClipPath(CombineMode::Copy);
             // Takes the single pixel (2, 1) out of the clip, which shows that later changes work
             // on the region made from the path.
             dc.ExcludeClipRect({2, 1, 3, 2});
             dc.FillSolidRect({0, 0, 9, 9}, kBlack);
         },
         "....../.#.#../.###../......"},
        {"a dotted pen",
         [](DeviceContext& dc) {
             dc.SelectPen({.style = PenStyle::User, .dashes = {1, 1}});
             dc.MoveTo(0, 0);
             dc.LineTo(6, 0);
         },
         "#.#.#./....../....../......"},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        // A fresh canvas for each case, so that no pen, brush or clip carries over to the next.
        DeviceContext dc = Canvas(6, 4);
        c.draw(dc);
        EXPECT_EQ(Picture(dc), c.picture);
    }
}

TEST(Drawing, StripsEqualTheWholeSheet) {
    for (int depth : {1, 24}) {
        DeviceContext whole = Canvas(800, 600, depth);
        MapPlotUnits(whole, 200, 0);
        DrawScene(whole);
        const std::vector<uint8_t> expected = BitsOf(whole);
        // One strip of full height, strips of 97 with a remainder of 18 rows, and 75 strips of 8,
        // so that shapes are cut at many places.
        for (int rows : {600, 97, 8}) {
            SCOPED_TRACE(rows);
            std::vector<uint8_t> strips;
            for (int top = 0; top < 600; top += rows) {
                DeviceContext strip = Canvas(800, std::min(rows, 600 - top), depth);
                MapPlotUnits(strip, 200, top);
                DrawScene(strip);
                const std::vector<uint8_t> bits = BitsOf(strip);
                strips.insert(strips.end(), bits.begin(), bits.end());
            }
            EXPECT_TRUE(strips == expected);
        }
    }
}

TEST(Drawing, ThreadsDrawTheSamePixelsAtOnce) {
    const auto draw = [] {
        DeviceContext dc = Canvas(800, 600, 24);
        MapPlotUnits(dc, 200, 0);
        DrawScene(dc);
        return BitsOf(dc);
    };
    std::vector<std::vector<uint8_t>> pictures(6);
    {
        // The threads join at the end of this block, before the pictures are read. Each writes
        // only its own element, and the vector already has its final size.
        std::vector<std::jthread> threads;
        for (auto& picture : pictures) threads.emplace_back([&] { picture = draw(); });
    }
    const std::vector<uint8_t> alone = draw();
    for (const auto& picture : pictures) EXPECT_TRUE(picture == alone);
}

TEST(Drawing, FarAndBrokenCoordinatesEnd) {
    DeviceContext dc = Canvas(100, 100, 24);
    constexpr int kFar = std::numeric_limits<int>::max();
    // Width 0 takes the thin line and 5 the wide one, each solid and dashed.
    for (int width : {0, 5}) {
        for (PenStyle style : {PenStyle::Solid, PenStyle::User}) {
            dc.SelectPen({.style = style, .width = width, .dashes = {1, 1}});
            dc.MoveTo(-kFar, 50);
            dc.LineTo(kFar, 50);
            // Dashes and gaps of one pixel are counted from the far start, so either of two
            // neighbours may be the black one.
            EXPECT_TRUE(dc.GetPixel(10, 50) == kBlack || dc.GetPixel(11, 50) == kBlack);
            dc.MoveTo(-kFar, -kFar);
            // The extent of 2 * kFar doesn't fit into an int. Taking off 7 keeps the line from
            // being an exact diagonal.
            dc.LineTo(kFar, kFar - 7);
            const IntPoint triangle[] = {{50, -kFar}, {kFar, kFar}, {-kFar, kFar}};
            dc.Polygon(triangle);
            const double nan = std::numeric_limits<double>::quiet_NaN(), huge = 1e300;
            // Only the return value is checked: the call has to come back and accept the points,
            // whatever it draws.
            const PathPoint broken[] = {{1, 1, kPathMove},
                                        {nan, 5, kPathLine},
                                        {huge, huge, kPathBezier},
                                        {-huge, 5, kPathBezier},
                                        {nan, nan, kPathBezier}};
            EXPECT_TRUE(dc.PolyDraw(broken));
            // These points are finite, but the square of their distance overflows a double to
            // infinity.
            const PathPoint endless[] = {{-1e300, 40, kPathMove}, {1e300, 60, kPathLine}, {5, 5, kPathLine}};
            EXPECT_TRUE(dc.PolyDraw(endless));
        }
    }
    // A curve needs three points after the current one; with a single one the call must refuse.
    const PathPoint halfBezier[] = {{1, 1, kPathMove}, {2, 2, kPathBezier}};
    EXPECT_FALSE(dc.PolyDraw(halfBezier));
}

TEST(Drawing, RestoreDropsLaterStates) {
    DeviceContext dc = Canvas(10, 10);
    EXPECT_EQ(dc.SaveDC(), 1);
    dc.SetWindowOrg(5, 5);
    // With the window origin at (5, 5) this rectangle is the device pixel (0, 0), so the clip box
    // below also tells whether the origin came back.
    dc.IntersectClipRect({5, 5, 6, 6});
    dc.SetROP2(kRop2XorPen);
    EXPECT_EQ(dc.SaveDC(), 2);
    dc.SelectClipRgn(nullptr);
    EXPECT_EQ(dc.SaveDC(), 3);
    EXPECT_FALSE(dc.RestoreDC(4));
    // Going back to state 2 also drops state 3 and uses up state 2 itself, which is why the same
    // call fails afterwards.
    EXPECT_TRUE(dc.RestoreDC(2));
    EXPECT_EQ(dc.GetClipBox(), (IntRect{5, 5, 6, 6}));
    EXPECT_FALSE(dc.RestoreDC(2));
    // A negative number counts from the latest state; -1 is state 1 here, the last one left.
    EXPECT_TRUE(dc.RestoreDC(-1));
    EXPECT_EQ(dc.GetClipBox(), (IntRect{0, 0, 10, 10}));
    // The setter returns the mode before it, which shows that the XOR mode is gone.
    EXPECT_EQ(dc.SetROP2(1), kRop2CopyPen);
    EXPECT_FALSE(dc.RestoreDC(-1));
}

TEST(Drawing, AttachedContextKeepsItsPicture) {
    DeviceContext first = Canvas(5, 5), second;
    first.SetWindowOrg(-1, 0);
    second.Attach(std::move(first));
    EXPECT_EQ(first.GetCurrentBitmap(), nullptr);
    EXPECT_FALSE(first.FillSolidRect({0, 0, 5, 5}, kBlack));
    EXPECT_TRUE(second.SetPixel(0, 0, kBlack));
    // The window origin of -1 moved along with the bitmap, so the logical point (0, 0) is pixel
    // (1, 0).
    EXPECT_EQ(second.GetCurrentBitmap()->GetPixelValue(1, 0), 1u);
}

TEST(DeviceRegion, PolygonsMeetWithoutOverlapAndGap) {
    // Two triangles with the edge from (17, 3) to (5, 19) in common. Each pixel along it must
    // belong to exactly one of them.
    const IntPoint points[] = {{0, 0}, {17, 3}, {5, 19}, {17, 3}, {20, 20}, {5, 19}};
    const int counts[] = {3, 3};
    const IntRect bounds{0, 0, 30, 30};
    const auto both = DeviceRegion::PolyPolygon(points, counts, FillRule::Alternate, bounds);
    auto first =
        DeviceRegion::PolyPolygon(std::span(points).first(3), std::span(counts).first(1), FillRule::Winding, bounds);
    const auto second =
        DeviceRegion::PolyPolygon(std::span(points).last(3), std::span(counts).last(1), FillRule::Winding, bounds);
    // Combine changes the region it is called on, so the intersection works on a copy and `first`
    // stays whole for the union.
    DeviceRegion common = first;
    common.Combine(second, CombineMode::And);
    EXPECT_TRUE(common.IsEmpty());
    first.Combine(second, CombineMode::Or);
    // Under the alternate rule a pixel covered twice would drop out of `both`, so equality rules
    // out an overlap there too.
    EXPECT_TRUE(first == both);
    const IntPoint box[] = {{2, 3}, {9, 3}, {9, 8}, {2, 8}};
    const int four = 4;
    const auto rect = DeviceRegion::PolyPolygon(box, {&four, 1}, FillRule::Alternate, bounds);
    EXPECT_TRUE(rect.IsRect());
    // The right and bottom edges are exclusive, so the box has the same numbers as the corners of
    // the polygon.
    EXPECT_EQ(rect.GetRgnBox(), (IntRect{2, 3, 9, 8}));
}

/*
 * Sends strokes, fills, hatches and clip paths through the colour target MDCGDI and the one-bit
 * target MDCAGE and checks the pixels they leave. MakeTarget maps ten units to a pixel, so under
 * its mapping expected pixels are a tenth of the path's coordinates. HandMadeDisplay supplies the
 * drawing for two comparisons, one target against the other and two threads against one. The typed
 * tests run the same demands on both targets; the rest cover what belongs to one of them, such as
 * halftones or adaptive dashes. Calls report success as 1 and failure as 0, except PathToRegion,
 * whose result tells the kind of shape.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <numbers>
#include <thread>

#include "drawing/pen_set.h"
#include "target_fixture.h"

namespace {

struct Item {
    const char* name;
    MarkerAttributes attributes;
    PathBuilder path;
    bool fill = false;
};

/// One of every kind: pens, joins, ends, dashes, curves, fills and hatches, side by side in cells of 1000 x 800 units.
std::vector<Item> HandMadeDisplay(bool colour) {
    std::vector<Item> items;
    // The reference points into the vector and dies when the next item is added, so each item is
    // finished before place is called again.
    const auto place = [&](const char* name, const MarkerAttributes& attributes, bool fill = false) -> Item& {
        items.push_back({name, attributes, {}, fill});
        return items.back();
    };
    // Finds the cell of the item added last, so it must follow place. Index 7 is column 1 of row
    // 1, which starts at (1150, 950).
    const auto at = [&](float& x, float& y) {
        const auto cell = items.size() - 1;
        x = static_cast<float>(cell % 6) * 1000 + 150;
        y = static_cast<float>(cell / 6) * 800 + 150;
    };
    float x, y;
    for (const uint32_t join : {kJoinRound, kJoinBevel, kJoinMiter})
        for (const uint32_t end : {kEndRound, kEndSquare, kEndFlat}) {
            MarkerAttributes pen = BlackPen(150, colour);
            pen.lineJoin = join;
            pen.lineEnd = end;
            Item& item = place("joins and ends", pen);
            at(x, y);
            // The two corners measure about 74 and 37 degrees, sharp enough to tell round,
            // bevelled and mitred joins apart.
            item.path.MoveTo(x, y + 400);
            item.path.LineTo(x + 300, y);
            item.path.LineTo(x + 600, y + 400);
            item.path.LineTo(x + 600, y + 100);
            item.path.EndFigure();
        }
    for (const int width : {0, 10, 25, 60, 117}) {
        Item& item = place("widths", BlackPen(width, colour));
        at(x, y);
        for (int i = 0; i < 5; ++i) {
            // Steps of 0.39, about 22 degrees, spread the five lines from level to nearly upright.
            const auto angle = static_cast<float>(i) * 0.39f;
            item.path.MoveTo(x, y);
            item.path.LineTo(x + 600 * std::cos(angle), y + 500 * std::sin(angle));
            item.path.EndFigure();
        }
    }
    for (const int width : {0, 40}) {
        MarkerAttributes dashed = BlackPen(width, colour);
        dashed.style = kMarkerDashed;
        dashed.lineType = 4;
        dashed.dashCount = 4;
        // One pattern is 340 units long. The corner comes after 700, which is 20 into the third
        // pattern, so a dash has to bend round it.
        dashed.dashes = {160, 80, 20, 80};
        Item& item = place("dashes", dashed);
        at(x, y);
        item.path.MoveTo(x, y);
        item.path.LineTo(x + 700, y);
        item.path.LineTo(x + 700, y + 500);
        item.path.EndFigure();
    }
    {
        Item& item = place("circle", BlackPen(30, colour));
        at(x, y);
        item.path.MoveTo(x + 500, y + 250);
        item.path.ArcTo({x, y, x + 500, y + 500}, {x + 500, y + 250}, 360, 5, 0);
        item.path.EndFigure();
    }
    for (const bool fill : {false, true}) {
        Item& item = place("quarter", BlackPen(30, colour), fill);
        at(x, y);
        // Starts at the centre and runs out to where the arc begins; closing the figure adds the
        // second straight side of the sector.
        item.path.MoveTo(x + 250, y + 250);
        item.path.LineTo(x + 500, y + 250);
        item.path.ArcTo({x, y, x + 500, y + 500}, {x + 500, y + 250}, 90, 5, 0);
        item.path.CloseFigure();
    }
    {
        Item& item = place("curve", BlackPen(20, colour));
        at(x, y);
        const PlotPoint points[] = {{x, y + 500}, {x, y - 300}, {x + 700, y + 800}, {x + 700, y}};
        // Bezier gets all four points, the first of which repeats the current position.
        item.path.MoveTo(x, y + 500);
        item.path.Bezier(points);
        item.path.EndFigure();
    }
    for (const int fillType : {kFillSolid, kFillHatch, kFillCrossHatch})
        for (const int winding : {0, 1}) {
            MarkerAttributes area = BlackPen(0, colour);
            area.fillType = fillType;
            area.winding = winding;
            area.hatchSpacing = 90;
            Item& item = place("star", area, true);
            at(x, y);
            const float top = y;
            for (int i = 0; i < 5; ++i) {
                // Turning by 144 degrees each time visits every second corner of a pentagon. The
                // outline crosses itself and goes twice round the middle, which is where the two
                // winding values can differ.
                const double angle = i * 4 * std::numbers::pi / 5;
                const auto px = static_cast<float>(x + 300 + 300 * std::sin(angle));
                const auto py = static_cast<float>(top + 300 - 300 * std::cos(angle));
                i == 0 ? item.path.MoveTo(px, py) : item.path.LineTo(px, py);
            }
            item.path.CloseFigure();
            // Set on the item, since place has already copied area. The anchor lies left of and
            // below every star, so the hatch can't rely on starting inside its box.
            item.attributes.hatchAnchorX = -150;
            item.attributes.hatchAnchorY = 5000;
            // The order is top, left, bottom, right, with y before x, unlike the rectangles given
            // to ArcTo.
            item.attributes.hatchBox = {int(top), int(x), int(top) + 600, int(x) + 600};
        }
    return items;
}

// At ten units a pixel this is 6000 x 4800 units: six cells across, and room for the five rows
// that the 26 items need.
constexpr int kWidth = 600, kHeight = 480;

// The flag has to suit the target: true for MDCGDI, false for MDCAGE.
void DrawDisplay(MDC& target, bool colour) {
    for (const Item& item : HandMadeDisplay(colour))
        EXPECT_EQ(item.fill ? target.RenderFill(item.attributes, item.path.Words())
                            : target.RenderStroke(item.attributes, item.path.Words()), 1) << item.name;
}

/// Inked pixels of a without any inked pixel of b in reach.
int Strays(const DeviceBitmap& a, const DeviceBitmap& b, int reach, IntPoint& where) {
    int count = 0;
    for (int y = 0; y < a.Height(); ++y)
        for (int x = 0; x < a.Width(); ++x) {
            if (!IsInked(a, x, y)) continue;
            bool met = false;
            // The window is cut to b, so pixels near the border search a smaller neighbourhood
            // instead of reading outside the bitmap.
            for (int v = std::max(0, y - reach); v <= std::min(a.Height() - 1, y + reach); ++v)
                for (int u = std::max(0, x - reach); u <= std::min(a.Width() - 1, x + reach); ++u)
                    met |= IsInked(b, u, v);
            // Only the first stray is recorded, for the failure message; without strays, where is
            // left untouched.
            if (!met && count++ == 0) where = {x, y};
        }
    return count;
}

TEST(DrawingTargets, ColourAndOneBitAgreeWithinAPixel) {
    for (const Item& item : HandMadeDisplay(true)) {
        auto colour = MakeTarget<MDCGDI>(kWidth, kHeight, 24);
        auto oneBit = MakeTarget<MDCAGE>(kWidth, kHeight, 1);
        // Both targets get the same path and attributes apart from this flag, so differences come
        // from the way they draw.
        MarkerAttributes mono = item.attributes;
        mono.colourTarget = 0;
        const auto draw = [&](MDC& target, const MarkerAttributes& attributes) {
            return item.fill ? target.RenderFill(attributes, item.path.Words())
                             : target.RenderStroke(attributes, item.path.Words());
        };
        ASSERT_EQ(draw(*colour, item.attributes), 1);
        ASSERT_EQ(draw(*oneBit, mono), 1);
        const DeviceBitmap &a = *colour->GetCurrentBitmap(), &b = *oneBit->GetCurrentBitmap();
        SCOPED_TRACE(std::string(item.name) + ", pen " + std::to_string(mono.width) + ", end " +
                     std::to_string(mono.lineEnd) + ", join " + std::to_string(mono.lineJoin) + ", fill " +
                     std::to_string(mono.fillType) + ", winding " + std::to_string(mono.winding));
        // Two blank pictures would agree perfectly, so there has to be ink before the comparison
        // means anything.
        ASSERT_GT(CountInked(a), 50);
        IntPoint at;
        // Where a hatch line meets nothing but the tip of a corner, it is a pixel or none.
        const int tips = item.attributes.fillType == kFillSolid ? 0 : 5;
        // Strays looks one way only. The first call finds ink that only the colour target has, the
        // second ink that only the one-bit target has.
        EXPECT_LE(Strays(a, b, 1, at), tips) << "only in colour: " << at.x << ", " << at.y;
        EXPECT_LE(Strays(b, a, 1, at), tips) << "only in one bit: " << at.x << ", " << at.y;
    }
}

TEST(DrawingTargets, TwoThreadsDrawWhatOneDoes) {
    const auto colour = [] {
        auto target = MakeTarget<MDCGDI>(kWidth, kHeight, 24);
        // Repeating the drawing makes each run longer and gives the two threads more time to
        // overlap.
        for (int i = 0; i < 5; ++i) DrawDisplay(*target, true);
        return BitsOf(*target);
    };
    const auto oneBit = [] {
        auto target = MakeTarget<MDCAGE>(kWidth, kHeight, 1);
        for (int i = 0; i < 5; ++i) DrawDisplay(*target, false);
        return BitsOf(*target);
    };
    using Draw = std::function<std::vector<uint8_t>()>;
    // Each function builds its own target, so a difference between the threaded and the single
    // runs points to state shared beneath the targets. The pairs cover each kind beside itself and
    // beside the other.
    for (const auto& [first, second] : {std::pair<Draw, Draw>{oneBit, oneBit}, {oneBit, colour}, {colour, colour}}) {
        const std::vector<uint8_t> expectedFirst = first(), expectedSecond = second();
        std::vector<uint8_t> a, b;
        // The threads write a and b through references, so both have to be joined before the
        // results are read.
        std::thread one([&, draw = first] { a = draw(); }), two([&, draw = second] { b = draw(); });
        one.join();
        two.join();
        EXPECT_TRUE(a == expectedFirst);
        EXPECT_TRUE(b == expectedSecond);
    }
}

// Googletest builds a new fixture for each test, so every typed test starts with a white target of
// 100 x 80 pixels, or 1000 x 800 units. As the base class depends on the type parameter, the tests
// must reach its members through this.
template <class Target>
class EachTarget : public testing::Test {
public:
    static constexpr bool kColour = std::is_same_v<Target, MDCGDI>;
    std::unique_ptr<Target> target = MakeTarget<Target>(100, 80, kColour ? 24 : 1);
    const DeviceBitmap& Picture() { return *target->GetCurrentBitmap(); }
    MarkerAttributes Pen(int width) { return BlackPen(width, kColour); }
    // Goes round the corners in order and leaves the fourth side to CloseFigure. It is static so
    // that tests without the fixture can use it as well.
    static PathBuilder Box(float x1, float y1, float x2, float y2) {
        PathBuilder path;
        path.MoveTo(x1, y1);
        path.LineTo(x2, y1);
        path.LineTo(x2, y2);
        path.LineTo(x1, y2);
        path.CloseFigure();
        return path;
    }
};
using BothTargets = testing::Types<MDCGDI, MDCAGE>;
TYPED_TEST_SUITE(EachTarget, BothTargets);

TYPED_TEST(EachTarget, DamagedPathsFailAndTheTargetGoesOn) {
    PathBuilder good = this->Box(100, 100, 300, 300);
    const std::vector<uint32_t> words(good.Words().begin(), good.Words().end());
    EXPECT_EQ(this->target->StrokePath(this->Pen(10), std::vector<uint32_t>{0}), 0);
    EXPECT_EQ(this->target->FillPath(this->Pen(10), {}), 0);
    // Steps through the words in threes, starting after the first. With i = 4, one copy has its
    // word 4 overwritten and another ends after words 0 to 3; both must be refused.
    for (size_t i = 1; i < words.size(); i += 3) {
        std::vector<uint32_t> bad = words;
        bad[i] = 6;
        EXPECT_EQ(this->target->StrokePath(this->Pen(10), bad), 0) << i;
        EXPECT_EQ(this->target->FillPath(this->Pen(10), bad), 0) << i;
        EXPECT_EQ(this->target->FillPath(this->Pen(10), MDCPath(words).first(i)), 0) << i;
    }
    // The same target must still draw after all those failures, so a refused path may leave
    // nothing half done behind.
    EXPECT_EQ(this->target->FillPath(this->Pen(10), good.Words()), 1);
    EXPECT_TRUE(IsInked(this->Picture(), 20, 20));
}

TYPED_TEST(EachTarget, EmptyExtentsDrawNothing) {
    MDCMapping before;
    // The call reports failure but still hands back the earlier mapping, 100 pixels times 10 units
    // wide. The empty mapping takes effect all the same: fills fail until the old one is set
    // again.
    EXPECT_EQ(this->target->SetMapping({.windowExtX = 0, .viewportExtX = 100, .viewportExtY = 100}, &before), 0);
    EXPECT_EQ(before.windowExtX, 1000);
    EXPECT_EQ(this->target->FillPath(this->Pen(0), this->Box(0, 0, 500, 500).Words()), 0);
    EXPECT_EQ(CountInked(this->Picture()), 0);
    EXPECT_EQ(this->target->SetMapping(before), 1);
    EXPECT_EQ(this->target->FillPath(this->Pen(0), this->Box(0, 0, 500, 500).Words()), 1);
}

TYPED_TEST(EachTarget, CoincidingPointsAreADot) {
    PathBuilder path;
    path.MoveTo(300, 300);
    path.LineTo(300, 300);
    path.EndFigure();
    EXPECT_EQ(this->target->StrokePath(this->Pen(0), path.Words()), 1);
    EXPECT_TRUE(IsInked(this->Picture(), 30, 30));
    // A figure without length still has to leave a mark, but at the thinnest width no more than a
    // 2 x 2 block's worth.
    EXPECT_LE(CountInked(this->Picture()), 4);
}

TYPED_TEST(EachTarget, ClipRectangleHoldsWhenItIsValid) {
    MarkerAttributes pen = this->Pen(100);
    // In pixels the clip runs from 20 to 60, and the pen covers about rows 35 to 45. Columns 15
    // and 65 therefore lie on the line but outside the clip.
    pen.clip = {200, 200, 600, 600};
    PathBuilder path;
    path.MoveTo(0, 400);
    path.LineTo(1000, 400);
    path.EndFigure();
    pen.clipValid = 1;
    this->target->StrokePath(pen, path.Words());
    EXPECT_TRUE(IsInked(this->Picture(), 40, 40));
    EXPECT_TRUE(IsInked(this->Picture(), 40, 36));
    EXPECT_FALSE(IsInked(this->Picture(), 15, 40));
    EXPECT_FALSE(IsInked(this->Picture(), 65, 40));
    // The same rectangle must now be ignored, and the clip of the previous stroke must not linger.
    pen.clipValid = 0;
    this->target->StrokePath(pen, path.Words());
    EXPECT_TRUE(IsInked(this->Picture(), 15, 40));
}

TYPED_TEST(EachTarget, ClipPathsOfRectanglesGrowByTwoPixels) {
    const auto clipBox = [&](const PathBuilder& path) {
        this->target->SelectClipPath(MarkerAttributes{}, path.Words());
        return this->target->LPtoDP(this->target->GetClipBox());
    };
    // The box is 20, 30, 50, 60 in pixels, and two more are added on each side.
    EXPECT_EQ(clipBox(this->Box(200, 300, 500, 600)), (IntRect{18, 28, 52, 62}));
    PathBuilder triangle;
    triangle.MoveTo(200, 300);
    triangle.LineTo(500, 300);
    triangle.LineTo(200, 600);
    triangle.CloseFigure();
    // The triangle has the same bounds but isn't a rectangle, so it keeps its exact size.
    EXPECT_EQ(clipBox(triangle), (IntRect{20, 30, 50, 60}));
    // Inside the bounds but beyond the slanted side: 250 across plus 250 down exceeds the 300 at
    // which that side runs.
    EXPECT_FALSE(this->target->PtVisible(450, 550));
}

// A vertex far away, in plot units as damaged or huge drawings have them.
TYPED_TEST(EachTarget, FarVerticesAreCheap) {
    // 3e9 is more than a 32-bit int holds, so the coordinates have to be cut before they are
    // turned into integers.
    PathBuilder path = this->Box(-3e9f, 200, 3e9f, 600);
    MarkerAttributes pen = this->Pen(20);
    EXPECT_EQ(this->target->StrokePath(pen, path.Words()), 1);
    EXPECT_TRUE(IsInked(this->Picture(), 50, 20));
    pen.fillType = kFillHatch;
    // Spaced one unit apart in a box 4,000,000,000 units wide, the hatch lines have to be limited
    // to the visible part or the fill would take far too long.
    pen.hatchSpacing = 1;
    pen.hatchBox = {200, -2000000000, 600, 2000000000};
    EXPECT_EQ(this->target->FillPath(pen, path.Words()), 1);
    EXPECT_TRUE(IsInked(this->Picture(), 50, 40));
    EXPECT_FALSE(IsInked(this->Picture(), 50, 70));
}

TEST(OneBitTarget, RegionsOfClipPaths) {
    auto target = MakeTarget<MDCAGE>(100, 80, 1);
    // Eight units a pixel, which the engine's transform holds exactly.
    target->SetMapping({.windowExtX = 800, .windowExtY = 640, .viewportExtX = 100, .viewportExtY = 80});
    std::optional<DeviceRegion> region;
    // A result of 1 means a single rectangle, grown by two pixels: 160 / 8 = 20 becomes 18. The
    // two boxes below give 0, yet the region is filled in and usable, so 0 isn't a failure here.
    EXPECT_EQ(target->PathToRegion(EachTarget<MDCAGE>::Box(160, 240, 400, 480).Words(), region), 1);
    EXPECT_EQ(region->GetRgnBox(), (IntRect{18, 28, 52, 62}));
    PathBuilder two = EachTarget<MDCAGE>::Box(80, 80, 160, 160);
    two.MoveTo(320, 320);
    two.LineTo(480, 320);
    two.LineTo(480, 480);
    two.LineTo(320, 480);
    two.CloseFigure();
    EXPECT_EQ(target->PathToRegion(two.Words(), region), 0);
    EXPECT_EQ(region->GetRgnBox(), (IntRect{10, 10, 60, 60}));
    // Pixel (30, 30) lies in the gap between the boxes, 10 to 20 and 40 to 60, so the region must
    // be more than its bounds.
    EXPECT_FALSE(region->Contains(30, 30));
}

TEST(OneBitTarget, HalftonesFollowTheAttributes) {
    // Ink is counted per 32 x 32 cell, 1024 pixels being solid. Level and shade multiply: level 8
    // of 16 shaded by 50 gives 1024 / 2 / 2 = 256. With a level of -1 the colour decides, and
    // white stays blank.
    struct Case { const char* name; uint32_t colour; int grey, luminance, fillType; float shade; int inkPerCell; };
    for (const Case& c : {Case{"black", 0, 0, 0, kFillSolid, 0, 1024},
                          Case{"white", 0xFFFFFF, -1, 0, kFillSolid, 0, 0},
                          Case{"no level", 0x0000FF, -1, 0, kFillSolid, 0, 1024},
                          Case{"level 8 of 16", 0, 8, 0, kFillSolid, 0, 512},
                          Case{"shaded by half", 0, 0, 0, kFillShade, 50, 512},
                          Case{"a light colour, shaded by half", 0x00FFFF, 0, 0, kFillShade, 50, 512},
                          Case{"level 8 of 16, shaded by half", 0, 8, 0, kFillShade, 50, 256},
                          Case{"white, shaded", 0xFFFFFF, -1, 0, kFillShade, 100, 0},
                          Case{"not shaded", 0, 0, 0, kFillShade, 0, 0}}) {
        SCOPED_TRACE(c.name);
        auto target = MakeTarget<MDCAGE>(64, 64, 1);
        MarkerAttributes area = BlackPen(0);
        area.colour = c.colour;
        area.greyLevel = c.grey;
        area.luminanceHalftone = c.luminance;
        area.fillType = c.fillType;
        // For kFillShade this field carries the shade in percent instead of a distance between
        // lines.
        area.hatchSpacing = c.shade;
        target->FillPath(area, EachTarget<MDCAGE>::Box(-100, -100, 900, 900).Words());
        EXPECT_NEAR(CountInked(*target->GetCurrentBitmap()) / 4, c.inkPerCell, 8);
    }
}

TEST(OneBitTarget, ThinMiddleGreyDiagonalsKeepTheirGrey) {
    AgeTile checks{};
    // Rows of four bytes alternate between 0xAA and 0x55, a checkerboard. A thin line at 45
    // degrees meets only one parity of it, all ink or all paper, which is why diagonals need a
    // turned pattern. Turning must keep half of the 1024 pixels inked.
    for (size_t i = 0; i < checks.size(); ++i) checks[i] = i / 4 % 2 ? 0x55 : 0xAA;
    int ink = 0;
    const AgeTile turned = RotatePattern45(checks);
    for (const uint8_t byte : turned) ink += std::popcount(byte);
    EXPECT_EQ(ink, 512);

    const auto share = [](int luminance) {
        auto target = MakeTarget<MDCAGE>(100, 100, 1);
        MarkerAttributes pen = BlackPen(0);
        // Makes the colour's brightness set the grey, although BlackPen gives a grey level of 0.
        pen.luminanceHalftone = 1;
        pen.colour = 0x010101u * static_cast<uint32_t>(luminance);
        PathBuilder path;
        path.MoveTo(100, 100);
        path.LineTo(900, 900);
        path.EndFigure();
        target->StrokePath(pen, path.Words());
        // The line runs from pixel 10 to 90, so 80 pixels would be solid ink.
        return CountInked(*target->GetCurrentBitmap()) / 80.0;
    };
    EXPECT_NEAR(share(128), 0.5, 0.15);
}

TEST(OneBitTarget, RefusesOtherDepthsAndFollowsTheSelectedBitmap) {
    MDCAGE target;
    EXPECT_EQ(target.PrepareTarget(), 0);
    target.Attach(std::move(CreateBitmapContext({.width = 20, .height = 20, .bitsPerPixel = 8}).Value()));
    EXPECT_EQ(target.PrepareTarget(), 0);
    EXPECT_EQ(target.FillPath(BlackPen(0), EachTarget<MDCAGE>::Box(0, 0, 9, 9).Words()), 0);
    // The second bitmap is smaller. The target has to take up the new size, or it would go on
    // drawing with the bounds of the old one. No mapping is set here, so units are pixels and the
    // box covers either bitmap.
    for (const int size : {20, 5}) {
        target.SelectBitmap(DeviceBitmap::Create({.width = size, .height = size, .bitsPerPixel = 1}).Value());
        EXPECT_EQ(target.PrepareTarget(), 1);
        EXPECT_EQ(target.FillPath(BlackPen(0), EachTarget<MDCAGE>::Box(-5, -5, 50, 50).Words()), 1);
        EXPECT_EQ(CountInked(*target.GetCurrentBitmap()), size * size);
    }
}

TEST(ColourTarget, AdaptiveDashesEndWhereTheLineEnds) {
    auto target = MakeTarget<MDCGDI>(200, 40, 8);
    MarkerAttributes pen = BlackPen(20, true);
    pen.lineEnd = kEndFlat;
    pen.style = kMarkerDashed;
    pen.lineType = -2;
    pen.dashCount = 3;
    // Half a dash at each end of the pattern: neighbours join into dashes of 100. The line is 1470
    // long, or 7.35 patterns of 200. Squeezed to eight patterns of 183.75, it shows nine dashes
    // and ends on one instead of in a gap.
    pen.dashes = {50, 100, 50};
    PathBuilder path;
    path.MoveTo(100, 200);
    path.LineTo(1570, 200);  // seven and a third patterns
    path.EndFigure();
    target->StrokePath(pen, path.Words());
    const DeviceBitmap& picture = *target->GetCurrentBitmap();
    int dashes = 0;
    // Counts the steps from paper to ink. Pixel 0 is blank, as the line starts at pixel 10, so the
    // first dash is counted too.
    for (int x = 1; x < 200; ++x) dashes += IsInked(picture, x, 20) && !IsInked(picture, x - 1, 20);
    EXPECT_EQ(dashes, 9);
    EXPECT_TRUE(IsInked(picture, 11, 20));
    EXPECT_TRUE(IsInked(picture, 155, 20));
}

TEST(ColourTarget, DotsOfWideFlatLinesShow) {
    for (const double slope : {0.0, 0.5}) {
        auto target = MakeTarget<MDCGDI>(200, 120, 8);
        MarkerAttributes pen = BlackPen(200, true);
        pen.lineEnd = kEndFlat;
        pen.style = kMarkerDashed;
        pen.lineType = 4;
        pen.dashCount = 4;
        // The third entry is a dot of no length, and flat ends add nothing to it, so it would
        // vanish unless the target gives it some. Dots fall at 500, 1100 and 1700 along the line.
        pen.dashes = {400, 100, 0, 100};
        PathBuilder path;
        path.MoveTo(0, 200);
        path.LineTo(1900, static_cast<float>(200 + 1900 * slope));
        path.EndFigure();
        target->StrokePath(pen, path.Words());
        int marks = 0;
        // The dash that starts at pixel 0 has no step before it and isn't counted; three later
        // dashes and three dots remain.
        for (int x = 1; x < 200; ++x) {
            const auto inked = [&](int at) {
                // Follows the middle of the line. At slope 0.5 the last sample is row 20 + 99 =
                // 119, still inside the 120 rows.
                return IsInked(*target->GetCurrentBitmap(), at, 20 + static_cast<int>(at * slope));
            };
            marks += inked(x) && !inked(x - 1);
        }
        EXPECT_GE(marks, 5) << slope;  // three dots between the dashes
    }
}

TEST(ColourTarget, FillsInColourAndGrey) {
    struct Case { uint32_t colour; int fillType; float shade; ColorRef expected; bool asColour = true; };
    // A shade of 60 percent leaves 40 percent of white, 255 * 0.4 = 102 or 66 in hex. Full red
    // keeps its FF while the other channels rise to 66; drawn without colour, red shades as black
    // does.
    for (const Case& c :
         {Case{0x102030, kFillSolid, 0, 0x102030}, Case{0, kFillShade, 100, 0}, Case{0, kFillShade, 0, 0xFFFFFF},
          Case{0, kFillShade, 60, 0x666666}, Case{0x0000FF, kFillShade, 100, 0x0000FF},
          Case{0x0000FF, kFillShade, 60, 0x6666FF}, Case{0x0000FF, kFillShade, 60, 0x666666, false}}) {
        auto target = MakeTarget<MDCGDI>(20, 20, 24);
        MarkerAttributes area = BlackPen(0, c.asColour);
        area.colour = c.colour;
        area.fillType = c.fillType;
        area.hatchSpacing = c.shade;
        EXPECT_EQ(target->FillPath(area, EachTarget<MDCGDI>::Box(20, 20, 150, 150).Words()), 1);
        EXPECT_EQ(target->GetPixel(100, 100), c.expected);
        EXPECT_EQ(target->GetPixel(180, 100), kWhite);
    }
}

// The same target, used again with other patterns, doesn't go on with its old pen.
TEST(ColourTarget, PensFollowTheHalftone) {
    MarkerAttributes pen = BlackPen(400);
    pen.colour = 0x808080;
    pen.luminanceHalftone = 1;
    PathBuilder path;
    path.MoveTo(0, 300);
    path.LineTo(600, 300);
    path.EndFigure();
    _tagStructPenSet coarse;
    CreateEmptyPenTable(coarse).vectorDither = 3;
    auto fresh = MakeTarget<MDCGDI>(60, 60, 8), used = MakeTarget<MDCGDI>(60, 60, 8);
    // Gives this target a pen for the very attributes used again below, where only the halftone
    // differs.
    used->StrokePath(pen, path.Words());
    EXPECT_GT(CountInked(*used->GetCurrentBitmap()), 500);
    for (MDCGDI* target : {fresh.get(), used.get()}) {
        // Wipes the first stroke, so the comparison sees only what was drawn with the new
        // halftone.
        target->GetCurrentBitmap()->Fill(kWhite);
        target->SetHalftone(HalftoneSelection(coarse));
        target->StrokePath(pen, path.Words());
    }
    EXPECT_TRUE(BitsOf(*fresh) == BitsOf(*used));
}

// A hatched area under an earlier clip path stays inside both.
TEST(ColourTarget, HatchesRespectTheClipRegion) {
    auto target = MakeTarget<MDCGDI>(100, 100, 24);
    target->SelectClipPath(MarkerAttributes{}, EachTarget<MDCGDI>::Box(0, 0, 400, 1000).Words());
    MarkerAttributes area = BlackPen(0, true);
    area.fillType = kFillHatch;
    area.hatchSpacing = 20;
    area.hatchBox = {100, 100, 900, 900};
    target->FillPath(area, EachTarget<MDCGDI>::Box(100, 100, 900, 900).Words());
    target->SelectClipRgn(nullptr);
    const DeviceBitmap& picture = *target->GetCurrentBitmap();
    EXPECT_GT(CountInked(picture), 500);
    // Column 60 is unit 600, inside the hatched area but beyond the clip path's edge at 400, so
    // only the earlier clip can keep it white.
    for (int y = 0; y < 100; ++y) EXPECT_FALSE(IsInked(picture, 60, y));
}

}  // namespace

/*
 * Draws filled and hatched figures on small one-bit sheets and compares the pixels, or the hatch
 * lines themselves, with what geometry demands. The filling tests build a path, send it through
 * AgeFillPath with a fresh sheet and context, and read the sheet back pixel by pixel or as the
 * extent of its black part. The hatching tests call HatchingPolygon directly and unpack its path
 * into pairs of points, except for the last one, which draws hatches with the pen. Expected
 * rectangles are written top, left, bottom, right, with bottom and right exclusive.
 */
#include "drawing/engine/tests/pictures.h"

namespace {

// Mode, pen and raster operation stay at the context's defaults. A failed fill is recorded by
// EXPECT_EQ and the sheet is still returned, so the caller's own comparison runs as well.
AgeSheet Fill(const AgePath& path, int32_t rule, int32_t columns, int32_t rows, const AgeRect* clip = nullptr) {
    AgeSheet sheet = MakeSheet(columns, rows);
    AgeContext context(sheet.Bitmap());
    context.fillRule = rule;
    if (clip != nullptr) {
        context.clipRectangle = *clip;
        context.clipRectangleInForce = true;
    }
    EXPECT_EQ(AgeFillPath(path, context), AGE_SUCCESS);
    return sheet;
}

// The corners run clockwise on a sheet whose y grows downward. Two boxes put into one path
// therefore wind the same way, and an inner one is a hole under the even-odd rule but not under
// the nonzero rule.
AgePath Box(double left, double top, double right, double bottom) {
    return Lines({{left, top}, {right, top}, {right, bottom}, {left, bottom}}, AgeCloseFigure);
}

// Word 0 of a path counts its figures, so the counts are added and the second count is left out of
// the copy. Both paths must have that word: two boxes give a count of 2 followed by the words of
// both.
void Append(AgePath& path, const AgePath& more) {
    path[0] += more[0];
    path.insert(path.end(), more.begin() + 1, more.end());
}

/// The smallest rectangle that holds all black pixels, and whether it is full.
std::pair<AgeRect, bool> Extent(const AgeSheet& sheet) {
    // The start values are inside out, so that the first black pixel replaces all four. A blank
    // sheet keeps bottom at 0, which is how ModesAndFaults sees that nothing was drawn.
    AgeRect r{9999, 9999, 0, 0};
    int64_t count = 0;
    for (int32_t y = 0; y < sheet.Height(); ++y)
        for (int32_t x = 0; x < sheet.Width(); ++x)
            if (sheet.Pixel(x, y)) {
                r = {std::min(r.top, y), std::min(r.left, x), std::max(r.bottom, y + 1), std::max(r.right, x + 1)};
                ++count;
            }
    // A blank sheet is reported as not full: its count is 0, while the product of the two negative
    // sizes is 9999 x 9999.
    return {r, count == int64_t{r.bottom - r.top} * (r.right - r.left)};
}

struct HatchLine {
    AgePoint from, to;
    bool operator==(const HatchLine&) const = default;
};

// Turns the path of hatch lines into pairs of points. Six words make a line, command, x, y,
// command, x, y, starting behind the figure count; a shorter remainder is dropped. With 14 words
// the loop takes i = 1 and i = 7 and stops at 13.
std::vector<HatchLine> Hatch(const AgeFigures& figures, bool nonzero, std::initializer_list<AgeHatch> hatches) {
    AgePath lines;
    EXPECT_TRUE(HatchingPolygon(figures, nonzero, hatches, {-1000, -1000, 1000, 1000}, false, lines));
    std::vector<HatchLine> result;
    for (size_t i = 1; i + 6 <= lines.size(); i += 6)
        result.push_back({{lines[i + 1], lines[i + 2]}, {lines[i + 4], lines[i + 5]}});
    return result;
}

// Takes whole pixels and returns corners in fixed point, in the same direction for every square.
std::vector<AgePoint> Square(AgeFixed from, AgeFixed to) {
    from *= kAgeOne;
    to *= kAgeOne;
    return {{from, from}, {to, from}, {to, to}, {from, to}};
}

}  // namespace

TEST(Fill, ExactPixels) {
    // The row at the bottom edge is left out but the column at the right edge is drawn: rows 10 to
    // 19, columns 10 to 20.
    EXPECT_EQ(Extent(Fill(Box(10, 10, 20, 20), kFillEvenOdd, 40, 40)), std::pair(AgeRect{10, 10, 20, 21}, true));
    EXPECT_EQ(Extent(Fill(Box(3, 10.2, 8, 10.6), kFillEvenOdd, 40, 40)), std::pair(AgeRect{11, 3, 12, 9}, true))
        << "between two rows";
    EXPECT_EQ(Extent(Fill(Box(-100, -100, 100, 100), kFillNonzero, 40, 40)), std::pair(AgeRect{0, 0, 40, 40}, true));
    // Cut to one pixel beyond the widened clip rectangle.
    const AgeRect clip{12, 14, 15, 18};
    // The black part begins 2 pixels before the clip's top and left (12 - 2 = 10, 14 - 2 = 12) and
    // ends 3 after its exclusive bottom and right (15 + 3 = 18, 18 + 3 = 21).
    EXPECT_EQ(Extent(Fill(Box(0, 0, 40, 40), kFillEvenOdd, 40, 40, &clip)), std::pair(AgeRect{10, 12, 18, 21}, true));
}

TEST(Fill, RulesDifferInTheMiddleOfAStar) {
    // The sides go round the middle twice, so the winding number at (50, 50) is 2: not zero, yet
    // even. The point (50, 20) lies in the upper tip, which is wound once and is black under both
    // rules.
    const AgePath star = Lines({{50, 2}, {79, 92}, {2, 36}, {98, 36}, {21, 92}}, AgeCloseFigure);
    EXPECT_TRUE(Fill(star, kFillNonzero, 100, 100).Pixel(50, 50));
    const AgeSheet hollow = Fill(star, kFillEvenOdd, 100, 100);
    EXPECT_FALSE(hollow.Pixel(50, 50));
    EXPECT_TRUE(hollow.Pixel(50, 20));
}

// Compares the fill with a slow reference that works out the winding number of every pixel from
// the unrounded corners. Rounds alternate between the rule values 0 and 1.
TEST(Fill, MatchesTheInsideOfRandomPolygons) {
    std::mt19937 random(31);
    for (int round = 0; round < 300; ++round) {
        const int32_t rule = round % 2;
        std::vector<std::pair<double, double>> points;
        AgePathBuilder builder;
        const unsigned count = static_cast<unsigned>(random() % 9) + 3;
        for (unsigned i = 0; i < count; ++i) {
            // Coordinates run from -20 to 99.99 on a sheet of 80 pixels, so polygons also stick
            // out on all four sides and the clipping is tried too.
            points.emplace_back(static_cast<double>(random() % 12000) / 100 - 20,
                                static_cast<double>(random() % 12000) / 100 - 20);
            i == 0 ? builder.MoveTo(points[i].first, points[i].second)
                   : builder.LineTo(points[i].first, points[i].second);
        }
        builder.CloseFigure();
        const AgeSheet sheet = Fill(builder.Path(), rule, 80, 80);
        for (int32_t y = 0; y < 80; ++y)
            for (int32_t x = 0; x < 80; ++x) {
                double nearest = 1e9;
                int winding = 0;
                for (size_t i = 0; i < points.size(); ++i) {
                    const auto [x0, y0] = points[i];
                    const auto [x1, y1] = points[(i + 1) % points.size()];
                    const double dx = x1 - x0, dy = y1 - y0;
                    // The place along the side that is closest to the pixel, 0 at its start and 1
                    // at its end. Clamping makes the distance beyond an end count to the corner,
                    // not to the endless line.
                    const double part = std::clamp(((x - x0) * dx + (y - y0) * dy) / (dx * dx + dy * dy), 0.0, 1.0);
                    nearest = std::min(nearest, std::hypot(x - x0 - part * dx, y - y0 - part * dy));
                    // Counts the sides crossed to the left of the pixel, +1 for downward and -1
                    // for upward ones. Since one end must be at or above the row and the other
                    // below it, a corner exactly on the row is not counted twice, and level sides,
                    // for which dy would be 0, are skipped before the division.
                    if ((y0 <= y) != (y1 <= y) && x0 + (y - y0) / dy * dx < x) winding += dy > 0 ? 1 : -1;
                }
                if (nearest < 1.5) continue;  // the edges' own pixels
                // Each crossing changes the sum by one, so its parity is that of the number of
                // crossings. The remainder is compared with 0 because it is -1 for odd negative
                // sums.
                const bool inside = rule == kFillNonzero ? winding != 0 : winding % 2 != 0;
                ASSERT_EQ(sheet.Pixel(x, y), inside) << "polygon " << round << " at " << x << ' ' << y;
            }
    }
}

TEST(Fill, ThinPartsHaveNoGaps) {
    for (int degrees = 1; degrees < 180; degrees += 7) {
        // The bar is 80 pixels long, centred on (50, 50). The sine is positive for all these
        // angles, so 50 - dy is the upper end.
        const double a = degrees * 3.14159 / 180, dx = 40 * std::cos(a), dy = 40 * std::sin(a);
        // A step of 0.1 pixel at right angles to the bar gives it its thickness, far less than the
        // distance between two rows or columns.
        const double ox = -0.1 * std::sin(a), oy = 0.1 * std::cos(a);
        const AgeSheet sheet = Fill(Lines({{50 - dx, 50 - dy}, {50 + dx, 50 + dy}, {50 + dx + ox, 50 + dy + oy},
                                           {50 - dx + ox, 50 - dy + oy}}, AgeCloseFigure), kFillEvenOdd, 100, 100);
        // Every row has its part, and each part touches the one above.
        int32_t first = 0, last = 99;
        // Visits the whole rows between the two ends. At 8 degrees dy is about 5.57, which gives
        // rows 45 to 54. The first row may lie anywhere, because first and last start as the full
        // width.
        for (auto y = static_cast<int32_t>(std::ceil(50 - dy)); y < static_cast<int32_t>(50 + dy); ++y) {
            int32_t left = 100, right = -1;
            for (int32_t x = 0; x < 100; ++x)
                if (sheet.Pixel(x, y)) {
                    left = std::min(left, x);
                    right = x;
                }
            // Parts that meet only at a corner count as touching: columns 10 to 12 below columns
            // 13 to 15 pass, since 12 >= 13 - 1. An empty row keeps left at 100 and fails unless
            // the part above reached column 99.
            ASSERT_TRUE(left <= last + 1 && right >= first - 1) << degrees << " degrees, row " << y;
            first = left;
            last = right;
        }
    }
}

TEST(Fill, ModesAndFaults) {
    AgeSheet sheet = MakeSheet(30, 30);
    AgeContext context(sheet.Bitmap());
    const AgePath box = Box(5, 5, 20, 20);
    // These two modes succeed without drawing; the check of the extent at the end covers them as
    // well as the faults.
    for (const int32_t mode : {1, 2}) {
        context.fillMode = mode;
        EXPECT_EQ(AgeFillPath(box, context), AGE_SUCCESS);
    }
    testing::internal::CaptureStdout();
    context.fillMode = 4;
    EXPECT_EQ(AgeFillPath(box, context), AGE_BAD_FILL_MODE);
    // Mode 3 hatches, which makes the failure of HatchingPolygon below reach the caller as
    // AGE_SYSTEM_ERROR.
    context.fillMode = 3;
    context.fillRule = 2;
    EXPECT_EQ(AgeFillPath(box, context), AGE_BAD_FILL_STYLE);
    context.fillRule = 0;
    EXPECT_EQ(AgeFillPath(Lines({{1, 1}, {9, 9}}), context), AGE_SYSTEM_ERROR);
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "\nError: DoFillPath entered with an unknown fill mode: 0x04.\n\n"
              "\nError: DoFillPath entered with an unknown fill style: 0x02 at offset 34.\n\n"
              "\nHatchingPolygon returned FALSE.\n\n");
    EXPECT_EQ(Extent(sheet).first.bottom, 0) << "nothing was drawn";
}

TEST(Hatching, LinesOfASquare) {
    const AgeFixed p = kAgeOne;
    const AgeFigures square{Square(0, 100)};
    std::vector<HatchLine> level;
    // The line on the top side belongs to the square and the one on the bottom side, at 100, does
    // not, which leaves 0, 20, 40, 60 and 80.
    for (AgeFixed y = 0; y < 100; y += 20) level.push_back({{0, y * p}, {100 * p, y * p}});
    EXPECT_EQ(Hatch(square, false, {{0, {20 * p}}}), level);

    std::vector<AgeFixed> heights;
    // The distances take turns, beginning with the second: 0 + 30 = 30, + 10 = 40, + 30 = 70, + 10
    // = 80, and the next would be 110, outside the square.
    for (const HatchLine& line : Hatch(square, false, {{0, {10 * p, 30 * p}}})) heights.push_back(line.from.y / p);
    EXPECT_EQ(heights, (std::vector<AgeFixed>{0, 30, 40, 70, 80}));

    // 12867 is a quarter turn cut to whole units, so the lines are upright within a small error.
    // The y of the start is compared with itself, which leaves x as the only difference.
    for (const HatchLine& line : Hatch(square, false, {{12867, {20 * p}}}))
        EXPECT_TRUE(AgeNear(line.from, {line.to.x, line.from.y}, 16));
    const auto slanted = Hatch(square, false, {{6433, {20 * p}}});
    ASSERT_GT(slanted.size(), 5u);
    EXPECT_TRUE(slanted[3].from.x < slanted[3].to.x && slanted[3].from.y > slanted[3].to.y) << "upward to the right";
    // The two angles lie 25736 units apart, half a turn to within one unit. A hatch has no
    // direction, so the lines must agree in order and ends too.
    EXPECT_EQ(Hatch(square, false, {{-6433, {20 * p}}}), Hatch(square, false, {{19303, {20 * p}}}));
    EXPECT_EQ(Hatch(square, false, {{0, {20 * p}}, {12867, {20 * p}}}).size(),
              level.size() + Hatch(square, false, {{12867, {20 * p}}}).size());
    EXPECT_EQ(Hatch(square, false, {{0, {0}}}).size(), 100u) << "no spacing: one pixel";
}

TEST(Hatching, RulesAndCorners) {
    const AgeFixed p = kAgeOne;
    // Nonzero keeps the inner square, which is wound twice, and yields the five lines at 0 to 80.
    // Even-odd makes it a hole: three whole lines and two in two parts, 3 + 2 x 2 = 7.
    const AgeFigures nested{Square(0, 100), Square(30, 70)};
    EXPECT_EQ(Hatch(nested, true, {{0, {20 * p}}}).size(), 5u);
    EXPECT_EQ(Hatch(nested, false, {{0, {20 * p}}}).size(), 7u) << "the lines at 40 and 60 have two parts";
    // The line through the side corners of a diamond runs from one to the other.
    const AgeFigures diamond{{{50 * p, 0}, {100 * p, 50 * p}, {50 * p, 100 * p}, {0, 50 * p}}};
    for (const bool nonzero : {false, true}) {
        const auto lines = Hatch(diamond, nonzero, {{0, {50 * p}}});
        ASSERT_EQ(lines.size(), 2u);
        EXPECT_EQ(lines[1], (HatchLine{{0, 50 * p}, {100 * p, 50 * p}}));
    }
}

TEST(Hatching, UsesThePen) {
    AgeSheet sheet = MakeSheet(60, 60);
    AgeContext context(sheet.Bitmap());
    context.fillMode = 3;
    context.hatches = {{0, {20 * kAgeOne}}};
    context.pen.width = kAgeOne;
    context.rasterOperation = kRopCopy;
    context.dashes.lengths = {4 * kAgeOne, 4 * kAgeOne};
    AgePath path = Box(8, 10, 48, 50);
    Append(path, Box(16, 25, 24, 35));
    ASSERT_EQ(AgeFillPath(path, context), AGE_SUCCESS);
    std::string row;
    for (int32_t x = 0; x < 60; ++x) row += sheet.Pixel(x, 30) ? '#' : '.';
    // Lines are counted from the top of the area, 10 + 20 = 30. The dashes repeat every 8 pixels
    // from column 8, and the one due at column 16 is missing because the inner box is a hole
    // there.
    EXPECT_EQ(row, "........####............####....####....####................");
    // Wide lines end with the area.
    for (const int width : {8, 16}) {
        AgeSheet wide = MakeSheet(60, 60);
        // A bitmap merely describes the pixels of a sheet, and this sheet ends with the round, so
        // the context needs a new one before the next drawing.
        context.bitmap = wide.Bitmap();
        context.dashes.lengths.clear();
        context.pen.width = width * kAgeOne;
        context.hatches = {{6433, {20 * kAgeOne}}, {0, {20 * kAgeOne}}};
        ASSERT_EQ(AgeFillPath(Box(8, 10, 48, 50), context), AGE_SUCCESS);
        EXPECT_EQ(Extent(wide).first, (AgeRect{10, 8, 50, 49}));
    }
    // They are cut there at full width: a small area is a cut-out of a large one.
    context.hatches = {{6433, {20 * kAgeOne}, AgePoint{3 * kAgeOne, 0}}};
    // The hatch above names a point of its own, so the pattern does not shift with the area's
    // corner and the two sheets can be compared. The pen is still 16 pixels wide from the last
    // round.
    AgeSheet small = MakeSheet(60, 60), large = MakeSheet(60, 60);
    for (auto* const drawn : {&small, &large}) {
        context.bitmap = drawn->Bitmap();
        ASSERT_EQ(AgeFillPath(drawn == &small ? Box(8, 10, 48, 50) : Box(-40, -40, 99, 99), context), AGE_SUCCESS);
    }
    // Stays one pixel inside the small box, whose border pixels are subject to the edge rules.
    for (int32_t y = 11; y < 49; ++y)
        for (int32_t x = 9; x < 47; ++x) ASSERT_EQ(small.Pixel(x, y), large.Pixel(x, y)) << x << ", " << y;
}

/*
 * Checks stroking from single pixels up to outlines and dashes. Thin lines are compared with drawn
 * pictures and with a simple line stepper, thick ones with the distance of each pixel from the
 * line. The envelope and dash steps are also called directly, and helpers turn the paths they
 * return into polygons or text that can be compared. Coordinates are pixels in the tests and
 * 1/8192 pixels in the paths.
 */
#include "drawing/engine/tests/pictures.h"

namespace {

// Strokes on a fresh sheet. EXPECT is used because an ASSERT cannot stand in a function that
// returns a value.
std::string Stroke(const AgePath& path, double width, int32_t operation, int32_t columns, int32_t rows) {
    AgeSheet sheet = MakeSheet(columns, rows);
    AgeContext context(sheet.Bitmap());
    context.pen.width = static_cast<AgeFixed>(width * 8192);
    context.rasterOperation = operation;
    EXPECT_EQ(AgeStrokePath(path, context), AGE_SUCCESS);
    return Picture(sheet);
}

/// Outline polygons in pixels, for reading.
std::vector<std::vector<std::pair<double, double>>> Outline(const AgePath& path, const AgeEnvelope& pen) {
    AgePath outline;
    EXPECT_EQ(DoLineEnvelope(path, pen, outline), AGE_SUCCESS);
    // Starts with one polygon so that back() exists for the first point. Every command without a
    // point opens the next one, which leaves an empty polygon at the end for pop_back to remove.
    std::vector<std::vector<std::pair<double, double>>> polygons(1);
    AgePathReader reader(outline, "test");
    while (reader.Next()) {
        if (reader.Command() <= AgeMoveTo)
            polygons.back().emplace_back(static_cast<double>(reader.Point().x) / 8192,
                                         static_cast<double>(reader.Point().y) / 8192);
        else polygons.emplace_back();
    }
    polygons.pop_back();
    return polygons;
}
using Polygon = std::vector<std::pair<double, double>>;

// Writes the dashed path as text, one letter per command with its point behind it. The box of 100
// pixels each way holds all lines of the table below, so nothing is skipped as too far away.
std::string Dashes(const AgePath& path, const AgeDashes& dashes) {
    AgePath dashed;
    EXPECT_EQ(DoDashPath(path, dashes, {-100, -100, 100, 100}, dashed), AGE_SUCCESS);
    std::string text;
    AgePathReader reader(dashed, "test");
    while (reader.Next()) {
        char word[64];
        // Indexed by the command's code. Only codes up to AgeMoveTo carry a point.
        const char* names[] = {"L", "M", "", "", "E", "C"};
        text += names[reader.Command()];
        if (reader.Command() <= AgeMoveTo) {
            std::snprintf(word, sizeof word, "%.2f,%.2f ", static_cast<double>(reader.Point().x) / 8192,
                          static_cast<double>(reader.Point().y) / 8192);
            text += word;
        }
    }
    return text;
}

// Lengths are in pixels and are cut to whole 1/8192: 0.4 becomes 3276.
AgeDashes Pattern(std::initializer_list<double> lengths, bool fitted) {
    AgeDashes dashes;
    for (const double length : lengths) dashes.lengths.push_back(static_cast<AgeFixed>(length * 8192));
    dashes.fitted = fitted;
    return dashes;
}

}  // namespace

TEST(ThinLines, ExactPixels) {
    struct Case {
        const char* name;
        AgePath path;
        const char* picture;
    };
    // The pixel left open is not always the last one: the level line from column 5 to column 2
    // paints 2 to 4 and leaves out its start. In the closing case the line back from (4, 2) goes
    // to (0, 0), where the figure began, and not to the later move at (6, 2).
    const Case cases[] = {
        {"upright, rounded up, last pixel open", Lines({{3.3, 0}, {3.3, 2}}), "....#..\n....#..\n.......\n"},
        {"downward", Lines({{0, 0}, {4, 2}}), "##.....\n..##...\n.......\n"},
        {"upward", Lines({{4, 2}, {0, 0}}), ".#.....\n..##...\n....#..\n"},
        {"diagonal", Lines({{0, 0}, {3, 3}}), "#......\n.#.....\n..#....\n"},
        {"level", Lines({{5, 1}, {2, 1}}), ".......\n..###..\n.......\n"},
        {"a closed point", Lines({{2, 1}}, AgeCloseFigure), ".......\n..#....\n.......\n"},
        {"closes to the figure's first point",
         {1, AgeMoveTo, 0, 0, AgeLineTo, 2 * kAgeOne, 0, AgeMoveTo, 6 * kAgeOne, 2 * kAgeOne, AgeLineTo, 4 * kAgeOne,
          2 * kAgeOne, AgeCloseFigure},
         "##.....\n..##...\n....##.\n"},
        {"outside", Lines({{-9, 0}, {-2, 2}}), ".......\n.......\n.......\n"},
    };
    for (const Case& c : cases) EXPECT_EQ(Stroke(c.path, 1, kRopCopy, 7, 3), c.picture) << c.name;
}

TEST(ThinLines, ClippingNeverMovesAPixel) {
    // The same lines on a sheet that holds them whole, seen through a small region.
    std::mt19937 random(21);
    AgeRegion region;
    // Right and bottom edges are exclusive. The first two rectangles leave rows 12 and 13 open
    // between them, and both touch the third at column 9, so a line can leave the region, enter it
    // again or cross a shared edge.
    region.rects = {{3, 5, 9, 12}, {3, 14, 9, 30}, {9, 2, 20, 25}};
    for (int i = 0; i < 3000; ++i) {
        // Whole numbers from -range / 3 upwards: -30 to 59 across and -23 to 46 down. Lines may
        // start left of or above the sheet but never pass its right or bottom edge.
        const auto number = [&](int range) {
            return static_cast<double>(static_cast<int>(random() % static_cast<unsigned>(range)) - range / 3);
        };
        const AgePath path = Lines({{number(90), number(70)}, {number(90), number(70)}});
        AgeSheet whole = MakeSheet(64, 48, 0), cut = MakeSheet(64, 48, 0);
        AgeContext context(whole.Bitmap());
        context.rasterOperation = kRopCopy;
        // Reference: the textbook stepper, pixel by pixel.
        AgePathReader reader(path, "test");
        reader.Next();
        int64_t x = reader.Point().x / kAgeOne, y = reader.Point().y / kAgeOne;
        reader.Next();
        const int64_t dx = reader.Point().x / kAgeOne - x, dy = reader.Point().y / kAgeOne - y;
        const bool level = std::abs(dy) < std::abs(dx);
        const int64_t major = std::max(std::abs(dx), std::abs(dy)), minor = std::min(std::abs(dx), std::abs(dy));
        // The direction along the shorter axis decides how ties are broken.
        const bool backwards = (level ? dy : dx) < 0;
        // The error starts at -major, grows by 2 * minor per pixel and causes a step when it
        // passes zero. For (0, 0) to (4, 2) it runs -4, 0, 4: the tie at 0 does not step, the 4
        // does and falls back to -4, which gives columns 0 and 1 in row 0, then 2 and 3 in row 1.
        // The loop paints major pixels, so the end point stays open.
        int64_t error = -major;
        // Level and upright lines do not follow the stepper's rule for the open end, so the
        // engine's own unclipped drawing is their reference.
        if (minor > 0)
            for (int64_t k = 0; k < major; ++k) {
                // SetPixel does not check its coordinates.
                if (x >= 0 && x < 64 && y >= 0 && y < 48)
                    SetPixel(whole, static_cast<int32_t>(x), static_cast<int32_t>(y), true);
                error += 2 * minor;
                // Backwards a tie does step, so (4, 2) to (0, 0) paints (4, 2), (3, 1), (2, 1) and
                // (1, 0).
                const bool step = backwards ? error >= 0 : error > 0;
                if (step) error -= 2 * major;
                (level ? x : y) += (level ? dx : dy) < 0 ? -1 : 1;
                if (step) (level ? y : x) += backwards ? -1 : 1;
            }
        else AgeStrokePath(path, context);
        AgeSheet expected = MakeSheet(64, 48);
        for (const AgeRect& r : region.rects)
            for (int32_t py = r.top; py < r.bottom; ++py)
                for (int32_t px = r.left; px < r.right; ++px) SetPixel(expected, px, py, whole.Pixel(px, py));
        // The region is set only now, since the reference for level and upright lines was drawn
        // with the same context and had to be whole.
        context.bitmap = cut.Bitmap();
        context.clipRegion = region;
        ASSERT_EQ(AgeStrokePath(path, context), AGE_SUCCESS);
        ASSERT_EQ(Picture(cut), Picture(expected)) << "line " << i << " by " << dx << ' ' << dy;
    }
}

// The dots widen the painted columns from 2 to 9 to 1 to 11. In the one-pixel diagonal the end
// point (3, 2) stays white.
TEST(ThickLines, LevelLineWithDots) {
    // Rows 4 to 6, columns 2 to 9; dots of 1.5 pixels at both ends.
    EXPECT_EQ(Stroke(Lines({{2, 5}, {10, 5}}), 3, kRopMerge, 13, 8),
              ".............\n.............\n.............\n.............\n"
              ".###########.\n.###########.\n.###########.\n.............\n");
    EXPECT_EQ(Stroke(Lines({{2, 1}, {3, 2}}), 1, kRopMerge, 5, 3), ".....\n..#..\n.....\n") << "a one-pixel diagonal";
}

TEST(ThickLines, StayWithinThePenAndFillIt) {
    std::mt19937 random(22);
    for (int i = 0; i < 400; ++i) {
        const auto number = [&] { return static_cast<double>(random() % 6000) / 100; };
        const double x0 = number(), y0 = number(), x1 = number(), y1 = number();
        // From 2 to 10.99 pixels. At 2 the tolerance below exceeds the half width, so only the
        // white pixels are tested.
        const double width = 2 + static_cast<double>(random() % 900) / 100;
        AgeSheet sheet = MakeSheet(60, 60);
        AgeContext context(sheet.Bitmap());
        context.pen.width = static_cast<AgeFixed>(width * 8192);
        ASSERT_EQ(AgeStrokePath(Lines({{x0, y0}, {x1, y1}}), context), AGE_SUCCESS);
        // The lower bound prevents a division by zero when both ends coincide.
        const double dx = x1 - x0, dy = y1 - y0, square = std::max(dx * dx + dy * dy, 1e-9);
        for (int32_t y = 0; y < 60; ++y)
            for (int32_t x = 0; x < 60; ++x) {
                // Position of the nearest point on the line, 0 at its start and 1 at its end. The
                // clamp gives the ideal shape round ends.
                const double part = std::clamp(((x - x0) * dx + (y - y0) * dy) / square, 0.0, 1.0);
                const double distance = std::hypot(x - x0 - part * dx, y - y0 - part * dy);
                // Pixels near the edge may go either way. With a width of 5 those nearer than 1.4
                // must be black and those farther than 3.6 white.
                if (std::abs(distance - width / 2) <= 1.1) continue;
                ASSERT_EQ(sheet.Pixel(x, y), distance < width / 2) << i << ": " << x << ' ' << y;
            }
    }
}

TEST(ThickLines, LongLinesEndWhereTheyShould) {
    // As a truncated fixed-point number the slope would lead 2.7 pixels astray.
    constexpr int32_t kBottom = 28000;
    for (const double width : {3.0, 20.0}) {
        // Only the last 40 rows are kept, and Pixel still takes rows of the whole sheet. The slope
        // is 30 / 28000 * 8192 = 8.78; cut to 8 it would reach only 27.3 columns instead of 30.
        AgeSheet end = MakeSheet(100, 40, kBottom - 40);
        AgeContext context(end.Bitmap());
        context.pen.width = static_cast<AgeFixed>(width * 8192);
        ASSERT_EQ(AgeStrokePath(Lines({{20, 0}, {50, kBottom}}), context), AGE_SUCCESS);
        int32_t sum = 0, count = 0;
        for (int32_t x = 0; x < 100; ++x)
            if (end.Pixel(x, kBottom - 20)) {
                sum += x;
                ++count;
            }
        // Also keeps the mean below from dividing by zero.
        ASSERT_GT(count, 0);
        EXPECT_NEAR(static_cast<double>(sum) / count, 50, 1.2) << width;
    }
}

TEST(ThickLines, EveryStrokeHasItsFirstDot) {
    // A thin stroke ends where a thick one begins.
    AgeSheet sheet = MakeSheet(40, 40);
    AgeContext context(sheet.Bitmap());
    context.pen.width = 2 * kAgeOne;
    EXPECT_EQ(AgeStrokePath(Lines({{5, 5}, {20, 20}}), context), AGE_SUCCESS);
    context.pen.width = 10 * kAgeOne;
    EXPECT_EQ(AgeStrokePath(Lines({{20, 20}, {30, 20}}), context), AGE_SUCCESS);
    // Four pixels left of the thick line's start, so only its first dot of radius 5 covers it. The
    // thin line passes 2.8 pixels away.
    EXPECT_TRUE(sheet.Pixel(16, 20));
}

TEST(Envelope, CapsAndJoins) {
    AgeEnvelope pen;
    pen.width = 2 * kAgeOne;
    const AgePath line = Lines({{0, 0}, {10, 0}});
    // Half the width to either side of the line. All values are multiples of 1/8192, so doubles
    // can be compared exactly.
    const Polygon quad{{0, -1}, {10, -1}, {10, 1}, {0, 1}};
    EXPECT_EQ(Outline(line, pen), std::vector<Polygon>{quad});
    pen.endCap = 1;
    // The body comes first, then the cap at the end, then the one at the start; each reaches half
    // a width further.
    EXPECT_EQ(Outline(line, pen), (std::vector<Polygon>{quad, {{10, -1}, {11, -1}, {11, 1}, {10, 1}},
                                                         {{0, 1}, {-1, 1}, {-1, -1}, {0, -1}}}));
    pen.endCap = 2;
    EXPECT_EQ(Outline(line, pen)[1], (Polygon{{10, -1}, {11, 0}, {10, 1}}));
    pen.endCap = 0;

    const AgePath corner = Lines({{0, 0}, {10, 0}, {10, 10}});
    // The corner gives two sides and, behind them, the join as third polygon. Any other count is
    // reported as an empty polygon, which is what code 0 must give.
    const auto join = [&](int32_t code, double limit) {
        pen.lineJoin = code;
        pen.miterLimit = static_cast<AgeFixed>(limit * 8192);
        const auto polygons = Outline(corner, pen);
        return polygons.size() == 3 ? polygons[2] : Polygon{};
    };
    // The miter's tip (11, -1) lies 1.414 half widths from the corner. A limit of 1.5 lets it
    // stand, one of 1.2 does not: code 5 then falls back to the bevel and code 2 cuts the tip.
    const Polygon bevel{{10, -1}, {11, 0}, {10, 0}}, miter{{10, -1}, {11, -1}, {11, 0}, {10, 0}};
    EXPECT_EQ(join(1, 5), bevel);
    EXPECT_EQ(join(2, 1.5), miter);
    EXPECT_EQ(join(5, 1.5), miter);
    EXPECT_EQ(join(5, 1.2), bevel);
    const Polygon cut = join(2, 1.2);  // the tip is cut off at 0.986 half-widths
    ASSERT_EQ(cut.size(), 5u);
    // Distance from the corner to the middle of the cut edge. It lies between the bevel's 0.707
    // and the full tip's 1.414.
    EXPECT_NEAR(std::hypot((cut[1].first + cut[2].first) / 2 - 10, (cut[1].second + cut[2].second) / 2), 0.986, 0.01);
    EXPECT_EQ(join(0, 5), Polygon{});
    // 10 + 0.707, where a circle of one half width round the corner meets the diagonal.
    EXPECT_NEAR(join(4, 5)[1].first, 10.707, 0.001);
    const Polygon round = join(3, 5);
    // The last point is left out because it is the corner itself and not on the circle.
    for (size_t i = 0; i + 1 < round.size(); ++i)
        EXPECT_NEAR(std::hypot(round[i].first - 10, round[i].second), 1, 0.01) << i;
}

// Counts polygons: one for each side, join and cap. An open line of one side therefore gives 3.
TEST(Envelope, Figures) {
    AgeEnvelope pen;
    pen.width = 4 * kAgeOne;
    pen.endCap = 1;
    pen.lineJoin = 1;
    const auto count = [&](const AgePath& path) { return Outline(path, pen).size(); };
    EXPECT_EQ(count(Lines({{0, 0}, {50, 0}, {50, 50}, {0, 50}}, AgeCloseFigure)), 8u) << "four sides, four joins";
    EXPECT_EQ(count(Lines({{0, 0}, {9, 0}, {9.4, 0}, {30, 0}})), 3u + 1) << "of two near points one is dropped";
    EXPECT_EQ(count(Lines({{5, 5}, {5, 5}})), 3u) << "a point: one pixel long, with its caps";
    AgePath moved = Lines({{0, 0}, {50, 0}, {50, 50}}, AgeCloseFigure);
    // Inserted behind the path's leading number and in front of its first move.
    moved.insert(moved.begin() + 1, {AgeMoveTo, 7, 7 * kAgeOne});
    EXPECT_EQ(count(moved), 3u + 2 + 2) << "two moves at its start: caps in place of the last join";
    testing::internal::CaptureStdout();
    EXPECT_EQ(count({1, AgeLineTo, 0, 0, AgeLineTo, 90000, 0, AgeEndFigure}), 3u);
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "Encountered aLineTo at start of path--not allowed!\n");

    AgePath outline;
    testing::internal::CaptureStdout();
    pen.endCap = 4;
    EXPECT_EQ(DoLineEnvelope(moved, pen, outline), 6);
    // The cap must be valid again, or its error would be returned before the join is looked at.
    pen.endCap = 0;
    pen.lineJoin = 6;
    EXPECT_EQ(DoLineEnvelope(moved, pen, outline), 7);
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "\nError: DoLineEnvelope entered with an unknown end cap style: 0x04.\n\n"
              "\nError: DoLineEnvelope entered with an unknown line join style: 0x06.\n\n");
}

TEST(Envelope, TinyStepsStayACurve) {
    AgePathBuilder builder;
    constexpr int kSteps = 1000;  // 0.31 pixels each
    for (int i = 0; i <= kSteps; ++i) {
        // Upper half of a circle round (60, 60), from (10, 60) over (60, 10) to (110, 60).
        const double a = 3.14159 * i / kSteps, x = 60 - 50 * std::cos(a), y = 60 - 50 * std::sin(a);
        i == 0 ? builder.MoveTo(x, y) : builder.LineTo(x, y);
    }
    builder.EndFigure();
    AgeSheet sheet = MakeSheet(120, 80);
    AgeContext context(sheet.Bitmap());
    context.pen.width = 12 * kAgeOne;
    EXPECT_EQ(AgeStrokePath(builder.Path(), context), AGE_SUCCESS);
    EXPECT_TRUE(sheet.Pixel(60, 10));
    // If the short steps were dropped, the arc would shrink to a straight stroke along row 60 that
    // covers rows 54 to 66 and blackens this pixel.
    EXPECT_FALSE(sheet.Pixel(60, 58));
}

TEST(Dashes, RunOnAndFitted) {
    struct Case {
        const char* name;
        AgePath path;
        AgeDashes dashes;
        const char* dashed;
    };
    AgeDashes late = Pattern({5, 3}, false);
    late.phase = 14 * kAgeOne;  // one whole pattern, the dash and a third of the gap
    // In the fitted case 20 pixels hold 2.5 patterns of 8 and get three of 6.67, so 5 and 3 shrink
    // to 4.17 and 2.5. In the first case the gap from 5 to 8 passes the corner at 6, where a move
    // is written and the gap goes on. A closed figure comes out with its closing side as a line
    // and an open end.
    const Case cases[] = {
        {"runs on over the corner", Lines({{0, 0}, {6, 0}, {16, 0}}), Pattern({5, 3}, false),
         "M0.00,0.00 L5.00,0.00 M6.00,0.00 M8.00,0.00 L13.00,0.00 M16.00,0.00 E"},
        {"fitted", Lines({{0, 0}, {20, 0}}), Pattern({5, 3}, true),
         "M0.00,0.00 L4.17,0.00 M6.67,0.00 L10.83,0.00 M13.33,0.00 L17.50,0.00 M20.00,0.00 E"},
        {"dots at the ends", Lines({{0, 0}, {0, 10}}), Pattern({0}, true),
         "M0.00,0.00 L0.00,0.50 M0.00,9.50 L0.00,10.00 E"},
        {"too short an entry", Lines({{0, 0}, {20, 0}}), Pattern({5, 0.4}, true), "M0.00,0.00 L20.00,0.00 E"},
        {"no length", Lines({{3, 3}, {3, 3}}), Pattern({5, 3}, true), "M3.00,3.00 L3.00,3.00 E"},
        {"closed", Lines({{0, 0}, {4, 0}, {4, 3}}, AgeCloseFigure), Pattern({100, 3}, false),
         "M0.00,0.00 L4.00,0.00 L4.00,3.00 L0.00,0.00 E"},
        {"starts in the gap", Lines({{0, 0}, {6, 0}}), late, "M0.00,0.00 M2.00,0.00 L6.00,0.00 E"},
        {"whole patterns, less a rounding", Lines({{0, 0}, {16.001, 0}}), Pattern({5, 3}, false),
         "M0.00,0.00 L5.00,0.00 M8.00,0.00 L13.00,0.00 M16.00,0.00 E"},
        {"a line of less than a pixel", Lines({{0, 0}, {0.5, 0}}), Pattern({5, 3}, false), "M0.00,0.00 L0.50,0.00 E"},
        {"nothing but points", Lines({{0, 0}, {6, 0}}), Pattern({0, 0}, true), "M0.00,0.00 L6.00,0.00 E"},
    };
    for (const Case& c : cases) EXPECT_EQ(Dashes(c.path, c.dashes), c.dashed) << c.name;
}

TEST(Dashes, FarPartsAreSkippedWithoutAChangeOfTheRest) {
    for (const bool fitted : {false, true}) {
        const AgeDashes dashes = Pattern({7, 3.3}, fitted);
        // The first line crosses the sheet at (0, 25), halfway along its 80000 columns; the last
        // one ends on it. Dashes there depend on the length of everything skipped before.
        const AgePath path = Lines({{-40000, -30000}, {40000, 30050}, {-9000, 20000}, {50, 40}});
        AgePath all, near;
        ASSERT_EQ(DoDashPath(path, dashes, {-99999, -99999, 99999, 99999}, all), AGE_SUCCESS);
        ASSERT_EQ(DoDashPath(path, dashes, {0, 0, 100, 100}, near), AGE_SUCCESS);
        // Shows that parts were really left out; the pictures below show that the rest kept its
        // place in the pattern.
        EXPECT_LT(near.size(), all.size() / 20);
        const auto draw = [](const AgePath& dashed) {
            AgeSheet sheet = MakeSheet(100, 100);
            AgeContext context(sheet.Bitmap());
            EXPECT_EQ(AgeStrokePath(dashed, context), AGE_SUCCESS);
            return Picture(sheet);
        };
        EXPECT_EQ(draw(near), draw(all));
    }
}

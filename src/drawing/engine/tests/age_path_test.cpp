/*
 * Checks paths on their way from the builder to the flat form that drawing needs: their layout in
 * words, the answers to faulty ones, the mapping to the device, and the flattening of arcs and
 * Bezier curves. Most tests build a path, flatten it with DoFlattenPath and look at single points
 * by their index. This relies on the layout of a flat path: the figure count first, then three
 * words for each point, then the word that ends the figure.
 */
#include <limits>

#include "drawing/engine/age_flatten.h"
#include "drawing/engine/tests/pictures.h"

TEST(AgePath, NamesOfResults) {
    // Codes 6 and 7 have enumerators but are reported as "<not found>", like numbers outside the
    // enumeration.
    const std::pair<int, const char*> cases[] = {{0, "AGE_SUCCESS"},        {1, "AGE_INSUFFICIENT_MEMORY"},
                                                 {2, "AGE_PATH_NOT_FLATTENED"}, {3, "AGE_PATH_HAS_BAD_COMMAND"},
                                                 {4, "AGE_BAD_FILL_STYLE"}, {5, "AGE_BAD_FILL_MODE"},
                                                 {6, "<not found>"},        {7, "<not found>"},
                                                 {8, "AGE_SYSTEM_ERROR"},   {9, "<not found>"},
                                                 {-1, "<not found>"}};
    for (const auto& [code, name] : cases) EXPECT_STREQ(AgeResultName(code), name) << code;
}

TEST(AgePath, CopiesWhatTheFiguresCover) {
    AgePath path = Lines({{1, 2}, {3, 4}});
    // Copied before the stray words are added, since the result must end with the last figure that
    // the count in word 0 announces.
    const AgePath whole = path;
    path.insert(path.end(), {77, 78});  // words behind the last figure
    AgePath copy;
    EXPECT_EQ(DoMergeAndTransformPath(path, copy), AGE_SUCCESS);
    EXPECT_EQ(copy, whole);
}

TEST(AgePath, FaultyCommandsAreToldWithTheirOffset) {
    // The count and two points fill words 0 to 6, so the unknown command 6 is word 7. The reported
    // offset counts four bytes a word: 7 x 4 = 28 = 0x1c.
    const AgePath bad{1, AgeMoveTo, 0, 0, AgeLineTo, 8192, 0, 6};
    // No bitmap is set: the fault in the path is answered before a missing sheet could matter.
    AgeContext context;
    testing::internal::CaptureStdout();
    EXPECT_EQ(AgeFillPath(bad, context), AGE_PATH_HAS_BAD_COMMAND);
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "\nError: DoMergeAndTransformPath entered with an unknown path command: 0x06 at offset 1c.\n\n");
    testing::internal::CaptureStdout();
    EXPECT_EQ(AgeStrokePath(bad, context), AGE_PATH_HAS_BAD_COMMAND);
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "\nError: DoFlattenPath entered with an unknown path command: 0x06 at offset 1c.\n\n");
}

// Cuts one path after every word, and so also in the middle of the operands of each command. The
// count still announces a figure whose end is gone, which must be answered with an error instead
// of a read behind the last word.
TEST(AgePath, EveryCutOffPathEndsInAnAnswer) {
    AgePathBuilder builder;
    builder.MoveTo(1, 1);
    builder.ArcTo(0, 0, 20, 20, 10, 0, 3, 0, 1);
    const double curve[] = {1, 1, 5, 9, 9, 9, 20, 3};
    builder.Bezier(curve);
    builder.CloseFigure();
    AgeSheet sheet = MakeSheet(32, 32);
    AgeContext context(sheet.Bitmap());
    // The refused paths print messages; they are captured to keep them out of the test log, and
    // their text is not compared.
    testing::internal::CaptureStdout();
    for (size_t words = 1; words < builder.Path().size(); ++words) {
        const AgePathView cut = AgePathView(builder.Path()).first(words);
        EXPECT_EQ(AgeFillPath(cut, context), AGE_PATH_HAS_BAD_COMMAND) << words;
        EXPECT_EQ(AgeStrokePath(cut, context), AGE_PATH_HAS_BAD_COMMAND) << words;
    }
    testing::internal::GetCapturedStdout();
    EXPECT_EQ(AgeFillPath({}, context), AGE_SUCCESS);
    // A count of 0 ends the path at once, so the 99 behind it is not taken for a command.
    EXPECT_EQ(AgeStrokePath(AgePath{0, 99}, context), AGE_SUCCESS);
}

// One bad coordinate drops the whole point, and the remaining words form a proper path. The loss
// is remembered: Finite still answers false after later valid calls.
TEST(AgePath, BuilderRefusesWhatIsNoNumber) {
    AgePathBuilder builder;
    builder.MoveTo(0, 0);
    builder.LineTo(std::numeric_limits<double>::quiet_NaN(), 1);
    builder.LineTo(1, std::numeric_limits<double>::infinity());
    builder.EndFigure();
    EXPECT_FALSE(builder.Finite());
    EXPECT_EQ(builder.Path(), (AgePath{1, AgeMoveTo, 0, 0, AgeEndFigure}));
}

TEST(AgeContext, MappingMovesAndScales) {
    AgeContext context;
    // The first two points belong together, (10, 20) and (0, 0), and the extents halve: (110 - 10)
    // x 50 / 100 = 50, and (120 - 20) x 50 / 100 = 50.
    ASSERT_TRUE(AgeSetMapping({{10 * kAgeOne, 20 * kAgeOne}, {0, 0}, {100 * kAgeOne, 100 * kAgeOne},
                               {50 * kAgeOne, 50 * kAgeOne}}, context));
    AgePath flat;
    ASSERT_EQ(AgeFlattenPath(Lines({{10, 20}, {110, 120}}), context, flat), AGE_SUCCESS);
    EXPECT_EQ(flat, Lines({{0, 0}, {50, 50}}));
    // A logical width of 0 would have to be divided by, so the mapping is refused.
    EXPECT_FALSE(AgeSetMapping({{}, {}, {0, kAgeOne}, {kAgeOne, kAgeOne}}, context));
}

TEST(AgeContext, DeviceRectangle) {
    AgeTransform half;
    half.m00 = half.m11 = kAgeFactorOne / 2;
    AgeRect rect{10, 20, 30, 40};
    AgeDeviceRect(rect, half);
    // Halving gives 5, 10, 15, 20, and the result is one pixel larger on each side.
    EXPECT_EQ(rect, (AgeRect{4, 9, 16, 21}));
    AgeRect empty{10, 7, 30, 7};
    AgeDeviceRect(empty, half);
    // Left equals right here, so the rectangle is empty and stays as it was, neither scaled nor
    // widened. Otherwise it would begin to cover pixels.
    EXPECT_EQ(empty, (AgeRect{10, 7, 30, 7}));
}

namespace {

// Flattens a single arc with the default transform. The figure moves to the arc's own start first,
// so a flat arc holds that point twice, at indices 0 and 1.
AgePath FlatArc(double x1, double y1, double x2, double y2, double sx, double sy, double sweep, bool closed) {
    AgePathBuilder builder;
    builder.MoveTo(sx, sy);
    builder.ArcTo(x1, y1, x2, y2, sx, sy, sweep, 0, 1);
    closed ? builder.CloseFigure() : builder.EndFigure();
    AgePath flat;
    EXPECT_EQ(DoFlattenPath(builder.Path(), {}, flat), AGE_SUCCESS);
    return flat;
}

// Leaves out the count and the closing word before dividing. This is right only for paths of one
// figure without curves.
size_t Count(const AgePath& flat) { return (flat.size() - 2) / 3; }
// Point i has its command at word 3i + 1, followed by x and y.
AgePoint PointOf(const AgePath& flat, size_t i) { return {flat[i * 3 + 2], flat[i * 3 + 3]}; }

}  // namespace

TEST(Flatten, StraightPathsStayAsTheyAre) {
    // The coordinates include a fraction, a negative value and one far beyond the usual sheets;
    // all must come through bit for bit.
    const AgePath path = Lines({{1.5, 2}, {300000, -7}});
    AgePath flat;
    EXPECT_EQ(DoFlattenPath(path, {}, flat), AGE_SUCCESS);
    EXPECT_EQ(flat, path);
}

TEST(Flatten, HalfCircle) {
    // The engine's own pi, kAgePi, as a double.
    constexpr double kPi = 25735.0 / 8192;
    const AgePath flat = FlatArc(0, 0, 200, 200, 200, 100, kPi, false);
    // 32 steps stay within the tolerance; the start point comes twice (MoveTo, then the curve's own).
    ASSERT_EQ(Count(flat), 34u);
    EXPECT_EQ(PointOf(flat, 0), PointOf(flat, 1));
    EXPECT_TRUE(AgeNear(PointOf(flat, 33), {0, 100 * kAgeOne}, 200));
    // Index 1 is step 0 of the curve, so index 17 is step 16 of 32, the middle of the arc.
    EXPECT_TRUE(AgeNear(PointOf(flat, 17), {100 * kAgeOne, 0}, 400)) << "counter-clockwise: over the top";
    const AgePath reversed = FlatArc(200, 0, 0, 200, 200, 100, kPi, false);
    EXPECT_TRUE(AgeNear(PointOf(reversed, 17), {100 * kAgeOne, 200 * kAgeOne}, 400)) << "a reversed box turns it";
    // Closing draws the chord; the arc keeps its end.
    EXPECT_EQ(Count(FlatArc(0, 0, 200, 200, 200, 100, kPi, true)), 34u);
}

TEST(Flatten, FullTurns) {
    constexpr double kTurn = 6.283185307179586;
    const AgePath open = FlatArc(0, 0, 200, 200, 200, 100, kTurn, false);
    const AgePath closed = FlatArc(0, 0, 200, 200, 200, 100, kTurn, true);
    // A closed full turn does without its last point, which would repeat the start; the closing
    // command draws that side.
    EXPECT_EQ(Count(closed) + 1, Count(open));
    // Half a pixel more or less makes an ellipse.
    for (const double height : {100.0, 200.4, 202.0}) {
        SCOPED_TRACE(height);
        const AgePath flat = FlatArc(0, 0, 200, height, 200, height / 2, kTurn, true);
        // With a width of 200, a height of 200.4 differs by less than half a pixel and gives
        // radius 100 in both directions, while 202 gives an ellipse with 101.
        const double ry = height == 200.4 ? 100 : height / 2;  // nearly round: a circle of the horizontal radius
        for (size_t i = 0; i < Count(flat); ++i) {
            const double x = static_cast<double>(PointOf(flat, i).x) / 8192 - 100;
            const double y = static_cast<double>(PointOf(flat, i).y) / 8192 - height / 2;
            EXPECT_NEAR(std::hypot(x / 100, y / ry), 1, 0.002) << i;
        }
    }
}

TEST(Flatten, LargeRoundsStayRound) {
    constexpr double kTurn = 6.283185307179586, kRadius = 12000;
    for (const double ry : {kRadius, kRadius / 2}) {
        const AgePath flat = FlatArc(-kRadius, -ry, kRadius, ry, kRadius, 0, kTurn, false);
        double longest = 0, shortest = 1e9;
        for (size_t i = 1; i < Count(flat); ++i) {
            const double x = static_cast<double>(PointOf(flat, i).x) / 8192,
                         y = static_cast<double>(PointOf(flat, i).y) / 8192;
            // Stretching y by kRadius / ry turns the ellipse into a circle, so one distance serves
            // both shapes.
            EXPECT_NEAR(std::hypot(x, y * kRadius / ry), kRadius, 0.01) << i;
            // The side from index 0 to 1 has no length because the start comes twice; it would
            // make shortest 0 and the comparison below impossible to pass.
            if (i == 1) continue;
            const AgePoint last = PointOf(flat, i - 1);
            const double side =
                std::hypot(x - static_cast<double>(last.x) / 8192, y - static_cast<double>(last.y) / 8192);
            longest = std::max(longest, side);
            shortest = std::min(shortest, side);
        }
        // Equal steps of the angle give sides that differ by up to a factor of 2 on an ellipse
        // half as high as wide; the rest is room for rounding.
        EXPECT_LT(longest, shortest * 2.2);
    }
}

// None of these figures has a MoveTo of its own. The flattener has to supply one at the start of
// each curve, or the first side would have no beginning.
TEST(Flatten, CurvesMayBeginAFigure) {
    AgePathBuilder builder;
    for (const double x : {0.0, 300.0}) {
        builder.ArcTo(x, 0, x + 200, 200, x + 200, 100, 1, 0, 1);
        builder.EndFigure();
    }
    const double curve[] = {7, 8, 10, 10, 20, 20, 30, 31};
    builder.Bezier(curve);
    builder.EndFigure();
    AgePath flat;
    ASSERT_EQ(DoFlattenPath(builder.Path(), {}, flat), AGE_SUCCESS);
    std::vector<AgePoint> starts;
    for (AgePathReader reader(flat, "test"); reader.Next();)
        if (reader.Command() == AgeMoveTo) starts.push_back(reader.Point());
    EXPECT_EQ(starts, (std::vector<AgePoint>{{200 * kAgeOne, 100 * kAgeOne}, {500 * kAgeOne, 100 * kAgeOne},
                                             {7 * kAgeOne, 8 * kAgeOne}}));
}

TEST(Flatten, FlatBoxAndTinySteps) {
    // A box without height leaves two points, the MoveTo and one more.
    EXPECT_EQ(Count(FlatArc(0, 5, 10, 5, 10, 5, 3, false)), 2u);
    const AgeArc arc{1, kAgeOne, 0, 0, 100 * kAgeOne, 100 * kAgeOne, {100 * kAgeOne, 50 * kAgeOne}, 4000000000};
    // The bound is 65536 steps and the start, and it must hold even for the huge last value of
    // this arc.
    EXPECT_LE(FlattenEllipse(arc, 1024).size(), 65537u);
}

TEST(Flatten, Beziers) {
    AgePathBuilder builder;
    builder.MoveTo(0, 0);
    const double straight[] = {0, 0, 10, 10, 20, 20, 30, 30};
    builder.Bezier(straight);
    const double bow[] = {30, 30, 30, 130, 130, 130, 130, 30};
    builder.Bezier(bow);
    builder.EndFigure();
    AgePath flat;
    ASSERT_EQ(DoFlattenPath(builder.Path(), {}, flat), AGE_SUCCESS);
    // The control points of the first curve lie on one line, so it becomes a single side, and its
    // end directly follows the MoveTo.
    EXPECT_EQ(PointOf(flat, 1), (AgePoint{30 * kAgeOne, 30 * kAgeOne}));
    EXPECT_EQ(PointOf(flat, Count(flat) - 1), (AgePoint{130 * kAgeOne, 30 * kAgeOne}));
    EXPECT_GT(Count(flat), 6u);
    // A bow's pieces lie on the curve: its top is at 3/4 of the control points' height.
    AgeFixed top = 0;
    for (size_t i = 0; i < Count(flat); ++i) top = std::max(top, PointOf(flat, i).y);
    // In the middle of the curve y is (30 + 3 x 130 + 3 x 130 + 30) / 8 = 105. The exact match
    // requires that a piece ends right there.
    EXPECT_EQ(top, 105 * kAgeOne);
}

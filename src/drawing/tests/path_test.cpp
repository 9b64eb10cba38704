/*
 * Builds paths as flat lists of words and reads them back through the walker, the checker, the
 * length and the bounds. A path is a count of figures followed by commands with their operands,
 * coordinates being stored as the bits of floats. The readers must stay within the words given,
 * whatever the counts inside claim.
 */
#include "drawing/path.h"

#include <gtest/gtest.h>

#include <limits>


namespace {

uint32_t F(float value) { return PathWord(value); }

TEST(Paths, BuiltPathsWalkBackAndMeasure) {
    PathBuilder path;
    path.MoveTo(10, 20);
    path.LineTo(-30, 40);
    path.CloseFigure();
    const PlotPoint curve[] = {{0, 0}, {5, 90}, {10, 0}, {15, 5}};
    path.MoveTo(0, 0);
    path.Bezier(curve);
    path.ArcTo({100, 100, 200, 300}, {200, 200}, 90, 5, 0);
    path.EndFigure();

    std::vector<uint32_t> commands;
    PathWalker walker(path.Words());
    for (PathStep step; walker.Next(step);) commands.push_back(step.command);
    // Closing a figure (5) also ends it, so no 4 stands before the second move.
    EXPECT_EQ(commands, (std::vector<uint32_t>{1, 0, 5, 1, 3, 2, 4}));
    EXPECT_EQ(CheckPath(path.Words()), PathFault::None);
    EXPECT_EQ(GetPathLength(path.Words()), path.Words().size());
    // The 300 comes from the arc's box; no point given has a y above 200.
    EXPECT_EQ(PathBounds(path.Words()), (PlotBox{-30, 0, 200, 300}));
}

TEST(Paths, DamagedPathsAreFoundAndNeverLeft) {
    const float nan = std::numeric_limits<float>::quiet_NaN();
    struct Case {
        const char* name;
        std::vector<uint32_t> words;
        PathFault fault;
        size_t length;
    };
    // The length is 0 when the structure breaks, but a NaN leaves it whole: 1 + 1 + 2 + 1 = 5
    // words. A negative Bezier count is taken as no points.
    for (const Case& c : {
             Case{"no words", {}, PathFault::CutOff, 0},
             Case{"no figures", {0}, PathFault::None, 1},
             Case{"figure without end", {1, 1, F(1), F(2)}, PathFault::CutOff, 0},
             Case{"half a point", {1, 1, F(1)}, PathFault::CutOff, 0},
             Case{"unknown command", {1, 7}, PathFault::UnknownCommand, 0},
             Case{"empty Bezier", {1, 3, 0, 4}, PathFault::None, 4},
             Case{"negative Bezier count", {1, 3, 0xFFFFFFFF, 4}, PathFault::None, 4},
             Case{"huge Bezier count", {1, 3, 0x7FFFFFFF, 4}, PathFault::CutOff, 0},
             Case{"Bezier without count", {1, 3}, PathFault::CutOff, 0},
             Case{"no number", {1, 1, F(1), F(nan), 4}, PathFault::NotFinite, 5},
             Case{"words after the last figure", {1, 4, 99, 99}, PathFault::None, 2},
         }) {
        SCOPED_TRACE(c.name);
        EXPECT_EQ(CheckPath(c.words), c.fault);
        EXPECT_EQ(GetPathLength(c.words), c.length);
        PathBounds(c.words);
    }
}

TEST(Paths, ShowPathNamesTheFaultyWord) {
    EXPECT_EQ(showPath(std::vector<uint32_t>{1, 1, F(1), F(2), 0, F(3), F(4), 5}), 0);
    const std::vector<uint32_t> bad{1, 7};
    EXPECT_EQ(showPath(bad), 3);
    // Offsets are in bytes, so word 1 stands at 04.
    EXPECT_EQ(PathCommandError("showPath", bad, 1),
              "Error: showPath entered with an unknown path command: 0x07 at offset 04.");
    std::vector<uint32_t> late{50};
    // The faulty 9 lands at index 1 + 40 * 3 = 121, behind the words that are looked at.
    for (int i = 0; i < 40; ++i) late.insert(late.end(), {1, 0, 0});
    late.push_back(9);
    EXPECT_EQ(showPath(late), 0) << "only the first 100 words are looked at";
}

}  // namespace

#include "readers/calcomp/calcomp_reader.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

/// A plot of one block, or of several.
std::string Blocks(std::string_view content, size_t size = SIZE_MAX) {
    std::string file = "\x16\x16\r\n";  // what stands between blocks is no part of the plot
    for (size_t at = 0; at < content.size(); at += std::min(size, content.size() - at))
        file += "\x02 " + std::string(content.substr(at, size)) + "@\r\n";
    return file;
}

struct CalcompDrawing : CCalcomFile {
    explicit CalcompDrawing(std::string data) { loaded = LoadData(std::move(data), "test.cc", params); }
    loadParamBlk_t params;
    bool loaded = false;
};

/// "5: 0,0 2.5,-1.5" is a line of pen 5.
std::string Describe(const CalcompDrawing& drawing) {
    std::string text;
    for (_tagPlotNode* node = drawing.Plot().GetPage(0)->firstNode; node; node = node->next) {
        if (!text.empty()) text += " | ";
        if (const PlotTextNode* label = AsText(node)) text += "'" + std::string(label->text) + "'";
        const PlotPathNode* const path = AsPath(node);
        if (!path) continue;
        text += (path->operation == kPlotFill ? "fill " : "") + std::to_string(path->attributes->pen) + ":";
        PathWalker walker(path->Path());
        for (PathStep step; walker.Next(step);)
            if (step.points) {
                char point[40];
                std::snprintf(point, sizeof point, " %g,%g", double{step.Arg(0)}, double{step.Arg(1)} + 0.0);
                text += point;
            }
    }
    return text;
}

// Digits: space 0, ! 1, " 2, # 3, $ 4, % 5. Moves: 8 right and up, F right, D up, with one digit each.
TEST(CalcompReader, DecodesCommands) {
    struct Case { const char* name; std::string content, drawn; };
    for (
        const Case& c : {
            Case{"a move", "\"8%#", "0: 0,0 2.5,-1.5"},
            {"all lengths and signs", "\"0! !! \"7! !!!", "0: 0,0 2048.5,-2049 2016.5,-2016.5"},
            {"a line goes on until another command", "\"F\"D\"#F\"\"F\"", "0: 0,0 1,0 1,-1 | 0: 2,-1 3,-1"},
            {"the pen alone leaves nothing", "\"#\"#", ""},
            {"a new pen is up", "$%F\"\"F\"", "5: 1,0 2,0"},
            {"pens above 95", ".@ ! \"F\"", "64: 0,0 1,0"},
            {"another radix", "')\"B! #", "0: 0,0 5,0"},
            {"a counted line", "$%.5$ #F\"D\"F\"F\"", "4: 1,0 1,-1 2,-1"},
            {"the next one starts where it ended", ".5$ \"F\"D\"\"F\"", "4: 1,0 1,-1 | 4: 1,-1 2,-1"},
            {"a counted area", ".A  # #F\"D\"F\"", "fill 3: 1,0 1,-1 2,-1"},
            {"an area up to its mark", ".L  #F\"D\"F\".1234\"F\"", "fill 3: 1,0 1,-1 2,-1 | 3: 2,-1 3,-1"},
            {"groups hold moves only", ".5$ ).5$ )F\"", ""},
            {"a move left out", ".>  F\"\"F\"", "0: 0,0 1,0"},
            // Every command that draws nothing takes its bytes, or the line behind it would be another.
            {"skipped",
             "!F\"D(\"D($!DD(\"F)D-D+ %DDDDDD+ (  ##+ )DDDD+ $+%.D+(D./DD.BDDDDDDDDDDD.CDDDDDDDDDDDDDDDDDDDDDDDDDDDDDD*\"F\"",
             "0: 0,0 1,0"},
        }) {
        SCOPED_TRACE(c.name);
        for (const size_t size : {SIZE_MAX, size_t{3}, size_t{1}}) {
            const CalcompDrawing drawing(Blocks(c.content, size));
            EXPECT_TRUE(drawing.loaded);
            EXPECT_EQ(Describe(drawing), c.drawn);
        }
    }
}

TEST(CalcompReader, CirclesAndArcsAreRound) {
    // The radius is 1000 steps right of (2000, 2000): 500 plot units.
    const std::string go = "4?0?0";
    struct Case { const char* name; std::string command; size_t points; double sweep; };
    for (const Case& c : {Case{"circle", ",$B/H", 361, 360}, {"finer than there is", "+ (!,!,$B/H", 1441, 360},
                          {"coarse", "+ (! !,$B/H", 9, 360},
                          // Centre 1000 steps to the left; the end above it.
                          {"arc", ",(F A/HF @/H", 91, 90}, {"backwards", ",*F A/HF @/H", 271, 270}}) {
        SCOPED_TRACE(c.name);
        const CalcompDrawing drawing(Blocks(go + c.command));
        const PlotPathNode* const path = AsPath(drawing.Plot().GetPage(0)->firstNode);
        ASSERT_TRUE(path);
        ASSERT_NEAR(static_cast<double>((path->pathLength - 2) / 3), static_cast<double>(c.points), 1);
        const double middle = c.command[0] == ',' && c.sweep < 360 ? 500 : 1000;
        PathWalker walker(path->Path());
        for (PathStep step; walker.Next(step);)
            if (step.points) {
                EXPECT_NEAR(std::hypot(double{step.Arg(0)} - middle, double{step.Arg(1)} + 1000), 500, 0.01);
            }
        // The pen goes on from the centre of a circle, and from the end of an arc.
        const std::string behind = Describe(CalcompDrawing(Blocks(go + c.command + "\"F\"")));
        EXPECT_TRUE(behind.ends_with(c.sweep < 360 ? "0: 500,-1500 501,-1500" : "0: 1000,-1000 1001,-1000")) << behind;
    }
}

TEST(CalcompReader, TextsRunAlongTheirDirection) {
    struct Case { const char* direction; int escapement, height; const char* next; };
    for (const Case& c : {Case{"B! ", 0, 32, " 60,0 61,0"},
                          {"@! ", 900, 32, " 0,-60 1,-60"},
                          {"A! ", 1800, 32, " -60,0 -59,0"},
                          {"C! ", 2700, 32, " 0,60 1,60"},
                          {"4! ! ", 450, 45, " 60,-60 61,-60"}}) {
        SCOPED_TRACE(c.direction);
        const CalcompDrawing drawing(Blocks(std::string("$'&") + c.direction + "%\"Ab\"F\""));
        const PlotTextNode* const text = AsText(drawing.Plot().GetPage(0)->firstNode);
        ASSERT_TRUE(text);
        EXPECT_EQ(text->text, "Ab");
        EXPECT_EQ(text->pen, 7);
        EXPECT_EQ(text->colour, 0u);  // no plotter has a white pen
        EXPECT_EQ(text->font.escapement, c.escapement);
        EXPECT_EQ(text->font.height, c.height);
        EXPECT_NE(Describe(drawing).find(c.next), std::string::npos) << Describe(drawing);
    }
}

TEST(CalcompReader, ThePageHoldsAllThatIsDrawn) {
    // A line up to (36, 36), and back without the pen. Each letter takes a step of 30.
    const std::string line = "\"4!(!(#7!(!(";
    const PlotBox page{0, -36, 36, 0};
    struct Case { const char *name, *content; bool isLarger; };
    for (const Case& c : {Case{"a text beyond the lines", "&B! %\"WW", true},
                          {"the tails of its letters", "&B! %\"gj", true},
                          {"letters narrower than their steps", "&B! %\"ii", false},
                          {"one filled up with blanks", "&B! %&ii    ", false},
                          {"an area beyond the lines", ".A  # #B# D$B# ", true}}) {
        SCOPED_TRACE(c.name);
        const PlotBox found = CalcompDrawing(Blocks(line + c.content)).Plot().GetPage(0)->extents;
        EXPECT_EQ(found.x2 > page.x2 || found.y2 > page.y2, c.isLarger);
        EXPECT_EQ(found == page, !c.isLarger);
        EXPECT_FALSE(CalcompDrawing(Blocks(c.content)).Plot().GetPage(0)->extents.IsEmpty()) << "alone";
    }
}

TEST(CalcompReader, FilesWithoutBlocksAreEmptyAndMissingOnesAreTold) {
    const CalcompDrawing drawing("IN;SP1;");
    EXPECT_TRUE(drawing.loaded);
    EXPECT_EQ(drawing.params.pages, 1);
    EXPECT_EQ(drawing.Plot().status, 5);
    CCalcomFile missing;
    loadParamBlk_t params;
    EXPECT_FALSE(missing.LoadFile("/nowhere/a.cc", params));
    EXPECT_NE(missing.Failure().find("/nowhere/a.cc"), std::string::npos);
}

TEST(CalcompReader, DamagedPlotsEndInAnAnswer) {
    const auto read = [](const std::string& data) {
        const CalcompDrawing drawing(data);
        for (_tagPlotNode* node = drawing.Plot().GetPage(0)->firstNode; node; node = node->next)
            if (const PlotPathNode* path = AsPath(node)) { ASSERT_EQ(CheckPath(path->Path()), PathFault::None); }
    };
    const std::string good = Blocks(
        "$%4?0?0\"8%#,$B/H,*F A/HF @/H&4! ! %$Text.5$ #F\"D\"F\".A  # #F\"D\"F\".L  #F\"D\"F\".1234'_(&#DDDDDD", 20);
    for (size_t i = 0; i < good.size(); ++i) {
        read(good.substr(0, i));
        for (int value = 0; value < 256; ++value) {
            std::string bad = good;
            bad[i] = static_cast<char>(value);
            read(bad);
        }
    }
}

}  // namespace

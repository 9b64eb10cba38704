/*
 * Checks which width, colour, dashes, line end and raster operation a path reaches the target
 * with, given the pen table, the render parameters and the depth of the bitmap. A Setting gathers
 * these inputs; AttributesOf renders paths with it into an AttributeTaker, which records the
 * attributes of strokes and fills and draws nothing. The pen table has to be made with
 * CreateEmptyPenTable before a test changes it, since the changes go into its flags and entries.
 */
#include <gtest/gtest.h>

#include <functional>

#include "readers/core/tests/hand_made_drawing.h"

namespace {

/// Keeps the attributes of the last path instead of drawing.
class AttributeTaker final : public MDC {
public:
    int PrepareTarget() override { return 1; }
    IntPoint MapPoint(float x, float y) const override { return LPtoDP(IntPoint{int(x), int(y)}); }
    using MDC::FillPath;
    using MDC::StrokePath;
    // The using declarations keep the base's other overloads visible, which an override of the
    // same name would hide. Fills and strokes both end in Take, so one list holds them in drawing
    // order.
    int FillPath(const MarkerAttributes& attributes, MDCPath) override { return Take(attributes, true); }
    int StrokePath(const MarkerAttributes& attributes, MDCPath) override { return Take(attributes, false); }
    using MDC::PathToRegion;
    int PathToRegion(MDCPath, std::optional<DeviceRegion>&) override { return 1; }

    std::vector<MarkerAttributes> taken;
    bool filled = false;

private:
    int Take(const MarkerAttributes& attributes, bool fill) {
        // Appended, so that a render of several paths can be checked path by path.
        taken.push_back(attributes);
        filled = fill;
        return 1;
    }
};

struct Setting {
    _tagStructPenSet penSet;
    PlotPathAttributes node = Pen(0x0000FF, 1);
    _tagRenderParams params;
    int depth = 1;
    // Index 2 matches the node.pen = 2 that the tests set; without it the path would look up
    // another entry.
    PenEntry& Entry() { return penSet.pens[2]; }
    // A set flag takes the value from the drawing; clearing it makes the pen's entry count.
    void Without(uint32_t options) { penSet.defaultPen.flags &= ~options; }
};

/// A window of 4 units a pixel on the internal resolution's double.
std::vector<MarkerAttributes> AttributesOf(HandMadeFile& file, Setting& setting) {
    AttributeTaker target;
    target.Attach(std::move(CreateBitmapContext({.width = 100, .height = 100, .bitsPerPixel = setting.depth}).Value()));
    // Only the window, page rectangle and pen table are replaced here, so what a case put into
    // params, such as hairlines, survives. The pen table is passed by pointer and lives in the
    // same setting, which outlasts the render.
    setting.params.window = {0, 0, 400, 400};
    setting.params.pageRect = {0, 0, 100, 100};
    setting.params.penSet = &setting.penSet;
    file.Render(setting.params, target);
    return target.taken;
}

// Stands for a path that didn't reach the target. The width is -1 because 0 is a valid result,
// that of hairlines.
MarkerAttributes None() {
    MarkerAttributes none;
    none.width = -1;
    return none;
}

// The line lies within the window of 400 units, so an empty list means that its pen was left out
// and not that the line was out of sight.
MarkerAttributes AttributesOf(Setting& setting) {
    HandMadeFile file;
    file.Add(LinePath(10, 10, 300, 300), setting.node);
    const auto taken = AttributesOf(file, setting);
    return taken.empty() ? None() : taken[0];
}

}  // namespace

TEST(PathAttributes, FollowTheOptionsOfThePenSet) {
    struct Case {
        const char* name;
        std::function<void(Setting&)> change;
        std::function<int64_t(const MarkerAttributes&)> value;
        int64_t expected;
    };
    const auto width = [](const MarkerAttributes& a) { return a.width; };
    const auto colour = [](const MarkerAttributes& a) { return a.colour; };
    const auto operation = [](const MarkerAttributes& a) { return a.rop2; };
    const auto end = [](const MarkerAttributes& a) { return a.lineEnd; };
    // Packs the count and the first length into one number: 2320 is two lengths of which the first
    // is 320, and 0 is a solid line.
    const auto dashes = [](const MarkerAttributes& a) { return a.dashCount * 1000 + a.dashes[0]; };
    // Captured by value, as the returned function runs after these parameters are gone.
    const auto penStyle = [](int style, float width) {
        return [=](Setting& s) { s.Without(kLineTypeFromDrawing), s.Entry().lineStyle = style, s.node.width = width; };
    };
    const auto penWidth = [](int unit, float value) {
        return [=](Setting& s) { s.Without(kWidthFromDrawing), s.Entry().widthUnit = unit, s.Entry().width = value; };
    };
    // The depth is part of the case, as one mode can become different operations on one bit and in
    // colour: 168 gives 15 or 9, 90 gives 7 or 6.
    const auto merge = [](int mode, int depth) {
        return [=](Setting& s) { s.node.mergeMode = mode, s.depth = depth; };
    };
    for (const Case& c : {
             // Widths are compared in plot units, 40 to the millimetre: 0.1 inch is 2.54 mm or
             // 101.6 units, rounded to 102. Pixels lose their fraction first, so 3.9 counts as 3
             // and gives 12 at 4 units a pixel.
             Case{"width of the drawing", [](Setting&) {}, width, 40},
             Case{"inches", penWidth(0, 0.1f), width, 102},
             Case{"millimetres", penWidth(1, 2), width, 80},
             Case{"tenths of a millimetre", penWidth(2, 20), width, 80},
             Case{"pixels", penWidth(3, 3.9f), width, 12},
             Case{"unscaled", [](Setting& s) { s.penSet.scaleWidths = 0; }, width, 62},
             Case{"at least 15 pixels", [](Setting& s) { s.penSet.minimumWidth = 15; }, width, 61},
             Case{"at most 3 pixels", [](Setting& s) { s.penSet.maximumWidth = 3.5f; }, width, 12},
             Case{"hairlines", [](Setting& s) { s.params.hairlines = true; }, width, 0},
             Case{"colour of the drawing", [](Setting&) {}, colour, 0x0000FF},
             Case{"colour of the pen", [](Setting& s) { s.Without(kColourFromDrawing), s.Entry().colour = 0x123456; },
                  colour, 0x123456},
             Case{"grey", [](Setting& s) { s.depth = 8, s.params.directColour = s.params.greyConversion = true; },
                  colour, 0x4B4B4B},
             Case{"white shade", [](Setting& s) { s.Entry().greyIndex = 16; }, colour, 0xFFFFFF},
             Case{"white shade, black", [](Setting& s) { s.Entry().greyIndex = 16, s.penSet.whiteAsBlack = 1; }, colour,
                  0},
             Case{"opaque", merge(252, 1), operation, 13},
             Case{"transparent", merge(168, 1), operation, 15},
             Case{"transparent in colour", merge(168, 8), operation, 9},
             Case{"inverting", merge(90, 1), operation, 7},
             Case{"inverting in colour", merge(90, 8), operation, 6},
             Case{"binary", merge(9, 1), operation, 9},
             Case{"effect of the pen", [](Setting& s) { s.Without(kMergeFromDrawing), s.Entry().effect = kEffectXor; },
                  operation, 7},
             Case{"solid pen", penStyle(0, 1), dashes, 0},
             Case{"dashed pen", penStyle(1, 1), dashes, 2320},
             Case{"dotted pen", penStyle(2, 0), dashes, 2010},
             Case{"unknown style", penStyle(5, 1), dashes, 0},
             Case{"thin lines have round ends", [](Setting& s) { s.node.lineCap = kEndFlat, s.node.width = 0.5f; }, end,
                  kEndRound},
             Case{"thick ones their own", [](Setting& s) { s.node.lineCap = kEndFlat, s.node.width = 3; }, end,
                  kEndFlat},
             Case{"or the pen's",
                  [](Setting& s) { s.Without(kCapsFromDrawing), s.Entry().endCap = kEndSquare, s.node.width = 3; }, end,
                  kEndSquare},
         }) {
        SCOPED_TRACE(c.name);
        Setting setting;
        CreateEmptyPenTable(setting.penSet);
        setting.node.pen = 2;
        // The change comes last, so that neither the fresh table nor the choice of pen 2 can
        // overwrite it.
        c.change(setting);
        EXPECT_EQ(c.value(AttributesOf(setting)), c.expected);
    }
}

// The pen that isn't drawn is entry 0. Pen 2 still draws, while 300 falls back to entry 0, so
// nothing reaches the target and the -1 of None comes back.
TEST(PathAttributes, PensThatAreNotDrawnAreLeftOut) {
    Setting setting;
    CreateEmptyPenTable(setting.penSet);
    setting.penSet.pens[0].drawn = 0;
    setting.node.pen = 2;
    EXPECT_EQ(AttributesOf(setting).width, 40);
    setting.node.pen = 300;  // taken as pen 0
    EXPECT_EQ(AttributesOf(setting).width, -1);
}

// Type 3 is used three times with new definitions in between, each holding for the paths after it.
// The pattern of 5 mm is 200 units long: first 140 and 60, then 60 and 40 percent of it, which is
// 120 and 80.
TEST(PathAttributes, LineTypesChangeWithinARenderOnly) {
    Setting setting;
    CreateEmptyPenTable(setting.penSet);
    setting.node.hasLineType = 1, setting.node.lineType = 3, setting.node.patternLength = 5,
    setting.node.patternUnit = 1;
    HandMadeFile file;
    file.Add(LinePath(10, 10, 300, 300), setting.node);
    file.Page().AddLineType({3, 2, {60, 40}});
    file.Add(LinePath(10, 10, 300, 300), setting.node);
    file.Page().AddLineType({3, 2, {0, 0}});
    file.Add(LinePath(10, 10, 300, 300), setting.node);
    // The second render must begin with the first pattern again and not with the definition that
    // ended the first render.
    for (int i = 0; i < 2; ++i) {
        const auto taken = AttributesOf(file, setting);
        // Asserted, since the checks below index three entries.
        ASSERT_EQ(taken.size(), 3u);
        EXPECT_EQ(taken[0].dashes[0], 140);
        EXPECT_EQ(taken[0].dashes[1], 60);
        EXPECT_EQ(taken[1].dashes[0], 120);
        EXPECT_EQ(taken[1].dashes[1], 80);
        EXPECT_EQ(taken[2].dashCount, 0) << "a pattern without length is solid";
    }
}

/*
 * Judges halftones by counting pixels instead of comparing whole pictures. A pattern holds one bit
 * per pixel, 1024 in all, and a set bit is ink. The luminance and shade tables come first, then
 * the choice a pen set makes among them, and last the brushes, whose tiles hold colours and are
 * counted pixel by pixel.
 */
#include "drawing/halftones.h"

#include <gtest/gtest.h>

#include <bit>

#include "drawing/pattern_brush.h"
#include "drawing/pen_set.h"

namespace {

int InkOf(const HalftonePattern& pattern) {
    int count = 0;
    for (const uint8_t byte : pattern) count += std::popcount(byte);
    return count;
}

TEST(Halftones, InkFallsEvenlyFromBlackToWhite) {
    for (int kind = 0; kind < 4; ++kind) {
        SCOPED_TRACE(kind);
        const auto patterns = LuminancePatterns(kind);
        EXPECT_EQ(InkOf(patterns[0]), 1024);
        EXPECT_EQ(InkOf(patterns[255]), 0);
        for (size_t grey = 1; grey < 256; ++grey) {
            EXPECT_LE(InkOf(patterns[grey]), InkOf(patterns[grey - 1]));
            // Ink should fall in a straight line: grey 128 wants 1024 * 127 / 255, about 510, and
            // kind 1 gives 512. Kind 0 may stray by up to 32 pixels.
            const double wanted = 1024 * (255 - static_cast<double>(grey)) / 255;
            EXPECT_NEAR(InkOf(patterns[grey]), wanted, kind == 0 ? 32 : 2.5) << grey;
        }
    }
    EXPECT_EQ(InkOf(LuminancePatterns(1)[128]), 512) << "middle grey is an even chessboard";
    for (const int kind : {0, 1})
        for (const bool fine : {false, true}) {
            const auto patterns = ShadePatterns(kind, fine);
            ASSERT_EQ(patterns.size(), fine ? 65u : 17u);
            // Index 4 of 17 has 4 * 1024 / 16 = 256 ink pixels; with 65 patterns a step is 16
            // pixels instead of 64.
            for (size_t i = 0; i < patterns.size(); ++i)
                EXPECT_EQ(InkOf(patterns[i]), static_cast<int>(i * 1024 / (patterns.size() - 1)));
        }
}

TEST(Halftones, ThePenSetChoosesThePatterns) {
    _tagStructPenSet penSet;
    CreateEmptyPenTable(penSet);
    for (const uint8_t fine : {uint8_t{0}, uint8_t{1}}) {
        SCOPED_TRACE(int{fine});
        penSet.fineShades = fine;
        const HalftoneSelection selection(penSet);
        // Levels run against the order of the shade table: 0 is full ink and level 4 leaves 1024 -
        // 4 * 64 = 768, with fine shades too. A level of -1 goes by the colour, and one far above
        // 16 counts as white.
        EXPECT_EQ(InkOf(selection.ForGreyLevel(0, 0)), 1024);
        EXPECT_EQ(InkOf(selection.ForGreyLevel(4, 0)), 768);
        EXPECT_EQ(InkOf(selection.ForGreyLevel(16, 0)), 0);
        EXPECT_EQ(InkOf(selection.ForGreyLevel(-1, 0xFFFFFF)), 0);
        EXPECT_EQ(InkOf(selection.ForGreyLevel(-1, 0xFF)), 1024);
        EXPECT_EQ(InkOf(selection.ForGreyLevel(0x7FFFFFFF, 0)), 0);
    }
    const int kinds[] = {1, 0, 0, 3, 2, 1};
    for (int16_t dither = 0; dither < 6; ++dither) {
        penSet.vectorDither = dither;
        // Comparing addresses proves that the selection points into the shared table of the
        // expected kind, which equal ink counts could not tell.
        EXPECT_EQ(&HalftoneSelection(penSet).ForLuminance(77), &LuminancePatterns(kinds[dither])[77]) << dither;
    }
}

TEST(PatternBrushes, TheGreyOfAColourFindsItsPattern) {
    struct Case {
        const char* name;
        int n;
        ColorRef colour;
        bool solid, useColour, known;
        int white;  // of 1024 pixels; -1 = solid
        ColorRef ink;
    };
    for (const Case& c : {
             Case{"white by its grey", -1, 0xFFFFFF, false, true, true, 1024, 0xFFFFFF},
             Case{"light grey", 0, 0xC8C8C8, false, true, true, 768, 0xC8C8C8},
             Case{"middle grey sums to just below 128", 0, 0x808080, false, true, true, 448, 0x808080},
             Case{"pattern 4 in red", 4, 0xFF, false, true, true, 256, 0xFF},
             Case{"pattern 4 without the colour", 4, 0xFF, false, false, true, 256, 0},
             Case{"pattern 0 without the colour", 0, 0xFF, false, false, true, -1, 0},
             Case{"solid", 4, 0xFF, true, false, true, -1, 0xFF},
             Case{"no such pattern", 17, 0xFF, false, true, false, -1, 0xFF},
             Case{"negative", -2, 0xFF, false, true, false, -1, 0xFF},
         }) {
        SCOPED_TRACE(c.name);
        DeviceBrush brush;
        EXPECT_EQ(CPatternBrush().Create(brush, c.n, c.colour, c.solid, c.useColour), c.known);
        if (c.white < 0) {
            EXPECT_EQ(brush, DeviceBrush::Solid(c.ink));
            continue;
        }
        ASSERT_TRUE(brush.Tile());
        EXPECT_EQ(std::ranges::count(*brush.Tile(), kWhite), c.white);
        // Pixels without ink are white, so a tile with 768 white ones must hold 256 of the ink;
        // white ink fills all 1024.
        EXPECT_EQ(std::ranges::count(*brush.Tile(), c.ink), c.ink == kWhite ? 1024 : 1024 - c.white);
    }
}

}  // namespace

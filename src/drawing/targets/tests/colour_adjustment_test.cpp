/*
 * Tests the colour adjustment on a small 24-bit bitmap, one table row per effect. Each case fills
 * a rectangle with one colour, adjusts the whole bitmap and compares a pixel inside, with one step
 * of tolerance per channel for rounding. A pixel outside the rectangle has to stay exactly white
 * under all the settings.
 */
#include <gtest/gtest.h>

#include <limits>

#include "drawing/targets/colour_adjustment.h"

namespace {

TEST(ColourAdjustment, ChangesBitmapsAsSet) {
    constexpr float kNone = std::numeric_limits<float>::quiet_NaN();
    struct Case { const char* name; ColourSettings settings; ColorRef before, after; };
    // Saturation scales each channel's distance from the largest one, which stays: half of it
    // turns 200, 100, 0 into 200, 150, 100. Intensity acts as a gamma, 255 * (128 / 255) ^ (1 /
    // 2.2) = 186. Contrast 2 squares the distance from the nearer end: 255 * 2 * (64 / 255) ^ 2 =
    // 32.
    for (const Case& c : {
             Case{"neutral", {}, Rgb(12, 200, 77), Rgb(12, 200, 77)},
             Case{"unusable", {kNone, -1, 0, kNone}, Rgb(12, 200, 77), Rgb(12, 200, 77)},
             Case{"red turns towards blue", {.hue = 60}, Rgb(255, 0, 0), Rgb(255, 0, 255)},
             Case{"and back", {.hue = -60}, Rgb(255, 0, 255), Rgb(255, 0, 0)},
             Case{"once around", {.hue = 360}, Rgb(12, 200, 77), Rgb(12, 200, 77)},
             Case{"greys have no hue", {.hue = 77, .saturation = 3}, Rgb(90, 90, 90), Rgb(90, 90, 90)},
             Case{"no saturation", {.saturation = 0}, Rgb(200, 100, 0), Rgb(200, 200, 200)},
             Case{"half of it", {.saturation = 0.5f}, Rgb(200, 100, 0), Rgb(200, 150, 100)},
             Case{"more than all of it", {.saturation = 9}, Rgb(200, 150, 100), Rgb(200, 100, 0)},
             Case{"lighter", {.intensity = 2.2f}, Rgb(128, 128, 128), Rgb(186, 186, 186)},
             Case{"black stays black", {.intensity = 2.2f, .contrast = 2}, Rgb(0, 0, 0), Rgb(0, 0, 0)},
             Case{"white stays white", {.intensity = 2.2f, .contrast = 2}, Rgb(255, 255, 255), Rgb(255, 255, 255)},
             Case{"dark parts get darker", {.contrast = 2}, Rgb(64, 64, 64), Rgb(32, 32, 32)},
             Case{"light parts get lighter", {.contrast = 2}, Rgb(192, 192, 192), Rgb(223, 223, 223)},
         }) {
        SCOPED_TRACE(c.name);
        DeviceContext context = std::move(CreateBitmapContext({.width = 5, .height = 3, .bitsPerPixel = 24}).Value());
        // The rectangle ends before column 4, so (3, 2) is its last pixel and (4, 2) is still
        // paper.
        context.FillSolidRect({1, 0, 4, 3}, c.before);
        AdjustBitmapColors(context, c.settings);
        const ColorRef after = context.GetPixel(3, 2);
        EXPECT_NEAR(RedOf(after), RedOf(c.after), 1);
        EXPECT_NEAR(GreenOf(after), GreenOf(c.after), 1);
        EXPECT_NEAR(BlueOf(after), BlueOf(c.after), 1);
        EXPECT_EQ(context.GetPixel(4, 2), kWhite);
    }
}

}  // namespace

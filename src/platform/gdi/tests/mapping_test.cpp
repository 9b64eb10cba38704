/*
 * Checks the conversion between logical and device units, with expected values that can be worked
 * out by hand from the extents and origins set before them.
 */
#include "platform/gdi/mapping.h"

#include <limits>

#include <gtest/gtest.h>

TEST(Mapping, RoundsPointsToTheNearestPixelHalvesUpwards) {
    Mapping mapping;
    mapping.SetMapMode(MapMode::Anisotropic);
    mapping.SetWindowExt({10, 1016});
    mapping.SetViewportExt({5, -400});
    mapping.SetWindowOrg({3, 0});
    mapping.SetViewportOrg({100, 50});
    struct Case { IntPoint logical, device; };
    // With x halved, 4 lies 0.5 right of the origin and gives 101, while 2 lies 0.5 left and gives
    // 100. The last case leaves the int range when the origin is subtracted.
    for (const Case& c :
         {Case{{3, 0}, {100, 50}}, Case{{4, 1}, {101, 50}}, Case{{2, -1}, {100, 50}}, Case{{1, 1016}, {99, -350}},
          Case{{0, 2}, {99, 49}}, Case{{-2147483647, 2147483647}, {-1073741725, -845465953}}}) {
        SCOPED_TRACE(c.logical.x);
        EXPECT_EQ(mapping.LPtoDP(c.logical), c.device);
    }
    // Sizes ignore origins and the signs of the extents: -5 * 400 / 1016 rounds to -2.
    EXPECT_EQ(mapping.LPtoDP(IntSize{5, -5}), (IntSize{3, -2}));
    EXPECT_EQ(mapping.DPtoLP(IntSize{1, 1}), (IntSize{2, 3}));
}

TEST(Mapping, IsotropicShrinksTheLongerViewportAxis) {
    Mapping mapping;
    mapping.SetMapMode(MapMode::Isotropic);
    mapping.SetWindowExt({1000, 500});
    EXPECT_EQ(mapping.SetViewportExt({300, 300}), (IntSize{1, 1}));
    EXPECT_EQ(mapping.ViewportExt(), (IntSize{300, 150}));
    mapping.SetWindowExt({1000, -2000});
    // Fitting starts from the current 300 by 150: the smaller scale, 150 / 2000, makes the width
    // 75.
    EXPECT_EQ(mapping.ViewportExt(), (IntSize{75, 150}));
    mapping.SetViewportExt({-300, 100});
    EXPECT_EQ(mapping.ViewportExt(), (IntSize{-50, 100}));
    EXPECT_EQ(mapping.LPtoDP(IntPoint{1000, -2000}), (IntPoint{-50, 100}));
}

TEST(Mapping, KeepsItsScaleWhenAnExtentIsZeroOrThePixelMode) {
    Mapping mapping;
    mapping.SetViewportExt({7, 7});
    EXPECT_EQ(mapping.LPtoDP(IntPoint{5, 5}), (IntPoint{5, 5}));
    mapping.SetMapMode(MapMode::Anisotropic);
    // One zero rejects the pair, including the usable 4.
    mapping.SetWindowExt({0, 4});
    EXPECT_EQ(mapping.WindowExt(), (IntSize{1, 1}));
}

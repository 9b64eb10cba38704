/*
 * Draws random scenes with the engine and compares the sheets pixel by pixel. A scene depends only
 * on its seed and scale, so it can be drawn again for each band of a sheet, into a bottom-up
 * bitmap or with a used context, and must give the same picture. The last test feeds extreme
 * numbers to stroking and filling and asks only that the calls return.
 */
#include "drawing/engine/tests/pictures.h"

namespace {

// 333 is no multiple of 8, so the last byte of a row is only partly used. 260 leaves a shorter
// last band for heights of 7, 64 and 100.
constexpr int32_t kWidth = 333, kHeight = 260;

/// Keeps the engine's messages out of the test's output.
struct Quiet {
    Quiet() { testing::internal::CaptureStdout(); }
    ~Quiet() {
        // The capture must be fetched even when nothing failed, since GoogleTest allows only one
        // at a time. As a destructor this also runs when an ASSERT leaves the test early.
        const std::string text = testing::internal::GetCapturedStdout();
        if (testing::Test::HasFailure()) std::fputs(text.c_str(), stdout);
    }
};

/// Some of everything, drawn into one bitmap: all pens, dashes, hatches, curves, fills and raster operations.
void DrawScene(AgeContext& context, unsigned seed, double scale) {
    std::mt19937 random(seed);
    // Gives -0.1 to just under 0.9 of the range. number(400) runs from -40 to nearly 360, so some
    // figures start outside the 333 columns.
    const auto number = [&](double range) { return (static_cast<double>(random() % 10000) / 10000 - 0.1) * range; };
    // Coordinates are divided by the scale that the transform applies, so the scene keeps its size
    // in pixels while the numbers in the path change.
    context.transform.m00 = context.transform.m11 = static_cast<AgeFixed>(scale * kAgeFactorOne);
    for (int i = 0; i < 160; ++i) {
        AgePathBuilder builder;
        double x = number(400) / scale, y = number(330) / scale;
        builder.MoveTo(x, y);
        for (auto k = random() % 6 + 1; k > 0; --k) {
            // About one step in 40 goes up to 900000 pixels away, and the next segment starts from
            // there.
            const double size = (random() % 40 == 0 ? 1e6 : 120) / scale;
            const double x1 = x + number(size), y1 = y + number(size) - size / 3;
            if (random() % 5 == 0) {
                const double r = 40 / scale;
                builder.ArcTo(x - r, y - r, x + r, y + r, x + r, y, random() % 2 ? 6.283185307 : 2.5, 0, 0.5);
            } else if (random() % 5 == 0) {
                const double curve[] = {x, y, x + number(size), y, x1, y1 + number(size), x1, y1};
                builder.Bezier(curve);
            } else {
                random() % 9 == 0 ? builder.MoveTo(x1, y1) : builder.LineTo(x1, y1);
            }
            x = x1;
            y = y1;
        }
        random() % 2 ? builder.EndFigure() : builder.CloseFigure();
        const double widths[] = {0, 1, 1.2, 2.5, 7, 11.7, 12, 30};
        // The first two values stay below 4 and 6, the codes that the envelope tests expect to be
        // refused.
        context.pen = {static_cast<int32_t>(random() % 4), static_cast<int32_t>(random() % 6), 3 * kAgeOne,
                       static_cast<AgeFixed>(widths[random() % 8] * 8192)};
        // One context serves all 160 figures, so the lengths of the previous one must go first.
        context.dashes.lengths.clear();
        context.dashes.fitted = random() % 2 != 0;
        // No dashes in 6 of 10 cases (1/2 + 1/2 * 1/5), otherwise one to four lengths of up to
        // 99999 / 8192 = 12.2.
        for (auto n = random() % 2 * (random() % 5); n > 0; --n)
            context.dashes.lengths.push_back(static_cast<AgeFixed>(random() % 100000));
        context.rasterOperation = static_cast<int32_t>(random() % 3 ? 13 : random() % 16 + 1);
        context.pattern = random() % 2 ? SolidAgeTile() : NoiseTile(static_cast<unsigned>(random()));
        context.fillRule = static_cast<int32_t>(random() % 2);
        context.fillMode = random() % 2 ? 3 : 0;
        context.hatches = {
            {static_cast<AgeFixed>(random() % 60000) - 30000, {static_cast<AgeFixed>(random() % 200000)}}};
        context.clipRectangleInForce = random() % 3 == 0;
        context.clipRectangle = {static_cast<int32_t>(50 / scale), static_cast<int32_t>(60 / scale),
                                 static_cast<int32_t>(200 / scale), static_cast<int32_t>(250 / scale)};
        const bool fill = random() % 3 == 0;
        const AgeResult result = fill ? AgeFillPath(builder.Path(), context) : AgeStrokePath(builder.Path(), context);
        // Hatching answers so for figures without an inside.
        ASSERT_TRUE(result == AGE_SUCCESS || (fill && result == AGE_SYSTEM_ERROR)) << result;
    }
}

// Draws the whole scene once per band and joins the pictures from top to bottom. With bottomUp it
// returns after the first band, so bandHeight must then be kHeight.
std::string DrawInBands(int32_t bandHeight, unsigned seed, double scale, bool bottomUp = false) {
    std::string picture;
    for (int32_t top = 0; top < kHeight; top += bandHeight) {
        AgeSheet band = MakeSheet(kWidth, std::min(bandHeight, kHeight - top), top);
        AgeBitmap bitmap = band.Bitmap();
        if (bottomUp) {
            // The first row moves to the last one in memory before the step changes its sign,
            // because the offset needs the old step.
            bitmap.firstRow += bitmap.rowStep * (bitmap.Height() - 1);
            bitmap.rowStep = -bitmap.rowStep;
        }
        AgeContext context(bitmap);
        DrawScene(context, seed, scale);
        if (bottomUp) {
            AgeSheet turned = MakeSheet(kWidth, kHeight);
            // The rows now lie upside down in the band's memory and are put back in order before
            // the comparison.
            for (int32_t y = 0; y < kHeight; ++y) std::ranges::copy(band.Row(kHeight - 1 - y), turned.Row(y).begin());
            return Picture(turned);
        }
        picture += Picture(band);
    }
    return picture;
}

}  // namespace

TEST(Sheet, EveryBandHeightGivesTheSameSheet) {
    const Quiet quiet;
    for (unsigned seed = 1; seed <= 12; ++seed) {
        const double scale = seed % 2 ? 1 : 0.39;
        const std::string whole = DrawInBands(kHeight, seed, scale);
        for (const int32_t height : {1, 7, 64, 100}) {
            // Bands of one row mean 260 drawings of the scene, so only three seeds do this.
            if (height == 1 && seed > 3) continue;
            // Compared with == inside ASSERT_TRUE, because ASSERT_EQ would print two pictures of
            // 86840 characters each.
            ASSERT_TRUE(DrawInBands(height, seed, scale) == whole) << "seed " << seed << ", bands of " << height;
        }
        ASSERT_TRUE(DrawInBands(kHeight, seed, scale, true) == whole) << "bottom-up, seed " << seed;
    }
}

TEST(Sheet, DrawingAgainGivesTheSamePixels) {
    const Quiet quiet;
    AgeSheet first = MakeSheet(kWidth, kHeight), second = MakeSheet(kWidth, kHeight);
    AgeContext context(first.Bitmap());
    DrawScene(context, 5, 1);
    // Only the bitmap is replaced: whatever the first drawing left in the context must not change
    // the second.
    context.bitmap = second.Bitmap();
    DrawScene(context, 5, 1);
    EXPECT_TRUE(Picture(first) == Picture(second));
}

TEST(Sheet, FarCoordinatesAndWildValuesEndSoon) {
    AgeSheet sheet = MakeSheet(200, 200);
    std::mt19937_64 random(41);
    const auto number = [&]() -> double {
        // 1e300 is beyond every integer type, and 1e-9 is far below the fixed-point step of
        // 1/8192.
        const double values[] = {0, 1, -1, 100, 5000, 3e5, -3e5, 1e9, -1e9, 1e300, -1e300, 1e-9};
        return values[random() % std::size(values)];
    };
    const Quiet quiet;
    for (int i = 0; i < 600; ++i) {
        AgePathBuilder builder;
        builder.MoveTo(number(), number());
        for (int k = 0; k < 3; ++k) builder.LineTo(number(), number());
        if (i % 4 == 0)
            builder.ArcTo(number(), number(), number(), number(), number(), number(), number(), number(), number());
        const double curve[] = {number(), number(), number(), number(), number(), number(), number(), number()};
        if (i % 64 == 0) builder.Bezier(curve);
        builder.CloseFigure();
        AgeContext context(sheet.Bitmap());
        // Shifting 64 random bits right by 0 to 63 places gives values of every magnitude, not
        // just huge ones.
        context.pen = {i % 4, i % 6, random() % 2 ? kAgeOne * 4 : static_cast<AgeFixed>(random()),
                       random() % 2 ? kAgeOne * static_cast<AgeFixed>(random() % 20)
                                    : static_cast<AgeFixed>(random() >> random() % 64)};
        for (uint64_t n = random() % 4; n > 0; --n)
            context.dashes.lengths.push_back(static_cast<AgeFixed>(random() >> random() % 64));
        context.dashes.fitted = random() % 2 != 0;
        context.dashes.phase = static_cast<AgeFixed>(random() >> random() % 64);
        context.rasterOperation = random() % 2 ? 13 : static_cast<int32_t>(random() % 16 + 1);
        context.fillMode = random() % 2 ? 3 : 0;
        context.hatches = {{static_cast<AgeFixed>(random()), {static_cast<AgeFixed>(random() >> random() % 64)}}};
        // Reaches past the 200 x 200 sheet on three sides.
        context.clipRectangle = {-5, 3, 70000, 300};
        context.clipRectangleInForce = random() % 4 == 0;
        (void)AgeStrokePath(builder.Path(), context);
        (void)AgeFillPath(builder.Path(), context);
    }
}

/*
 * Checks the bitmap transforms against formulas that say, for each target pixel, which source
 * pixels decide it. Sources are mostly random noise in sizes around the byte limits, so a wrong
 * shift or a lost edge shows up. Further tests cover targets larger than the picture and scaling
 * to arbitrary sizes.
 */
#include "drawing/engine/age_transforms.h"

#include "drawing/engine/tests/pictures.h"

namespace {

/// The target must hold at (x, y) what `expected` says.
template <class Expected>
void ExpectPixels(const AgeSheet& sheet, Expected&& expected) {
    // Stops at the first wrong pixel, as the largest sheet has 318000. The ASSERT leaves only this
    // helper, and the calling test goes on.
    for (int32_t y = 0; y < sheet.Height(); ++y)
        for (int32_t x = 0; x < sheet.Width(); ++x)
            ASSERT_EQ(sheet.Pixel(x, y), expected(x, y)) << "pixel " << x << ", " << y;
}

// Widths just below, at and above multiples of 8 and 64, where whole bytes or words give way to a
// rest.
constexpr std::pair<int32_t, int32_t> kSizes[] = {{1, 1},  {3, 2},   {8, 8},    {9, 17},
                                                  {64, 5}, {65, 64}, {131, 77}, {600, 530}};

}  // namespace

TEST(Transforms, TurnsAndMirrors) {
    for (const auto& [w, h] : kSizes) {
        SCOPED_TRACE(testing::Message() << w << " x " << h);
        // Plain copies that the lambdas can capture even where a compiler does not accept
        // structured bindings.
        const int32_t width = w, height = h;
        const AgeSheet source = NoiseSheet(width, height, 11);
        AgeSheet same = MakeSheet(width, height), turned = MakeSheet(height, width);
        RotateBitsQuarter(source.Bitmap(), turned.Bitmap());
        // The top right source pixel lands at the top left, a turn to the left. The opposite turn
        // below brings the bottom left pixel there.
        ExpectPixels(turned, [&](int32_t x, int32_t y) { return source.Pixel(width - 1 - y, x); });
        // The target still holds the previous picture, so white pixels have to be written as well
        // as black ones.
        RotateBitsQuarterBack(source.Bitmap(), turned.Bitmap());
        ExpectPixels(turned, [&](int32_t x, int32_t y) { return source.Pixel(y, height - 1 - x); });
        RotateBitsHalf(source.Bitmap(), same.Bitmap());
        ExpectPixels(same, [&](int32_t x, int32_t y) { return source.Pixel(width - 1 - x, height - 1 - y); });
        CopyRows(source.Bitmap(), same.Bitmap());
        MirrorBitsHorizontally(same.Bitmap());
        ExpectPixels(same, [&](int32_t x, int32_t y) { return source.Pixel(width - 1 - x, y); });
        FlipRowsVertically(same.Bitmap());
        InvertBits(same.Bitmap());
        // Mirroring, flipping and inverting work in place, one on the result of the other, so the
        // formula contains all three.
        ExpectPixels(same, [&](int32_t x, int32_t y) { return !source.Pixel(width - 1 - x, height - 1 - y); });
    }
}

TEST(Transforms, EnlargesAndReducesWithoutLosingEdges) {
    for (const auto& [w, h] : kSizes) {
        const int32_t width = w, height = h;
        const AgeSheet source = NoiseSheet(width, height, 12);
        for (const int factor : {2, 3, 4}) {
            SCOPED_TRACE(testing::Message() << width << " x " << height << " by " << factor);
            AgeSheet large = MakeSheet(width * factor, height * factor);
            ExpandBits(source.Bitmap(), large.Bitmap(), factor);
            ExpectPixels(large, [&](int32_t x, int32_t y) { return source.Pixel(x / factor, y / factor); });
            if (factor == 3) continue;
            // Rounded up, so that a partly filled block at the edge keeps its pixel: a width of 9
            // by 4 gives 3, the last made from column 8 alone.
            AgeSheet small = MakeSheet((width + factor - 1) / factor, (height + factor - 1) / factor);
            ReduceBits(source.Bitmap(), small.Bitmap(), factor);
            // A reduced pixel is black when at least one pixel of its block is.
            ExpectPixels(small, [&](int32_t x, int32_t y) {
                for (int32_t sy = y * factor; sy < std::min(height, y * factor + factor); ++sy)
                    for (int32_t sx = x * factor; sx < std::min(width, x * factor + factor); ++sx)
                        if (source.Pixel(sx, sy)) return true;
                return false;
            });
        }
    }
}

TEST(Transforms, ALargerTargetIsWhiteAroundThePicture) {
    AgeSheet source = MakeSheet(11, 5);
    InvertBits(source.Bitmap());  // the bits behind the last column are black, too
    using Change = void (*)(const AgeBitmap&, const AgeBitmap&);
    // Each change with the size its picture has in the 60 x 20 target.
    const std::tuple<Change, int32_t, int32_t> cases[] = {
        {CopyRows, 11, 5}, {RotateBitsHalf, 11, 5}, {RotateBitsQuarter, 5, 11}, {RotateBitsQuarterBack, 5, 11},
        {[](const AgeBitmap& from, const AgeBitmap& to) { ExpandBits(from, to, 3); }, 33, 15}};
    for (const auto& [change, w, h] : cases) {
        SCOPED_TRACE(testing::Message() << w << " x " << h);
        const int32_t width = w, height = h;
        // Starts as noise, so the surroundings are white only if the change clears them. Spare
        // source bits copied along would show as black columns right of the picture.
        AgeSheet target = NoiseSheet(60, 20, 14);
        change(source.Bitmap(), target.Bitmap());
        ExpectPixels(target, [&](int32_t x, int32_t y) { return x < width && y < height; });
    }
}

TEST(Transforms, ScalesToAnySize) {
    const AgeSheet source = NoiseSheet(97, 61, 13);
    for (const auto& [w, h] : {std::pair{97, 61}, {40, 20}, {300, 200}, {33, 150}, {210, 7}, {1, 1}}) {
        SCOPED_TRACE(testing::Message() << w << " x " << h);
        AgeSheet target = MakeSheet(w, h), expected = MakeSheet(w, h);
        // Where a source pixel goes on each axis, with 16 fraction bits.
        const auto reaches = [](int32_t from, int32_t to, int32_t size, int32_t newSize) {
            // When enlarging, each target pixel fetches one source pixel; otherwise each source
            // pixel goes to one target pixel. From 97 to 40 the step is (40 << 16) / 97 = 27025,
            // so columns 0 to 2 go to 0 and column 3 to 1.
            return size < newSize ? (int64_t{to} * ((int64_t{size} << 16) / newSize) >> 16) == from
                                  : (int64_t{from} * ((int64_t{newSize} << 16) / size) >> 16) == to;
        };
        // The axes are independent, so 33 x 150 shrinks one and stretches the other. Several
        // source pixels may meet in one target pixel, and one black one is enough.
        for (int32_t y = 0; y < h; ++y)
            for (int32_t x = 0; x < w; ++x)
                for (int32_t sy = 0; sy < 61; ++sy)
                    for (int32_t sx = 0; reaches(sy, y, 61, h) && sx < 97; ++sx)
                        if (reaches(sx, x, 97, w) && source.Pixel(sx, sy)) SetPixel(expected, x, y, true);
        ScaleMonoBitmap(source.Bitmap(), target.Bitmap());
        EXPECT_EQ(Picture(target), Picture(expected));
    }
}

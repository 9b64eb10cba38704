/*
 * Tests the reduction of greys and colours to one- and two-bit pixels, mostly by the share of ink,
 * since the exact dots depend on the method. InkShare measures that share and Ramp supplies a
 * picture with changing greys. Exact comparisons are kept for results that have to be unique: pure
 * black and white, strips against the whole, and inputs that must stay untouched.
 */
#include "drawing/targets/dither.h"

#include <bit>
#include <cmath>

#include <gtest/gtest.h>

#include "drawing/targets/bitmap_layout.h"
#include "drawing/targets/scaling.h"

namespace {

using Bytes = std::vector<uint8_t>;

// A set bit counts as ink. The padding at the end of a row is left out, as it would distort the
// share for widths such as 201.
double InkShare(const Bytes& bits, int width, int height) {
    int64_t ink = 0;
    for (int y = 0; y < height; ++y)
        ink += CountInk(bits.data() + BitmapRowBytes(width, 1, true) * static_cast<size_t>(y), 0,
                        static_cast<size_t>(width));
    return static_cast<double>(ink) / width / height;
}

Bytes Ramp(int width, int height) {
    Bytes greys(BitmapRowBytes(width, 8, true) * static_cast<size_t>(height));
    for (size_t i = 0; i < greys.size(); ++i) greys[i] = static_cast<uint8_t>(i * 255 / greys.size());
    return greys;
}

}  // namespace

TEST(Dither, ToneTableFollowsTheContrast) {
    EXPECT_EQ(PrepareToneTable(50)[77], 77);
    // Above 50 the table lightens, below 50 it darkens: 70 maps 64 to 128, and 30 maps 128 back to
    // 64. Black and white stay fixed at any contrast tested.
    EXPECT_EQ(PrepareToneTable(70)[64], 128);
    EXPECT_EQ(PrepareToneTable(30)[128], 64);
    for (const int contrast : {1, 30, 70, 100}) {
        EXPECT_EQ(PrepareToneTable(contrast)[0], 0);
        EXPECT_EQ(PrepareToneTable(contrast)[255], 255);
    }
}

TEST(Dither, GreyStripsKeepTheirTone) {
    constexpr int kWidth = 201, kRows = 100;
    for (const int method : {kDitherDiffusion, kDitherBayer, kDitherCluster})
        for (const int grey : {0, 60, 128, 200, 255}) {
            SCOPED_TRACE(testing::Message() << "method " << method << ", grey " << grey);
            Bytes strip(BitmapRowBytes(kWidth, 8, true) * kRows, static_cast<uint8_t>(grey));
            Bytes out(BitmapRowBytes(kWidth, 1, true) * kRows);
            GrayToMonoDither(out.data(), kWidth, kRows, strip.data(), 0, method, nullptr);
            // Diffusion lightens the greys by a gamma of 1.35, the ordered methods take them as
            // they are. For grey 128 that means about 0.40 of ink against 0.50.
            const double tone = method == kDitherDiffusion ? std::pow(grey / 255.0, 1 / 1.35) : grey / 255.0;
            // Black at the matrix entry 0 stays white in an ordered dither.
            EXPECT_NEAR(InkShare(out, kWidth, kRows), 1 - tone, method == kDitherDiffusion ? 0.01 : 0.02);
        }
}

TEST(Dither, StripsContinueEachOther) {
    constexpr int kWidth = 37, kRows = 40;
    const Bytes whole = Ramp(kWidth, kRows);
    // The cuts include odd heights and one of a full 8 rows, so that strips also begin in the
    // middle of a repeating pattern.
    for (const int cut : {1, 8, 13})
        for (const int kind : {0, 1, 2}) {
            const auto reduce = [&](uint8_t* out, int from, int rows, int phase, DitherState* state) {
                const int greyWidth = kind ? (kWidth + 1) / 2 : kWidth;
                uint8_t* strip =
                    const_cast<uint8_t*>(whole.data()) + BitmapRowBytes(greyWidth, 8, true) * static_cast<size_t>(from);
                out += BitmapRowBytes(kWidth, 1, true) * static_cast<size_t>(from * (kind ? 2 : 1));
                if (kind == 0) GrayToMonoDither(out, kWidth, rows, strip, phase, 1, state);
                if (kind == 1) GrayToCellDither(out, kWidth, rows, strip, phase, 1, state);
                if (kind == 2) GrayTo2BitDither(out, kWidth, rows, strip, phase, 1, state);
            };
            Bytes once(BitmapRowBytes(kWidth, 1, true) * kRows * 2), parts = once;
            reduce(once.data(), 0, kRows, 0, nullptr);
            DitherState state;
            // The strip at the end of the memory is done first. The second one gets the number of
            // rows already done as its phase, and the state carries over what the first left
            // behind; without either the dots would break at the seam.
            reduce(parts.data(), kRows - cut, cut, 0, &state);
            reduce(parts.data(), 0, kRows - cut, cut, &state);
            EXPECT_EQ(once, parts) << "kind " << kind << ", cut " << cut;
        }
}

TEST(Dither, CellsAndTwoBitPixels) {
    for (const int method : {kDitherDiffusion, kDitherBayer, kDitherCluster}) {
        // A cell is two dots wide and high, so 7 columns need 4 greys per row, and 8 grey rows
        // give 16 rows of dots.
        Bytes greys(4 * 8, 0), out(4 * 16);
        GrayToCellDither(out.data(), 7, 8, greys.data(), 0, method, nullptr);
        EXPECT_EQ(InkShare(out, 7, 16), 1) << method;
        greys.assign(greys.size(), 255);
        GrayToCellDither(out.data(), 7, 8, greys.data(), 0, method, nullptr);
        // Measured over 32 columns, the whole padded row, so ink left over from the black run
        // would show even beyond column 7.
        EXPECT_EQ(InkShare(out, 32, 16), 0) << method;
    }
    // Multiples of 85 hit the four levels exactly and need no dithering. The result overwrites the
    // greys: 0, 85, 170, 255 become 00, 01, 10, 11 in the first byte, and the fifth pixel opens
    // the next.
    Bytes greys{0, 85, 170, 255, 255};
    GrayTo2BitDither(greys.data(), 5, 1, greys.data(), 0, kDitherBayer, nullptr);
    EXPECT_EQ(greys[0], 0b00011011);
    EXPECT_EQ(greys[1], 0b11000000);
}

TEST(ScaleBitmap, KeepsToneAtEveryDepthAndSize) {
    constexpr int kWidth = 96, kHeight = 64;
    const PaletteEntry palette16[16] = {{64, 64, 64, 0}}, paper[2] = {{255, 255, 255, 0}, {0, 0, 0, 0}};
    std::vector<PaletteEntry> greys(256, PaletteEntry{64, 64, 64, 0});
    for (const int depth : {1, 4, 8, 24})
        for (const int width : {24, 40, 96, 120, 300})
            for (const int method : {1, 2, 3}) {
                SCOPED_TRACE(testing::Message() << depth << " bits to " << width << ", method " << method);
                // Grey 64; as one bit three pixels of four are black.
                Bytes source(BitmapRowBytes(kWidth, depth, true) * kHeight, depth == 1 ? 0xEE : depth == 24 ? 64 : 0);
                if (depth == 1)
                    for (size_t i = 0; i < source.size(); ++i)
                        source[i] = std::rotr(source[i], static_cast<int>(i / 12));
                DitherScale scale{.targetWidth = width, .targetHeight = width * 2 / 3, .source = source.data(),
                                  .bitsPerPixel = depth, .left = 0, .top = 0, .width = kWidth, .height = kHeight,
                                  .sourceWidth = kWidth, .sourceHeight = kHeight, .method = method};
                if (depth == 1) scale.palette = paper;
                if (depth == 4) scale.palette = palette16;
                if (depth == 8) scale.palette = greys;
                Bytes out(BitmapRowBytes(width, 1, true) * static_cast<size_t>(scale.targetHeight));
                ScaleBitmap(out.data(), scale);
                EXPECT_NEAR(InkShare(out, width, scale.targetHeight), 0.75, 0.03);
            }
    // A thumbnail of a large scan: sums of 500 x 500 colours.
    const Bytes light(BitmapRowBytes(2000, 24, true) * 1000, 250);
    Bytes thumbnail(4 * 2);
    // Each target pixel gathers 250,000 source pixels, which makes 62,500,000 per channel; an
    // overflow would show as ink in a picture that is nearly white.
    ScaleBitmap(thumbnail.data(), {.targetWidth = 4, .targetHeight = 2, .source = light.data(), .bitsPerPixel = 24,
                                   .width = 2000, .height = 1000, .sourceWidth = 2000, .sourceHeight = 1000});
    EXPECT_EQ(InkShare(thumbnail, 4, 2), 0);

    // Colours lie red first: red is lighter than blue.
    for (const size_t channel : {0, 2}) {
        Bytes colour(3 * 64 * 64);
        // A row of 64 pixels takes 192 bytes and needs no padding, so steps of 3 stay on the same
        // channel throughout.
        for (size_t i = channel; i < colour.size(); i += 3) colour[i] = 255;
        Bytes out(8 * 64);
        ScaleBitmap(out.data(), {.targetWidth = 64, .targetHeight = 64, .source = colour.data(), .bitsPerPixel = 24,
                                 .width = 64, .height = 64, .sourceWidth = 64, .sourceHeight = 64});
        // Red alone gives a grey of about 0.3 and blue about 0.11; ink is the rest.
        EXPECT_NEAR(InkShare(out, 64, 64), channel == 0 ? 0.7 : 0.89, 0.03);
    }

    Bytes untouched{9};
    // 16 bits per pixel isn't supported here, and the target has to keep its byte.
    ScaleBitmap(untouched.data(), {.targetWidth = 1, .targetHeight = 1, .source = untouched.data(), .bitsPerPixel = 16,
                                   .width = 1, .height = 1, .sourceWidth = 1, .sourceHeight = 1});
    EXPECT_EQ(untouched[0], 9);
}

TEST(ReduceMono, ThinLinesStayAndTonesToo) {
    constexpr int kSize = 240;
    const size_t stride = BitmapRowBytes(kSize, 1, true);
    for (const int factor : {2, 3, 4}) {
        const int size = kSize / factor;
        const size_t outStride = BitmapRowBytes(size, 1, true);
        const auto reduce = [&](const Bytes& source) {
            Bytes out(outStride * static_cast<size_t>(size));
            ReduceMonoByFactor(factor, source.data(), static_cast<ptrdiff_t>(stride), kSize, kSize, out.data(),
                               static_cast<ptrdiff_t>(outStride), size, size);
            return InkShare(out, size, size);
        };
        Bytes half(stride * kSize);
        for (size_t y = 0; y < kSize; ++y)
            std::fill_n(half.begin() + static_cast<ptrdiff_t>(y * stride), stride, y % 2 ? 0xAA : 0x55);
        EXPECT_NEAR(reduce(half), 0.5, factor == 2 ? 0.15 : 0.06) << factor;
        EXPECT_EQ(reduce(Bytes(stride * kSize)), 0);
        EXPECT_EQ(reduce(Bytes(stride * kSize, 0xFF)), 1);
    }
    // Two dots of four are ink.
    const Bytes cell{0xC0, 0, 0, 0, 0, 0, 0, 0};
    uint8_t out = 0;
    // The first block of 2 x 2 has two black dots above two white ones, and half is enough for
    // ink. The target is 8 pixels wide, so the single byte holds its whole row.
    ReduceMonoByFactor(2, cell.data(), 4, 32, 2, &out, 1, 8, 1);
    EXPECT_EQ(out, 0x80);
}

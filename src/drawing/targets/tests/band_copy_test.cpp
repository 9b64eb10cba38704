/*
 * Tests the band blit by drawing small pictures made in memory into fresh bitmap contexts and
 * reading the pixels back. Expected values come either from arithmetic on the source or from a
 * second blit that reaches the same picture another way: whole against strip, one-bit against
 * grey. MakeTarget supplies the contexts, and the tests count on their starting white.
 */
#include "drawing/targets/band_copy.h"

#include <gtest/gtest.h>

#include "drawing/targets/bitmap_layout.h"

namespace {

using Bytes = std::vector<uint8_t>;
// Index 1 is black, so a set bit in a one-bit source means ink.
constexpr PaletteEntry kWhiteBlack[] = {{255, 255, 255, 0}, {0, 0, 0, 0}};

DeviceContext MakeTarget(int width, int height, int depth) {
    return std::move(CreateBitmapContext({.width = width, .height = height, .bitsPerPixel = depth}).Value());
}

Bytes BitsOf(const DeviceContext& context) {
    const BitmapPtr& bitmap = context.GetCurrentBitmap();
    return {bitmap->Bits(), bitmap->Bits() + bitmap->ByteCount()};
}

/// A colour gradient, 24 bits.
Bytes Gradient(int width, int height) {
    Bytes bits(BitmapRowBytes(width, 24, true) * static_cast<size_t>(height));
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            // Blue comes first in memory and grows with x, green grows with y. Row 0 is the bottom
            // row of the picture, so green is strongest at the top: row 39 of 40 has 39 * 255 / 40
            // = 248.
            uint8_t* pixel = bits.data() + BitmapRowBytes(width, 24, true) * static_cast<size_t>(y) + 3 * x;
            pixel[0] = static_cast<uint8_t>(x * 255 / width), pixel[1] = static_cast<uint8_t>(y * 255 / height),
            pixel[2] = 99;
        }
    return bits;
}

}  // namespace

TEST(BandCopy, EnlargesInEvenSteps) {
    // Greys 0 and 120, bottom row first; the middle columns lie between them.
    const Bytes bits{0, 120, 0, 0, 0, 120, 0, 0};
    DeviceContext target = MakeTarget(6, 6, 8);
    // Two columns become four with the outer ones keeping their greys, so the step is 120 / 3 = 40
    // and the columns read 0, 40, 80, 120. The picture starts at (1, 1), which leaves a white
    // border of one pixel.
    BlitBitsToDC(target, 1, 1, 4, 4, {bits.data(), 8, GreyPalette(), 2, 2}, 0, 0, 2, 2, {});
    for (int y = 1; y < 5; ++y)
        for (int x = 0; x < 4; ++x) EXPECT_EQ(target.GetCurrentBitmap()->GetPixelValue(x + 1, y), unsigned(40 * x));
    EXPECT_EQ(target.GetPixel(0, 2), kWhite);
    EXPECT_EQ(target.GetPixel(5, 2), kWhite);
}

TEST(BandCopy, TheVisiblePartIsThatOfTheWholePicture) {
    const Bytes bits = Gradient(50, 40);
    const BandSource source{bits.data(), 24, {}, 50, 40};
    // Enlarged, reduced, and each axis its own way.
    for (const auto [width, height] : {IntSize{170, 130}, {20, 15}, {170, 15}, {20, 130}, {50, 40}})
        for (const int depth : {8, 16, 24, 32}) {
            SCOPED_TRACE(testing::Message() << width << " x " << height << ", " << depth << " bits");
            DeviceContext whole = MakeTarget(width, height, depth);
            BlitBitsToDC(whole, 0, 0, width, height, source, 0, 0, 50, 40, {});
            // The part has to fit into the smallest picture, 15 x 15, as the whole is read at the
            // same places.
            const IntRect part{3, 5, 13, 12};
            DeviceContext strip = MakeTarget(part.Width(), part.Height(), depth);
            // The negative origin shifts the picture so that its pixel (3, 5) lands on the strip's
            // (0, 0). Scaling that started anew at the visible edge would give other pixels here.
            BlitBitsToDC(strip, -part.left, -part.top, width, height, source, 0, 0, 50, 40, {});
            for (int y = 0; y < part.Height(); ++y)
                for (int x = 0; x < part.Width(); ++x)
                    ASSERT_EQ(strip.GetPixel(x, y), whole.GetPixel(x + part.left, y + part.top)) << x << ", " << y;
            // The picture stands upright: green grows upwards, blue to the right.
            if (depth == 24) {
                EXPECT_GT(GreenOf(whole.GetPixel(0, 0)), 200);
                EXPECT_LT(GreenOf(whole.GetPixel(0, height - 1)), 40);
                EXPECT_GT(BlueOf(whole.GetPixel(width - 1, 0)), 200);
            }
        }
}

TEST(BandCopy, OneBitPicturesInTheirSizeStayTheSame) {
    // 45 pixels take 6 bytes, padded to 8 per row; the grey copy below pads 45 bytes to 48.
    Bytes bits(8 * 20);
    for (size_t i = 0; i < bits.size(); ++i) bits[i] = static_cast<uint8_t>(i * 37);
    const BandSource source{bits.data(), 1, kWhiteBlack, 45, 20};
    // The offsets cover a start on a byte, one within a byte, a picture cut at the left, and one
    // cut at the right, where 11 + 45 exceeds the target's 50 columns.
    for (const int x : {0, 3, -9, 11})
        for (const int method : {1, 2, 3}) {
            SCOPED_TRACE(testing::Message() << "x " << x << ", method " << method);
            DeviceContext plain = MakeTarget(50, 25, 1), general = MakeTarget(50, 25, 1);
            BlitBitsToDC(plain, x, 2, 45, 20, source, 0, 0, 45, 20, {.method = method});
            // As greys the picture takes the long way.
            Bytes greys(48 * 20);
            for (size_t y = 0; y < 20; ++y)
                for (size_t c = 0; c < 45; ++c) greys[y * 48 + c] = bits[y * 8 + c / 8] & 0x80 >> c % 8 ? 0 : 255;
            BlitBitsToDC(general, x, 2, 45, 20, {greys.data(), 8, GreyPalette(), 45, 20}, 0, 0, 45, 20,
                         {.method = method});
            EXPECT_EQ(BitsOf(plain), BitsOf(general));
        }
}

TEST(BandCopy, RasterOperationsAndTransparentWhite) {
    struct Case { int operation; bool transparent; unsigned ink; };  // target rows 1100, source columns 1010
    // In ink terms 168 joins both pictures and 14 keeps what they share. Operation 6 works on
    // colour values, where black is 0: equal pixels give 0, so 1100 and 1010 leave ink at 1001.
    // With transparent set, white source pixels leave the target alone, which turns 1010 into
    // 1110.
    for (const Case& c : {Case{252, false, 0b1010},
                          {168, false, 0b1110},
                          {14, false, 0b1000},
                          {6, false, 0b0110 ^ 0b1111},
                          {252, true, 0b1110},
                          {14, true, 0b1100}})
        for (const int depth : {1, 24}) {
            SCOPED_TRACE(testing::Message() << "operation " << c.operation << ", " << depth << " bits");
            DeviceContext target = MakeTarget(4, 1, depth);
            target.SetPixel(0, 0, kBlack);
            target.SetPixel(1, 0, kBlack);
            const Bytes bits{0b10100000, 0, 0, 0};
            BlitBitsToDC(target, 0, 0, 4, 1, {bits.data(), 1, kWhiteBlack, 4, 1}, 0, 0, 4, 1,
                         {.rasterOperation = c.operation, .transparent = c.transparent});
            unsigned ink = 0;
            for (int x = 0; x < 4; ++x) ink = ink << 1 | (target.GetPixel(x, 0) == kBlack);
            EXPECT_EQ(ink, c.ink);
        }
}

TEST(BandCopy, StaysInsideTheClipRegionAndTheTarget) {
    const Bytes black(4 * 8, 0xFF);
    DeviceContext target = MakeTarget(40, 30, 1);
    const DeviceRegion region(IntRect{10, 10, 20, 20});
    target.SelectClipRgn(&region);
    // The rectangle reaches far beyond the target on all four sides, so both the bitmap's edges
    // and the clip region have to cut it.
    BlitBitsToDC(target, -1000, -1000, 3000, 3000, {black.data(), 1, kWhiteBlack, 32, 8}, 0, 0, 32, 8, {});
    for (int y = 0; y < 30; ++y)
        for (int x = 0; x < 40; ++x)
            ASSERT_EQ(target.GetCurrentBitmap()->GetPixelValue(x, y), unsigned(region.Contains(x, y)));
}

TEST(BandCopy, PaperIsWhite) {
    Bytes pixels(100 * 10, 1);
    pixels[5] = 0;
    const PaletteEntry palette[] = {{255, 255, 255, 0}, {10, 10, 10, 0}};
    // One white pixel in 1000 is too few for white paper, while ten, the one percent set below,
    // are enough. A source without pixels counts as white.
    EXPECT_FALSE(HasWhiteBackground({pixels.data(), 8, palette, 100, 10}));
    std::fill_n(pixels.begin(), 10, uint8_t{0});
    EXPECT_TRUE(HasWhiteBackground({pixels.data(), 8, palette, 100, 10}));
    EXPECT_TRUE(HasWhiteBackground({nullptr, 24, {}, 1, 1}));
}

/*
 * Tests the routines that rearrange bitmap memory: turning, mirroring, padding and the conversion
 * of raster buffers. The first three run on noise in awkward sizes and compare pixel by pixel
 * through PixelAt, which works out positions independently of the code under test. The raster
 * conversions are checked against short buffers worked out by hand.
 */
#include "drawing/targets/bitmap_layout.h"

#include <random>
#include <vector>

#include <gtest/gtest.h>

namespace {

using Bytes = std::vector<uint8_t>;

unsigned PixelAt(const Bytes& bits, int width, int depth, bool padded, int x, int y) {
    const uint8_t* row = bits.data() + BitmapRowBytes(width, depth, padded) * static_cast<size_t>(y);
    // The leftmost pixel sits in the highest bits. At 4 bits, pixel 1 shifts by 8 - 4 - 4 = 0 and
    // so reads the low half of its byte.
    if (depth < 8) return row[x * depth / 8] >> (8 - depth - x * depth % 8) & ((1u << depth) - 1);
    unsigned pixel = 0;
    for (int i = 0; i < depth / 8; ++i) pixel = pixel << 8 | row[x * depth / 8 + i];
    return pixel;
}

Bytes Noise(int width, int height, int depth, bool padded) {
    // The seed depends on the size alone, so a failing case repeats with the same bytes.
    std::mt19937 random(static_cast<unsigned>(width * 100 + height));
    Bytes bits(BitmapRowBytes(width, depth, padded) * static_cast<size_t>(height));
    for (uint8_t& byte : bits) byte = static_cast<uint8_t>(random());
    return bits;
}

constexpr int kSizes[][2] = {{1, 1}, {2, 1}, {10, 3}, {7, 9}, {8, 8}, {33, 70}, {129, 66}};

}  // namespace

TEST(BitmapLayout, RotationMovesEveryPixel) {
    for (const int depth : {1, 4, 8, 16, 24})
        for (const auto [width, height] : kSizes) {
            SCOPED_TRACE(testing::Message() << depth << " bits, " << width << " x " << height);
            const Bytes source = Noise(width, height, depth, true);
            // The target swaps width and height. Its filling of 0xEE makes pixels that were never
            // written show up against the noise.
            Bytes target(BitmapRowBytes(height, depth, true) * static_cast<size_t>(width), 0xEE);
            Rotate90Bitmap(target.data(), source.data(), width, height, depth);
            for (int y = 0; y < height; ++y)
                for (int x = 0; x < width; ++x)
                    ASSERT_EQ(PixelAt(target, height, depth, true, y, width - 1 - x),
                              PixelAt(source, width, depth, true, x, y));
        }
    Bytes untouched{7};
    // A depth of 2 isn't supported and has to leave the memory alone.
    Rotate90Bitmap(untouched.data(), untouched.data(), 1, 1, 2);
    EXPECT_EQ(untouched, Bytes{7});
}

TEST(BitmapLayout, MirrorAndFlip) {
    for (const int depth : {1, 4, 8, 16, 24})
        for (const auto [width, height] : kSizes)
            for (const bool padded : {false, true}) {
                SCOPED_TRACE(testing::Message()
                             << depth << " bits, " << width << " x " << height << (padded ? " padded" : ""));
                const Bytes source = Noise(width, height, depth, padded);
                // Both routines work in place, so the source stays as the reference. Together they
                // make a half turn, which tests both in one comparison.
                Bytes turned = source;
                MirrorBitmapRows(turned.data(), width, height, depth, padded);
                FlipBitmapVertical(turned.data(), width, height, depth, padded);
                for (int y = 0; y < height; ++y)
                    for (int x = 0; x < width; ++x)
                        ASSERT_EQ(PixelAt(turned, width, depth, padded, width - 1 - x, height - 1 - y),
                                  PixelAt(source, width, depth, padded, x, y));
            }
}

TEST(BitmapLayout, PaddingComesAndGoes) {
    for (const int depth : {1, 4, 8, 24})
        for (const auto [width, height] : kSizes) {
            const Bytes packed = Noise(width, height, depth, false);
            Bytes bits = packed;
            // PadRows widens the rows in place, so the buffer needs its padded size beforehand.
            // The last pixel is the one checked, as it has the longest way to move.
            bits.resize(BitmapRowBytes(width, depth, true) * static_cast<size_t>(height));
            PadRows(bits.data(), width, height, depth);
            EXPECT_EQ(PixelAt(bits, width, depth, true, width - 1, height - 1),
                      PixelAt(packed, width, depth, false, width - 1, height - 1));
            PackRows(bits.data(), width, height, depth);
            bits.resize(packed.size());
            EXPECT_EQ(bits, packed);
        }
}

TEST(BitmapLayout, RasterBuffersBecomePixels) {
    // Three planes of 9 pixels: pixel 0 has planes 0 and 2, pixel 8 plane 1.
    Bytes planes{0x80, 0, 0, 0x80, 0x80, 0, 0, 0};
    // Plane 0 is the lowest bit: planes 0 and 2 give pixel 0 the value 1 + 4 = 5, stored in the
    // high half of byte 0. Five planes no longer fit into half a byte, so below each pixel takes a
    // whole one, and plane 4 gives 16.
    PlanesToPixels({9, 1, 8, planes.data()}, 3);
    EXPECT_EQ(planes, (Bytes{0x50, 0, 0, 0, 0x20, 0, 0, 0}));
    Bytes eight(8, 0);
    eight[4] = 1;
    PlanesToPixels({8, 1, 8, eight.data()}, 5);
    EXPECT_EQ(eight, (Bytes{0, 0, 0, 0, 0, 0, 0, 16}));

    Bytes colours{1, 2, 3, 4, 5, 6, 0, 0};
    // The row holds two reds, two greens, then two blues; the bytes after its 6 stay as they are.
    PlanarRgbToPixels({2, 1, 6, colours.data()});
    EXPECT_EQ(colours, (Bytes{1, 3, 5, 2, 4, 6, 0, 0}));
    SwapRasterRedBlue({2, 1, 6, colours.data()});
    EXPECT_EQ(colours, (Bytes{5, 3, 1, 6, 4, 2, 0, 0}));

    Bytes nibbles{0x12, 0x30, 0, 0};
    NibblesToBytes({3, 1, 4, nibbles.data()});
    EXPECT_EQ(nibbles, (Bytes{0x10, 0x20, 0x30, 0}));
}

/*
 * Follows raster rows from their transfer encoding to a finished image. A test creates a buffer
 * for a format, FillRow copies planes into the places that Rows gives out, and
 * CompleteRasterBuffer hands over the image and closes the buffer. Pixels, palettes and refused
 * sizes are tested apart.
 */
#include "readers/raster/raster_buffer.h"

#include <gtest/gtest.h>

namespace {

using Bytes = std::vector<uint8_t>;

// White comes first because rows that weren't sent have index 0.
constexpr RasterColour kTwo[] = {{255, 255, 255}, {1, 2, 3}};

/// Puts the planes of a row into the buffer one after another.
void FillRow(RtlRasterBuffer& buffer, uint32_t row, const std::vector<Bytes>& planes) {
    for (uint32_t plane = 0; plane < planes.size(); ++plane) RtlRowCopy(planes[plane], buffer.Rows(row, plane));
}

TEST(RasterBuffer, EveryEncodingBecomesPixels) {
    struct Case {
        const char* name;
        RasterFormat format;
        int32_t width;
        std::vector<Bytes> planes;
        int32_t bitsPerPixel;
        Bytes row;  // without its padding
    };
    const std::vector<_tagComponentData> inks{{.levels = 3, .planeMode = 1, .ink = 1},
                                              {.levels = 2, .planeMode = 1, .ink = 4}};
    // For indices, plane 0 is the lowest bit: 0x88, 0x48 and 0x38 give the pixels 1, 2, 4, 4, 7,
    // stored as 12 44 70. For inks the first plane weighs more: pixel 1, set only in it, becomes
    // 0x80, and pixel 2, set only in the second, 0x40. Colours are stored as blue, green, red, and
    // 4 bits are stretched by 17, so 15 becomes 255.
    for (const Case& c : {
             Case{"one plane", {}, 12, {{0xA5, 0xF0}}, 1, {0xA5, 0xF0}},
             {"three planes", {.bitsPerIndex = 3}, 5, {{0x88}, {0x48}, {0x38}}, 4, {0x12, 0x44, 0x70}},
             {"eight planes of one pixel", {.bitsPerIndex = 8}, 1, {{0x80}, {}, {}, {}, {}, {}, {}, {0x80}}, 8, {0x81}},
             {"indices of 2 bits",
              {.encoding = kIndexedByPixel, .bitsPerIndex = 2},
              5,
              {{0x1B, 0x80}},
              4,
              {0x01, 0x23, 0x20}},
             {"indices of 8 bits", {.encoding = kIndexedByPixel, .bitsPerIndex = 8}, 3, {{7, 8, 9}}, 8, {7, 8, 9}},
             {"colour planes", {.encoding = kDirectByPlane}, 2, {{1, 2}, {3, 4}, {5, 6}}, 24, {5, 3, 1, 6, 4, 2}},
             {"colours", {.encoding = kDirectByPixel}, 2, {{1, 3, 5, 2, 4, 6}}, 24, {5, 3, 1, 6, 4, 2}},
             {"colours of 4 bits",
              {.encoding = kDirectByPixel, .primaryBits = {4, 4, 4}},
              2,
              {{0xF0, 0x10, 0xF0}},
              24,
              {17, 0, 255, 0, 255, 0}},
             // Cyan in steps of a third, and half a row of black.
             {"planes of inks",
              {.bitsPerIndex = 3, .components = inks},
              4,
              {{0xC0}, {0xA0}, {0x10}},
              8,
              {0xC0, 0x80, 0x40, 0xDB}},
         }) {
        SCOPED_TRACE(c.name);
        RtlRasterBuffer buffer;
        ASSERT_TRUE(bool(CreateRasterBuffer(buffer, c.format, c.width, 2, kTwo)));
        // Row 1 of two is the bottom one and thus comes first in the image; row 0 is left out on
        // purpose.
        FillRow(buffer, 1, c.planes);
        const auto image = CompleteRasterBuffer(buffer);
        EXPECT_FALSE(buffer.IsOpen());
        EXPECT_EQ(image->bitsPerPixel, c.bitsPerPixel);
        EXPECT_EQ(image->bits.size(), static_cast<size_t>(image->stride) * 2);
        EXPECT_EQ(Bytes(image->bits.begin(), image->bits.begin() + static_cast<ptrdiff_t>(c.row.size())), c.row)
            << "the bottom row";
        // White is 0xFF in true colour but index 0 with a palette.
        const uint8_t white = c.bitsPerPixel == 24 ? 0xFF : 0;
        EXPECT_EQ(image->bits[static_cast<size_t>(image->stride)], white) << "a row that wasn't sent";
        // The palette has an entry for each possible index, 16 for 4 bits, even if fewer colours
        // were given.
        EXPECT_EQ(image->palette.size(), c.bitsPerPixel > 8 ? 0u : 1u << c.bitsPerPixel);
    }
}

TEST(RasterBuffer, Palettes) {
    const auto paletteOf = [](const RasterFormat& format) {
        RtlRasterBuffer buffer;
        EXPECT_TRUE(bool(CreateRasterBuffer(buffer, format, 8, 1, kTwo)));
        return CompleteRasterBuffer(buffer)->palette;
    };
    EXPECT_EQ(paletteOf({}), (std::vector<uint32_t>{0xFFFFFF, 0x010203}));
    const auto inks = paletteOf({.bitsPerIndex = 2, .components = {{.levels = 3, .planeMode = 1, .ink = 1}}});
    EXPECT_EQ(inks[0], 0xFFFFFFu);
    EXPECT_EQ(inks[0xC0], 0x00FFFFu);
    // The index holds the cyan level in its top two bits. Level 1 of 3 takes a third from red, 255
    // - 85 = 170, which is 0xAA.
    EXPECT_EQ(inks[0x40], 0xAAFFFFu);
}

TEST(RasterBuffer, RefusesWhatCannotBe) {
    RtlRasterBuffer buffer;
    // The last size would need about 12.9 billion bytes, more than 32 bits can count.
    for (const auto& [width, height] : {std::pair{0, 10}, {10, 0}, {-1, 10}, {65535, 65535}}) {
        EXPECT_FALSE(bool(CreateRasterBuffer(buffer, {.encoding = kDirectByPixel}, width, height, {})));
        EXPECT_FALSE(buffer.IsOpen());
        // A refused buffer gives out rows that only measure, so a decoder can still run on them
        // without writing.
        EXPECT_TRUE(buffer.Rows(0, 0).Measures());
    }
}

}  // namespace

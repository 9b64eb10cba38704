/*
 * Feeds short hand-made transfers to the row decoders and compares the bytes they leave in a small
 * Block. Results are a width in bytes and a number of rows; the width tells how far the data
 * reached, even past the row. Decoding again with RasterRows that have no buffer must give the
 * same result. Methods that build on the row above find it in the Block, except the near-lossless
 * one, whose object remembers it.
 */
#include "readers/raster/row_decoders.h"

#include <gtest/gtest.h>

namespace {

using Bytes = std::vector<uint8_t>;

/// Rows of a small block; the second one is to be filled.
struct Block {
    // Must stay before `rows`, which takes its pointer from here on construction. A copy of a
    // Block would still point to the bits of the first one.
    Bytes bits;
    RasterRows rows;
    explicit Block(size_t planeBytes = 8, uint32_t planes = 1, uint32_t height = 4)
        : bits(planeBytes * planes * height),
          rows{bits.data(), planeBytes * planes, height, 0, planeBytes, planes, 0} {}
    // The whole row with its planes one after another.
    Bytes Row(size_t y) const {
        const auto start = bits.begin() + static_cast<ptrdiff_t>(y * rows.stride);
        return {start, start + static_cast<ptrdiff_t>(rows.stride)};
    }
};

TEST(RowDecoders, SingleRows) {
    using Decode = DecodedRows (*)(std::span<const uint8_t>, const RasterRows&);
    // Lambdas without captures turn into plain function pointers; they fix the last argument so
    // that the delta decoders fit the table.
    const Decode delta = [](std::span<const uint8_t> d, const RasterRows& r) { return RtlRowDeltaRow(d, r, false); };
    const Decode fresh = [](std::span<const uint8_t> d, const RasterRows& r) { return RtlRowDeltaRow(d, r, true); };
    const Decode replace = [](std::span<const uint8_t> d, const RasterRows& r) {
        return DecodeReplacementDeltaRow(d, r, false);
    };
    struct Case {
        const char* name;
        Decode decode;
        Bytes data;
        Bytes row;  // above it lies 1 2 3 4 5 6 7 8
        uint32_t width;
    };
    // A run length count is one less than the run, so 6 and 3 give 7 + 4 = 11 bytes, of which 8
    // are kept. In delta rows 0x22 means two bytes after skipping two, and 0x01 one byte after
    // skipping one more, at index 5. Long offsets add up: 31 + 255 + 4 = 290, and the byte there
    // makes the width 291. In replacement rows 0xA1 is a run of 1 + 2 = 3 after skipping one byte.
    for (const Case& c : {
             Case{"copy, too long", RtlRowCopy, {9, 9, 9, 9, 9, 9, 9, 9, 7}, {9, 9, 9, 9, 9, 9, 9, 9}, 9},
             {"run length", RtlRowRunLength, {2, 5, 0, 6}, {5, 5, 5, 6, 0, 0, 0, 0}, 4},
             {"a pair that passes the row", RtlRowRunLength, {6, 5, 3, 6}, {5, 5, 5, 5, 5, 5, 5, 6}, 11},
             {"pack bits", RtlRowPackBits, {1, 7, 8, 0x80, 0xFE, 9}, {7, 8, 9, 9, 9, 0, 0, 0}, 5},
             {"pack bits, cut off", RtlRowPackBits, {5, 7, 8}, {7, 8, 0, 0, 0, 0, 0, 0}, 2},
             {"delta", delta, {0x22, 50, 51, 0x01, 60}, {1, 2, 50, 51, 5, 60, 7, 8}, 6},
             {"delta from an empty row", fresh, {0x02, 50}, {0, 0, 50, 0, 0, 0, 0, 0}, 3},
             {"delta beyond the row", delta, {0x1F, 255, 4, 50}, {1, 2, 3, 4, 5, 6, 7, 8}, 291},
             {"replacement run", replace, {0x80, 0x55}, {0x55, 0x55, 3, 4, 5, 6, 7, 8}, 2},
             {"replacement literal and run", replace, {0x09, 50, 51, 0xA1, 60}, {1, 50, 51, 4, 60, 60, 60, 8}, 7},
             {"long replacement offset", replace, {0x78, 255, 10, 50}, {1, 2, 3, 4, 5, 6, 7, 8}, 281},
         }) {
        SCOPED_TRACE(c.name);
        Block block;
        for (uint8_t i = 0; i < 8; ++i) block.bits[i] = static_cast<uint8_t>(i + 1);
        // Row 0 is the one above, row 1 gets decoded, and row 2 must stay empty to show that
        // nothing ran over.
        block.rows.row = 1;
        EXPECT_EQ(c.decode(c.data, block.rows), (DecodedRows{c.width, 1}));
        EXPECT_EQ(block.Row(1), c.row);
        EXPECT_EQ(block.Row(2), Bytes(8));
        EXPECT_EQ(c.decode(c.data, {}), (DecodedRows{c.width, 1})) << "measured";
    }
}

TEST(RowDecoders, BlockHoldsWholeRows) {
    Bytes data(4 + 3 * 100, 0xAA);
    // The width in pixels, high byte first: 3 * 256 + 32 = 800, which is 100 bytes at one bit per
    // pixel.
    data[0] = data[1] = 0, data[2] = 800 / 256, data[3] = 800 % 256;
    Block block(100);
    EXPECT_EQ(RtlRowBlock(data, block.rows, 1), (DecodedRows{100, 3}));
    EXPECT_EQ(block.Row(2), Bytes(100, 0xAA));
    EXPECT_EQ(block.Row(3), Bytes(100));
    // Without data there is still one row, of width 0.
    EXPECT_EQ(RtlRowBlock({}, block.rows, 1), (DecodedRows{0, 1}));
}

TEST(RowDecoders, AdaptiveBlocks) {
    Block block(2, 2);
    // Each block is a command and a count of two bytes: the bytes that follow for 0 to 3, the rows
    // for 4 and 5. Such rows are single planes, so the six here make three rows.
    const Bytes data{0, 0, 2, 1, 2,              // plane 0 as it is
                     3, 0, 2, 0x01, 9,           // plane 1: a change to an empty row
                     5, 0, 2,                    // both planes again
                     3, 0, 2, 0x00, 7,           // a change to plane 0 of the row above
                     4, 0, 1,                    // plane 1 empty
                     6, 0, 1, 0};                // ends it
    EXPECT_EQ(DecodeAdaptiveRows(data, block.rows), (DecodedRows{2, 3}));
    EXPECT_EQ(block.bits, (Bytes{1, 2, 0, 9, 1, 2, 0, 9, 7, 2, 0, 0, 0, 0, 0, 0}));
    // Measuring needs the number of planes too, as it decides how many blocks make up a row.
    RasterRows measure{.planes = 2};
    EXPECT_EQ(DecodeAdaptiveRows(data, measure), (DecodedRows{2, 3}));
    EXPECT_EQ(DecodeAdaptiveRows(Bytes{0, 0, 9, 1}, block.rows), (DecodedRows{0, 0})) << "longer than the transfer";
}

TEST(RowDecoders, NearLosslessRows) {
    NearLosslessRows rows;
    Block block(24);
    const auto pixels = [&](size_t row) {
        std::vector<uint32_t> colours;
        const Bytes bytes = block.Row(row);
        // Three bytes become one number, red highest, to be compared with the constants.
        for (size_t i = 0; i + 2 < bytes.size(); i += 3)
            colours.push_back(bytes[i] << 16 | bytes[i + 1] << 8 | bytes[i + 2]);
        return colours;
    };
    constexpr uint32_t kWhite = 0xFFFFFF, kRed = 0xFF0000;
    // Red over two pixels; a grey pixel and its changed copy; the cached grey; white stays.
    const Bytes first{0x80, 0x7F, 0x80, 0x00,                       // run of 2, new pixel (255, 0, 0)
                      0x00, 0x32, 0x32, 0x32,                       // literal (100, 100, 100)
                      0xE0};                                        // run of 2, cached
    EXPECT_EQ(rows.DecodeNearLosslessDeltaRow(first, block.rows, 8, true), (DecodedRows{15, 1}));
    EXPECT_EQ(pixels(0), (std::vector{kRed, kRed, 0x646464u, 0x646464u, 0x646464u, kWhite, kWhite, kWhite}));
    block.rows.row = 1;
    // The set top bit of 0x8421 marks a short change of 5 bits per colour, each 1 here; blue
    // counts double, so 0x646464 becomes 0x656566.
    const Bytes second{0x10, 0x84, 0x21,                            // at 2: +1, +1, +2 to the pixel above
                       0xA1,                                        // run of 3 from the west
                       0xC0};                                       // run of 2 from the north-east: white
    // Has to use the same object as before: the red pixels at 0 and 1 aren't in the data and come
    // from the remembered row.
    EXPECT_EQ(rows.DecodeNearLosslessDeltaRow(second, block.rows, 8, false), (DecodedRows{24, 1}));
    EXPECT_EQ(pixels(1), (std::vector{kRed, kRed, 0x656566u, 0x656566u, 0x656566u, 0x656566u, kWhite, kWhite}));
    EXPECT_EQ(rows.DecodeNearLosslessDeltaRow(first, {}, 0, false), (DecodedRows{15, 1})) << "measured";
}

}  // namespace

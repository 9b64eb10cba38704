/*
 * Checks the three fax decoders against one computed picture, whose coded forms are read from
 * sample files. RunsPicture supplies the expected rows, SmallCases covers endings and damage by
 * hand-made bytes, and the last test cuts and corrupts the samples. Decoders are called with a
 * buffer and also with empty RasterRows, where they only measure.
 */
#include "readers/raster/fax_rows.h"

#include <gtest/gtest.h>

#include "platform/files.h"

namespace {

using Bytes = std::vector<uint8_t>;
using Decode = DecodedRows (*)(std::span<const uint8_t>, const RasterRows&);

constexpr uint32_t kWidth = 2700, kRows = 104;
// A row of 2700 pixels needs 338 bytes; the other two are padding.
constexpr size_t kStride = 340;

/// Rows in which every code word of both colours occurs.
Bytes RunsPicture() {
    Bytes bits(kStride * kRows);
    for (uint32_t y = 0; y < kRows; ++y) {
        // Goes from 64 in row 64 to 2560 in row 103. In the rows before, the unsigned subtraction
        // wraps and the result isn't used.
        const uint32_t longRun = 64 * (y - 63);
        const std::vector<uint32_t> runs = y < 64
                                               ? std::vector<uint32_t>{y, 63 - y, 70, y + 1, 5, 64 - y}
                                               : std::vector<uint32_t>{y % 2 ? longRun : 1, y % 2 ? 1 : longRun, 2, 1};
        uint32_t x = 0;
        // Runs alternate, beginning with white; those with an odd index are black and get drawn.
        // Row 3 has 3 white, 60 black, 70 white, 4 black, 5 white and 61 black pixels, then white
        // to the end.
        for (size_t i = 0; i < runs.size(); x += runs[i++])
            for (uint32_t end = std::min(x + runs[i], kWidth), at = x; i % 2 && at < end; ++at)
                bits[y * kStride + at / 8] |= static_cast<uint8_t>(0x80 >> at % 8);
    }
    return bits;
}

Bytes ReadSample(const std::string& name) {
    const auto file = ReadWholeFile(TEST_FOLDER "/fax/" + name);
    return file ? Bytes(file.Value().begin(), file.Value().end()) : Bytes{};
}

const std::pair<const char*, Decode> kSamples[] = {
    {"runs.g3-1d", DecodeFaxG3Rows}, {"runs.g3-2d", DecodeFaxG3TwoDRows}, {"runs.g4", DecodeFaxG4Rows}};

TEST(FaxRows, DecodeEveryRunLength) {
    const Bytes expected = RunsPicture();
    for (const auto& [name, decode] : kSamples) {
        SCOPED_TRACE(name);
        const Bytes data = ReadSample(name);
        ASSERT_FALSE(data.empty());
        // Filled with a pattern so that white pixels and the padding must really be written as
        // zeros.
        Bytes bits(expected.size(), 0x55);
        EXPECT_EQ(decode(data, {bits.data(), kStride, kRows, 0, kStride}), (DecodedRows{338, kRows}));
        for (size_t y = 0; y < kRows; ++y)
            ASSERT_TRUE(std::equal(&expected[y * kStride], &expected[y * kStride] + kStride, &bits[y * kStride])) << y;
        EXPECT_EQ(decode(data, {}), (DecodedRows{338, kRows})) << "measured";
    }
}

TEST(FaxRows, SmallCases) {
    struct Case {
        const char* name;
        Decode decode;
        Bytes data;
        DecodedRows decoded;
        Bytes row;
    };
    // Four bytes of width in pixels come first: 0, 0, 1, 0 is 256, or 32 bytes. In the damaged
    // row, two white and three black pixels give 00111000, which is 0x38.
    for (const Case& c : {
             Case{"one white row", DecodeFaxG4Rows, {0, 0, 1, 0, 0x80, 0x08, 0x00, 0x80}, {32, 1}, {0}},
             {"no width", DecodeFaxG4Rows, {0, 0, 0, 0, 0x80}, {0, 0}, {0xEE}},
             {"no data", DecodeFaxG4Rows, {0, 0, 1, 0}, {0, 0}, {0xEE}},
             {"no end of line", DecodeFaxG3Rows, {0, 0, 0, 8, 0x9A, 0x9A}, {1, 0}, {0xEE}},
             // End of line, white 2, black 3, then no code word.
             {"the rest of a damaged row is white",
              DecodeFaxG3Rows,
              {0, 0, 0, 8, 0x00, 0x17, 0xA0, 0x00, 0x00, 0x10, 0x01},
              {1, 1},
              {0x38}},
         }) {
        SCOPED_TRACE(c.name);
        // 0xEE marks bytes that weren't touched, as expected where no row is decoded.
        Bytes bits(64, 0xEE);
        EXPECT_EQ(c.decode(c.data, {bits.data(), 32, 2, 0, 32}), c.decoded);
        EXPECT_EQ(bits[0], c.row[0]);
    }
}

TEST(FaxRows, DamagedDataStaysInItsRows) {
    for (const auto& [name, decode] : kSamples) {
        SCOPED_TRACE(name);
        const Bytes good = ReadSample(name);
        const auto read = [decode = decode](std::span<const uint8_t> data) {
            Bytes bits(kStride * 20);
            // Decoding starts at row 3 of 20, so 17 rows are left at most.
            const DecodedRows decoded = decode(data, {bits.data(), kStride, 20, 3, kStride});
            EXPECT_LE(decoded.rows, 17u);
            decode(data, {});
        };
        for (size_t i = 0; i < good.size(); ++i) {
            read(std::span(good).first(i));
            Bytes bad = good;
            // Inverting one of the first four bytes changes the width, which may then be far
            // larger than the buffer's rows.
            bad[i] ^= 0xFF;
            read(bad);
        }
    }
}

}  // namespace

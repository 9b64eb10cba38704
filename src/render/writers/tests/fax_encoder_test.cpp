/*
 * Codes rows of random runs with FaxEncoder, decodes them as Group 4 and expects the same bytes
 * again. One encoder per width codes three blocks, so Finish must leave it ready for a new one.
 * The fixed seed makes each run use the same rows.
 */
#include "render/writers/fax_encoder.h"

#include <gtest/gtest.h>

#include <random>

#include "readers/raster/fax_rows.h"

namespace {

using Rows = std::vector<std::vector<uint8_t>>;

/// Runs of black and white of many lengths, some rows like the one above.
Rows MakeRows(uint32_t width, int count, std::mt19937& random) {
    Rows rows;
    for (int y = 0; y < count; ++y) {
        std::vector<uint8_t> row((width + 7) / 8);
        if (y > 0 && random() % 3 == 0) {
            row = rows.back();
            // A copy with one dot set to black differs little or not at all from the row above,
            // which is what Group 4 codes in relation to that row.
            SetBitRun(row, random() % width, 1);
        } else {
            const uint32_t longest = 1u << random() % 14;
            const auto length = [&] { return 1 + static_cast<uint32_t>(random() % longest); };
            // Starting at length() - 1 allows 0, so a row can begin with black. Runs are cut at
            // the width.
            for (uint32_t x = length() - 1; x < width; x += length()) {
                const uint32_t run = std::min(length(), width - x);
                SetBitRun(row, x, run);
                x += run;
            }
        }
        rows.push_back(row);
    }
    return rows;
}

TEST(FaxEncoder, WhatIsCodedReadsTheSame) {
    std::mt19937 random(5);
    // The widths lie around whole bytes and around 64 and 2560, where fax run codes change; 20001
    // needs the code for 2560 repeatedly.
    for (const uint32_t width : {1u, 7u, 8u, 63u, 64u, 65u, 127u, 1000u, 2560u, 2624u, 20001u}) {
        SCOPED_TRACE(width);
        FaxEncoder encoder(static_cast<int>(width));
        for (int block = 0; block < 3; ++block) {
            Rows rows = MakeRows(width, 40, random);
            rows.push_back(std::vector<uint8_t>((width + 7) / 8, 0));
            SetBitRun(rows.back(), 0, width);
            // `row` is a copy, so the bits set behind the width don't reach the expected rows. At
            // width 65 the last byte gets 0x7F, yet must decode with these seven bits at 0.
            for (auto row : rows) {
                if (width % 8 != 0) row.back() |= 0xFF >> width % 8;  // bits behind the width don't matter
                encoder.AddRow(row.data());
            }
            const auto coded = encoder.Finish();
            const size_t rowBytes = (width + 7) / 8;
            std::vector<uint8_t> decoded(rowBytes * rows.size());
            const RasterRows target{.bits = decoded.data(),
                                    .stride = rowBytes,
                                    .height = static_cast<uint32_t>(rows.size()),
                                    .planeBytes = rowBytes};
            DecodeFaxRows(FaxCoding::Group4, coded, width, target);
            for (size_t y = 0; y < rows.size(); ++y)
                ASSERT_TRUE(
                    std::equal(rows[y].begin(), rows[y].end(), decoded.begin() + static_cast<ptrdiff_t>(y * rowBytes)))
                    << "block " << block << ", row " << y;
        }
    }
}

}  // namespace

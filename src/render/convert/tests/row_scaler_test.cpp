#include "render/convert/row_scaler.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

namespace {

/// White with dark places, as scans are.
uint8_t PixelAt(int x, int y, int channel) {
    return x / 5 % 3 == 0 && y / 7 % 4 == 0 ? static_cast<uint8_t>(x * 31 + y * 17 + channel * 80) : 255;
}

/// How much of a source pixel lies under a new one.
double Share(int pixel, int index, double scale) {
    return std::max(0.0, std::min(pixel + 1.0, (index + 1) * scale) - std::max<double>(pixel, index * scale));
}

double Average(IntSize from, IntSize to, int x, int y, int channel) {
    const double across = double(from.cx) / to.cx, down = double(from.cy) / to.cy;
    double sum = 0;
    for (int j = 0; j < from.cy; ++j) {
        const double height = Share(j, y, down);
        for (int i = 0; height > 0 && i < from.cx; ++i) sum += height * Share(i, x, across) * PixelAt(i, j, channel);
    }
    return sum / (across * down);
}

TEST(RowScaler, EveryPixelIsTheAverageOfWhatItCovers) {
    struct Case {
        IntSize from, to;
        IntRect part;
        int channels;
    };
    for (const Case& c : {Case{{100, 90}, {30, 27}, {0, 0, 30, 27}, 1},
                          {{100, 90}, {30, 27}, {11, 5, 20, 26}, 3},
                          {{40, 3000}, {4, 5}, {0, 1, 4, 4}, 3},  // more rows than fit a 16-bit sum
                          {{50, 40}, {49, 17}, {3, 0, 49, 17}, 1},
                          {{20, 15}, {70, 31}, {1, 2, 69, 30}, 3},
                          {{20, 15}, {20, 15}, {2, 3, 19, 14}, 3}}) {
        SCOPED_TRACE(std::to_string(c.to.cx) + " of " + std::to_string(c.from.cx));
        std::vector<uint8_t> stored;
        int next = 0;
        RowScaler scaler(c.from, c.to, c.part, c.channels, [&] {
            stored.clear();
            for (int x = 0; x < c.from.cx; ++x)
                for (int channel = 0; channel < c.channels; ++channel) stored.push_back(PixelAt(x, next, channel));
            ++next;
            return Result<const uint8_t*>(stored.data());
        });
        next = scaler.SkipRows();
        std::vector<uint8_t> row(static_cast<size_t>(c.part.Width() * c.channels));
        int most = 0;
        for (int y = c.part.top; y < c.part.bottom; ++y) {
            ASSERT_TRUE(scaler.Next(row));
            for (size_t i = 0; i < row.size(); ++i) {
                const int x = c.part.left + static_cast<int>(i) / c.channels, channel = static_cast<int>(i) % c.channels;
                const double wanted = Average(c.from, c.to, x, y, channel);
                most = std::max(most, static_cast<int>(100 * std::abs(row[i] - wanted)));
            }
        }
        EXPECT_LE(most, 51);  // hundredths: the nearest whole grey
        EXPECT_LE(next, c.from.cy);
    }
}

}  // namespace

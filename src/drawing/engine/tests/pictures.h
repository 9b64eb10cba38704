/*
 * Helpers for the engine's tests: they create sheets, fill sheets and tiles with repeatable noise,
 * build paths from points and turn sheets into text. The same seed gives the same noise, so
 * expected and drawn pictures can be compared directly.
 */
#pragma once

#include <random>
#include <string>

#include <gtest/gtest.h>

#include "drawing/engine/age_context.h"
#include "drawing/engine/age_sheet.h"

inline AgeSheet MakeSheet(int32_t width, int32_t height, int32_t top = 0) {
    auto sheet = AgeSheet::Create(width, height, top);
    // Throws because a function with a result cannot use ASSERT.
    if (!sheet) throw std::runtime_error(sheet.Failure().text);
    return std::move(sheet.Value());
}

/// The black pixels, one text row per pixel row.
inline std::string Picture(const AgeSheet& sheet) {
    std::string text;
    // Runs over the sheet's own rows, so a band's picture can be appended to that of the band
    // above.
    for (int32_t y = sheet.Bitmap().top; y < sheet.Bitmap().bottom; ++y) {
        for (int32_t x = 0; x < sheet.Width(); ++x) text += sheet.Pixel(x, y) ? '#' : '.';
        text += '\n';
    }
    return text;
}

inline void SetPixel(AgeSheet& sheet, int32_t x, int32_t y, bool black) {
    uint8_t& byte = sheet.Row(y)[static_cast<size_t>(x >> 3)];
    // The leftmost pixel is the highest bit: x = 10 is bit 0x20 of byte 1.
    const int bit = 0x80 >> (x & 7);
    byte = static_cast<uint8_t>(black ? byte | bit : byte & ~bit);
}

inline AgeSheet NoiseSheet(int32_t width, int32_t height, unsigned seed) {
    AgeSheet sheet = MakeSheet(width, height);
    std::mt19937 random(seed);
    for (int32_t y = 0; y < height; ++y)
        for (int32_t x = 0; x < width; ++x) SetPixel(sheet, x, y, random() % 3 == 0);
    return sheet;
}

inline AgeTile NoiseTile(unsigned seed) {
    AgeTile tile;
    std::mt19937 random(seed);
    for (uint8_t& byte : tile) byte = static_cast<uint8_t>(random());
    return tile;
}

inline bool TilePixel(const AgeTile& tile, int32_t x, int32_t y) {
    // The masks repeat the tile every 32 pixels, for negative coordinates too: -1 becomes 31.
    return (tile[static_cast<size_t>((y & 31) * 4 + (x & 31) / 8)] & 0x80 >> (x & 7)) != 0;
}

/// A polyline in pixels; `end` is the command behind it.
inline AgePath Lines(std::initializer_list<std::pair<double, double>> points, AgeCommand end = AgeEndFigure) {
    AgePathBuilder builder;
    bool first = true;
    for (const auto& [x, y] : points) {
        first ? builder.MoveTo(x, y) : builder.LineTo(x, y);
        first = false;
    }
    // Any command other than AgeEndFigure closes the figure.
    end == AgeEndFigure ? builder.EndFigure() : builder.CloseFigure();
    return builder.Path();
}

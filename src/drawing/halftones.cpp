/*
 * Builds 32 by 32 one-bit tiles once, at the first request, and hands out spans into that one
 * static set. A rank table gives each pixel of a tile a number from 0 to 1023, and a pattern of a
 * wanted darkness inks the pixels whose rank lies below a count. HalftoneSelection keeps two such
 * spans, so copying it costs little and comparing addresses is enough for equality.
 */
#include "drawing/halftones.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <tuple>

#include "drawing/noise_ranks.h"
#include "drawing/pen_set.h"

namespace {

// The order in which the pixels of a tile get ink: every pattern of one order contains the lighter ones.
using Ranks = std::array<uint16_t, 1024>;

// Interleaves the bits of x ^ y and y with the lowest coordinate bit on top, so neighbours get
// ranks far apart: (0,0) is 0, (1,1) 256, (1,0) 512 and (0,1) 768.
uint16_t OrderedRank(unsigned x, unsigned y) {
    unsigned rank = 0;
    for (unsigned bit = 0; bit < 5; ++bit) rank = rank << 2 | ((x ^ y) >> bit & 1) << 1 | (y >> bit & 1);
    return static_cast<uint16_t>(rank);
}

Ranks OrderedRanks() {
    Ranks ranks;
    for (unsigned i = 0; i < 1024; ++i) ranks[i] = OrderedRank(i % 32, i / 32);
    return ranks;
}

// Round dots at 45 degrees, two in every square of `cell` pixels, which grow from their centres.
Ranks DotRanks(unsigned cell) {
    struct Pixel {
        double height;
        uint16_t order;
        size_t index;
    };
    std::array<Pixel, 1024> pixels;
    for (unsigned i = 0; i < 1024; ++i) {
        unsigned x = i % cell, y = i / 32 % cell;
        // With cells of 8, pixel (1,5) folds onto (5,1). Both then go through the same arithmetic
        // and get exactly equal heights, which rounding could otherwise make differ.
        if (y >= cell / 2) x = (x + cell / 2) % cell, y -= cell / 2;  // the second dot is the first one's copy
        const double scale = 2 * std::numbers::pi / cell;
        const double u = (x + 0.31) * scale, v = (y + 0.17) * scale;  // off the pixel grid, so that no two are equal
        pixels[i] = {-std::cos(u) * std::cos(v), OrderedRank(i % 32, i / 32), i};
    }
    // Pixels at the same place in different dots tie on height; the ordered rank, unique in the
    // tile, breaks the tie and spreads the next ink evenly over the dots.
    std::ranges::sort(pixels, {}, [](const Pixel& p) { return std::tuple(p.height, p.order); });
    Ranks ranks;
    for (uint16_t rank = 0; rank < 1024; ++rank) ranks[pixels[rank].index] = rank;
    return ranks;
}

void Ink(HalftonePattern& pattern, const Ranks& ranks, int count) {
    pattern.fill(0);
    // Pixel 33, the second of the second row, is bit 0x40 of byte 4.
    for (size_t i = 0; i < 1024; ++i)
        if (ranks[i] < count) pattern[i / 8] = static_cast<uint8_t>(pattern[i / 8] | 0x80 >> i % 8);
}

struct Tables {
    std::array<std::array<HalftonePattern, 256>, 4> luminance;
    std::array<std::array<HalftonePattern, 17>, 2> shades;
    std::array<std::array<HalftonePattern, 65>, 2> fineShades;

    Tables() {
        const Ranks ordered = OrderedRanks(), fineDots = DotRanks(8), coarseDots = DotRanks(16);
        for (int grey = 0; grey < 256; ++grey) {
            const auto at = static_cast<size_t>(grey);
            const int dark = 255 - grey, ink = (1024 * dark + 127) / 255;
            // The tile holds 32 dots of this size, so steps of 32 let all dots grow by one pixel
            // together: dark 1 gives 32 pixels, dark 255 gives 1024.
            Ink(luminance[0][at], fineDots, (dark + 7) / 8 * 32);
            // The two lowest rank bits only tell the four 16 by 16 quarters apart; a multiple of 4
            // keeps the quarters alike.
            Ink(luminance[1][at], ordered, (ink + 2) / 4 * 4);
            Ink(luminance[2][at], kNoiseRanks, ink);
            Ink(luminance[3][at], coarseDots, ink);
        }
        for (size_t i = 0; i < 17; ++i) {
            Ink(shades[0][i], kNoiseRanks, static_cast<int>(64 * i));
            Ink(shades[1][i], ordered, static_cast<int>(64 * i));
        }
        for (size_t i = 0; i < 65; ++i) {
            Ink(fineShades[0][i], kNoiseRanks, static_cast<int>(16 * i));
            Ink(fineShades[1][i], ordered, static_cast<int>(16 * i));
        }
    }
};

// The tables live until the program ends, so the spans taken from them stay valid.
const Tables& AllTables() {
    static const Tables tables;
    return tables;
}

// The luminance patterns for the vector dither type of a pen set.
int LuminanceKind(int vectorDither) {
    switch (vectorDither) {
        case 1:
        case 2: return 0;
        case 3: return 3;
        case 4: return 2;
        default: return 1;
    }
}

}  // namespace

std::span<const HalftonePattern, 256> LuminancePatterns(int kind) {
    return AllTables().luminance[static_cast<size_t>(std::clamp(kind, 0, 3))];
}

std::span<const HalftonePattern> ShadePatterns(int kind, bool fine) {
    const size_t at = kind == 0 ? 0 : 1;
    if (fine) return AllTables().fineShades[at];
    return AllTables().shades[at];
}

std::span<const HalftonePattern, 17> BrushPatterns() { return AllTables().shades[1]; }

int ColourLuminance(uint32_t colour) {
    const double grey = 0.587 * (colour >> 8 & 255) + 0.299 * (colour & 255) + 0.114 * (colour >> 16 & 255);
    return std::clamp(static_cast<int>(grey + 0.5), 0, 255);
}

HalftoneSelection::HalftoneSelection() : m_luminance(LuminancePatterns(1)), m_shades(ShadePatterns(1, false)) {}

HalftoneSelection::HalftoneSelection(const _tagStructPenSet& penSet)
    : m_luminance(LuminancePatterns(LuminanceKind(penSet.vectorDither))),
      m_shades(ShadePatterns(penSet.vectorDither == 1 ? 0 : 1, penSet.fineShades == 1)) {}

const HalftonePattern& HalftoneSelection::ForLuminance(int luminance) const {
    return m_luminance[static_cast<size_t>(std::clamp(luminance, 0, 255))];
}

const HalftonePattern& HalftoneSelection::ForGreyLevel(int greyLevel, uint32_t colour) const {
    const int last = Levels() - 1;
    if (greyLevel == -1) return m_shades[(colour & 0xFFFFFF) == 0xFFFFFF ? 0 : m_shades.size() - 1];
    // Keeps the ink equal in both table sizes: level 15 takes entry 1 of 17 or entry 4 of 65, each
    // with 64 pixels.
    const int level = last == 64 ? std::clamp(greyLevel, 0, 16) * 4 : greyLevel;
    return m_shades[static_cast<size_t>(std::clamp(last - level, 0, last))];
}

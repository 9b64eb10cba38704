#pragma once

#include <array>
#include <cstdint>
#include <span>

struct _tagStructPenSet;

/// 32 rows of 4 bytes, the leftmost pixel in the highest bit.
using HalftonePattern = std::array<uint8_t, 128>;

/// 256 patterns by luminance, 0 black to 255 white; a set bit is ink. Kinds 0 to 3: fine dots, shades of grey, noise,
/// coarse dots.
std::span<const HalftonePattern, 256> LuminancePatterns(int kind);
/// 17 or 65 patterns by ink, the first empty and the last full. Kinds 0 noise and 1 dots.
std::span<const HalftonePattern> ShadePatterns(int kind, bool fine);
/// The 17 patterns of pattern brushes: a set bit is white, entry i has 64 x i of them.
std::span<const HalftonePattern, 17> BrushPatterns();

/// 0.299 red + 0.587 green + 0.114 blue of a colour 0x00BBGGRR, rounded.
int ColourLuminance(uint32_t colour);

/// Which patterns stand for colours on a one-bit target; chosen by the pen set, kept by the target or the render.
class HalftoneSelection {
public:
    /// As for a fresh pen set.
    HalftoneSelection();
    explicit HalftoneSelection(const _tagStructPenSet& penSet);

    const HalftonePattern& ForLuminance(int luminance) const;
    /// Grey level 0 (black) to 16 (white); -1 is white for white and black for any other colour.
    const HalftonePattern& ForGreyLevel(int greyLevel, uint32_t colour) const;
    int Levels() const { return static_cast<int>(m_shades.size()); }
    /// The same tables.
    bool operator==(const HalftoneSelection& other) const {
        return m_luminance.data() == other.m_luminance.data() && m_shades.data() == other.m_shades.data();
    }

private:
    std::span<const HalftonePattern, 256> m_luminance;
    std::span<const HalftonePattern> m_shades;
};

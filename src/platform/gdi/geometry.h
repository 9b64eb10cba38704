#pragma once

#include <algorithm>
#include <cstdint>

// The plain values of drawing: whole-number points in logical units or device pixels, y growing downwards on devices.

struct IntPoint {
    int x = 0, y = 0;
    bool operator==(const IntPoint&) const = default;
};

struct IntSize {
    int cx = 0, cy = 0;
    bool operator==(const IntSize&) const = default;
};

/// Half open: right and bottom lie outside.
struct IntRect {
    int left = 0, top = 0, right = 0, bottom = 0;
    int Width() const { return right - left; }
    int Height() const { return bottom - top; }
    bool IsEmpty() const { return right <= left || bottom <= top; }
    IntRect Normalized() const {
        return {std::min(left, right), std::min(top, bottom), std::max(left, right), std::max(top, bottom)};
    }
    IntRect Intersected(const IntRect& other) const {
        return {std::max(left, other.left), std::max(top, other.top), std::min(right, other.right),
                std::min(bottom, other.bottom)};
    }
    bool operator==(const IntRect&) const = default;
};

struct RealPoint {
    double x = 0, y = 0;
    bool operator==(const RealPoint&) const = default;
};

/// A colour as 0x00BBGGRR, as plot files and pen sets store it.
using ColorRef = uint32_t;
constexpr ColorRef kBlack = 0, kWhite = 0xFFFFFF;
constexpr ColorRef Rgb(int red, int green, int blue) {
    return static_cast<ColorRef>((red & 255) | (green & 255) << 8 | (blue & 255) << 16);
}
constexpr uint8_t RedOf(ColorRef color) { return static_cast<uint8_t>(color); }
constexpr uint8_t GreenOf(ColorRef color) { return static_cast<uint8_t>(color >> 8); }
constexpr uint8_t BlueOf(ColorRef color) { return static_cast<uint8_t>(color >> 16); }

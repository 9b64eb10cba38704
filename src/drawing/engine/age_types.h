#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

/// Numbers of the engine: fixed point with 13 fraction bits. Coordinates and lengths are device pixels of the sheet
/// (logical units before the mapping), angles radians. 64 bits wide, so that long plots never overflow.
using AgeFixed = int64_t;

constexpr int kAgeFractionBits = 13;
constexpr AgeFixed kAgeOne = AgeFixed{1} << kAgeFractionBits;
constexpr AgeFixed kAgePi = 25735;
constexpr AgeFixed kAgeFullTurn = 51471;
constexpr AgeFixed kAgeEpsilon = 8;  // about 0.001 pixel
/// Device coordinates saturate here (67 million pixels), so that all products of the drawing stages fit 64 bits.
constexpr AgeFixed kAgeFarthest = AgeFixed{1} << 39;

constexpr AgeFixed FixedProduct(AgeFixed a, AgeFixed b) { return (a * b) >> kAgeFractionBits; }
constexpr AgeFixed FixedQuotient(AgeFixed a, AgeFixed b) { return a * kAgeOne / b; }
constexpr AgeFixed ClampToDevice(AgeFixed v) { return std::clamp(v, -kAgeFarthest, kAgeFarthest); }
/// The first whole pixel at or after a coordinate, and the last one at or before it.
constexpr int32_t AgeCeilPixel(AgeFixed v) { return static_cast<int32_t>((v + kAgeOne - 1) >> kAgeFractionBits); }
constexpr int32_t AgeFloorPixel(AgeFixed v) { return static_cast<int32_t>(v >> kAgeFractionBits); }

/// The truncated slope of a side would lead long sides astray, by pixels at the end of a sheet. Sides of more rows are
/// followed exactly.
constexpr int32_t kAgeLongSide = 1024;

inline AgeFixed AgeSin(AgeFixed angle) {
    return static_cast<AgeFixed>(std::sin(static_cast<float>(angle) / 8192.0f) * 8192.0f);
}
inline AgeFixed AgeCos(AgeFixed angle) {
    return static_cast<AgeFixed>(std::cos(static_cast<float>(angle) / 8192.0f) * 8192.0f);
}
inline AgeFixed FixedHypot(AgeFixed dx, AgeFixed dy) {
    const double x = static_cast<double>(dx) / 8192.0, y = static_cast<double>(dy) / 8192.0;
    return static_cast<AgeFixed>(static_cast<float>(std::sqrt(x * x + y * y)) * 8192.0f);
}

struct AgePoint {
    AgeFixed x = 0, y = 0;
    bool operator==(const AgePoint&) const = default;
};

/// Both coordinates differ by no more than `distance`.
constexpr bool AgeNear(AgePoint a, AgePoint b, AgeFixed distance) {
    return a.x - b.x <= distance && b.x - a.x <= distance && a.y - b.y <= distance && b.y - a.y <= distance;
}

/// Whole pixels; bottom and right are exclusive.
struct AgeRect {
    int32_t top = 0, left = 0, bottom = 0, right = 0;
    bool Empty() const { return bottom <= top || right <= left; }
    bool operator==(const AgeRect&) const = default;
};

/// A 32 x 32 one-bit tile, 4 bytes per row, most significant bit leftmost. Pixel (x, y) of a sheet takes the tile's
/// column x mod 32 of row y mod 32.
using AgeTile = std::array<uint8_t, 128>;
constexpr AgeTile SolidAgeTile(uint8_t value = 0xFF) {
    AgeTile tile{};
    tile.fill(value);
    return tile;
}

/// Describes pixels that somebody else owns. The rectangle is the bitmap's place on the sheet: a band is a bitmap whose
/// top is its first row on the sheet, and is drawn with the mapping of the whole sheet. All bands together then hold
/// exactly the pixels of the sheet drawn at once.
/// One-bit pixels: most significant bit leftmost, 1 = black. Nothing outside the (width + 7) / 8 bytes of a row is
/// touched.
struct AgeBitmap {
    uint8_t* firstRow = nullptr;  // the top row
    ptrdiff_t rowStep = 0;        // bytes; negative for bottom-up bitmaps
    int32_t top = 0, left = 0, bottom = 0, right = 0;
    int32_t bitsPerPixel = 1;

    int32_t Width() const { return right - left; }
    int32_t Height() const { return bottom - top; }
    int32_t RowBytes() const { return static_cast<int32_t>((int64_t{Width()} * bitsPerPixel + 7) / 8); }
    AgeRect Place() const { return {top, left, bottom, right}; }
    uint8_t* Row(int32_t y) const { return firstRow + (ptrdiff_t{y} - top) * rowStep; }
};

/// The result codes of every drawing operation; callers know them by number.
enum AgeResult : int32_t {
    AGE_SUCCESS = 0,
    AGE_INSUFFICIENT_MEMORY = 1,
    AGE_PATH_NOT_FLATTENED = 2,
    AGE_PATH_HAS_BAD_COMMAND = 3,
    AGE_BAD_FILL_STYLE = 4,
    AGE_BAD_FILL_MODE = 5,
    AGE_BAD_END_CAP = 6,
    AGE_BAD_LINE_JOIN = 7,
    AGE_SYSTEM_ERROR = 8,
};

/// "AGE_SUCCESS" and so on; "<not found>" for the codes without a name of their own.
const char* AgeResultName(int32_t code);

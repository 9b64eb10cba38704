#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "platform/gdi/bitmap.h"

enum class HatchStyle {
    Horizontal = 0,
    Vertical = 1,
    ForwardDiagonal = 2,
    BackwardDiagonal = 3,
    Cross = 4,
    DiagCross = 5
};

/// 32 rows of 32 bits, 4 bytes a row, the leftmost pixel in the highest bit, the top row first.
using PatternBits = std::span<const uint8_t, 128>;

/// What areas are filled with. A small value: copying shares the pattern.
class DeviceBrush {
public:
    enum class Kind { Null, Solid, Hatch, Pattern };

    static DeviceBrush Null() { return {}; }
    static DeviceBrush Solid(ColorRef color);
    /// Between the lines the old picture stays while the background mode is transparent, else the background colour
    /// fills.
    static DeviceBrush Hatch(HatchStyle style, ColorRef color);
    /// Clear bits show the first colour, set bits the second.
    static DeviceBrush Pattern(PatternBits bits, ColorRef clear = kWhite, ColorRef set = kBlack);
    /// A bitmap of any depth whose width and height divide 32; its bits are copied. Null for others.
    static DeviceBrush Pattern(const DeviceBitmap& bitmap);

    Kind GetKind() const { return m_kind; }
    ColorRef Color() const { return m_color; }
    HatchStyle Style() const { return m_hatch; }
    /// The 32 x 32 colours of a pattern, by rows from the top; null for other kinds.
    const std::array<ColorRef, 1024>* Tile() const { return m_tile.get(); }
    bool operator==(const DeviceBrush&) const = default;

private:
    Kind m_kind = Kind::Null;
    ColorRef m_color = 0;
    HatchStyle m_hatch = HatchStyle::Horizontal;
    std::shared_ptr<const std::array<ColorRef, 1024>> m_tile;
};

enum class PenStyle { Solid = 0, Dash = 1, Dot = 2, DashDot = 3, DashDotDot = 4, Null = 5, User = 7 };
enum class PenCap { Round = 0, Square = 0x100, Flat = 0x200 };
enum class PenJoin { Round = 0, Bevel = 0x1000, Miter = 0x2000 };

/// What lines are drawn with.
struct DevicePen {
    PenStyle style = PenStyle::Solid;
    int width = 0;  ///< logical units, scaled by the x axis; up to one pixel: a line one pixel wide
    PenCap cap = PenCap::Round;
    PenJoin join = PenJoin::Round;
    std::vector<int> dashes = {};  ///< for User: dash, gap, dash … in logical units
    DeviceBrush ink = DeviceBrush::Solid(kBlack);
    bool operator==(const DevicePen&) const = default;

    static DevicePen Null() { return {.style = PenStyle::Null}; }
    /// Round ends and joins. Styles other than solid are for thin lines: their dashes count in widths of the pen.
    static DevicePen Create(PenStyle style, int width, ColorRef color) {
        return {.style = style, .width = width, .ink = DeviceBrush::Solid(color)};
    }
};

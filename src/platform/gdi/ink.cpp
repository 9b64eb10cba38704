/*
 * Turns a brush and a raster operation into two byte tables, keep and flip, and applies them to
 * whole bytes of a bitmap row. The constructor works out each pixel of a 32 x 32 tile, or of one
 * row for a solid brush, and packs it at the target's depth. It also finds out whether the old
 * picture matters and whether all bytes are alike, which lets PaintBytes fall back on memcpy or
 * memset.
 */
#include "platform/gdi/ink.h"

#include <cstring>

namespace {

/// Rows of 8 pixels: a line through the middle, diagonals through the corners.
bool OnHatch(HatchStyle style, int x, int y) {
    x &= 7;
    y &= 7;
    switch (style) {
        case HatchStyle::Horizontal: return y == 3;
        case HatchStyle::Vertical: return x == 3;
        case HatchStyle::ForwardDiagonal: return x == y;
        case HatchStyle::BackwardDiagonal: return x == 7 - y;
        case HatchStyle::Cross: return x == 3 || y == 3;
        case HatchStyle::DiagCross: return x == y || x == 7 - y;
    }
    return false;
}

// Below 8 bits the value is only ORed in, so the bytes must be zero beforehand. The leftmost pixel
// takes the highest bits: at depth 4, pixel 3 starts at bit 12 and lands unshifted in byte 1.
void PutPixel(uint8_t* bytes, size_t depth, size_t x, uint32_t value) {
    if (depth >= 8) {
        for (size_t i = 0; i < depth / 8; ++i) bytes[x * depth / 8 + i] = static_cast<uint8_t>(value >> 8 * i);
        return;
    }
    const size_t bit = x * depth;
    bytes[bit / 8] = static_cast<uint8_t>(bytes[bit / 8] | value << (8 - depth - bit % 8));
}

/// False where nothing is drawn: between hatch lines.
bool BrushPixel(const DeviceBrush& brush, int x, int y, ColorRef& color) {
    switch (brush.GetKind()) {
        case DeviceBrush::Kind::Null: return false;
        case DeviceBrush::Kind::Solid: color = brush.Color(); return true;
        case DeviceBrush::Kind::Hatch: color = brush.Color(); return OnHatch(brush.Style(), x, y);
        case DeviceBrush::Kind::Pattern:
            // The masks also wrap negative coordinates, which arise once the origin is subtracted:
            // -1 becomes 31.
            color = (*brush.Tile())[static_cast<size_t>((y & 31) * 32 + (x & 31))];
            return true;
    }
    return false;
}

}  // namespace

Ink::Ink(const DeviceBitmap& target, const DeviceBrush& brush, int rop2, const ColorRef* background, IntPoint origin)
    : m_depth(static_cast<size_t>(target.BitsPerPixel())), m_lineBytes(m_depth * 4) {
    // Operation 11 gives table 10, binary 1010, whose result equals the old bit for either pen
    // bit, so there is nothing to paint.
    m_empty = brush.GetKind() == DeviceBrush::Kind::Null || rop2 == 11;
    if (m_empty) return;
    m_solid = brush.GetKind() == DeviceBrush::Kind::Solid;

    // Numbers outside 1 to 16 act as 13, the plain copy. For 7 (XOR) the table is 6: flip becomes
    // p and keep all ones, so the old bits are inverted where p is set.
    const int table = rop2 >= 1 && rop2 <= 16 ? rop2 - 1 : 12;  // bit 2 p + d: the result for pen bit p and old bit d
    const uint32_t pixelMask = m_depth == 32 ? 0xFFFFFFFFu : (1u << m_depth) - 1;
    ColorRef known = 0;
    uint32_t knownPixel = target.PixelOf(known);
    const size_t lines = m_solid ? 1 : 32;
    std::memset(m_keep.data(), 0, lines * m_lineBytes);
    std::memset(m_flip.data(), 0, lines * m_lineBytes);
    for (size_t y = 0; y < lines; ++y) {
        for (size_t x = 0; x < 32; ++x) {
            ColorRef color = 0;
            bool drawn = BrushPixel(brush, static_cast<int>(x) - origin.x, static_cast<int>(y) - origin.y, color);
            if (!drawn && background) {
                color = *background;
                drawn = true;
            }
            uint32_t keep = pixelMask, flip = 0;
            if (drawn) {
                // Neighbours often share a colour, so the last translation is reused.
                if (color != known) knownPixel = target.PixelOf(known = color);
                const uint32_t p = knownPixel;
                flip = (table & 1 ? ~p : 0) | (table & 4 ? p : 0);               // the result where the old bit is 0
                keep = flip ^ ((table & 2 ? ~p : 0) | (table & 8 ? p : 0));      // … and whether it depends on that bit
            }
            PutPixel(m_keep.data() + y * m_lineBytes, m_depth, x, keep & pixelMask);
            PutPixel(m_flip.data() + y * m_lineBytes, m_depth, x, flip & pixelMask);
        }
    }
    m_oneByte = m_solid;
    for (size_t i = 0; i < lines * m_lineBytes; ++i) {
        // A single keep bit makes the result depend on the old picture, which rules out plain
        // copying.
        if (m_keep[i]) m_copies = false;
        if (m_flip[i] != m_flip[0]) m_oneByte = false;
    }
}

void Ink::PaintBytes(uint8_t* row, size_t begin, size_t end, const uint8_t* keep, const uint8_t* flip) const {
    if (begin >= end) return;
    if (m_copies && m_oneByte) {
        std::memset(row + begin, flip[0], end - begin);
        return;
    }
    // The tables repeat every m_lineBytes from the start of the row. With 128 bytes and begin 200,
    // the first piece starts at 72 and is at most 56 long; later pieces start at 0.
    for (size_t at = begin ? begin % m_lineBytes : 0; begin < end; at = 0) {
        const size_t count = std::min(end - begin, m_lineBytes - at);
        if (m_copies) {
            std::memcpy(row + begin, flip + at, count);
        } else {
            for (size_t i = 0; i < count; ++i)
                row[begin + i] = static_cast<uint8_t>((row[begin + i] & keep[at + i]) ^ flip[at + i]);
        }
        begin += count;
    }
}

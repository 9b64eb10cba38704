#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "platform/gdi/pens.h"

/// A pen's or brush's colours under a raster operation, ready for one kind of bitmap: every touched byte becomes
/// (byte & keep) ^ flip, whatever the depth, pattern and operation.
class Ink {
public:
    /// rop2 as in SetROP2; `background` shows between hatch lines, null leaves the old picture there.
    Ink(const DeviceBitmap& target, const DeviceBrush& brush, int rop2, const ColorRef* background, IntPoint origin);
    /// Columns [x0, x1) of row y, which must lie inside the bitmap.
    void Paint(uint8_t* row, int y, int x0, int x1) const {
        if (m_empty) return;
        if (m_solid && m_depth >= 8) {
            PaintSolid(row + static_cast<size_t>(x0) * m_depth / 8, static_cast<size_t>(x1 - x0) * m_depth / 8);
            return;
        }
        const size_t first = static_cast<size_t>(x0) * m_depth, last = static_cast<size_t>(x1) * m_depth;
        size_t byte = first / 8;
        const size_t end = last / 8;
        const size_t line = m_solid ? 0 : static_cast<size_t>(y & 31) * m_lineBytes;
        const uint8_t *keep = m_keep.data() + line, *flip = m_flip.data() + line;
        const unsigned head = 0xFFu >> first % 8, tail = 0xFF00u >> last % 8 & 0xFFu;
        const auto part = [&](size_t at, unsigned mask) {
            const size_t t = at % m_lineBytes;
            row[at] = static_cast<uint8_t>((row[at] & (keep[t] | ~mask)) ^ (flip[t] & mask));
        };
        if (byte == end) {
            if (first != last) part(byte, head & tail);
            return;
        }
        if (head != 0xFF) part(byte++, head);
        PaintBytes(row, byte, end, keep, flip);
        if (tail) part(end, tail);
    }

    /// The bytes of 32 pixels of the pattern, at columns that are a multiple of 32; for inks that copy.
    const uint8_t* Line(int y) const {
        return m_flip.data() + (m_solid ? 0 : static_cast<size_t>(y & 31) * m_lineBytes);
    }
    size_t LineBytes() const { return m_lineBytes; }

private:
    void PaintSolid(uint8_t* at, size_t bytes) const {
        if (m_copies && bytes <= 4) {
            for (size_t i = 0; i < bytes; ++i) at[i] = m_flip[i];
            return;
        }
        PaintBytes(at, 0, bytes, m_keep.data(), m_flip.data());
    }
    void PaintBytes(uint8_t* row, size_t begin, size_t end, const uint8_t* keep, const uint8_t* flip) const;

    size_t m_depth, m_lineBytes;
    bool m_solid = true, m_copies = true, m_empty = false, m_oneByte = false;
    std::array<uint8_t, 32 * 128> m_keep, m_flip;  // 32 pixels of up to 32 bits in each of 32 rows
};

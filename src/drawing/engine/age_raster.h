#pragma once

#include <bit>
#include <cstring>

#include "drawing/engine/age_region.h"

static_assert(std::endian::native == std::endian::little);

/// A two-operand raster operation (1 black to 16 white) compiled for a tile: every word of a row becomes
/// (d AND keep) XOR flip, with the masks of tile row y mod 32. The words hold the tile's bytes as they lie in memory.
struct AgeBlitState {
    std::array<uint32_t, 32> keep, flip;
};

/// `left` is the bitmap's left edge on the sheet. A code outside 1 to 16 is told on standard output and taken as copy.
void CompileRop2(AgeBlitState& state, const AgeTile& tile, int rasterOperation, int32_t left = 0);

/// Applies the masks to columns [x0, x1) of one row. Rows have `rowBytes` bytes that may be touched.
void SpanRop2(uint8_t* row, int32_t rowBytes, int32_t x0, int32_t x1, uint32_t keep, uint32_t flip);

/// The same, quick for what fits eight bytes.
inline void ShortSpanRop2(uint8_t* row, int32_t rowBytes, int32_t x0, int32_t x1, uint32_t keep, uint32_t flip) {
    const int32_t byte = x0 >> 3, bit = x0 & 7, length = x1 - x0;
    if (bit + length > 64 || byte + 8 > rowBytes) return SpanRop2(row, rowBytes, x0, x1, keep, flip);
    const uint64_t mask = __builtin_bswap64((~uint64_t{0} << (64 - length)) >> bit);
    const auto repeat = [&](uint32_t word) {
        const uint64_t turned = std::rotr(word, (byte & 3) * 8);
        return turned | turned << 32;
    };
    uint64_t old;
    std::memcpy(&old, row + byte, 8);
    const uint64_t changed = (old & repeat(keep)) ^ repeat(flip);
    old ^= (old ^ changed) & mask;
    std::memcpy(row + byte, &old, 8);
}

/// Draws spans and rectangles with one tile and raster operation into one bitmap, cut to a clip region.
/// The bitmap's pixels and the region must outlive the painter.
class AgePainter {
public:
    /// Without a region the whole bitmap is open.
    AgePainter(const AgeBitmap& bitmap, const AgeRegion* region, const AgeTile& tile, int rasterOperation);

    /// The same painter, kept to the rectangle.
    AgePainter Within(const AgeRect& rect) const {
        AgePainter part = *this;
        part.m_bounds = IntersectRects(m_bounds, rect);
        return part;
    }
    /// Nothing is drawn outside.
    const AgeRect& Bounds() const { return m_bounds; }
    const AgeBitmap& Bitmap() const { return m_bitmap; }
    /// Null when everything within the bounds is open.
    const AgeRegion* Region() const { return m_region; }
    const AgeBlitState& Masks() const { return m_state; }

    /// Columns [x0, x1) of row y.
    void Span(int32_t y, int32_t x0, int32_t x1) const {
        if (y < m_bounds.top || y >= m_bounds.bottom) return;
        x0 = std::max(x0, m_bounds.left);
        x1 = std::min(x1, m_bounds.right);
        if (x0 >= x1) return;
        if (m_region == nullptr) OpenSpan(y, x0, x1);
        else RegionSpan(y, x0, x1);
    }
    void Fill(const AgeRect& rect) const;
    /// Without any clipping: the columns must lie in the bitmap.
    void OpenSpan(int32_t y, int32_t x0, int32_t x1) const {
        ShortSpanRop2(m_bitmap.Row(y), m_rowBytes, x0 - m_bitmap.left, x1 - m_bitmap.left, m_state.keep[y & 31],
                      m_state.flip[y & 31]);
    }

private:
    void RegionSpan(int32_t y, int32_t x0, int32_t x1) const;
    void OpenFill(const AgeRect& rect) const;
    AgeBitmap m_bitmap;
    int32_t m_rowBytes;
    const AgeRegion* m_region;
    AgeRect m_bounds;
    AgeBlitState m_state;
};

/// Fills the rectangle, cut to the bitmap and to the region.
void FillRegionWithPattern(const AgeBitmap& bitmap, const AgeRect& rect, const AgeTile& tile, int rasterOperation,
                           const AgeRegion& region);

/*
 * Applies raster operations with a 32 x 32 tile to rows of one-bit pixels. CompileRop2 turns
 * operation and tile into a keep and a flip mask per tile row, and the fills need only these two,
 * whatever the operation. AgePainter compiles them once and narrows its bounds; Fill cuts a
 * rectangle to bounds and region before OpenFill writes without clipping. Masks are chosen by the
 * sheet's row and turned by the bitmap's left edge, so the pattern is fixed to the sheet.
 */
#include "drawing/engine/age_raster.h"

#include <cstdio>

namespace {

/// A mask made of the tile word P: (P AND part) XOR flip.
struct Term {
    uint32_t part, flip;
};
constexpr Term k0{0, 0}, k1{0, ~0u}, kP{~0u, 0}, kNotP{~0u, ~0u};

/// AND and XOR mask of the operations 1 to 16.
constexpr Term kRop2[16][2] = {
    {k0, k0},    {kNotP, kNotP}, {kNotP, k0}, {k0, kNotP}, {kP, kP}, {k1, k1}, {k1, kP},    {kP, k1},
    {kP, k0},    {k1, kNotP},    {k1, k0},    {kP, kNotP}, {k0, kP}, {kNotP, k1}, {kNotP, kP}, {k0, k1}};

/// Whole bytes from `byte` on.
void FillBytes(uint8_t* row, int32_t byte, int32_t end, uint32_t keep, uint32_t flip) {
    const int turn = (byte & 3) * 8;
    // Brings the mask byte that belongs to `byte` to the lowest place: for byte 5 the turn is 8,
    // and mask byte 1 comes first.
    const uint32_t keep32 = std::rotr(keep, turn), flip32 = std::rotr(flip, turn);
    uint8_t* at = row + byte;
    const size_t count = static_cast<size_t>(end - byte);
    if (keep32 == ~0u && flip32 == 0) return;
    const uint64_t keep64 = keep32 | uint64_t{keep32} << 32, flip64 = flip32 | uint64_t{flip32} << 32;
    const size_t words = count / 8;
    if (keep32 == 0)  // nothing to read; quicker than memset for the length of a sheet's row
        for (size_t i = 0; i < words; ++i) std::memcpy(at + i * 8, &flip64, 8);
    else for (size_t i = 0; i < words; ++i) {
        // The row may start at any address here, hence memcpy instead of a cast pointer.
        uint64_t word;
        std::memcpy(&word, at + i * 8, 8);
        word = (word & keep64) ^ flip64;
        std::memcpy(at + i * 8, &word, 8);
    }
    // words * 8 is a multiple of 4, so i & 3 still picks the right mask byte. Of 21 bytes, two
    // words cover 16 and this loop the last 5.
    for (size_t i = words * 8; i < count; ++i)
        at[i] = static_cast<uint8_t>((at[i] & (keep32 >> (i & 3) * 8)) ^ (flip32 >> (i & 3) * 8));
}

void ChangeByte(uint8_t* row, int32_t byte, unsigned mask, uint32_t keep, uint32_t flip) {
    const int turn = (byte & 3) * 8;
    const unsigned old = row[byte], changed = (old & (keep >> turn)) ^ (flip >> turn);
    // Takes the changed bits under the mask and the old ones elsewhere. The mask has eight bits at
    // most, which also drops the higher bits of `flip`.
    row[byte] = static_cast<uint8_t>(old ^ ((old ^ changed) & mask));
}

}  // namespace

void CompileRop2(AgeBlitState& state, const AgeTile& tile, int rasterOperation, int32_t left) {
    if (rasterOperation < 1 || rasterOperation > 16) {
        std::printf("%i is not an ROP2 mode.\n", rasterOperation);
        rasterOperation = 13;
    }
    std::array<uint32_t, 32> words;
    std::memcpy(words.data(), tile.data(), sizeof words);
    // The leftmost pixel is the top bit of the first byte, so the word is swapped before it is
    // rotated and swapped back after. With left = 5, bitmap column 0 gets tile column 5.
    if ((left & 31) != 0)
        for (uint32_t& word : words)
            word = __builtin_bswap32(std::rotl(__builtin_bswap32(word), left & 31));
    // Operation 15, for example, keeps NOT P and flips P: where the tile has 1 the result is 0 XOR
    // 1 = 1, elsewhere the pixel stays, which makes an OR.
    const auto [keep, flip] = kRop2[rasterOperation - 1];
    for (size_t i = 0; i < 32; ++i) {
        state.keep[i] = (words[i] & keep.part) ^ keep.flip;
        state.flip[i] = (words[i] & flip.part) ^ flip.flip;
    }
}

void SpanRop2(uint8_t* row, int32_t /*rowBytes*/, int32_t x0, int32_t x1, uint32_t keep, uint32_t flip) {
    if (x0 >= x1) return;
    const int32_t first = x0 >> 3, last = x1 >> 3;  // `last` holds the columns before x1, perhaps none
    // For columns 3 to 20 (x0 = 3, x1 = 21) head is 0x1F in byte 0, tail is 0xF8 in byte 2, and
    // byte 1 is filled whole.
    const unsigned head = 0xFFu >> (x0 & 7), tail = 0xFF00u >> (x1 & 7) & 0xFF;
    if (first == last) return ChangeByte(row, first, head & tail, keep, flip);
    ChangeByte(row, first, head, keep, flip);
    if (last > first + 1) FillBytes(row, first + 1, last, keep, flip);
    // When x1 is a multiple of 8 the tail is empty and byte `last` may lie behind the row, so it
    // must not be touched.
    if (tail != 0) ChangeByte(row, last, tail, keep, flip);
}

AgePainter::AgePainter(const AgeBitmap& bitmap, const AgeRegion* region, const AgeTile& tile, int rasterOperation)
    : m_bitmap(bitmap), m_rowBytes(bitmap.RowBytes()), m_region(region), m_bounds(bitmap.Place()) {
    // A single rectangle goes into the bounds, which spares each span the walk through the region.
    if (region != nullptr && region->rects.size() == 1) {
        m_bounds = IntersectRects(m_bounds, region->rects[0]);
        m_region = nullptr;
    } else if (region != nullptr && region->rects.empty()) {
        m_bounds = {};
        m_region = nullptr;
    }
    // Empty bounds make Span and Fill return before they ask for a row of a bitmap that can't be
    // drawn on.
    if (m_bounds.Empty() || bitmap.firstRow == nullptr || bitmap.bitsPerPixel != 1) m_bounds = {};
    CompileRop2(m_state, tile, rasterOperation, bitmap.left);
}

void AgePainter::RegionSpan(int32_t y, int32_t x0, int32_t x1) const {
    RegionIterate({y, x0, y + 1, x1}, *m_region, [this](const AgeRect& piece) {
        OpenSpan(piece.top, piece.left, piece.right);
    });
}

void AgePainter::OpenFill(const AgeRect& rect) const {
    const int32_t x0 = rect.left - m_bitmap.left, x1 = rect.right - m_bitmap.left;
    uint8_t* row = m_bitmap.Row(rect.top);
    if (x0 >> 3 == (x1 - 1) >> 3) {  // upright lines
        const int32_t byte = x0 >> 3;
        // Columns 17 to 19 give 0x7F AND 0x0FF0 = 0x70. Counting from x1 - 1 lets a span that ends
        // at a byte's edge stay in this branch.
        const unsigned mask = (0xFFu >> (x0 & 7)) & (0xFF00u >> (((x1 - 1) & 7) + 1));
        for (int32_t y = rect.top; y < rect.bottom; ++y, row += m_bitmap.rowStep)
            ChangeByte(row, byte, mask, m_state.keep[y & 31], m_state.flip[y & 31]);
        return;
    }
    for (int32_t y = rect.top; y < rect.bottom; ++y, row += m_bitmap.rowStep)
        ShortSpanRop2(row, m_rowBytes, x0, x1, m_state.keep[y & 31], m_state.flip[y & 31]);
}

void AgePainter::Fill(const AgeRect& rect) const {
    const AgeRect window = IntersectRects(rect, m_bounds);
    if (window.Empty()) return;
    if (m_region == nullptr) OpenFill(window);
    else RegionIterate(window, *m_region, [this](const AgeRect& piece) { OpenFill(piece); });
}

void FillRegionWithPattern(const AgeBitmap& bitmap, const AgeRect& rect, const AgeTile& tile, int rasterOperation,
                           const AgeRegion& region) {
    AgePainter(bitmap, &region, tile, rasterOperation).Fill(rect);
}

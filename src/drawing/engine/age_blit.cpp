/*
 * Combines bitmaps under a clip region, mostly 64 pixels at a time. BlitRegion picks an operation
 * from the truth table byte, BlitPieces cuts the rectangle into the region's pieces, and BlitRow
 * merges each row into the target. BlitMaskToColor shares the clipping and the bit reader but
 * works on whole bytes of the target. Pixel words hold the leftmost pixel in the highest bit,
 * hence the byte swaps around each load and store.
 */
#include "drawing/engine/age_blit.h"

namespace {

/// Reads 64 pixels from any column on, leftmost first; what lies beyond the row is white.
class BitSource {
public:
    BitSource(const uint8_t* row, int64_t bytes) : m_row(row), m_bytes(bytes) {}
    // Negative columns work too, since the shift rounds down and the mask stays within 0 to 7.
    // Column -3 gives byte -1 and shift 5: three white pixels come first, then the row's pixel 0.
    uint64_t At(int64_t column) const {
        const int64_t byte = column >> 3;
        const int shift = static_cast<int>(column & 7);
        const uint64_t word = Word(byte);
        return shift == 0 ? word : word << shift | Byte(byte + 8) >> (8 - shift);
    }

    const uint8_t* Row() const { return m_row; }
    /// How many words from the column on lie in the row, with a byte to spare.
    int64_t WordsFrom(int64_t column) const { return column < 0 ? 0 : (m_bytes - 1 - (column >> 3)) / 8; }

private:
    uint64_t Byte(int64_t at) const { return at >= 0 && at < m_bytes ? m_row[at] : 0; }
    uint64_t Word(int64_t at) const {
        // Eight bytes are loaded at once only if all lie in the row. Otherwise they are gathered
        // singly, and Byte supplies 0 outside.
        if (at >= 0 && at + 8 <= m_bytes) {
            uint64_t word;
            std::memcpy(&word, m_row + at, 8);
            return __builtin_bswap64(word);
        }
        uint64_t word = 0;
        for (int i = 0; i < 8; ++i) word = word << 8 | Byte(at + i);
        return word;
    }
    const uint8_t* m_row;
    int64_t m_bytes;
};

// An operation gets 64 pixels each of source, destination and pattern. Being a template argument,
// it gives BlitRow a version of its own, so no choice is made per word.
struct SourceCopy {
    uint64_t operator()(uint64_t s, uint64_t, uint64_t) const { return s; }
};
struct NotSourceCopy {
    uint64_t operator()(uint64_t s, uint64_t, uint64_t) const { return ~s; }
};
struct SourcePaint {
    uint64_t operator()(uint64_t s, uint64_t d, uint64_t) const { return s | d; }
};
/// Any operation: for each pixel, pattern and source choose what becomes of a white and of a black destination.
struct TruthTable {
    // Spreads each table bit over a whole word. The index is pattern*4 + source*2 + destination:
    // 0xCC has bits 2, 3, 6 and 7 set, exactly the entries with the source set, and so copies it.
    explicit TruthTable(uint32_t operation) {
        for (int i = 0; i < 8; ++i) entry[i] = (operation >> (16 + i) & 1) != 0 ? ~uint64_t{0} : 0;
    }
    uint64_t operator()(uint64_t s, uint64_t d, uint64_t p) const {
        const uint64_t white = Choose(p, Choose(s, entry[6], entry[4]), Choose(s, entry[2], entry[0]));
        const uint64_t black = Choose(p, Choose(s, entry[7], entry[5]), Choose(s, entry[3], entry[1]));
        return Choose(d, black, white);
    }
    static uint64_t Choose(uint64_t by, uint64_t set, uint64_t clear) { return (by & set) | (~by & clear); }
    uint64_t entry[8];
};

/// One row: columns [x0, x1) of the target take the source from column `from` on.
template <class Operation>
void BlitRow(const BitSource& source, int64_t from, uint8_t* target, int32_t x0, int32_t x1, uint64_t pattern,
             const Operation& operation) {
    // Work starts at the byte that holds x0, so the source steps back by the same few pixels and
    // the mask protects them. For x0 = 10 that is byte 1, two columns back, with the top two mask
    // bits clear.
    int32_t byte = x0 >> 3;
    int64_t column = from - (x0 & 7);
    uint64_t mask = ~uint64_t{0} >> (x0 & 7);
    const int32_t end = (x1 + 7) >> 3;
    // The pattern repeats every four bytes, so its phase follows from the target's byte index.
    // Byte 5 turns it by 8 bits, which brings its second byte to the front.
    const auto turned = [&](int32_t at) { return std::rotl(pattern, (at & 3) * 8); };
    const auto whole = [&](int32_t at, auto&& load) {
        uint64_t old;
        std::memcpy(&old, target + at, 8);
        old = __builtin_bswap64(operation(load(), __builtin_bswap64(old), turned(at)));
        std::memcpy(target + at, &old, 8);
    };
    for (; byte + 8 <= end; byte += 8, column += 64, mask = ~uint64_t{0}) {
        // Protects the pixels from x1 on when the row ends within this word: with byte 0 and x1 =
        // 60 the lowest four bits are cleared.
        if (byte * 8 + 64 > x1) mask &= ~uint64_t{0} << (byte * 8 + 64 - x1);
        uint64_t old;
        std::memcpy(&old, target + byte, 8);
        old = __builtin_bswap64(old);
        // Takes the result where the mask is set and keeps the old pixel elsewhere.
        old ^= (old ^ operation(source.At(column), old, turned(byte))) & mask;
        old = __builtin_bswap64(old);
        std::memcpy(target + byte, &old, 8);
        // The middle of the row needs neither masks nor a look at the source's end.
        const int64_t words = std::min<int64_t>((x1 - byte * 8) / 64 - 1, source.WordsFrom(column + 64));
        if (words <= 0) continue;
        const uint8_t* in = source.Row() + ((column + 64) >> 3);
        const int shift = static_cast<int>(column & 7);
        // `byte` and `column` move before each word and so rest on the last one done; the outer
        // loop's step then goes past it. The spare byte from WordsFrom is for in[8]: a row of 17
        // bytes from column 0 allows two words, and the second reads byte 16.
        for (int64_t i = 0; i < words; ++i, in += 8) {
            byte += 8;
            column += 64;
            whole(byte, [&] {
                uint64_t word;
                std::memcpy(&word, in, 8);
                word = __builtin_bswap64(word);
                return shift == 0 ? word : word << shift | uint64_t{in[8]} >> (8 - shift);
            });
        }
    }
    // Fewer than eight bytes are left. They are read and written singly, so that nothing behind
    // the row's last byte is touched.
    if (byte >= end) return;
    if (byte * 8 + 64 > x1) mask &= ~uint64_t{0} << (byte * 8 + 64 - x1);
    uint64_t old = 0;
    const int count = end - byte;
    for (int i = 0; i < count; ++i) old |= uint64_t{target[byte + i]} << (56 - 8 * i);
    old ^= (old ^ operation(source.At(column), old, turned(byte))) & mask;
    for (int i = 0; i < count; ++i) target[byte + i] = static_cast<uint8_t>(old >> (56 - 8 * i));
}

/// The target pixels that have a source pixel.
AgeRect Covered(const AgeBitmap& source, const AgeBitmap& target, int32_t originX, int32_t originY,
                const AgeRect& rect) {
    // The sums are made in 64 bits and limited afterwards, as extreme origins would overflow 32.
    const auto limit = [](int64_t v) { return static_cast<int32_t>(std::clamp<int64_t>(v, INT32_MIN, INT32_MAX)); };
    // The source's place, moved so that the origin falls on the rectangle's corner. With a source
    // from 0, originX 10 and rect.left 100, the source begins at target column 90.
    const AgeRect present{
        limit(int64_t{source.top} - originY + rect.top), limit(int64_t{source.left} - originX + rect.left),
        limit(int64_t{source.bottom} - originY + rect.top), limit(int64_t{source.right} - originX + rect.left)};
    return IntersectRects(IntersectRects(rect, target.Place()), present);
}

template <class Operation>
void BlitPieces(const AgeBitmap& source, const AgeBitmap& target, int32_t originX, int32_t originY,
                const AgeRect& rect, const AgeTile& tile, const AgeRegion& region, const Operation& operation) {
    AgeBlitState pattern;
    CompileRop2(pattern, tile, 13, target.left);
    RegionIterate(Covered(source, target, originX, originY, rect), region, [&](const AgeRect& piece) {
        const int64_t from = int64_t{originX} + piece.left - rect.left - source.left;
        for (int32_t y = piece.top; y < piece.bottom; ++y) {
            const auto sourceY = static_cast<int32_t>(int64_t{originY} + y - rect.top);
            // The pattern row depends on y in the target and not on the rectangle, so neighbouring
            // blits continue the same pattern. Its 32 pixels are doubled to fill a word.
            const uint64_t word = __builtin_bswap32(pattern.flip[y & 31]);
            BlitRow(BitSource(source.Row(sourceY), source.RowBytes()), from, target.Row(y), piece.left - target.left,
                    piece.right - target.left, word | word << 32, operation);
        }
    });
}

}  // namespace

void BlitRegion(const AgeBitmap& source, const AgeBitmap& target, int32_t originX, int32_t originY,
                const AgeRect& rect, const AgeTile& tile, uint32_t rasterOperation, const AgeRegion& region) {
    if (source.bitsPerPixel != 1 || target.bitsPerPixel != 1) return;
    const auto blit = [&](const auto& operation) {
        BlitPieces(source, target, originX, originY, rect, tile, region, operation);
    };
    // The third byte alone decides, so codes that differ only in the lower bytes act alike. The
    // three named cases are shortcuts for what TruthTable would compute.
    switch (rasterOperation >> 16 & 0xFF) {
        case kRopSrcCopy >> 16: return blit(SourceCopy{});
        case kRopNotSrcCopy >> 16: return blit(NotSourceCopy{});
        case kRopSrcPaint >> 16: return blit(SourcePaint{});
        default: return blit(TruthTable{rasterOperation});
    }
}

void BlitMaskToColor(const AgeBitmap& source, const AgeBitmap& target, int32_t originX, int32_t originY,
                     const AgeRect& rect, const AgeRegion& region) {
    if (target.bitsPerPixel != 8 && target.bitsPerPixel != 24) return;
    if (source.bitsPerPixel != 1 && source.bitsPerPixel != target.bitsPerPixel) return;
    const int32_t bytes = target.bitsPerPixel / 8;
    RegionIterate(Covered(source, target, originX, originY, rect), region, [&](const AgeRect& piece) {
        const int64_t from = int64_t{originX} + piece.left - rect.left - source.left;
        const int32_t width = piece.right - piece.left;
        for (int32_t y = piece.top; y < piece.bottom; ++y) {
            const uint8_t* in = source.Row(static_cast<int32_t>(int64_t{originY} + y - rect.top));
            uint8_t* out = target.Row(y) + ptrdiff_t{piece.left - target.left} * bytes;
            if (source.bitsPerPixel != 1) {
                in += from * bytes;
                // Works byte by byte for either depth: 0xFF in the source leaves the target as it
                // is, 0 makes it black.
                for (ptrdiff_t i = 0; i < ptrdiff_t{width} * bytes; ++i) out[i] &= in[i];
                continue;
            }
            const BitSource bits(in, source.RowBytes());
            for (int32_t x = 0; x < width; x += 64) {
                uint64_t word = bits.At(from + x);
                // Drops source pixels beyond the piece. For a width of 70 the second word has 6
                // pixels left and keeps its top 6 bits.
                if (width - x < 64) word &= ~uint64_t{0} << (64 - (width - x));
                // Jumps from one set pixel to the next, so white stretches cost nothing. The test
                // for 0 must come first, as counting the leading zeros of 0 is undefined.
                while (word != 0) {
                    const int pixel = __builtin_clzll(word);
                    std::memset(out + ptrdiff_t{x + pixel} * bytes, 0, static_cast<size_t>(bytes));
                    word &= ~(uint64_t{1} << 63 >> pixel);
                }
            }
        }
    });
}

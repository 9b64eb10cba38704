/*
 * Copies, mirrors, turns, enlarges and shrinks bitmaps of one bit per pixel, mostly 64 pixels at a
 * time. A set bit is black, and the leftmost pixel is the highest bit of its byte. Quarter turns
 * go through TurnBlocks, which transposes squares of 64 x 64 pixels; mirroring reverses words;
 * free scaling finds the black runs of a row and redraws them at their new place. Functions with a
 * separate target write to it while source rows are still unread, so the two must not overlap.
 * Bits beyond the width in a row's last byte may hold anything and are masked wherever they could
 * become visible.
 */
#include "drawing/engine/age_transforms.h"

#include <cstring>

#include "drawing/engine/age_raster.h"

namespace {

// Copying with memcpy allows any address, so rows need no alignment. The bytes stay in machine
// order, which is enough for OrRow.
uint64_t Load(const uint8_t* at) {
    uint64_t word;
    std::memcpy(&word, at, 8);
    return word;
}
void Store(uint8_t* at, uint64_t word) { std::memcpy(at, &word, 8); }

/// The row `index` rows from the top.
uint8_t* RowAt(const AgeBitmap& bitmap, int32_t index) { return bitmap.firstRow + ptrdiff_t{index} * bitmap.rowStep; }

/// The bits of every byte in reverse.
uint64_t ReverseBytes(uint64_t v) {
    // Swaps neighbouring bits, then pairs, then halves of each byte: 0x13 becomes 0x23, 0x8C and
    // finally 0xC8.
    v = (v >> 1 & 0x5555555555555555) | (v & 0x5555555555555555) << 1;
    v = (v >> 2 & 0x3333333333333333) | (v & 0x3333333333333333) << 2;
    return (v >> 4 & 0x0F0F0F0F0F0F0F0F) | (v & 0x0F0F0F0F0F0F0F0F) << 4;
}

// On a little-endian machine the swap brings the first byte to the top, so the leftmost pixel is
// bit 63 and shifting left moves pixels left.
uint64_t LoadPixels(const uint8_t* at) { return __builtin_bswap64(Load(at)); }
void StorePixels(uint8_t* at, uint64_t word) { Store(at, __builtin_bswap64(word)); }

/// The first `count` bytes (up to 7) of a word of pixels.
void StoreSome(uint8_t* at, uint64_t word, int32_t count) {
    for (int32_t i = 0; i < count; ++i) at[i] = static_cast<uint8_t>(word >> (56 - 8 * i));
}

/// Writes a row from right to left. `spare` has room for the row and 32 bytes more.
void MirrorRow(const uint8_t* source, int32_t width, uint8_t* target, int32_t targetBytes,
               std::vector<uint8_t>& spare) {
    const int32_t bytes = (width + 7) / 8;
    // The row lies 16 bytes into the spare memory, so that the last target word finds white before it.
    uint8_t* row = spare.data() + 16;
    std::memset(spare.data(), 0, 16);
    // Working from a copy lets source and target be the same row, as MirrorBitsHorizontally needs.
    std::memcpy(row, source, static_cast<size_t>(bytes));
    const int shift = width & 7;
    for (int32_t i = 0; i < std::min(bytes, targetBytes); i += 8) {
        // The 64 source pixels that end where the target word begins.
        const int32_t end = width - i * 8, byte = (end >> 3) - 8;
        uint64_t word = LoadPixels(row + byte);
        // Only the first `shift` pixels of the last byte are taken, so stray bits past the width
        // drop out. The shift is the same for each word because end moves in steps of 64.
        if (shift != 0) word = word << shift | row[byte + 8] >> (8 - shift);
        // Reversing the bits in each byte and then the byte order reverses all 64 pixels.
        word = __builtin_bswap64(ReverseBytes(word));
        if (i + 8 <= targetBytes) StorePixels(target + i, word);
        else StoreSome(target + i, word, targetBytes - i);
    }
}

/// 64 x 64 pixels, one row per word: rows and columns change places.
void Transpose(uint64_t (&block)[64]) {
    // Each round exchanges the upper right and lower left quarter of every square, with sides of
    // 64, 32 and so on down to 2. The mask selects the right half of each square; size must be
    // halved before the mask is updated, giving 0x0000FFFF0000FFFF for size 16.
    uint64_t mask = 0x00000000FFFFFFFF;
    for (int size = 32; size != 0; size >>= 1, mask ^= mask << size)
        for (int first = 0; first < 64; first += 2 * size)
            for (int i = first; i < first + size; ++i) {
                const uint64_t change = (block[i] ^ block[i + size] >> size) & mask;
                block[i] ^= change;
                block[i + size] ^= change << size;
            }
}

/// Turns a block of 64 x 64 pixels: the source's byte column `byte` and the rows from `first` on in steps of `rowStep`
/// become the target's byte column `column`; source column x becomes the target row `line(x)`.
template <class Line>
void TurnBlock(const AgeBitmap& source, const AgeBitmap& target, int32_t byte, int32_t first, int rowStep,
               int32_t column, Line&& line) {
    // Near the right edge of either bitmap fewer than 8 bytes remain, and whole words would run
    // past the row.
    const int32_t present = std::min(source.RowBytes() - byte, 8), room = target.RowBytes() - column;
    uint64_t block[64], any = 0;
    for (int i = 0; i < 64; ++i) {
        const int32_t y = first + i * rowStep;
        block[i] = 0;
        // Rows outside the source stay zero and so come out white.
        if (y < 0 || y >= source.Height()) continue;
        const uint8_t* at = RowAt(source, y) + byte;
        if (present == 8) block[i] = LoadPixels(at);
        else for (int k = 0; k < present; ++k) block[i] |= uint64_t{at[k]} << (56 - 8 * k);
        any |= block[i];
    }
    // An all-white block is its own transpose. It is still written below, since the target may not
    // have been cleared.
    if (any != 0) Transpose(block);
    // After the exchange word i holds source column byte * 8 + i. Stopping at the source's width
    // also leaves out the stray bits of its last byte.
    for (int i = 0; i < 64 && byte * 8 + i < source.Width(); ++i) {
        const int32_t to = line(byte * 8 + i);
        if (to < 0 || to >= target.Height()) continue;
        if (room >= 8) StorePixels(RowAt(target, to) + column, block[i]);
        else StoreSome(RowAt(target, to) + column, block[i], room);
    }
}

/// Target columns from 64 c on take the source rows from `row(c)` on. Goes through tiles of 512 x 512 pixels, so that
/// every cache line of both sides is fetched once.
template <class Row, class Line>
void TurnBlocks(const AgeBitmap& source, const AgeBitmap& target, int rowStep, Row&& row, Line&& line) {
    if (target.Height() > source.Width() || target.Width() > source.Height()) ClearRows(target);
    const int32_t groups = (std::min(source.Height(), target.Width()) + 63) / 64, words = (source.Width() + 63) / 64;
    for (int32_t group0 = 0; group0 < groups; group0 += 8)
        for (int32_t word0 = 0; word0 < words; word0 += 8)
            for (int32_t group = group0; group < std::min(group0 + 8, groups); ++group)
                for (int32_t word = word0; word < std::min(word0 + 8, words); ++word)
                    TurnBlock(source, target, word * 8, row(group), rowStep, group * 8, line);
}

/// Clears the bits of a row's last byte that lie beyond its width.
void TrimRow(uint8_t* row, int32_t width) {
    // For width 13 the mask is 0xFF00 >> 5, cut to 0xF8, which keeps the five leftmost pixels.
    if ((width & 7) != 0) row[width >> 3] &= static_cast<uint8_t>(0xFF00 >> (width & 7));
}

/// A target with room for more than these pixels is white there.
void ClearWhenLarger(const AgeBitmap& target, int64_t width, int64_t height) {
    if (target.Width() > width || target.Height() > height) ClearRows(target);
}

// Entry for each byte with every pixel repeated `factor` times, leftmost pixel highest: for factor
// 2, 0x41 becomes 0x3003. Factor 4 fills all 32 bits.
constexpr auto MakeExpansion(int factor) {
    std::array<uint32_t, 256> table{};
    for (uint32_t byte = 0; byte < 256; ++byte)
        for (int bit = 0; bit < 8; ++bit)
            if ((byte >> (7 - bit) & 1) != 0) table[byte] |= ((1u << factor) - 1) << (8 * factor - (bit + 1) * factor);
    return table;
}
constexpr std::array<std::array<uint32_t, 256>, 3> kExpansion{MakeExpansion(2), MakeExpansion(3), MakeExpansion(4)};

/// Of 64 pixels the ones at even places, packed into the upper half; leftmost pixel first.
uint64_t EvenPixels(uint64_t v) {
    // The even places start at bit 63, so one shift brings them onto the mask. Each further step
    // closes gaps twice as wide, until 32 pixels lie together and move to the upper half.
    v = v >> 1 & 0x5555555555555555;
    v = (v | v >> 1) & 0x3333333333333333;
    v = (v | v >> 2) & 0x0F0F0F0F0F0F0F0F;
    v = (v | v >> 4) & 0x00FF00FF00FF00FF;
    v = (v | v >> 8) & 0x0000FFFF0000FFFF;
    return (v | v >> 16) << 32;
}

void OrRow(std::vector<uint8_t>& sum, const uint8_t* row, int32_t bytes) {
    int32_t i = 0;
    for (; i + 8 <= bytes; i += 8) Store(sum.data() + i, Load(sum.data() + i) | Load(row + i));
    for (; i < bytes; ++i) sum[static_cast<size_t>(i)] |= row[i];
}

/// Calls run(first, last + 1) for all runs of black pixels. The row must be followed by eight bytes that may be read.
template <class Run>
void ForEachRun(const uint8_t* row, int32_t width, Run&& run) {
    // A start of -1 means that no run is open; a run may stay open across words.
    int32_t start = -1;
    for (int32_t x = 0; x < width; x += 64) {
        uint64_t word = __builtin_bswap64(Load(row + x / 8));
        // Blanks the pixels past the width, so an open run ends there at the latest.
        if (width - x < 64) word &= ~uint64_t{0} << (64 - (width - x));
        if (start >= 0 && word == ~uint64_t{0}) continue;
        int32_t done = 0;
        while (done < 64) {
            // While a run is open the inverted word is searched, so the leading zeros always count
            // to the next change of colour. With pixels 3 to 5 black, done goes to 3, then to 6,
            // and run(3, 6) is called.
            const uint64_t rest = (start >= 0 ? ~word : word) << done;
            if (rest == 0) break;
            done += __builtin_clzll(rest);
            if (start >= 0) {
                run(start, std::min(x + done, width));
                start = -1;
            } else {
                start = x + done;
            }
        }
    }
    // A run reaching the end of a row whose width is a multiple of 64 meets no white pixel and is
    // closed here.
    if (start >= 0) run(start, width);
}

void BlackenRun(uint8_t* row, int32_t rowBytes, int32_t first, int32_t end) {
    // Clipping in ScaleMonoPart can leave a run with its end at or before its start; such a run
    // draws nothing.
    if (first < end) ShortSpanRop2(row, rowBytes, first, end, 0, ~0u);
}

}  // namespace

void InvertBits(const AgeBitmap& bitmap) {
    for (int32_t y = 0; y < bitmap.Height(); ++y) {
        uint8_t* row = RowAt(bitmap, y);
        const int32_t bytes = bitmap.RowBytes();
        // Whole bytes are inverted, so white padding past the width turns black. Later steps have
        // to mask it, as TrimRow does.
        for (int32_t i = 0; i < bytes; ++i) row[i] = static_cast<uint8_t>(~row[i]);
    }
}

void MirrorBitsHorizontally(const AgeBitmap& bitmap) {
    std::vector<uint8_t> spare(static_cast<size_t>(bitmap.RowBytes()) + 32);
    for (int32_t y = 0; y < bitmap.Height(); ++y)
        MirrorRow(RowAt(bitmap, y), bitmap.Width(), RowAt(bitmap, y), bitmap.RowBytes(), spare);
}

void FlipRowsVertically(const AgeBitmap& bitmap) {
    // Swaps rows from the outside in; with an odd height the middle row stays where it is.
    for (int32_t top = 0, bottom = bitmap.Height() - 1; top < bottom; ++top, --bottom)
        std::swap_ranges(RowAt(bitmap, top), RowAt(bitmap, top) + bitmap.RowBytes(), RowAt(bitmap, bottom));
}

void ClearRows(const AgeBitmap& bitmap) {
    for (int32_t y = 0; y < bitmap.Height(); ++y)
        std::memset(RowAt(bitmap, y), 0, static_cast<size_t>(bitmap.RowBytes()));
}

void CopyRows(const AgeBitmap& source, const AgeBitmap& target) {
    const auto bytes = static_cast<size_t>(std::min(source.RowBytes(), target.RowBytes()));
    ClearWhenLarger(target, source.Width(), source.Height());
    for (int32_t y = 0; y < std::min(source.Height(), target.Height()); ++y) {
        std::memcpy(RowAt(target, y), RowAt(source, y), bytes);
        // In a wider target the source's stray bits would land on visible pixels.
        if (target.Width() > source.Width()) TrimRow(RowAt(target, y), source.Width());
    }
}

void RotateBitsHalf(const AgeBitmap& source, const AgeBitmap& target) {
    std::vector<uint8_t> spare(static_cast<size_t>(source.RowBytes()) + 32);
    // MirrorRow writes no further than the source's byte count, so the rest of a larger target has
    // to be cleared first.
    ClearWhenLarger(target, source.Width(), source.Height());
    for (int32_t y = 0; y < source.Height(); ++y) {
        // Reversing the row order and mirroring each row together make the half turn. A shorter
        // target loses the source's top rows.
        const int32_t to = source.Height() - 1 - y;
        if (to < target.Height())
            MirrorRow(RowAt(source, y), source.Width(), RowAt(target, to), target.RowBytes(), spare);
    }
}

void RotateBitsQuarter(const AgeBitmap& source, const AgeBitmap& target) {
    const int32_t last = source.Width() - 1;
    // Target columns follow the source rows downwards, and source column 0 becomes row width - 1.
    TurnBlocks(source, target, 1, [](int32_t group) { return group * 64; }, [last](int32_t x) { return last - x; });
}

void RotateBitsQuarterBack(const AgeBitmap& source, const AgeBitmap& target) {
    const int32_t last = source.Height() - 1;
    // Target columns follow the source rows upwards. With height 100, group 1 begins at row 99 -
    // 64 = 35 and runs down to -28; TurnBlock treats the negative rows as white.
    TurnBlocks(source, target, -1, [last](int32_t group) { return last - group * 64; }, [](int32_t x) { return x; });
}

void ExpandBits(const AgeBitmap& source, const AgeBitmap& target, int factor) {
    if (factor < 2 || factor > 4) return;
    const auto& table = kExpansion[static_cast<size_t>(factor - 2)];
    const int32_t targetBytes = target.RowBytes(),
                  rows = std::min<int32_t>(source.Height(), (target.Height() + factor - 1) / factor);
    ClearWhenLarger(target, int64_t{source.Width()} * factor, int64_t{source.Height()} * factor);
    const int32_t last = source.RowBytes() - 1;
    // The remainder is taken of width - 1 so that a full last byte keeps all its pixels: width 16
    // gives 0xFF, width 13 gives 0xF8.
    const unsigned lastPixels = 0xFF00u >> ((source.Width() - 1) % 8 + 1) & 0xFF;
    for (int32_t y = 0; y < rows; ++y) {
        const uint8_t* in = RowAt(source, y);
        uint8_t* out = RowAt(target, y * factor);
        for (int32_t i = 0; i < source.RowBytes(); ++i) {
            const uint32_t word = table[i == last ? in[i] & lastPixels : in[i]];
            for (int k = 0; k < factor && i * factor + k < targetBytes; ++k)
                out[i * factor + k] = static_cast<uint8_t>(word >> (8 * (factor - 1 - k)));
        }
        // The other rows of the block are copies of the first, as far as the target reaches.
        for (int32_t copy = 1; copy < factor && y * factor + copy < target.Height(); ++copy)
            std::memcpy(RowAt(target, y * factor + copy), out, static_cast<size_t>(targetBytes));
    }
}

void ReduceBits(const AgeBitmap& source, const AgeBitmap& target, int factor) {
    // EvenPixels can only halve, so just powers of two work; for other factors the target stays
    // untouched.
    if (factor != 2 && factor != 4) return;
    const int32_t bytes = source.RowBytes(), targetBytes = target.RowBytes();
    // The eight extra bytes let the last load read a whole word and find zeros there.
    std::vector<uint8_t> sum(static_cast<size_t>(bytes) + 8);
    for (int32_t y = 0; y < target.Height(); ++y) {
        uint8_t* out = RowAt(target, y);
        std::memset(out, 0, static_cast<size_t>(targetBytes));
        // The product is taken in 64 bits so that it can't overflow. Target rows below the source
        // stay white.
        if (int64_t{y} * factor >= source.Height()) continue;
        std::fill(sum.begin(), sum.end(), uint8_t{0});
        for (int32_t row = y * factor; row < std::min(y * factor + factor, source.Height()); ++row)
            OrRow(sum, RowAt(source, row), bytes);
        TrimRow(sum.data(), source.Width());
        const int32_t step = 8 / factor;  // target bytes of 64 source pixels
        for (int32_t i = 0, o = 0; i < bytes && o < targetBytes; i += 8, o += step) {
            uint64_t word = __builtin_bswap64(Load(sum.data() + i));
            // word << 1 lays each pixel's right neighbour over it, so the even places hold the OR
            // of a pair. Factor 4 does this twice and leaves 16 pixels in the top two bytes.
            for (int f = factor; f > 1; f /= 2) word = EvenPixels(word | word << 1);
            for (int32_t k = 0; k < step && o + k < targetBytes; ++k)
                out[o + k] = static_cast<uint8_t>(word >> (56 - 8 * k));
        }
    }
}

void ScaleMonoBitmap(const AgeBitmap& source, const AgeBitmap& target) {
    AgeBitmap whole = target;
    // With its corner at 0, 0 the target's coordinates are those of the scaled picture, so the
    // part is the whole. The copied description still refers to the same pixels.
    whole.top = whole.left = 0;
    whole.bottom = target.Height(), whole.right = target.Width();
    ScaleMonoPart(source, target.Width(), target.Height(), whole);
}

void ScaleMonoPart(const AgeBitmap& source, int32_t newWidth, int32_t newHeight, const AgeBitmap& target) {
    const int64_t width = source.Width(), height = source.Height();
    // Runs only add black, so the target has to start out white.
    ClearRows(target);
    if (width <= 0 || height <= 0 || newWidth <= 0 || newHeight <= 0) return;
    const int32_t bytes = source.RowBytes(), targetBytes = target.RowBytes();
    std::vector<uint8_t> sum(static_cast<size_t>(bytes) + 8);

    // Steps of the finer side along the coarser one, with 16 fraction bits.
    const int64_t stepX = (std::min<int64_t>(width, newWidth) << 16) / std::max<int64_t>(width, newWidth);
    const int64_t stepY = (std::min<int64_t>(height, newHeight) << 16) / std::max<int64_t>(height, newHeight);
    const auto scaleRow = [&](uint8_t* out) {
        const auto blacken = [&](int64_t from, int64_t to) {
            // Clips the run to the target and counts from its left edge.
            BlackenRun(out, targetBytes, static_cast<int32_t>(std::max<int64_t>(from - target.left, 0)),
                       static_cast<int32_t>(std::min<int64_t>(to, target.right) - target.left));
        };
        ForEachRun(sum.data(), source.Width(), [&](int32_t first, int32_t end) {
            // Enlarging 3 to 7 pixels, stepX is 28086; the run from 1 to 2 gives 65536 / 28086 and
            // 131072 / 28086, rounded up to 3 and 5, so pixels 3 and 4 turn black. When reducing,
            // the last pixel is mapped before 1 is added, so even a single black pixel leaves one
            // behind.
            if (width < newWidth)  // the pixels x with x * stepX >> 16 within the run
                blacken(((int64_t{first} << 16) + stepX - 1) / stepX, ((int64_t{end} << 16) + stepX - 1) / stepX);
            else
                blacken(first * stepX >> 16, ((end - 1) * stepX >> 16) + 1);
        });
    };
    if (height < newHeight) {
        int64_t shown = -1;
        // The target's rows must lie between 0 and newHeight, or `from` could leave the source.
        for (int32_t y = target.top; y < target.bottom; ++y) {
            const int64_t from = y * stepY >> 16;
            // A repeated source row is copied from the target row above. As shown starts at -1,
            // the first row is always drawn.
            if (from == shown) {
                std::memcpy(target.Row(y), target.Row(y - 1), static_cast<size_t>(targetBytes));
                continue;
            }
            shown = from;
            std::memcpy(sum.data(), RowAt(source, static_cast<int32_t>(from)), static_cast<size_t>(bytes));
            scaleRow(target.Row(y));
        }
        return;
    }
    int64_t to = target.top;
    // The first source row that falls on the target's top: halving the height with top 1, stepY is
    // 32768 and y starts at 2.
    for (int64_t y = ((to << 16) + stepY - 1) / stepY; y < height; ++y) {
        const int64_t row = y * stepY >> 16;
        // Rows falling on the same target row are gathered in sum. When the next target row
        // begins, the finished one is drawn first, before the check against the bottom can return.
        if (row != to) {
            scaleRow(target.Row(static_cast<int32_t>(to)));
            std::fill(sum.begin(), sum.end(), uint8_t{0});
            to = row;
        }
        if (row >= target.bottom) return;
        OrRow(sum, RowAt(source, static_cast<int32_t>(y)), bytes);
    }
    // The last gathered row has no successor to trigger its drawing.
    scaleRow(target.Row(static_cast<int32_t>(to)));
}

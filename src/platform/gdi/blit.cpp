/*
 * Copies a rectangle of one bitmap into another, and on the way scales, mirrors, converts colours,
 * leaves out a key colour or combines source, target and pattern. The DeviceContext calls map
 * logical rectangles to device pixels, fill a BlitOrder and hand it to Blit. Blit cuts the target
 * to what the source and the clip area offer, then goes row by row: RowBlitter::Prepare builds the
 * source row in the target's format, and Put writes it into each clip span. Put uses the row
 * prepared last, so Prepare must come first for every row that is written.
 */
#include <array>
#include <cstdlib>
#include <cstring>

#include "platform/gdi/device_content.h"

namespace {

/// Target pixels of colours; remembers the last answers, since searching a colour table is slow.
class PixelFinder {
public:
    // Above 8 bits PixelOf is mere arithmetic and needs no memory of answers.
    explicit PixelFinder(const DeviceBitmap& target) : m_target(target), m_direct(target.BitsPerPixel() > 8) {
        // Marks the slots as empty: a colour of three bytes can't equal it.
        m_colors.fill(~0u);
    }
    uint32_t operator()(ColorRef color) {
        if (m_direct) return m_target.PixelOf(color);
        // The top 8 bits of the product choose one of 256 slots. Colours that share a slot push
        // each other out, which costs time but not correctness.
        const size_t slot = (color * 0x9E3779B1u) >> 24;
        if (m_colors[slot] != color) {
            m_colors[slot] = color;
            m_pixels[slot] = m_target.PixelOf(color);
        }
        return m_pixels[slot];
    }

private:
    // The answers hold only while the target's colour table stays as it is; a finder lives no
    // longer than one Blit.
    const DeviceBitmap& m_target;
    const bool m_direct;
    std::array<uint32_t, 256> m_colors, m_pixels{};
};

/// Which source pixels a target pixel covers: [first, last], all whole but the two at the ends. The weights are counted
/// in parts of a source pixel and add up to the size of the source, so nothing is rounded.
struct Cover {
    int first, last;
    // One source pixel counts n parts, n being the target's size. lastWeight is 0 when one pixel
    // is all there is.
    int64_t firstWeight, lastWeight;
    double share;  ///< 1 / all weights together
};

/// Target pixel i of n over the source range [start, start + m), of which only [0, limit) exists.
Cover CoverOf(int64_t i, int64_t n, int64_t start, int64_t m, int64_t limit) {
    // Positions are counted in n-ths of a source pixel. For i = 1, n = 2, m = 3 the range is 3 to
    // 6: pixel 1 with weight 1 and pixel 2 with weight 2, together m.
    const int64_t from = i * m, to = from + m;
    int64_t first = from / n, last = (to - 1) / n;
    int64_t firstWeight = std::min(to, (first + 1) * n) - from, lastWeight = last > first ? to - last * n : 0;
    const auto cut = [&](int64_t at) { return std::clamp<int64_t>(at + start, 0, limit - 1); };
    // An end outside the source moves to the nearest pixel that exists, and that one counts as
    // whole. The weights may then no longer add up to m, so the share is taken from their real
    // sum.
    if (cut(first) != first + start) firstWeight = n;
    if (cut(last) != last + start) lastWeight = n;
    first = cut(first);
    last = cut(last);
    // Otherwise a single pixel would be counted twice.
    if (first == last) lastWeight = 0;
    const int64_t inner = last - first > 1 ? (last - first - 1) * n : 0;
    return {static_cast<int>(first), static_cast<int>(last), firstWeight, lastWeight,
            1.0 / static_cast<double>(firstWeight + lastWeight + inner)};
}

/// Counts the set bits of columns [from, to).
[[gnu::always_inline]] inline uint64_t CountBits(const uint8_t* row, size_t from, size_t to) {
    // Being inlined, this takes on the instruction set of each clone of AverageBits, so the one
    // for popcnt counts with that instruction.
    uint64_t bits = 0;
    for (size_t byte = from / 8; from < to; byte += 7) {  // 56 columns at a time, wherever they start
        uint64_t word;
        std::memcpy(&word, row + byte, 8);  // bitmaps have spare bytes behind them
        // The swap puts the leftmost column into the highest bit; the shift drops the columns
        // before `from`.
        word = __builtin_bswap64(word) << from % 8;
        // Ends each full step on a byte border, which is where byte + 7 goes on: from column 10,
        // 54 columns lead to 64, byte 8. The count is at least 1, so the shift below stays under
        // 64.
        const size_t count = std::min<size_t>(to - from, 56 - from % 8);
        bits += static_cast<uint64_t>(__builtin_popcountll(word >> (64 - count)));
        from += count;
    }
    return bits;
}

/// The share of set bits under each target column, as 16-bit values.
#ifdef __x86_64__
[[gnu::target_clones("default", "popcnt")]]
#endif
void AverageBits(const uint8_t* row, const Cover* covers, size_t count, uint64_t inner, uint32_t* out) {
    for (size_t x = 0; x < count; ++x) {
        const Cover& c = covers[x];
        const auto bit = [row](int at) { return uint64_t(row[at / 8] >> (7 - at % 8) & 1); };
        // With a single covered pixel lastWeight is 0 and the second term vanishes.
        uint64_t sum = bit(c.first) * uint64_t(c.firstWeight) + bit(c.last) * uint64_t(c.lastWeight);
        if (c.last - c.first > 1) sum += inner * CountBits(row, size_t(c.first) + 1, size_t(c.last));
        // All bits set give 65535, which is 255 * 257; Row divides the 257 out again.
        out[x] = static_cast<uint32_t>(65535 * (double(sum) * c.share) + 0.5);
    }
}

/// Averages rows of the source for the target columns [left, right).
class Averager {
public:
    Averager(const DeviceBitmap& source, const BlitOrder& order, int left, int right)
        : m_source(source), m_order(order), m_bitonal(source.BitsPerPixel() == 1), m_columns(order.to.Width()) {
        for (int x = left; x < right; ++x) {
            // Counted within the whole target rectangle and not the visible part, so clipping
            // doesn't change which source pixels a column averages.
            const int i = order.mirrorX ? order.to.right - 1 - x : x - order.to.left;
            m_covers.push_back(CoverOf(i, m_columns, order.from.left, order.from.Width(), source.Width()));
        }
        const size_t palette = source.Palette().size();
        for (size_t i = 0; i < palette; ++i) m_palette[i] = source.Palette()[i].Color();
        // A grey table needs one sum per pixel instead of three.
        m_channels = m_bitonal || IsGrey() ? 1 : 3;
        m_sums.resize(m_covers.size() * m_channels);
        m_row.resize(m_sums.size());
    }

    /// The colours of target row y; for one-bit sources mixed from the two colours of the table.
    void Row(int y, ColorRef* colors) {
        const int rows = m_order.to.Height();
        const int i = m_order.mirrorY ? m_order.to.bottom - 1 - y : y - m_order.to.top;
        const Cover cover = CoverOf(i, rows, m_order.from.top, m_order.from.Height(), m_source.Height());
        std::fill(m_sums.begin(), m_sums.end(), 0);
        uint64_t weights = 0;
        for (int row = cover.first; row <= cover.last; ++row) {
            // Rows are weighted as the columns are: the ends by their part, each one between them
            // by the full row count.
            const auto weight = static_cast<uint64_t>(row == cover.first  ? cover.firstWeight
                                                      : row == cover.last ? cover.lastWeight
                                                                          : rows);
            ReadRow(row);
            for (size_t k = 0; k < m_sums.size(); ++k) m_sums[k] += weight * m_row[k];
            weights += weight;
        }
        const uint64_t scale = weights * 257;  // from 16 to 8 bits
        // Adding half the divisor rounds to the nearest value.
        const auto value = [&](size_t k) { return static_cast<int>((m_sums[k] + scale / 2) / scale); };
        for (size_t x = 0; x < m_covers.size(); ++x) {
            if (m_bitonal) {
                // The share of set bits, 0 to 255: 0 gives the table's first colour, 255 the
                // second.
                const int part = value(x);
                // Division cuts towards zero, so the 127 that rounds takes the sign of the
                // difference. From 255 to 0 with part 128: (-32640 - 127) / 255 = -128, which
                // leaves 127.
                const auto mix = [part](int a, int b) { return a + ((b - a) * part + (b < a ? -127 : 127)) / 255; };
                const ColorRef a = m_palette[0], b = m_palette[1];
                colors[x] = Rgb(mix(RedOf(a), RedOf(b)), mix(GreenOf(a), GreenOf(b)), mix(BlueOf(a), BlueOf(b)));
            } else if (m_channels == 1) {
                const int grey = value(x);
                colors[x] = Rgb(grey, grey, grey);
            } else {
                colors[x] = Rgb(value(3 * x), value(3 * x + 1), value(3 * x + 2));
            }
        }
    }

private:
    bool IsGrey() const {
        const auto palette = m_source.Palette();
        // The order of the greys doesn't matter here. Bitmaps without a table answer false and are
        // summed in three channels.
        return !palette.empty() && std::ranges::all_of(palette, [](const PaletteEntry& entry) {
            return entry.red == entry.green && entry.green == entry.blue;
        });
    }

    /// Averages one source row into 16-bit values; neighbouring target rows share their border row.
    void ReadRow(int y) {
        // When enlarging, many target rows come from the same source row, which is then averaged
        // once.
        if (y == m_rowRead) return;
        m_rowRead = y;
        const uint8_t* row = m_source.Row(y);
        if (m_bitonal) {
            AverageBits(row, m_covers.data(), m_covers.size(), uint64_t(m_columns), m_row.data());
            return;
        }
        const int depth = m_source.BitsPerPixel();
        if (depth >= 24) {
            const size_t step = size_t(depth) / 8;
            Sum([&](int at, uint64_t* rgb, uint64_t weight) {
                const uint8_t* pixel = row + size_t(at) * step;
                // Memory has blue, green, red; the sums are kept as red, green, blue.
                rgb[0] += weight * pixel[2];
                rgb[1] += weight * pixel[1];
                rgb[2] += weight * pixel[0];
            });
        } else if (m_channels == 1 && depth == 8) {
            Sum([&](int at, uint64_t* grey, uint64_t weight) { grey[0] += weight * RedOf(m_palette[row[at]]); });
        } else {
            // For what is left: 16 bits, 4 bits and coloured tables, all by way of GetPixelValue.
            Sum([&](int at, uint64_t* rgb, uint64_t weight) {
                const ColorRef color = m_source.ColorOf(m_source.GetPixelValue(at, y));
                rgb[0] += weight * RedOf(color);
                if (m_channels == 1) return;
                rgb[1] += weight * GreenOf(color);
                rgb[2] += weight * BlueOf(color);
            });
        }
    }

    template <class Add>
    void Sum(Add&& add) {
        for (size_t x = 0; x < m_covers.size(); ++x) {
            const Cover& c = m_covers[x];
            uint64_t edge[3] = {}, inner[3] = {};
            // Whole pixels are added with weight 1 and multiplied once at the end, which saves a
            // multiplication for each.
            for (int at = c.first + 1; at < c.last; ++at) add(at, inner, 1);
            add(c.first, edge, uint64_t(c.firstWeight));
            if (c.lastWeight) add(c.last, edge, uint64_t(c.lastWeight));
            for (size_t k = 0; k < m_channels; ++k)
                m_row[x * m_channels + k] =
                    static_cast<uint32_t>(257 * (double(edge[k] + inner[k] * uint64_t(m_columns)) * c.share) + 0.5);
        }
    }

    const DeviceBitmap& m_source;
    // Kept by reference, like the source: both must outlive the averager.
    const BlitOrder& m_order;
    const bool m_bitonal;
    const int m_columns;
    size_t m_channels = 3;
    std::array<ColorRef, 256> m_palette{};
    std::vector<Cover> m_covers;
    std::vector<uint64_t> m_sums;
    std::vector<uint32_t> m_row;
    // The source row that m_row holds; -1 before the first.
    int m_rowRead = -1;
};

/// Thresholds of a dispersed dot pattern, 0 … 63.
constexpr uint8_t kDots[8][8] = {{0, 32, 8, 40, 2, 34, 10, 42},   {48, 16, 56, 24, 50, 18, 58, 26},
                                 {12, 44, 4, 36, 14, 46, 6, 38},  {60, 28, 52, 20, 62, 30, 54, 22},
                                 {3, 35, 11, 43, 1, 33, 9, 41},   {51, 19, 59, 27, 49, 17, 57, 25},
                                 {15, 47, 7, 39, 13, 45, 5, 37},  {63, 31, 55, 23, 61, 29, 53, 21}};

bool SameFormat(const DeviceBitmap& a, const DeviceBitmap& b) {
    return a.BitsPerPixel() == b.BitsPerPixel() &&
           std::ranges::equal(a.Palette(), b.Palette(), {}, &PaletteEntry::Color, &PaletteEntry::Color);
}

/// A ternary operation as a sum (exclusive or) of products of pattern, source and target: no table look-ups per pixel.
struct Products {
    uint8_t c[8];  // bit 0 of the index: target, bit 1: source, bit 2: pattern
    explicit Products(uint8_t code) {
        // First the truth table: entry i is the result for the target, source and pattern bits in
        // i.
        for (int i = 0; i < 8; ++i) c[i] = code >> i & 1 ? 0xFF : 0;
        // Turns the table into coefficients, by exclusive or over one input after the other. For
        // 0xCC, entries 2, 3, 6 and 7 are set at first and only c[2] remains: the result is the
        // source.
        for (int bit = 1; bit < 8; bit *= 2)
            for (int i = 0; i < 8; ++i)
                if (i & bit) c[i] ^= c[i ^ bit];
    }
    /// Eight bytes at a time; answers how many were done.
    size_t Words(uint8_t* target, const uint8_t* source, size_t bytes) const {
        const auto wide = [](uint8_t byte) { return byte ? ~uint64_t{0} : 0; };
        // Only the four terms without a pattern, so this serves just the operations for which
        // UsesPattern is false.
        const uint64_t c0 = wide(c[0]), c1 = wide(c[1]), c2 = wide(c[2]), c3 = wide(c[3]);
        size_t at = 0;
        for (; at + 8 <= bytes; at += 8) {
            uint64_t d, s;
            std::memcpy(&d, target + at, 8);
            std::memcpy(&s, source + at, 8);
            d = c0 ^ (c1 & d) ^ (c2 & s) ^ (c3 & d & s);
            std::memcpy(target + at, &d, 8);
        }
        return at;
    }
    unsigned operator()(unsigned d, unsigned s) const { return c[0] ^ (c[1] & d) ^ (c[2] & s) ^ (c[3] & d & s); }
    unsigned operator()(unsigned d, unsigned s, unsigned p) const {
        // The last four terms all contain the pattern as a factor, taken out here.
        return (*this)(d, s) ^ (p & (c[4] ^ (c[5] & d) ^ (c[6] & s) ^ (c[7] & d & s)));
    }
    bool UsesPattern() const { return c[4] | c[5] | c[6] | c[7]; }
};

// Brings source rows into the target's format for the columns [left, right) and writes spans of
// them. It refers to both bitmaps and the order, which must outlive it. A plain row is copied as
// bits; others go through m_pixels and are packed, except that with a key Put takes the pixels
// singly.
class RowBlitter {
public:
    RowBlitter(DeviceBitmap& target, const DeviceBitmap& source, const BlitOrder& order, int left, int right)
        : m_target(target), m_source(source), m_order(order), m_depth(size_t(target.BitsPerPixel())), m_left(left),
          m_right(right), m_find(target), m_products(order.rop3) {
        const bool sameSize = order.to.Width() == order.from.Width() && order.to.Height() == order.from.Height();
        // At equal size averaging has nothing to mix, but a one-bit target of a deeper source
        // still takes this way to get the dot pattern.
        m_average = order.average && (!sameSize || (m_depth == 1 && source.BitsPerPixel() > 1));
        // Upside-down rows are still plain, since mirrorY only changes which row is picked.
        m_plain = sameSize && !m_average && !order.mirrorX && !order.key && SameFormat(target, source);
        // A row may start inside a byte and so touch one byte more than its bits fill: 8 one-bit
        // pixels from column 3 lie in two.
        m_bytes.resize((size_t(right - left) * m_depth + 7) / 8 + 16);
        if (m_plain) return;
        m_pixels.resize(size_t(right - left));
        if (m_average) {
            m_averager.emplace(source, order, left, right);
            return;
        }
        for (int x = left; x < right; ++x) m_columns.push_back(Pick(x, order.to.left, order.to.right, order.from.left,
                                                                    order.from.right, order.mirrorX, source.Width()));
        // Each colour of the source table is matched once here, not per pixel.
        for (size_t i = 0; i < source.Palette().size(); ++i) m_table[i] = target.PixelOf(source.Palette()[i].Color());
        if (order.key) m_keyColor = *order.key;
    }

    /// All columns from left to right of this row.
    void Prepare(int y) {
        const int from = Pick(y, m_order.to.top, m_order.to.bottom, m_order.from.top, m_order.from.bottom,
                              m_order.mirrorY, m_source.Height());
        if (m_plain) {
            // CutToSource has moved the left edge so far that this column isn't negative.
            Align(m_source.Row(from), size_t(m_order.from.left + m_left - m_order.to.left));
            return;
        }
        if (m_average) {
            m_averager->Row(y, m_pixels.data());
            // The key is compared with the averaged colours, before they become target pixels.
            Mask();
            if (m_depth == 1) {
                // Asked of the target, since either index may be the dark one.
                const uint32_t dark = m_target.PixelOf(kBlack), light = m_target.PixelOf(kWhite);
                for (size_t i = 0; i < m_pixels.size(); ++i) {
                    const ColorRef c = m_pixels[i];
                    const int grey = (299 * RedOf(c) + 587 * GreenOf(c) + 114 * BlueOf(c)) / 1000;
                    // The pattern is tied to the target's coordinates, so pictures drawn side by
                    // side continue it without a seam.
                    const int level = kDots[y & 7][(m_left + int(i)) & 7];
                    // Grey 0 and 1 are dark at every level, 254 and 255 light at every level. Grey
                    // 128 gives 8192, which is below the threshold from level 32 on, so half of
                    // the 64 dots are dark.
                    m_pixels[i] = grey * 64 < (level + 1) * 255 - 127 ? dark : light;
                }
            } else {
                for (uint32_t& pixel : m_pixels) pixel = m_find(pixel);
            }
        } else if (m_source.BitsPerPixel() <= 8) {
            for (size_t i = 0; i < m_pixels.size(); ++i) m_pixels[i] = m_source.GetPixelValue(m_columns[i], from);
            if (m_order.key) {
                m_skip.assign(m_pixels.size(), false);
                // Before the translation below, because different source colours may end up as the
                // same target pixel.
                for (size_t i = 0; i < m_pixels.size(); ++i) m_skip[i] = m_source.ColorOf(m_pixels[i]) == m_keyColor;
            }
            for (uint32_t& pixel : m_pixels) pixel = m_table[pixel];
        } else {
            for (size_t i = 0; i < m_pixels.size(); ++i)
                m_pixels[i] = m_source.ColorOf(m_source.GetPixelValue(m_columns[i], from));
            Mask();
            for (uint32_t& pixel : m_pixels) pixel = m_find(pixel);
        }
        Pack();
    }

    // Needs Prepare for the same y before it, and x0 and x1 within the columns given to the
    // constructor.
    void Put(int y, int x0, int x1) {
        // With a key the operation and the pattern play no part; the other pixels are simply set.
        if (m_order.key) {
            for (int x = x0; x < x1; ++x)
                if (!m_skip[size_t(x - m_left)]) m_target.SetPixelValue(x, y, m_pixels[size_t(x - m_left)]);
            return;
        }
        uint8_t* row = m_target.Row(y);
        const size_t firstBit = size_t(x0) * m_depth, endBit = size_t(x1) * m_depth,
                     base = size_t(m_left) * m_depth / 8;
        size_t byte = firstBit / 8;
        const size_t end = endBit / 8;
        // Bits of the first and last byte that belong to the span: a start at bit 3 gives 0x1F, an
        // end at bit 5 gives 0xF8. From 8 bits per pixel on they are 0xFF and 0.
        const unsigned head = 0xFFu >> firstBit % 8, tail = 0xFF00u >> endBit % 8 & 0xFFu;
        const uint8_t* source = m_bytes.data();  // from byte `base` on
        const uint8_t* pattern = m_order.pattern && m_products.UsesPattern() ? m_order.pattern->Line(y) : nullptr;
        const size_t patternBytes = pattern ? m_order.pattern->LineBytes() : 1;
        const auto result = [&](size_t at) {
            // The pattern line repeats from the start of the target row, not from the span, so
            // neighbouring spans fit together.
            return pattern ? m_products(row[at], source[at - base], pattern[at % patternBytes])
                           : m_products(row[at], source[at - base]);
        };
        const auto part = [&](size_t at, unsigned mask) {
            row[at] = static_cast<uint8_t>((row[at] & ~mask) | (result(at) & mask));
        };
        // The span begins and ends in the same byte: columns 3 and 4 at one bit give 0x1F & 0xF8 =
        // 0x18. An empty span writes nothing.
        if (byte == end) {
            if (firstBit != endBit) part(byte, head & tail);
            return;
        }
        if (head != 0xFF) part(byte++, head);
        // Copying the source needs nothing of the old target. m_bytes is a buffer of its own, so
        // memcpy never sees overlapping memory.
        if (m_order.rop3 == 0xCC) {
            std::memcpy(row + byte, source + (byte - base), end - byte);
        } else if (pattern) {
            for (; byte < end; ++byte) row[byte] = static_cast<uint8_t>(result(byte));
        } else {
            byte += m_products.Words(row + byte, source + (byte - base), end - byte);
            // The fewer than eight bytes that Words leaves over.
            for (; byte < end; ++byte) row[byte] = static_cast<uint8_t>(result(byte));
        }
        // A tail of 0 means that the span ends on a byte border; the byte after it must not be
        // touched.
        if (tail) part(end, tail);
    }

private:
    /// The source coordinate under the middle of a target pixel.
    static int Pick(int at, int low, int high, int from, int to, bool mirror, int limit) {
        // Twice the position plus one is the middle in half pixels. Four target pixels over two
        // source pixels give 2/8, 6/8, 10/8, 14/8, so 0, 0, 1, 1; at equal size it is i itself.
        const int64_t n = int64_t{high} - low, m = int64_t{to} - from,
                      i = mirror ? int64_t{high} - 1 - at : int64_t{at} - low;
        return static_cast<int>(std::clamp<int64_t>(from + (2 * i + 1) * m / (2 * n), 0, limit - 1));
    }

    // Has to run while m_pixels still holds source colours.
    void Mask() {
        if (!m_order.key) return;
        m_skip.assign(m_pixels.size(), false);
        for (size_t i = 0; i < m_pixels.size(); ++i) m_skip[i] = m_pixels[i] == *m_order.key;
    }

    /// Source bits to the bit position that they get in the target.
    void Align(const uint8_t* row, size_t column) {
        const size_t sourceBit = column * m_depth, targetBit = size_t(m_left) * m_depth % 8;
        const size_t bits = size_t(m_right - m_left) * m_depth;
        // From 8 bits per pixel on this holds for every row, since pixels start on byte borders.
        if (sourceBit % 8 == targetBit) {
            std::memcpy(m_bytes.data(), row + sourceBit / 8, (targetBit + bits + 7) / 8);
            return;
        }
        // Byte k of the result starts at source bit sourceBit - targetBit + 8 k; rows have spare bytes behind them, and
        // the first bits of a row that starts further left are masked out later.
        const auto shifted = static_cast<int64_t>(sourceBit) - static_cast<int64_t>(targetBit);
        const size_t count = (targetBit + bits + 7) / 8;
        // From 1 to 7, as equal positions have returned above.
        const int shift = 8 - static_cast<int>(shifted & 7);
        // With source bit 0 and target bit 3, byte 0 would begin three bits before the row: shift
        // is 3 and row[0] moves right by 3. Byte 1 then starts at source bit 5.
        if (shifted < 0) m_bytes[0] = static_cast<uint8_t>(row[0] >> shift);
        const size_t start = shifted < 0 ? 1 : 0;
        const uint8_t* from = row + ((shifted >> 3) + static_cast<int64_t>(start));
        size_t k = start;
        for (; k + 8 <= count; k += 8, from += 8) {
            uint64_t word;
            std::memcpy(&word, from, 8);
            // Swapped, the word has its leftmost pixel on top and can be shifted as a whole; the
            // ninth byte fills the bits that become free at the end.
            word = __builtin_bswap64(__builtin_bswap64(word) << (8 - shift) | from[8] >> shift);
            std::memcpy(&m_bytes[k], &word, 8);
        }
        for (; k < count; ++k, ++from)
            m_bytes[k] = static_cast<uint8_t>((unsigned(from[0]) << 8 | from[1]) >> shift);
    }

    void Pack() {
        // Put reads m_pixels directly when there is a key.
        if (m_order.key) return;
        uint8_t* out = m_bytes.data();
        switch (m_depth) {
            case 32:
                std::memcpy(out, m_pixels.data(), m_pixels.size() * 4);
                break;
            case 24:
                for (const uint32_t pixel : m_pixels) {
                    *out++ = static_cast<uint8_t>(pixel);
                    *out++ = static_cast<uint8_t>(pixel >> 8);
                    *out++ = static_cast<uint8_t>(pixel >> 16);
                }
                break;
            case 16:
                for (const uint32_t pixel : m_pixels) {
                    *out++ = static_cast<uint8_t>(pixel);
                    *out++ = static_cast<uint8_t>(pixel >> 8);
                }
                break;
            case 8:
                for (const uint32_t pixel : m_pixels) *out++ = static_cast<uint8_t>(pixel);
                break;
            default: {
                // The pixels are or-ed in, so bits of the row before must go first.
                std::memset(out, 0, m_bytes.size());
                // The row starts at the same bit as in the target, so Put can combine whole bytes.
                size_t bit = size_t(m_left) * m_depth % 8;
                for (const uint32_t pixel : m_pixels) {
                    out[bit / 8] = static_cast<uint8_t>(out[bit / 8] | pixel << (8 - m_depth - bit % 8));
                    bit += m_depth;
                }
            }
        }
    }

    DeviceBitmap& m_target;
    const DeviceBitmap& m_source;
    const BlitOrder& m_order;
    const size_t m_depth;
    const int m_left, m_right;
    PixelFinder m_find;
    const Products m_products;
    bool m_average = false, m_plain = false;
    ColorRef m_keyColor = 0;
    std::optional<Averager> m_averager;
    std::vector<int> m_columns;
    // Target pixel for each index of the source table.
    std::array<uint32_t, 256> m_table{};
    // During Prepare first source indices or colours, in the end target pixels.
    std::vector<uint32_t> m_pixels;
    std::vector<bool> m_skip;
    // The packed row; its first byte belongs to the target byte that contains column m_left.
    std::vector<uint8_t> m_bytes;
};

/// The part of [low, high) whose source pixels exist.
void CutToSource(int& low, int& high, int from, int to, bool mirror, int limit) {
    const int64_t n = int64_t{high} - low, m = int64_t{to} - from;
    const auto ceilDiv = [](int64_t a, int64_t b) { return a <= 0 ? 0 : (a + b - 1) / b; };
    // Rounded up here and down below, so only target pixels that lie wholly over the source
    // remain. Target 0 to 100 over source -5 to 45 with limit 30: first = 10, last = 35 * 100 / 50
    // = 70.
    const int64_t first = std::min(n, ceilDiv(-int64_t{from} * n, m));
    // Never below first, so a source that lies wholly outside leaves an empty range.
    const int64_t last = std::clamp<int64_t>(to > limit ? (int64_t{limit} - from) * n / m : n, first, n);
    const int start = low, end = high;
    // Mirrored, the cut-off parts change sides: the example gives 30 to 90 instead of 10 to 70.
    low = static_cast<int>(mirror ? end - last : start + first);
    high = static_cast<int>(mirror ? end - first : start + last);
}

}  // namespace

// Both rectangles of the order must have a size, as it is divided by. When source and target share
// bits, only a copy onto the same place works, since rows already written would otherwise be read
// again; StretchBlt sees to that.
void Blit(DeviceBitmap& target, const ClipArea& clip, const DeviceBitmap& source, const BlitOrder& order) {
    IntRect visible = order.to;
    CutToSource(visible.left, visible.right, order.from.left, order.from.right, order.mirrorX, source.Width());
    CutToSource(visible.top, visible.bottom, order.from.top, order.from.bottom, order.mirrorY, source.Height());
    visible = visible.Intersected(clip.Box());
    if (visible.IsEmpty()) return;
    // Gets the uncut order, so that the scale stays that of the full rectangles.
    RowBlitter rows(target, source, order, visible.left, visible.right);
    for (int y = visible.top; y < visible.bottom; ++y) {
        // A row is prepared at its first clip span: rows without any cost nothing, and several
        // spans share the work.
        bool prepared = false;
        clip.Run(y, visible.left, visible.right, [&](int, int x0, int x1) {
            if (!prepared) rows.Prepare(y);
            prepared = true;
            rows.Put(y, x0, x1);
        });
    }
}

bool DeviceContext::BitBlt(int x, int y, int width, int height, const DeviceContext* source, int sourceX, int sourceY,
                           uint32_t operation) {
    if (!source) return PatBlt(x, y, width, height, operation);
    // Equal logical sizes can still differ in device pixels when the two contexts have different
    // mappings.
    return StretchBlt(x, y, width, height, source, sourceX, sourceY, width, height, operation);
}

namespace {

/// A logical span as a device span and its direction; lengths are mapped like points so that neighbours meet.
IntRect DeviceRect(const Mapping& mapping, int x, int y, int width, int height, bool& flipX, bool& flipY) {
    // Both corners are mapped, not the size. A negative size or a reversed axis shows as swapped
    // edges, noted before they are put in order.
    const IntRect rect = mapping.LPtoDP(IntRect{x, y, x + width, y + height});
    flipX = rect.right < rect.left;
    flipY = rect.bottom < rect.top;
    return rect.Normalized();
}

}  // namespace

bool DeviceContext::StretchBlt(int x, int y, int width, int height, const DeviceContext* source, int sourceX,
                               int sourceY, int sourceWidth, int sourceHeight, uint32_t operation) {
    const auto code = static_cast<uint8_t>(operation >> 16);
    // Compares the results for a source bit of 1 with those for 0. 0xCC gives 0x33 and 0, so the
    // source counts; 0xF0 gives 0x30 twice and goes to PatBlt.
    const bool usesSource = (code >> 2 & 0x33) != (code & 0x33);
    if (!usesSource) return PatBlt(x, y, width, height, operation);
    if (!m->bitmap || !source || !source->m->bitmap) return false;

    BlitOrder order;
    bool toX, toY, fromX, fromY;
    order.to = DeviceRect(m->state.mapping, x, y, width, height, toX, toY);
    order.from = DeviceRect(source->m->state.mapping, sourceX, sourceY, sourceWidth, sourceHeight, fromX, fromY);
    if (order.to.IsEmpty() || order.from.IsEmpty()) return true;
    // Flips on both sides cancel out.
    order.mirrorX = toX != fromX;
    order.mirrorY = toY != fromY;
    order.rop3 = code;
    order.average = m->state.stretch == StretchMode::Halftone;
    // Declared out here because the order points into it until the last Blit.
    std::optional<Ink> pattern;
    if (Products(code).UsesPattern()) {
        // As a pattern, the brush covers everything: the background shows between hatch lines.
        pattern.emplace(*m->bitmap, m->state.brush, kRop2CopyPen, &m->state.bkColor, m->state.brushOrg);
        order.pattern = &*pattern;
    }

    const DeviceBitmap& picture = *source->m->bitmap;
    // Each row is read as a whole before it is written, so a copy onto itself needs no second
    // bitmap.
    const bool inPlace = order.from == order.to && !order.mirrorX && !order.mirrorY;
    if (&picture == m->bitmap.get() && !inPlace && !order.from.Intersected(order.to).IsEmpty()) {
        // Source and target overlap: the source is set aside first.
        const IntRect part = order.from.Intersected(m->Bounds());
        Result<BitmapPtr> copy =
            DeviceBitmap::Create({.width = part.Width(),
                                  .height = part.Height(),
                                  .bitsPerPixel = picture.BitsPerPixel(),
                                  .palette = {picture.Palette().begin(), picture.Palette().end()}});
        // Nothing has been drawn yet at this point.
        if (!copy) return false;
        const IntRect whole{0, 0, part.Width(), part.Height()};
        Blit(*copy.Value(), ClipArea({whole}), picture, {.to = whole, .from = part});
        // Only the origin moves. What reached beyond the bounds still reaches beyond the copy, and
        // Blit cuts it off there.
        order.from = {order.from.left - part.left, order.from.top - part.top, order.from.right - part.left,
                      order.from.bottom - part.top};
        Blit(*m->bitmap, m->Clip(), *copy.Value(), order);
        return true;
    }
    Blit(*m->bitmap, m->Clip(), picture, order);
    return true;
}

bool DeviceContext::TransparentBlt(int x, int y, int width, int height, const DeviceContext* source, int sourceX,
                                   int sourceY, int sourceWidth, int sourceHeight, ColorRef key) {
    // A bitmap can't be its own source here, as nothing sets overlapping pixels aside.
    if (!m->bitmap || !source || !source->m->bitmap || source->m->bitmap == m->bitmap) return false;
    BlitOrder order;
    bool toX, toY, fromX, fromY;
    order.to = DeviceRect(m->state.mapping, x, y, width, height, toX, toY);
    order.from = DeviceRect(source->m->state.mapping, sourceX, sourceY, sourceWidth, sourceHeight, fromX, fromY);
    if (order.to.IsEmpty() || order.from.IsEmpty()) return true;
    order.mirrorX = toX != fromX;
    order.mirrorY = toY != fromY;
    // Pixels averaged from the key and another colour differ from the key and are drawn.
    order.average = m->state.stretch == StretchMode::Halftone;
    // Leaves the three colour bytes, as the colours it is compared with have no more.
    order.key = key & kWhite;
    Blit(*m->bitmap, m->Clip(), *source->m->bitmap, order);
    return true;
}

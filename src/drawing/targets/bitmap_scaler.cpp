/*
 * Scales pictures of 1, 4, 8 or 24 bits to black and white, and shrinks 1-bit ones by 2, 3 or 4.
 * ScaleBitmap brings the request into the bounds of the source and picks a box size; BoxSums then
 * delivers one grey sum per target pixel, which is compared with a matrix or spreads its error.
 * Instead of averaging the sums, the thresholds are multiplied by the box area. ReduceMonoByFactor
 * does not use this path: it counts dots straight from the source and has error weights of its
 * own.
 */
#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <vector>

#include "drawing/targets/bitmap_layout.h"
#include "drawing/targets/dither.h"
#include "drawing/targets/scaling.h"
#include "platform/rounding.h"

namespace {

struct ColumnBox {
    size_t from, to;  // source columns, half open
};

/// Sums the greys of a box of source pixels around each target pixel. Pixels have up to `white`.
class BoxSums {
public:
    // Keeps a reference to the settings, which must outlive the object and must be normalised
    // already, as a target width of 0 would break the divisions.
    BoxSums(const DitherScale& scale, int box) : m_scale(scale), m_box(box) {
        const ToneTable tones = PrepareToneTable(scale.contrast);
        const auto toned = [&](const PaletteEntry& entry) {
            return 30 * tones[entry.red] + 59 * tones[entry.green] + 11 * tones[entry.blue];
        };
        // Palette greys are brought to 0 to 255 here. Entries the palette lacks stay 0, which is
        // black.
        for (size_t i = 0; i < scale.palette.size() && i < 256; ++i) m_greys[i] = toned(scale.palette[i]) / 100;
        for (size_t i = 0; i < 256; ++i) m_tones[i] = tones[i];
        m_stride = BitmapRowBytes(scale.sourceWidth, scale.bitsPerPixel, true);

        const int first = scale.left, last = scale.left + scale.width;
        m_columns.resize(static_cast<size_t>(scale.targetWidth));
        for (int i = 0; i < scale.targetWidth; ++i) {
            // The product is taken in 64 bits so that it can't overflow. A window 100 wide on 50
            // target pixels gives pixel 10 the offset 20, and with box 2 the window's columns 20
            // and 21.
            const int offset = std::min(DivideRounded(int64_t{i} * scale.width, scale.targetWidth), scale.width - 1);
            const int to = std::min(first + offset + box, last);
            // At the right edge the box moves left, so that all columns average the same number of pixels.
            m_columns[static_cast<size_t>(i)] = {static_cast<size_t>(std::max(first, to - box)),
                                                 static_cast<size_t>(to)};
        }
        m_sums.resize(m_columns.size());
        if (scale.bitsPerPixel != 1) m_running.resize(static_cast<size_t>(scale.width) + 1);
    }

    /// The source row that a target row starts from.
    int SourceRow(int targetRow) const {
        return m_scale.top +
               std::min(DivideRounded(int64_t{targetRow} * m_scale.height, m_scale.targetHeight), m_scale.height - 1);
    }
    // The result refers to a member that the next call overwrites. The source row must lie inside
    // the source, or the division by rows fails.
    const std::vector<int64_t>& Of(int sourceRow) {
        const int rows = std::min(m_box, m_scale.sourceHeight - sourceRow);
        if (m_scale.bitsPerPixel == 1) SumInk(sourceRow, rows);
        else SumPixels(sourceRow, rows);
        // Near the bottom of the source the sum is stretched to a full box, 3 of 4 rows by 4 / 3,
        // so that one area fits the thresholds of all rows.
        if (rows < m_box)
            for (int64_t& sum : m_sums) sum = sum * m_box / rows;
        return m_sums;
    }
    bool IsBlackAndWhite() const {
        // True when one grey is 0 and the other 255, in either order.
        return m_scale.bitsPerPixel == 1 && m_greys[0] + m_greys[1] == 255 && m_greys[0] % 255 == 0;
    }

private:
    const uint8_t* Row(int y) const { return m_scale.source + m_stride * static_cast<size_t>(y); }
    void SumInk(int sourceRow, int rows) {
        const int step = m_greys[1] - m_greys[0];
        for (size_t i = 0; i < m_columns.size(); ++i) {
            const auto [from, to] = m_columns[i];
            int64_t ink = 0;
            for (int y = 0; y < rows; ++y) ink += CountInk(Row(sourceRow + y), from, to);
            // All pixels count as grey 0 first, then each set one adds the difference: in a 2 x 2
            // box with greys 255 and 0, three set dots give 4 * 255 - 3 * 255 = 255.
            m_sums[i] = static_cast<int64_t>(to - from) * rows * m_greys[0] + ink * step;
        }
    }
    void SumPixels(int sourceRow, int rows) {
        std::fill(m_running.begin(), m_running.end(), int64_t{0});
        const size_t left = static_cast<size_t>(m_scale.left);
        for (int y = 0; y < rows; ++y) {
            const uint8_t* const row = Row(sourceRow + y);
            for (size_t i = 1; i < m_running.size(); ++i) {
                const size_t x = left + i - 1;
                switch (m_scale.bitsPerPixel) {
                    case 4: m_running[i] += m_greys[row[x / 2] >> (x % 2 ? 0 : 4) & 15]; break;
                    case 8: m_running[i] += m_greys[row[x]]; break;
                    default:
                        m_running[i] +=
                            30 * m_tones[row[3 * x]] + 59 * m_tones[row[3 * x + 1]] + 11 * m_tones[row[3 * x + 2]];
                }
            }
        }
        // Column sums become running totals, entry i covering the first i columns of the window.
        // Each box is then one subtraction, however wide it is; entry 0 stays 0 for boxes at the
        // left edge.
        for (size_t i = 1; i < m_running.size(); ++i) m_running[i] += m_running[i - 1];
        for (size_t i = 0; i < m_columns.size(); ++i)
            m_sums[i] = m_running[m_columns[i].to - left] - m_running[m_columns[i].from - left];
    }

    const DitherScale& m_scale;
    int m_box;
    size_t m_stride = 0;
    std::array<int, 256> m_greys{}, m_tones{};
    std::vector<ColumnBox> m_columns;
    std::vector<int64_t> m_running, m_sums;
};

int BoxSize(const DitherScale& s) {
    int box = std::max(DivideRounded(s.width, s.targetWidth), 1);
    if (s.bitsPerPixel > 4) return box;
    const int64_t width = s.width, target = s.targetWidth;
    // Enlarging by 1.25 to just under 2 looks at two pixels: from 100 to 150 this holds, as 150 <
    // 200 and 600 >= 500.
    if (target < 2 * width && 4 * target >= 5 * width) box = 2;
    // These methods look at larger areas.
    if ((s.method == 4 || s.method == 5) && width > 100 && box <= 4) box = 4;
    return box;
}

/// The window inside the source and no size below 1; false when nothing is left.
bool Normalise(DitherScale& s) {
    if (!s.source || s.sourceWidth < 1 || s.sourceHeight < 1) return false;
    s.targetWidth = std::max(s.targetWidth, 1), s.targetHeight = std::max(s.targetHeight, 1);
    // The corner is settled before the size, whose limit depends on it: in a source 100 wide, left
    // 90 and width 50 leave a width of 10.
    s.left = std::clamp(s.left, 0, s.sourceWidth - 1), s.top = std::clamp(s.top, 0, s.sourceHeight - 1);
    s.width = std::clamp(s.width, 1, s.sourceWidth - s.left),
    s.height = std::clamp(s.height, 1, s.sourceHeight - s.top);
    // 16 bits are refused, as SumPixels would read such pixels as three bytes.
    return s.bitsPerPixel == 1 || s.bitsPerPixel == 4 || s.bitsPerPixel == 8 || s.bitsPerPixel == 24;
}

}  // namespace

void ScaleBitmap(uint8_t* output, const DitherScale& asked, uint8_t* mask) {
    DitherScale scale = asked;
    if (!Normalise(scale)) return;
    const int box = BoxSize(scale);
    const size_t width = static_cast<size_t>(scale.targetWidth), outRow = BitmapRowBytes(scale.targetWidth, 1, true);
    // Sums of 24-bit pixels are a hundred times as large. Where a grey equals its threshold, 1 and 8 bits give ink.
    const int64_t area = int64_t{box} * box * (scale.bitsPerPixel == 24 ? 100 : 1);
    // Sums are whole numbers, so adding 1 turns "less" into "less or equal". With box 2 and
    // threshold 64 the limit is 256, and a sum of 256 gives ink at 8 bits but not at 4.
    const int equalIsInk = scale.bitsPerPixel == 1 || scale.bitsPerPixel == 8 ? 1 : 0;
    const bool diffuse = scale.method == kDitherDiffusion;
    BoxSums sums(scale, box);
    // With single pixels of 0 or 255 no threshold changes a dot, as the highest is 252, and
    // diffusion leaves no error. Target rows from the same source row are then equal and can be
    // copied.
    const bool plain = box == 1 && sums.IsBlackAndWhite();
    // The spare entries at both ends take the shares that fall beside the row, so that spreading
    // needs no edge checks.
    std::vector<int64_t> errors(width + 2), below(width + 2);  // of pixel x at x + 1

    for (int y = 0; y < scale.targetHeight; ++y, output += outRow) {
        uint8_t* const marks = mask ? mask + outRow * static_cast<size_t>(y) : nullptr;
        const int sourceRow = sums.SourceRow(y);
        if (plain && y > 0 && sourceRow == sums.SourceRow(y - 1)) {
            std::memcpy(output, output - outRow, outRow);
            if (marks) std::memcpy(marks, marks - outRow, outRow);
            continue;
        }
        std::memset(output, 0, outRow);
        if (marks) std::memset(marks, 0, outRow);
        const std::vector<int64_t>& row = sums.Of(sourceRow);
        const auto& thresholds =
            (scale.method == kDitherBayer ? BayerMatrix8 : ClusterMatrix8)[static_cast<size_t>((scale.phase + y) & 7)];
        for (size_t x = 0; x < width; ++x) {
            const unsigned bit = 0x80u >> x % 8;
            // A box that is white throughout sums to area * 255; the mask marks the pixels below
            // that.
            if (marks && row[x] < area * 255) marks[x / 8] |= static_cast<uint8_t>(bit);
            bool ink;
            if (diffuse) {
                int64_t value = row[x] + errors[x + 1];
                ink = value < area * 128;
                // The error is the grey left over under ink, or what is missing to white. Values
                // already below black or above white leave none.
                value = ink ? std::max<int64_t>(value, 0) : std::min<int64_t>(value - area * 255, 0);
                if (value != 0) {
                    // The right neighbour takes the remainder, so rounding loses nothing: an error
                    // of 100 sends 6, 31 and 18 to the next row and 45 to the right.
                    const int64_t after = value / 16, under = 5 * value / 16, before = 3 * value / 16;
                    errors[x + 2] += value - after - under - before;
                    below[x] += before, below[x + 1] += under, below[x + 2] += after;
                }
            } else {
                ink = row[x] < area * thresholds[x & 7] + equalIsInk;
            }
            if (ink) output[x / 8] |= static_cast<uint8_t>(bit);
        }
        if (diffuse) {
            errors.swap(below);
            std::fill(below.begin(), below.end(), 0);
        }
    }
}

void ReduceMonoByFactor(int factor, const uint8_t* source, ptrdiff_t sourceStride, int sourceWidth, int sourceRows,
                        uint8_t* output, ptrdiff_t outputStride, int outputWidth, int outputRows) {
    if (factor < 2 || factor > 4 || sourceWidth < 1) return;
    const size_t n = static_cast<size_t>(factor), columns = static_cast<size_t>(sourceWidth);
    const size_t width =
        std::min(static_cast<size_t>(std::max(outputWidth, 0)), std::abs(sourceStride) * size_t{8} / n);
    const size_t groupBytes = static_cast<size_t>(std::abs(sourceStride));
    // A full cell weighs 128, 144 or 128 for the factors 2, 3 and 4, and the thresholds lie at
    // about half of that.
    const int perDot = 1 << (7 - factor), full = factor * factor * perDot, threshold = factor == 3 ? 80 : 64;
    // The blank check reads eight entries even where fewer pixels remain, hence the spare ones.
    std::vector<int> errors(width + 10), below(width + 10);  // of pixel x at x + 1
    const auto ink = [&](const uint8_t* first, ptrdiff_t rows, size_t from, size_t to) {
        int count = 0;
        for (ptrdiff_t i = 0; i < rows; ++i)
            count += CountInk(first + i * sourceStride, std::min(from, columns), std::min(to, columns));
        return count;
    };
    for (int y = 0; y < outputRows; ++y, output += outputStride) {
        std::memset(output, 0, (static_cast<size_t>(std::max(outputWidth, 0)) + 7) / 8);
        const uint8_t* const first = source + ptrdiff_t{y} * factor * sourceStride;
        // Output rows below the source count no ink and only use up waiting errors.
        const ptrdiff_t left = std::max(sourceRows - int64_t{y} * factor, int64_t{0});
        const ptrdiff_t rows = std::min<ptrdiff_t>(factor, left);
        for (size_t x = 0; x < width; ++x) {
            if (x % 8 == 0 && (x / 8 + 1) * n <= groupBytes) {  // eight dots come from n whole bytes
                unsigned any = 0;
                for (ptrdiff_t i = 0; i < rows; ++i)
                    for (size_t b = 0; b < n; ++b)
                        any |= first[i * sourceStride + static_cast<ptrdiff_t>(x / 8 * n + b)];
                // Blank cells may be passed over only if no error waits for them; otherwise dots
                // due from earlier pixels would be lost.
                if (any == 0 &&
                    std::all_of(errors.begin() + static_cast<ptrdiff_t>(x) + 1,
                                errors.begin() + static_cast<ptrdiff_t>(x) + 9, [](int e) { return e == 0; })) {
                    // The loop adds the eighth step itself.
                    x += 7;
                    continue;
                }
            }
            int value = ink(first, rows, x * n, x * n + n) * perDot;
            // Two of four dots give 64, just the threshold. A line along the row would set one
            // dot, pass -32 on and miss the next with 32. Raised to 96, the following values are
            // 80, 72 and 68, and the dots stay set. The 4 x 4 test needs an even y, where such an
            // area begins.
            if (factor == 2) {
                // A thin line that only half fills its cell must not break.
                if (value == 64 && y % 2 == 0 && ink(first, std::min<ptrdiff_t>(4, left), x / 2 * 4, x / 2 * 4 + 4) < 5)
                    value = 96;
            } else if (value == (factor == 3 ? 48 : 32)) {
                // This is the weight of a line one dot thick. By 4, values of 32 would creep up to
                // 63 without ever reaching 64 along a first row; with 40 the third dot is set.
                value += 8;
            }
            value += errors[x + 1];
            if (value >= threshold) {
                output[x / 8] |= static_cast<uint8_t>(0x80u >> x % 8);
                value -= full;
            }
            // Each share is cut to a whole number, so small errors die out and blank areas can be
            // skipped again.
            errors[x + 2] += value * 8 / 16;
            below[x] += value * 2 / 16, below[x + 1] += value * 5 / 16, below[x + 2] += value / 16;
        }
        errors.swap(below);
        std::fill(below.begin(), below.end(), 0);
        // This share belongs to no pixel, but it would make the blank check fail for the last dots
        // of the row.
        errors[width + 1] = 0;
    }
}

/*
 * Copies a window of a picture into a rectangle of a device bitmap, at any scale, onto one-bit,
 * grey or colour targets. Both entry points describe their pixels as rows counted from the bottom
 * and hand them to CopyBand, which picks a way of copying and then goes up the target row by row.
 * A row starts as the target's own pixels, takes the picture's ink, dots or colours, and is
 * blitted through the target's context. Error diffusion carries state from row to row, so the
 * upward order matters; ScaledRows also reuses its last rows in it.
 */
#include "drawing/targets/band_copy.h"

#include <algorithm>
#include <cstring>
#include <optional>

#include "drawing/targets/bitmap_layout.h"
#include "drawing/targets/dither.h"
#include "drawing/targets/dither_errors.h"
#include "drawing/targets/scaling.h"
#include "platform/notice.h"

namespace {

// Greys on one-bit targets.
constexpr int kWhiteGrey = 102000, kInkBelow = 48000, kWhiteFrom = 54001, kThresholdUnit = 400;

/// The raster operation's low four bits as a table over source and target, on all bits at once. White pixels are ones.
struct Combination {
    // Bit 0 stands for neither source nor target, bit 1 for the target alone, bit 2 for the source
    // alone, bit 3 for both. Code 252 has the low bits 12, which are bits 2 and 3, so the result
    // is the source whatever the target holds.
    unsigned code;
    bool Copies() const { return (code & 15) == 12; }
    unsigned operator()(unsigned source, unsigned target) const {
        return (code & 1 ? ~source & ~target : 0) | (code & 2 ? ~source & target : 0) |
               (code & 4 ? source & ~target : 0) | (code & 8 ? source & target : 0);
    }
    /// The same where ink is one.
    unsigned OfInk(unsigned source, unsigned target) const { return ~(*this)(~source, ~target); }
};

// Rows are numbered from the bottom whatever their order in memory; a negative `up` serves bitmaps
// that begin with the top row. Pixels and palette aren't owned and must outlive it.
struct Source {
    const uint8_t* lowest;  // the bottom row
    ptrdiff_t up;           // to the row above
    int bitsPerPixel;
    std::span<const PaletteEntry> palette;
    const uint8_t* Row(int y) const { return lowest + up * y; }
};

/// How the pixels of a window spread over the target along one axis.
class Axis {
public:
    // With `lastReachesEnd` the last of several window pixels is placed one past the target, so
    // the last target place is still a blend of two pixels; without it, that pixel falls on the
    // last place.
    Axis(int window, int target, bool lastReachesEnd)
        : m_window(window), m_target(target), m_end(lastReachesEnd ? target : target - 1) {}
    bool Enlarges() const { return m_window < m_target; }

    // Enlarging: the target place of a window pixel.
    int Place(int pixel) const {
        // Window 3 on target 6: columns go to 0, 2 and 5, rows to 0, 2 and 6. A single pixel
        // starts at 0.
        if (pixel >= m_window - 1) return m_window == 1 ? 0 : m_end;
        return std::min(DivideRounded(int64_t{pixel} * m_target, m_window), m_target - 1);
    }
    /// The window pixel at or before a target place.
    int Before(int place) const {
        // The estimate is one higher than the quotient because rounding can place a pixel earlier:
        // with 4 pixels on 5 places, pixel 1 sits at 1, while 1 * 4 / 5 gives 0. The loop then
        // walks back to a pixel that starts no later than `place`.
        int pixel = static_cast<int>(std::min<int64_t>(int64_t{place} * m_window / m_target + 1, m_window - 1));
        while (pixel > 0 && Place(pixel) > place) --pixel;
        return pixel;
    }
    // Reducing: the window pixels that a target place covers.
    int From(int place) const {
        return std::min(DivideRounded(int64_t{place} * m_window, m_target), m_window - 1);
    }
    // A place covers one pixel or more, and the last takes all that is left. Window 7 on target 3
    // gives 0 to 2, 2 to 5 and 5 to 7, ends excluded.
    int To(int place) const { return place == m_target - 1 ? m_window : std::max(From(place) + 1, From(place + 1)); }

private:
    int m_window, m_target, m_end;
};

/// The scaled picture, row by row from the bottom. Values are greys (one channel) or blue, green, red; enlarged colours
/// count in 1/256.
class ScaledRows {
public:
    // `source` is kept by reference and must outlive the object. `target` is the size of the whole
    // place, while the two columns bound the part that is made, so clipping doesn't change the
    // values.
    ScaledRows(const Source& source, IntRect window, IntSize target, int firstColumn, int lastColumn, bool colour,
               const ToneTable& tones)
        : m_source(source), m_window(window), m_columns(window.Width(), target.cx, false),
          m_rows(window.Height(), target.cy, true), m_first(firstColumn), m_last(lastColumn),
          m_channels(colour ? 3 : 1) {
        for (size_t i = 0; i < 256; ++i) {
            const int tone = tones[i];
            // The weights 44, 236 and 120 add up to 400, so three tones of 255 give 102000, which
            // is kWhiteGrey.
            m_blue[i] = colour ? tone : 44 * tone, m_green[i] = colour ? tone : 236 * tone;
            m_red[i] = colour ? tone : 120 * tone;
            // Indexes beyond the palette keep the zeros of m_entries and count as black.
            if (i >= source.palette.size()) continue;
            const PaletteEntry& entry = source.palette[i];
            const int blue = tones[entry.blue], green = tones[entry.green], red = tones[entry.red];
            if (colour) m_entries[i] = {blue, green, red};
            else m_entries[i] = {44 * blue + 236 * green + 120 * red, 0, 0};
        }
        // Steps are whole numbers, so small colour differences need a finer unit: 100 levels over
        // 300 columns would step by 0, but 25600 / 300 steps by 85. Greys already reach 102000 and
        // do without.
        m_fraction = colour && (m_columns.Enlarges() || m_rows.Enlarges()) ? 256 : 1;
        if (m_columns.Enlarges()) {
            m_from = m_columns.Before(m_first);
            // The last visible column can lie between two window pixels; the + 2 takes in the
            // right one, as the end is exclusive.
            m_to = std::min(m_columns.Before(m_last - 1) + 2, window.Width());
        } else {
            m_from = m_columns.From(m_first), m_to = m_columns.To(m_last - 1);
        }
        m_sums.resize(static_cast<size_t>(m_to - m_from) * m_channels);
        m_values.resize(static_cast<size_t>(m_last - m_first) * m_channels);
    }
    int Fraction() const { return m_fraction; }

    // Gives the visible columns of one row of the place, counted from its bottom. The reference is
    // to a member that the next call overwrites.
    const std::vector<int>& Row(int row) {
        if (!m_rows.Enlarges()) {
            Average(m_rows.From(row), m_rows.To(row), m_line);
        } else {
            const int at = m_rows.Before(row);
            if (at != m_at) {
                // One step up, the former upper row becomes the lower one and needn't be averaged
                // again. Other jumps build both anew.
                if (m_at >= 0 && at == m_at + 1 && !m_above.empty()) m_below.swap(m_above);
                else Average(at, at + 1, m_below);
                m_above.clear();
                if (at + 1 < m_window.Height()) Average(at + 1, at + 2, m_above);
                m_at = at;
            }
            m_line = m_below;
            if (!m_above.empty()) {
                const int start = m_rows.Place(at), span = std::max(m_rows.Place(at + 1) - start, 1);
                for (size_t i = 0; i < m_line.size(); ++i)
                    m_line[i] += (m_above[i] - m_below[i]) / span * (row - start);
            }
        }
        if (!m_columns.Enlarges()) return m_line;
        Interpolate();
        return m_values;
    }

private:
    /// Window rows [from, to) as one: by target columns when these are reduced, else by window columns.
    void Average(int from, int to, std::vector<int>& line) {
        if (m_source.bitsPerPixel == 1 && !m_columns.Enlarges()) return AverageInk(from, to, line);
        std::fill(m_sums.begin(), m_sums.end(), int64_t{0});
        for (int y = from; y < to; ++y) AddRow(m_source.Row(m_window.top + y));
        const int rows = to - from;
        // Here the line holds window columns, with the right neighbour that Interpolate needs; in
        // the branch below it holds visible target columns.
        if (m_columns.Enlarges()) {
            line.resize(m_sums.size());
            for (size_t i = 0; i < line.size(); ++i) line[i] = static_cast<int>(m_sums[i] / rows) * m_fraction;
            return;
        }
        line.resize(m_values.size());
        for (int column = m_first; column < m_last; ++column) {
            const int left = m_columns.From(column), right = m_columns.To(column);
            for (size_t c = 0; c < m_channels; ++c) {
                int64_t sum = 0;
                for (int x = left; x < right; ++x) sum += m_sums[static_cast<size_t>(x - m_from) * m_channels + c];
                line[static_cast<size_t>(column - m_first) * m_channels + c] =
                    static_cast<int>(sum / (int64_t{right - left} * rows)) * m_fraction;
            }
        }
    }
    void AverageInk(int from, int to, std::vector<int>& line) {
        line.resize(m_values.size());
        size_t out = 0;
        for (int column = m_first; column < m_last; ++column) {
            const size_t left = static_cast<size_t>(m_window.left + m_columns.From(column));
            const size_t right = static_cast<size_t>(m_window.left + m_columns.To(column));
            int64_t ink = 0;
            for (int y = from; y < to; ++y) ink += CountInk(m_source.Row(m_window.top + y), left, right);
            const int64_t count = static_cast<int64_t>(right - left) * (to - from);
            for (size_t c = 0; c < m_channels; ++c) {
                // Multiplies before dividing: white paper, black ink and 3 ones among 12 pixels
                // give 102000 - 102000 * 3 / 12 = 76500.
                const int paper = m_entries[0][c], step = m_entries[1][c] - paper;
                line[out++] = (paper + static_cast<int>(step * ink / count)) * m_fraction;
            }
        }
    }
    void AddRow(const uint8_t* row) {
        const size_t left = static_cast<size_t>(m_window.left + m_from), count = m_sums.size() / m_channels;
        int64_t* sum = m_sums.data();
        const auto add = [&](size_t index) {
            for (size_t c = 0; c < m_channels; ++c) *sum++ += m_entries[index][c];
        };
        switch (m_source.bitsPerPixel) {
            case 1:
                for (size_t x = left; x < left + count; ++x) add(row[x / 8] >> (7 - x % 8) & 1);
                break;
            case 4:
                for (size_t x = left; x < left + count; ++x) add(row[x / 2] >> (x % 2 ? 0 : 4) & 15);
                break;
            case 8:
                for (size_t x = left; x < left + count; ++x) add(row[x]);
                break;
            default:
                for (const uint8_t *p = row + 3 * left, *end = p + 3 * count; p != end; p += 3) {
                    const int blue = m_blue[p[0]], green = m_green[p[1]], red = m_red[p[2]];
                    if (m_channels == 1) *sum++ += blue + green + red;
                    else *sum++ += blue, *sum++ += green, *sum++ += red;
                }
        }
    }
    /// Steps evenly from one placed column to the next.
    void Interpolate() {
        for (int pixel = m_from; pixel < m_to; ++pixel) {
            const int start = m_columns.Place(pixel);
            const bool last = pixel + 1 == m_window.Width();
            const int end = last ? m_last : m_columns.Place(pixel + 1);
            const size_t at = static_cast<size_t>(pixel - m_from) * m_channels;
            for (size_t c = 0; c < m_channels; ++c) {
                const int value = m_line[at + c];
                // The pixel at m_to - 1 may be there only as the neighbour of the one before; the
                // second condition keeps its own step from reading past the line.
                const int step =
                    last || pixel + 1 >= m_to ? 0 : (m_line[at + m_channels + c] - value) / std::max(end - start, 1);
                // Steps count from the pixel's own place, even when that lies left of the visible
                // part, so clipping doesn't shift the slope.
                for (int x = std::max(start, m_first); x < std::min(end, m_last); ++x)
                    m_values[static_cast<size_t>(x - m_first) * m_channels + c] = value + step * (x - start);
            }
        }
    }

    const Source& m_source;
    IntRect m_window;
    Axis m_columns, m_rows;
    int m_first, m_last;  // visible target columns
    size_t m_channels;
    int m_fraction = 1;
    int m_from = 0, m_to = 0;  // window columns needed for them
    std::array<int, 256> m_blue, m_green, m_red;
    std::array<std::array<int, 3>, 256> m_entries{};
    // Strong reductions add up many greys of up to 102000; 32 bits would hold no more than 21053
    // white pixels.
    std::vector<int64_t> m_sums;
    std::vector<int> m_line, m_below, m_above, m_values;
    int m_at = -1;
};

/// Puts greys as dots into a one-bit row.
class DotWriter {
public:
    DotWriter(int method, size_t columns)
        : m_matrix(method == kDitherBayer || method == 4 ? BayerMatrix8 : ClusterMatrix8) {
        if (method == kDitherDiffusion) m_errors.emplace(columns);
    }
    /// Hands the errors of a row on that isn't shown.
    void Pass(const std::vector<int>& greys) {
        // The answers are dropped; what counts is the error that IsInk spreads. Needs m_errors, so
        // only diffusion may come here.
        for (size_t i = 0; i < greys.size(); ++i) IsInk(i, greys[i]);
        m_errors->NextRow();
    }
    /// `cell`: the row's and the first column's place in the dither cells.
    void Write(uint8_t* row, size_t left, const std::vector<int>& greys, IntPoint cell, Combination blend,
               bool transparent) {
        // Masking with 7 also wraps negative places into the cell: -3 becomes 5.
        const auto& thresholds = m_matrix[static_cast<size_t>(cell.y & 7)];
        const size_t column = static_cast<size_t>(cell.x & 7);
        for (size_t i = 0; i < greys.size();) {
            const size_t byte = (left + i) / 8;
            // Collects up to eight pixels so that the target byte is changed once; `touched` marks
            // the bits that may change, and the others keep the target's.
            unsigned dots = 0, touched = 0;
            do {
                const size_t x = left + i;
                const unsigned bit = 0x80u >> x % 8;
                const int grey = greys[i];
                bool ink;
                // Black stays solid although the matrix begins at 0.
                if (m_errors) ink = IsInk(i, grey);
                else ink = grey < thresholds[(column + i) % 8] * kThresholdUnit || grey == 0;
                if (ink) dots |= bit;
                if (!transparent || grey != kWhiteGrey) touched |= bit;
                ++i;
            } while (i < greys.size() && (left + i) % 8 != 0);
            // OfInk can set bits above the low eight, which `touched` removes. With code 8 there
            // is ink where source or target has it.
            row[byte] = static_cast<uint8_t>((row[byte] & ~touched) | (blend.OfInk(dots, row[byte]) & touched));
        }
        if (m_errors) m_errors->NextRow();
    }

private:
    // Compares the grey plus its inherited error with a band around the middle, 51000. Within it
    // odd values become ink and even ones white: 50001 is ink, 50000 isn't.
    bool IsInk(size_t i, int grey) {
        const int value = grey + m_errors->At(i);
        const bool ink = value < kInkBelow || (value < kWhiteFrom && value % 2 != 0);
        // What the dot misses is passed on: 40000 becomes ink, worth 0, and leaves 40000; 60000
        // becomes white and leaves -42000.
        m_errors->Spread(i, ink ? value : value - kWhiteGrey);
        return ink;
    }
    const std::array<std::array<uint8_t, 8>, 8>& m_matrix;
    std::optional<DitherErrors<int32_t>> m_errors;
};

void WriteColours(uint8_t* row, size_t left, int depth, const std::vector<int>& values, int fraction, Combination blend,
                  bool transparent) {
    const bool copies = blend.Copies() && !transparent;
    const auto put = [&](uint8_t& byte, int value) {
        byte = static_cast<uint8_t>(copies ? static_cast<unsigned>(value) : blend(static_cast<unsigned>(value), byte));
    };
    for (size_t i = 0, x = left; i < values.size(); i += 3, ++x) {
        if (depth == 8) {
            // The weights 38, 75 and 15 add up to 128, so three levels of 255 give exactly 255,
            // and only pure white counts as transparent.
            const int grey = (38 * values[i + 2] + 75 * values[i + 1] + 15 * values[i]) / (128 * fraction);
            if (!transparent || grey != 255) put(row[x], grey);
            continue;
        }
        const int blue = values[i] / fraction, green = values[i + 1] / fraction, red = values[i + 2] / fraction;
        if (transparent && (blue & green & red) == 255) continue;
        if (depth == 16) {
            uint16_t pixel;
            std::memcpy(&pixel, row + 2 * x, 2);
            // Five bits for each colour: red 255, green 128 and blue 0 give 31 << 10 | 16 << 5 =
            // 32256.
            const unsigned value = static_cast<unsigned>(red >> 3 << 10 | green >> 3 << 5 | blue >> 3);
            // Some codes invert all bits; the mask takes away what lands above the 15 colour bits.
            pixel = static_cast<uint16_t>((copies ? value : blend(value, pixel)) & 0x7FFF);
            std::memcpy(row + 2 * x, &pixel, 2);
        } else {
            uint8_t* const pixel = row + x * static_cast<size_t>(depth / 8);
            put(pixel[0], blue), put(pixel[1], green), put(pixel[2], red);
        }
    }
}

/// Ink of a one-bit row from column `from` on, moved to column `left` of the target row.
void WriteInk(uint8_t* row, size_t left, size_t right, const uint8_t* source, size_t from, size_t sourceBytes,
              unsigned invert, Combination blend, bool transparent) {
    for (size_t byte = left / 8; byte * 8 < right; ++byte) {
        unsigned touched = 0xFF;
        // With `left` 10 and `right` 13, the two masks leave 0x3F & 0xF8 = 0x38 in byte 1, so
        // neighbours in the same byte stay.
        if (byte * 8 < left) touched &= 0xFFu >> (left - byte * 8);
        if (byte * 8 + 8 > right) touched &= 0xFFu << (byte * 8 + 8 - right);
        // May begin before the source's first column; those bits aren't touched.
        const ptrdiff_t at = static_cast<ptrdiff_t>(byte * 8 + from) - static_cast<ptrdiff_t>(left);
        // With `left` 10 and `from` 0, target byte 1 starts at source bit -2. The shift rounds
        // down to byte -1, where `get` gives 0, and `at & 7` is 6, so the pair moves right by 2
        // and the first source bit lands on 0x20, target column 10.
        const ptrdiff_t first = at >> 3;
        const auto get = [&](ptrdiff_t i) { return i >= 0 && static_cast<size_t>(i) < sourceBytes ? source[i] : 0u; };
        const unsigned pair = (get(first) << 8 | get(first + 1)) ^ invert;
        const unsigned dots = pair >> (8 - (at & 7)) & 0xFF;
        if (transparent) touched &= dots;
        row[byte] = static_cast<uint8_t>((row[byte] & ~touched) | (blend.OfInk(dots, row[byte]) & touched));
    }
}

/// A pixel of a one-bit picture on a target of whole bytes.
struct Dot {
    std::array<uint8_t, 4> pixel{};
    bool shows = true;
};

/// As WriteInk, from column `from` of the source on. False: nothing was written.
bool WriteDots(uint8_t* row, size_t left, size_t right, size_t bytes, const uint8_t* source, size_t from,
               const std::array<Dot, 2>& dots) {
    bool written = false;
    for (size_t x = left, at = from; x < right; ++x, ++at) {
        // Skips eight pixels of entry 0 at once when these don't show; the loop's own step makes
        // the 7 an 8.
        if (at % 8 == 0 && source[at / 8] == 0 && !dots[0].shows) {
            x += 7, at += 7;
            continue;
        }
        const Dot& dot = dots[source[at / 8] >> (7 - at % 8) & 1];
        if (!dot.shows) continue;
        std::copy_n(dot.pixel.begin(), bytes, row + x * bytes);
        written = true;
    }
    return written;
}

/// Copies in one of four ways. In its own size a one-bit picture goes over as ink (`plain`, to one bit) or as its two
/// colours (`twoColours`, to more); all else is scaled first, then made into dots or written as colours.
void CopyBand(DeviceContext& target, IntRect place, const Source& source, IntSize sourceSize, IntRect window,
              const BandBlend& options) {
    const BitmapPtr bitmap = target.GetCurrentBitmap();
    const int sourceDepth = source.bitsPerPixel;
    if (!bitmap || !source.lowest || sourceSize.cx < 1 || sourceSize.cy < 1) return;
    if (sourceDepth != 1 && sourceDepth != 4 && sourceDepth != 8 && sourceDepth != 24) return;
    const int depth = bitmap->BitsPerPixel();
    if (depth == 4) return;
    // Only this part is gone through; scaling and dots go by the whole place, so that parts fit together.
    const IntRect visible = place.Intersected({0, 0, bitmap->Width(), bitmap->Height()});
    if (visible.IsEmpty()) return;

    // Operations above 255 count as 168, whose low bits are 8: the result is white only where both
    // are white.
    const Combination blend{static_cast<unsigned>(options.rasterOperation > 255 ? 168 : options.rasterOperation)};
    const ToneTable tones = PrepareToneTable(options.contrast);
    const size_t left = static_cast<size_t>(visible.left), right = static_cast<size_t>(visible.right);
    const auto isPure = [&](size_t entry, uint8_t level) {
        return source.palette.size() > entry && source.palette[entry].Color() == Rgb(level, level, level);
    };
    // Pixels lie on pixels there. Other inks than black and white become dots.
    const bool ownSize = sourceDepth == 1 && window.Width() == place.Width() && window.Height() == place.Height();
    const bool plain = depth == 1 && ownSize && ((isPure(0, 255) && isPure(1, 0)) || (isPure(0, 0) && isPure(1, 255)));
    // The two pixels are made once, before a target row is read, so this way can't combine them
    // with the target.
    const bool twoColours = depth > 1 && ownSize && blend.Copies();
    std::array<Dot, 2> colours;
    for (size_t i = 0; i < 2 && twoColours; ++i) {
        const PaletteEntry entry = i < source.palette.size() ? source.palette[i] : PaletteEntry();
        const std::vector<int> values{tones[entry.blue], tones[entry.green], tones[entry.red]};
        WriteColours(colours[i].pixel.data(), 0, depth, values, 1, blend, false);
        colours[i].shows = !options.transparent || (values[0] & values[1] & values[2]) != 255;
    }

    // The new row is made in a bitmap of its own, so that the clip region of the target holds.
    DeviceBitmap::Layout layout{.width = bitmap->Width(), .height = 1, .bitsPerPixel = depth};
    // With the target's width, depth and palette, a pixel has the same offset and value in this
    // row as in the target.
    layout.palette.assign(bitmap->Palette().begin(), bitmap->Palette().end());
    Result<BitmapPtr> made = DeviceBitmap::Create(layout);
    if (!made) return Notice("A picture is missing on the sheet: " + made.Failure().text);
    DeviceContext rowContext;
    rowContext.SelectBitmap(made.Value());
    uint8_t* const row = made.Value()->Row(0);
    // The blits below use device pixels, so the target's mapping is put aside until RestoreDC at
    // the end; a return in between would leave the context changed.
    const int state = target.SaveDC();
    target.SetMapping(Mapping{});

    std::optional<ScaledRows> scaled;
    std::optional<DotWriter> dots;
    if (!plain && !twoColours) {
        scaled.emplace(source, window, IntSize{place.Width(), place.Height()}, visible.left - place.left,
                       visible.right - place.left, depth != 1, tones);
        if (depth == 1) dots.emplace(options.method, right - left);
    }
    const size_t bits = static_cast<size_t>(depth), firstByte = left * bits / 8, lastByte = (right * bits + 7) / 8;
    const IntPoint origin = target.GetBrushOrg();
    // Errors come from the rows below, also from those that aren't shown.
    if (dots && options.method == kDitherDiffusion)
        for (int y = std::min(place.bottom, visible.bottom + kDiffusionReach) - 1; y >= visible.bottom; --y)
            dots->Pass(scaled->Row(place.bottom - 1 - y));
    // Upward, because diffusion hands errors to the row above and ScaledRows can then reuse its
    // upper row.
    for (int y = visible.bottom - 1; y >= visible.top; --y) {
        // What the picture leaves, or is combined with.
        std::memcpy(row + firstByte, bitmap->Row(y) + firstByte, lastByte - firstByte);
        // The source's rows count from the bottom, those of the target from the top.
        const int fromBottom = place.bottom - 1 - y;
        if (plain) {
            WriteInk(row, left, right, source.Row(window.top + fromBottom),
                     static_cast<size_t>(window.left + visible.left - place.left),
                     BitmapRowBytes(sourceSize.cx, 1, true), isPure(0, 0) ? 0xFFFF : 0, blend, options.transparent);
        } else if (twoColours) {
            if (!WriteDots(row, left, right, bits / 8, source.Row(window.top + fromBottom),
                           static_cast<size_t>(window.left + visible.left - place.left), colours))
                continue;
        } else if (depth == 1) {
            dots->Write(row, left, scaled->Row(fromBottom), {visible.left - origin.x, origin.y - y}, blend,
                        options.transparent);
        } else {
            WriteColours(row, left, depth, scaled->Row(fromBottom), scaled->Fraction(), blend, options.transparent);
        }
        // The row already holds the combined pixels, so a plain copy is enough here, even for
        // other raster operations.
        target.BitBlt(visible.left, y, visible.Width(), 1, &rowContext, visible.left, 0, kSrcCopy);
    }
    target.RestoreDC(state);
}

/// Sizes below 1 count as 1, and the window lies inside the source.
IntRect WindowInside(int x, int y, int width, int height, IntSize source) {
    // The position is clamped first, since the size depends on it: from 100 columns, x 90 and
    // width 30 give 90 to 100. The inner max calls keep the bounds of std::clamp in order for an
    // empty source, which CopyBand then refuses.
    x = std::clamp(x, 0, std::max(source.cx - 1, 0)), y = std::clamp(y, 0, std::max(source.cy - 1, 0));
    return {x, y, x + std::clamp(width, 1, std::max(source.cx - x, 1)),
            y + std::clamp(height, 1, std::max(source.cy - y, 1))};
}

}  // namespace

void BlitBitsToDC(DeviceContext& target, int x, int y, int width, int height, const BandSource& source, int windowX,
                  int windowY, int windowWidth, int windowHeight, const BandBlend& blend) {
    // The bits begin with the bottom row, so going up adds one row length, padding included.
    const Source rows{source.bits,
                      static_cast<ptrdiff_t>(BitmapRowBytes(std::max(source.width, 0), source.bitsPerPixel, true)),
                      source.bitsPerPixel, source.palette};
    const IntSize size{source.width, source.height};
    CopyBand(target, {x, y, x + std::max(width, 1), y + std::max(height, 1)}, rows, size,
             WindowInside(windowX, windowY, windowWidth, windowHeight, size), blend);
}

void BlitBitmapToDC(DeviceContext& target, int x, int y, int width, int height, const DeviceContext& source,
                    int windowX, int windowY, int windowWidth, int windowHeight, int rasterOperation, bool transparent,
                    int contrast) {
    const BitmapPtr bitmap = source.GetCurrentBitmap();
    if (!bitmap) return;
    const ptrdiff_t stride = static_cast<ptrdiff_t>(bitmap->Stride());
    // The last row is the bottom one. In a top-down bitmap it comes last in memory, and the row
    // above lies one stride before it.
    const Source rows{bitmap->Row(bitmap->Height() - 1), bitmap->IsTopDown() ? -stride : stride, bitmap->BitsPerPixel(),
                      bitmap->Palette()};
    const IntSize size{bitmap->Width(), bitmap->Height()};
    CopyBand(target, {x, y, x + std::max(width, 1), y + std::max(height, 1)}, rows, size,
             WindowInside(windowX, windowY, windowWidth, windowHeight, size),
             {.rasterOperation = rasterOperation, .transparent = transparent, .contrast = contrast});
}

bool HasWhiteBackground(const BandSource& image) {
    if (image.bitsPerPixel == 1 || image.bitsPerPixel == 24) return true;
    if ((image.bitsPerPixel != 4 && image.bitsPerPixel != 8) || !image.bits) return false;
    // Finds the first white entry; pixels that use a second one aren't counted.
    const auto white = std::ranges::find(image.palette, kWhite, &PaletteEntry::Color);
    if (white == image.palette.end()) return false;
    const size_t index = static_cast<size_t>(white - image.palette.begin());
    const size_t width = static_cast<size_t>(std::max(image.width, 0)),
                 stride = BitmapRowBytes(std::max(image.width, 0), image.bitsPerPixel, true);
    size_t count = 0;
    for (int y = 0; y < image.height; ++y) {
        const uint8_t* const row = image.bits + stride * static_cast<size_t>(y);
        for (size_t x = 0; x < width; ++x)
            count += (image.bitsPerPixel == 8 ? row[x] : row[x / 2] >> (x % 2 ? 0 : 4) & 15) == index;
    }
    // Divides by one side at a time in floating point, so no product of the sides can overflow. Of
    // 100 by 100 pixels, 50 white ones give 0.005, which isn't enough, but 51 are. An empty
    // picture gives false.
    return static_cast<double>(count) / std::max(image.width, 1) / std::max(image.height, 1) > 0.005;
}

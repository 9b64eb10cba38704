/*
 * Turns strips of greys into dots, either one per grey or a 2 x 2 cell per grey, or into levels of
 * 2 bits. Each function compares with an 8 x 8 matrix or, for diffusion, passes the rounding error
 * on to later pixels. A picture may come in several strips: the phase keeps the matrix rows in
 * step, and the state carries the errors over. Apart from packing in place, rows are handled from
 * the last in memory to the first, and both phase and errors follow that order.
 */
#include "drawing/targets/dither.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <optional>

#include "drawing/targets/bitmap_layout.h"
#include "drawing/targets/dither_errors.h"
#include "platform/rounding.h"

// Holds each multiple of 4 from 0 to 252 once. A flat grey of 128 is below 31 of the 64 thresholds
// and gets that many dots, while 255 is above them all.
const std::array<std::array<uint8_t, 8>, 8> BayerMatrix8{{{0, 128, 32, 160, 8, 136, 40, 168},
                                                          {192, 64, 224, 96, 200, 72, 232, 104},
                                                          {48, 176, 16, 144, 56, 184, 24, 152},
                                                          {240, 112, 208, 80, 248, 120, 216, 88},
                                                          {12, 140, 44, 172, 4, 132, 36, 164},
                                                          {204, 76, 236, 108, 196, 68, 228, 100},
                                                          {60, 188, 28, 156, 52, 180, 20, 148},
                                                          {252, 124, 220, 92, 244, 116, 212, 84}}};
// The same 64 values, but within each quarter successive ones lie side by side, so that dots grow
// in clumps instead of scattering.
const std::array<std::array<uint8_t, 8>, 8> ClusterMatrix8{{{72, 64, 56, 48, 204, 196, 188, 180},
                                                            {80, 120, 112, 40, 212, 252, 244, 172},
                                                            {88, 96, 104, 32, 220, 228, 236, 164},
                                                            {0, 8, 16, 24, 132, 140, 148, 156},
                                                            {200, 192, 184, 176, 76, 68, 60, 52},
                                                            {208, 248, 240, 168, 84, 124, 116, 44},
                                                            {216, 224, 232, 160, 92, 100, 108, 36},
                                                            {128, 136, 144, 152, 4, 12, 20, 28}}};

ToneTable PrepareToneTable(int contrast) {
    ToneTable tones{};
    // Each step below 50 adds 0.05 to the exponent and darkens; above 50 the exponent is inverted
    // and lightens. Contrast 30 gives exponent 2 and turns 128 into 64. The difference is taken in
    // 64 bits so that extreme settings can't overflow.
    float exponent = 1 + static_cast<float>(std::abs(int64_t{contrast} - 50)) * 0.05f;
    if (contrast > 50) exponent = 1 / exponent;
    // Starts at 1 because 0 has no logarithm; its entry stays 0.
    for (int i = 1; i < 256; ++i) {
        const float share = static_cast<float>(i) / 255;
        const int toned = contrast == 50 ? i : RoundToInt(std::exp(exponent * std::log(share)) * 255);
        tones[static_cast<size_t>(i)] = static_cast<uint8_t>(toned);
    }
    return tones;
}

namespace {

/// Greys look darker in print than on the strip.
const ToneTable kStripTones = [] {
    ToneTable tones{};
    for (int i = 1; i < 256; ++i)
        tones[static_cast<size_t>(i)] = static_cast<uint8_t>(RoundToInt(255 * std::pow(i / 255.0, 1 / 1.35)));
    return tones;
}();

/// Takes the errors over from the strip before, and leaves them for the next one.
class StripErrors : public DitherErrors<int16_t> {
public:
    StripErrors(int pixels, DitherState* state) : DitherErrors(static_cast<size_t>(pixels)), m_state(state) {
        if (m_state) Load(m_state->errors);
    }
    // Saving happens when the object goes out of scope, so the state must live longer than it.
    // Without a state nothing is carried over.
    ~StripErrors() {
        if (m_state) Save(m_state->errors);
    }
    // A copy would save its errors into the same state a second time.
    StripErrors(const StripErrors&) = delete;
    StripErrors& operator=(const StripErrors&) = delete;

private:
    DitherState* m_state;
};

const std::array<std::array<uint8_t, 8>, 8>& MatrixOf(int method) {
    return method == kDitherBayer ? BayerMatrix8 : ClusterMatrix8;
}
// The mask also wraps negative phases: -1 becomes row 7.
size_t PhaseRow(int phase, int row) { return static_cast<size_t>((phase + row) & 7); }

/// Dots of a 2 x 2 cell: the first row in bits 3 and 2, the second in 1 and 0.
struct CellPainter {
    uint8_t* first;
    uint8_t* second;
    size_t width;
    void Paint(size_t x, int dots) const {
        // Four cells share a byte, the first in the highest bits: x = 5 goes to byte 1 with shift
        // 4.
        const size_t byte = x / 4, shift = 6 - x % 4 * 2;
        // The first cell of a byte clears it, so cells have to be painted from left to right.
        if (x % 4 == 0) first[byte] = second[byte] = 0;
        // At an odd width the last cell keeps only its left dots.
        if (2 * x + 1 >= width) dots &= 0b1010;
        first[byte] |= static_cast<uint8_t>((dots >> 2) << shift);
        second[byte] |= static_cast<uint8_t>((dots & 3) << shift);
    }
};

}  // namespace

void GrayToMonoDither(uint8_t* output, int width, int rows, const uint8_t* strip, int phase, int method,
                      DitherState* state) {
    if (width < 1 || rows < 1) return;
    const size_t outRow = BitmapRowBytes(width, 1, true), greyRow = BitmapRowBytes(width, 8, true);
    const size_t columns = static_cast<size_t>(width);
    const bool diffuse = method == kDitherDiffusion;
    std::array<int, 256> tones;
    // On this scale white is 2550, which is why that is taken off below when a pixel stays white.
    for (size_t i = 0; i < 256; ++i) tones[i] = 10 * kStripTones[i];
    std::optional<StripErrors> errors;
    if (diffuse) errors.emplace(width, state);

    for (int done = 0; done < rows; ++done) {
        const size_t row = static_cast<size_t>(rows - 1 - done);
        const uint8_t* const greys = strip + row * greyRow;
        uint8_t* const out = output + row * outRow;
        std::memset(out, 0, outRow);
        const auto& thresholds = MatrixOf(method)[PhaseRow(phase, done)];
        for (size_t x = 0; x < columns;) {
            const size_t end = std::min(x + 8, columns);
            unsigned ink = 0;
            if (end - x == 8) {
                uint64_t eight;
                std::memcpy(&eight, greys + x, 8);
                // White exceeds every threshold and needs no dot. With diffusion a waiting error
                // could still turn one of the eight black, so the errors must be zero too.
                if (eight == ~uint64_t{0} && (!diffuse || errors->AreZero(x))) {
                    x = end;
                    continue;
                }
            }
            // Bound before the loop moves x on; afterwards x / 8 could name the next byte.
            uint8_t& byte = out[x / 8];
            for (unsigned bit = 0x80; x < end; ++x, bit >>= 1) {
                if (!diffuse) {
                    // The matrices contain a 0, which no grey lies below; without the second test,
                    // black areas would have white holes.
                    if (greys[x] < thresholds[x & 7] || greys[x] == 0) ink |= bit;
                    continue;
                }
                const int value = tones[greys[x]] + errors->At(x);
                // From 1200 to 1349 the parity decides: 1300 stays white with error -1250, while
                // 1301 becomes black with error 1301.
                const bool black = value < 1200 || (value <= 1349 && value % 2 != 0);
                if (black) ink |= bit;
                errors->Spread(x, black ? value : value - 2550);
            }
            byte = static_cast<uint8_t>(ink);
        }
        if (diffuse) errors->NextRow();
    }
}

void GrayToCellDither(uint8_t* output, int width, int rows, const uint8_t* strip, int phase, int method,
                      DitherState* state) {
    if (width < 1 || rows < 1) return;
    // An odd width still needs a grey for its last half cell. Each strip row makes two output
    // rows, so the output must hold twice as many.
    const int greyWidth = (width + 1) / 2;
    const size_t outRow = BitmapRowBytes(width, 1, true), greyRow = BitmapRowBytes(greyWidth, 8, true);
    static constexpr int kDots[] = {0b1111, 0b1110, 0b1010, 0b0010, 0};
    std::optional<StripErrors> errors;
    if (method == kDitherDiffusion) errors.emplace(greyWidth, state);
    for (int done = 0; done < rows; ++done) {
        const size_t row = static_cast<size_t>(rows - 1 - done);
        const uint8_t* const greys = strip + row * greyRow;
        uint8_t* const first = output + 2 * row * outRow;
        const CellPainter cells{first, first + outRow, static_cast<size_t>(width)};
        // The ordered branch divides these by 4, which gives 0 to 63, the range of a grey's rest.
        // White has rest 63 and so always reaches level 4, the cell without dots.
        const auto& thresholds = MatrixOf(method)[PhaseRow(phase, done)];
        for (size_t x = 0; x < static_cast<size_t>(greyWidth); ++x) {
            int level;
            if (errors) {
                const int value = std::clamp(kStripTones[greys[x]] + errors->At(x), 0, 255);
                level = value / 64;
                int rest = value % 64;
                // Value 100 is level 1 with rest 36, which is even, so it becomes level 2 with
                // error -27. Taking off 63 lets 255, level 3 with rest 63, become level 4 without
                // any error.
                if (rest > 36 || (rest >= 26 && rest % 2 == 0)) ++level, rest -= 63;
                errors->Spread(x, rest);
            } else {
                // Black stays solid although the matrix begins at 0.
                level = greys[x] / 64 + (greys[x] > 0 && greys[x] % 64 >= thresholds[x & 7] / 4 ? 1 : 0);
            }
            cells.Paint(x, kDots[level]);
        }
        if (errors) errors->NextRow();
    }
}

void GrayTo2BitDither(uint8_t* output, int width, int rows, uint8_t* strip, int phase, int method, DitherState* state) {
    if (width < 1 || rows < 1) return;
    // Equal pointers mean packing within the strip's own memory: one grey per pixel, rows without
    // padding and no cells.
    const bool inPlace = output == strip;
    const int greyWidth = inPlace ? width : (width + 1) / 2;
    const size_t greyRow = BitmapRowBytes(greyWidth, 8, !inPlace);
    const size_t outRow = inPlace ? BitmapRowBytes(width, 2, false) : BitmapRowBytes(width, 1, true);
    // Indexed by level, darkest first; even level 0 leaves one dot of the cell free.
    static constexpr int kDiffusedDots[] = {0b1110, 0b0011, 0b1000, 0}, kOrderedDots[] = {0b1110, 0b1100, 0b0010, 0};
    std::optional<StripErrors> errors;
    if (method == kDitherDiffusion) errors.emplace(greyWidth, state);
    for (int done = 0; done < rows; ++done) {
        // In place the order must be forwards. Packed rows are no longer than grey rows, so
        // writing then never overtakes reading, while starting at the end would overwrite greys
        // still needed.
        const size_t row = static_cast<size_t>(inPlace ? done : rows - 1 - done);
        const uint8_t* const greys = strip + row * greyRow;
        uint8_t* const out = output + (inPlace ? 1 : 2) * row * outRow;
        const CellPainter cells{out, out + outRow, static_cast<size_t>(width)};
        const auto& thresholds = MatrixOf(method)[PhaseRow(phase, done)];
        unsigned packed = 0;
        for (size_t x = 0; x < static_cast<size_t>(greyWidth); ++x) {
            int level;
            if (errors) {
                const int value = std::clamp(kStripTones[greys[x]] + errors->At(x), 0, 255);
                level = value / 85;
                int rest = value % 85;
                // Value 129 has rest 44 and goes up to level 2 with error -41; 130 has the odd
                // rest 45 and stays at level 1. White is level 3 with rest 0, so the level can't
                // pass the end of the tables.
                if (rest > 47 || (rest >= 39 && rest % 2 == 0)) ++level, rest -= 85;
                errors->Spread(x, rest);
            } else {
                level = greys[x] / 85;
                // A third of a threshold runs from 0 to 84, like the rest. Grey 100 is level 1
                // with rest 15 and goes up where the threshold is at most 44. Black has rest 0 and
                // never goes up.
                if (level < 3 && thresholds[x & 7] / 3 < greys[x] % 85) ++level;
            }
            if (!inPlace) {
                cells.Paint(x, (errors ? kDiffusedDots : kOrderedDots)[level]);
                continue;
            }
            // The cast to a byte drops older levels and keeps the last four, the first of them
            // highest. The byte is written once its four greys have been read.
            packed = packed << 2 | static_cast<unsigned>(level);
            if (x % 4 == 3) out[x / 4] = static_cast<uint8_t>(packed);
        }
        // An incomplete last group moves to the high bits: width 5 leaves one level, shifted by 6.
        if (inPlace && width % 4) out[width / 4] = static_cast<uint8_t>(packed << 2 * (4 - width % 4));
        if (errors) errors->NextRow();
    }
}

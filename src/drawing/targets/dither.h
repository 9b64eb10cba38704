#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "platform/gdi/bitmap.h"

// Greys and colours become one-bit (1 = black) or two-bit pixels. Dither method 1 is error diffusion, 2 an ordered
// dither of scattered dots, any other one of clustered dots. Thresholds are addressed by output column mod 8 and by a
// matrix row that starts at the given phase and advances with every output row.

extern const std::array<std::array<uint8_t, 8>, 8> BayerMatrix8, ClusterMatrix8;
constexpr int kDitherDiffusion = 1, kDitherBayer = 2, kDitherCluster = 3;

/// The contrast curve for colour components; 50 is neutral, above lightens, below darkens.
using ToneTable = std::array<uint8_t, 256>;
ToneTable PrepareToneTable(int contrast);

/// The errors that a dithered strip hands to the next one, so that no seam shows. Start every page with a fresh one.
struct DitherState {
    std::vector<int16_t> errors;
};

// Grey strips: 8 bits per pixel (0 black), rows padded to 4 bytes and worked on from the last one in memory to the
// first, like the output rows. `state` may be null.

void GrayToMonoDither(uint8_t* output, int width, int rows, const uint8_t* strip, int phase, int method,
                      DitherState* state);
/// Every grey pixel becomes 2 x 2 dots: the strip has (width + 1) / 2 columns, the output 2 x rows rows.
void GrayToCellDither(uint8_t* output, int width, int rows, const uint8_t* strip, int phase, int method,
                      DitherState* state);
/// The same with four steps of grey. Output equal to the strip: `width` greys a row without padding become two-bit
/// pixels (3 white) in place, rows without padding, from the first row to the last.
void GrayTo2BitDither(uint8_t* output, int width, int rows, uint8_t* strip, int phase, int method, DitherState* state);

/// A window of a bitmap, and how it becomes a one-bit bitmap of another size. Rows in memory order, padded to 4 bytes.
struct DitherScale {
    int targetWidth = 0, targetHeight = 0;
    const uint8_t* source = nullptr;
    int bitsPerPixel = 0;  // 1, 4, 8, or 24: red, green, blue
    int left = 0, top = 0, width = 0, height = 0;  // the window
    int sourceWidth = 0, sourceHeight = 0;
    std::span<const PaletteEntry> palette = {};
    int phase = 0;
    int method = kDitherDiffusion;
    int contrast = 50;
};
/// Scales by averaging. `mask` (may be null) gets a 1 wherever the source isn't pure white. Other depths write nothing.
void ScaleBitmap(uint8_t* output, const DitherScale& scale, uint8_t* mask = nullptr);

/// Shrinks a one-bit bitmap by 2, 3 or 4 and keeps its tones. Strides may be negative.
void ReduceMonoByFactor(int factor, const uint8_t* source, ptrdiff_t sourceStride, int sourceWidth, int sourceRows,
                        uint8_t* output, ptrdiff_t outputStride, int outputWidth, int outputRows);

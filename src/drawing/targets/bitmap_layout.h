#pragma once

#include <cstddef>
#include <cstdint>

// Changes of plain bitmaps of 1, 4, 8, 16 or 24 bits per pixel, rows in memory order. A padded row has a multiple of 4
// bytes. Other depths, and sizes below 1, change nothing.

size_t BitmapRowBytes(int width, int bitsPerPixel, bool padded);

// Source column x becomes target row width - 1 - x. Source rows are padded, target rows as said.
void Rotate90Byte(uint8_t* target, const uint8_t* source, int width, int height, bool padded);
void Rotate90Word(uint8_t* target, const uint8_t* source, int width, int height, bool padded);
void Rotate90Rgb(uint8_t* target, const uint8_t* source, int width, int height, bool padded);
void Rotate90Mono(uint8_t* target, const uint8_t* source, int width, int height, bool padded);
void Rotate90Nibble(uint8_t* target, const uint8_t* source, int width, int height, bool padded);
/// Padded on both sides.
void Rotate90Bitmap(uint8_t* target, const uint8_t* source, int width, int height, int bitsPerPixel);

void FlipBitmapVertical(uint8_t* bits, int width, int rows, int bitsPerPixel, bool padded);
void MirrorBitmapRows(uint8_t* bits, int width, int rows, int bitsPerPixel, bool padded);
/// Removes the padding of rows in place.
void PackRows(uint8_t* bits, int width, int rows, int bitsPerPixel);
/// Adds it; the memory must have room for the padded rows.
void PadRows(uint8_t* bits, int width, int rows, int bitsPerPixel);

/// The rows of a raster transfer, padded to 4 bytes.
struct RasterBuffer {
    int width = 0;          // pixels
    int rows = 0;
    int rowBytes = 0;       // without the padding
    uint8_t* bits = nullptr;
    size_t Stride() const { return (static_cast<size_t>(rowBytes) + 3) / 4 * 4; }
};
/// Bit planes, one after another in a row, become pixels of 4 bits (up to 4 planes) or 8 bits. What doesn't fit the row
/// is left out.
void PlanesToPixels(const RasterBuffer& buffer, int planes);
/// A red, a green and a blue plane become triples.
void PlanarRgbToPixels(const RasterBuffer& buffer);
void SwapRasterRedBlue(const RasterBuffer& buffer);
/// 4-bit pixels become bytes with the value in their high half.
void NibblesToBytes(const RasterBuffer& buffer);

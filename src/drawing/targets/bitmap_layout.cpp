/*
 * Rotates, mirrors, flips and repacks uncompressed bitmaps and converts raster rows between pixel
 * layouts. Rotation reads padded rows and writes into separate memory, while the other changes
 * work in place, so the direction in which they walk through a row or the rows matters.
 * BitmapRowBytes fixes the row length for the bitmap functions; the raster converters take theirs
 * from the buffer's Stride. Two of these overwrite planes they still have to read, and therefore
 * work from a copy of the current row.
 */
#include "drawing/targets/bitmap_layout.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <vector>

namespace {

bool IsUsable(int width, int rows, int bitsPerPixel) {
    return width > 0 && rows > 0 &&
           (bitsPerPixel == 1 || bitsPerPixel == 4 || bitsPerPixel == 8 || bitsPerPixel == 16 || bitsPerPixel == 24);
}

/// In tiles, so that the columns read stay in the cache.
template <size_t PixelBytes>
void RotatePixels(uint8_t* target, const uint8_t* source, int width, int height, bool padded) {
    // A band of 64 source rows over the full width is one tile. One column of it fills up to 64
    // neighbouring pixels of a target row, and the next column goes to the target row before that.
    constexpr int kTile = 64, kBits = static_cast<int>(PixelBytes * 8);
    if (width < 1 || height < 1) return;
    const size_t sourceRow = BitmapRowBytes(width, kBits, true), targetRow = BitmapRowBytes(height, kBits, padded);
    for (int top = 0; top < height; top += kTile) {
        const int bottom = std::min(height, top + kTile);
        for (int x = 0; x < width; ++x) {
            // With width 10, source pixel x = 3, y = 70 belongs to the band with top = 64 and
            // lands in target row 6 as pixel 70. Source and target must not overlap, and padding
            // bytes of the target are not written.
            uint8_t* to =
                target + targetRow * static_cast<size_t>(width - 1 - x) + PixelBytes * static_cast<size_t>(top);
            const uint8_t* from = source + sourceRow * static_cast<size_t>(top) + PixelBytes * static_cast<size_t>(x);
            for (int y = top; y < bottom; ++y, to += PixelBytes, from += sourceRow) std::memcpy(to, from, PixelBytes);
        }
    }
}

/// Eight rows of eight bits, the first row in the highest byte, become eight columns.
uint64_t Transpose8x8(uint64_t block) {
    // Three rounds exchange single bits across the diagonal of 2 x 2 squares, then 2 x 2 squares
    // within 4 x 4, then the 4 x 4 squares. The XOR finds where two partners differ and flips
    // both. Bit 62, row 0 column 1, trades places with bit 55, row 1 column 0, in the first round
    // and stays there.
    uint64_t swap = (block ^ block >> 7) & 0x00AA00AA00AA00AA;
    block ^= swap ^ swap << 7;
    swap = (block ^ block >> 14) & 0x0000CCCC0000CCCC;
    block ^= swap ^ swap << 14;
    swap = (block ^ block >> 28) & 0x00000000F0F0F0F0;
    return block ^ swap ^ swap << 28;
}

// Built at compile time, so that mirroring costs one lookup per byte: 0b00000110 becomes
// 0b01100000.
constexpr std::array<uint8_t, 256> kReversedBits = [] {
    std::array<uint8_t, 256> reversed{};
    for (unsigned value = 0; value < 256; ++value)
        for (unsigned bit = 0; bit < 8; ++bit)
            if (value >> bit & 1) reversed[value] |= static_cast<uint8_t>(128u >> bit);
    return reversed;
}();

// Takes shifts from 1 to 7. It has to go forwards, because each byte gets its low bits from a
// follower that is still unshifted. Zeros enter at the end of the row.
void ShiftRowLeft(uint8_t* row, size_t bytes, int bits) {
    for (size_t i = 0; i < bytes; ++i) {
        const int next = i + 1 < bytes ? row[i + 1] : 0;
        row[i] = static_cast<uint8_t>(row[i] << bits | next >> (8 - bits));
    }
}

template <size_t PixelBytes>
void MirrorPixels(uint8_t* row, int width) {
    // The two ends walk towards each other; at an odd width they meet on the middle pixel, which
    // stays. The width must be at least 1.
    uint8_t *left = row, *right = row + PixelBytes * static_cast<size_t>(width - 1);
    for (; left < right; left += PixelBytes, right -= PixelBytes) std::swap_ranges(left, left + PixelBytes, right);
}

}  // namespace

size_t BitmapRowBytes(int width, int bitsPerPixel, bool padded) {
    // Bits are rounded up to whole bytes, then to a multiple of 4: 33 pixels of 1 bit take 5
    // bytes, or 8 padded. Negative widths are not caught here, so callers have to check first.
    const size_t bytes = (static_cast<size_t>(width) * static_cast<size_t>(bitsPerPixel) + 7) / 8;
    return padded ? (bytes + 3) / 4 * 4 : bytes;
}

void Rotate90Byte(uint8_t* target, const uint8_t* source, int width, int height, bool padded) {
    RotatePixels<1>(target, source, width, height, padded);
}
void Rotate90Word(uint8_t* target, const uint8_t* source, int width, int height, bool padded) {
    RotatePixels<2>(target, source, width, height, padded);
}
void Rotate90Rgb(uint8_t* target, const uint8_t* source, int width, int height, bool padded) {
    RotatePixels<3>(target, source, width, height, padded);
}

void Rotate90Mono(uint8_t* target, const uint8_t* source, int width, int height, bool padded) {
    if (width < 1 || height < 1) return;
    const size_t sourceRow = BitmapRowBytes(width, 1, true), targetRow = BitmapRowBytes(height, 1, padded);
    // Clearing everything first lets the loop skip blank blocks, and it also zeroes the padding.
    std::memset(target, 0, targetRow * static_cast<size_t>(width));
    constexpr int kBand = 64;  // rows at a time: target rows are then written by 8 bytes, not by single ones
    for (int top = 0; top < height; top += kBand) {
        const int bottom = std::min(height, top + kBand);
        for (int x = 0; x < width; x += 8) {
            // The last block may be narrower: with width 10 and x = 8 only two columns are
            // written, to target rows 1 and 0. A third would land before the start of the target.
            const int columns = std::min(8, width - x);
            for (int y = top; y < bottom; y += 8) {
                const uint8_t* from = source + sourceRow * static_cast<size_t>(y) + x / 8;
                uint64_t block = 0;
                // Rows beyond the bottom are not read and count as empty, which fills the last
                // target byte with zero bits. As the band size is a multiple of 8, only the last
                // band can have such rows.
                for (int row = 0; row < 8; ++row, from += sourceRow)
                    block = block << 8 | (y + row < bottom ? *from : 0);
                if (block == 0) continue;
                block = Transpose8x8(block);
                // The highest byte now holds the leftmost column, which belongs to the last of
                // these eight target rows, so the target steps back one row for each byte taken
                // off the top.
                uint8_t* to = target + targetRow * static_cast<size_t>(width - 1 - x) + y / 8;
                for (int column = 0; column < columns; ++column, block <<= 8, to -= targetRow)
                    *to = static_cast<uint8_t>(block >> 56);
            }
        }
    }
}

void Rotate90Nibble(uint8_t* target, const uint8_t* source, int width, int height, bool padded) {
    if (width < 1 || height < 1) return;
    const size_t sourceRow = BitmapRowBytes(width, 4, true), targetRow = BitmapRowBytes(height, 4, padded);
    // Two source rows make one byte in each target row, the first of them in the high half. With
    // an odd height the last low half becomes 0.
    for (int y = 0; y < height; y += 2) {
        const uint8_t* upper = source + sourceRow * static_cast<size_t>(y);
        const uint8_t* lower = y + 1 < height ? upper + sourceRow : nullptr;
        uint8_t* to = target + targetRow * static_cast<size_t>(width - 1) + y / 2;
        for (int x = 0; x < width; ++x, to -= targetRow) {
            // Even pixels lie in the high half of a byte; x = 3 is the low half of byte 1.
            const int shift = x % 2 ? 0 : 4;
            const int first = upper[x / 2] >> shift & 15, second = lower ? lower[x / 2] >> shift & 15 : 0;
            *to = static_cast<uint8_t>(first << 4 | second);
        }
    }
}

void Rotate90Bitmap(uint8_t* target, const uint8_t* source, int width, int height, int bitsPerPixel) {
    switch (bitsPerPixel) {
        case 1: return Rotate90Mono(target, source, width, height, true);
        case 4: return Rotate90Nibble(target, source, width, height, true);
        case 8: return Rotate90Byte(target, source, width, height, true);
        case 16: return Rotate90Word(target, source, width, height, true);
        case 24: return Rotate90Rgb(target, source, width, height, true);
        default: return;
    }
}

void FlipBitmapVertical(uint8_t* bits, int width, int rows, int bitsPerPixel, bool padded) {
    if (!IsUsable(width, rows, bitsPerPixel)) return;
    const size_t rowBytes = BitmapRowBytes(width, bitsPerPixel, padded);
    uint8_t *top = bits, *bottom = bits + rowBytes * static_cast<size_t>(rows - 1);
    for (; top < bottom; top += rowBytes, bottom -= rowBytes) std::swap_ranges(top, top + rowBytes, bottom);
}

void MirrorBitmapRows(uint8_t* bits, int width, int rows, int bitsPerPixel, bool padded) {
    if (!IsUsable(width, rows, bitsPerPixel)) return;
    const size_t stride = BitmapRowBytes(width, bitsPerPixel, padded);
    // Only bytes that hold pixels are reversed, so that the padding stays at the end of the row.
    const size_t bytes = BitmapRowBytes(width, bitsPerPixel, false);
    for (int y = 0; y < rows; ++y, bits += stride) {
        switch (bitsPerPixel) {
            case 1:
                // Reversing the bytes, then the bits in each, brings the unused bits of the last
                // byte to the front. With width 10 these are 6, and the shift by 6 pushes them out
                // again.
                std::reverse(bits, bits + bytes);
                for (size_t i = 0; i < bytes; ++i) bits[i] = kReversedBits[bits[i]];
                if (width % 8) ShiftRowLeft(bits, bytes, 8 - width % 8);
                break;
            case 4:
                std::reverse(bits, bits + bytes);
                for (size_t i = 0; i < bytes; ++i) bits[i] = static_cast<uint8_t>(bits[i] << 4 | bits[i] >> 4);
                if (width % 2) ShiftRowLeft(bits, bytes, 4);
                break;
            case 8: MirrorPixels<1>(bits, width); break;
            case 16: MirrorPixels<2>(bits, width); break;
            default: MirrorPixels<3>(bits, width); break;
        }
    }
}

void PackRows(uint8_t* bits, int width, int rows, int bitsPerPixel) {
    if (!IsUsable(width, rows, bitsPerPixel)) return;
    const size_t padded = BitmapRowBytes(width, bitsPerPixel, true),
                 packed = BitmapRowBytes(width, bitsPerPixel, false);
    if (padded == packed) return;
    // Rows move to lower addresses, so the first ones go first. At width 10 and 1 bit, row 1 goes
    // from byte 4 to byte 2. Old and new place may overlap, which memmove allows.
    for (size_t y = 1; y < static_cast<size_t>(rows); ++y) std::memmove(bits + y * packed, bits + y * padded, packed);
}

void PadRows(uint8_t* bits, int width, int rows, int bitsPerPixel) {
    if (!IsUsable(width, rows, bitsPerPixel)) return;
    const size_t padded = BitmapRowBytes(width, bitsPerPixel, true),
                 packed = BitmapRowBytes(width, bitsPerPixel, false);
    if (padded == packed) return;
    // Rows move to higher addresses, so the last one goes first; starting at row 0 would overwrite
    // packed rows not yet moved.
    for (size_t y = static_cast<size_t>(rows); y-- > 0;) {
        std::memmove(bits + y * padded, bits + y * packed, packed);
        std::memset(bits + y * padded + packed, 0, padded - packed);
    }
}

namespace {

/// The bits of a byte, each moved to the lowest bit of a pixel.
constexpr std::array<uint64_t, 256> SpreadBits(int pixelBits) {
    std::array<uint64_t, 256> table{};
    // Bit n goes to position n * pixelBits: for 4-bit pixels 0b10000001 becomes 0x10000001.
    for (unsigned byte = 0; byte < 256; ++byte)
        for (int bit = 0; bit < 8; ++bit) table[byte] |= uint64_t{byte >> bit & 1} << (bit * pixelBits);
    return table;
}
constexpr auto kSpreadToNibbles = SpreadBits(4), kSpreadToBytes = SpreadBits(8);

}  // namespace

void PlanesToPixels(const RasterBuffer& buffer, int planes) {
    if (planes < 1 || planes > 8 || buffer.width < 1) return;
    const size_t stride = buffer.Stride(), planeBytes = (static_cast<size_t>(buffer.width) + 7) / 8;
    const size_t outBytes = planes <= 4 ? 4 : 8;
    const std::array<uint64_t, 256>& spread = planes <= 4 ? kSpreadToNibbles : kSpreadToBytes;
    // If the planes need more bytes than the stride has, the extra ones stay 0 and read as empty.
    std::vector<uint8_t> row(std::max(stride, planeBytes * static_cast<size_t>(planes)));
    for (int y = 0; y < buffer.rows; ++y) {
        uint8_t* const out = buffer.bits + stride * static_cast<size_t>(y);
        std::memcpy(row.data(), out, stride);
        for (size_t group = 0; group < planeBytes; ++group) {
            uint64_t pixels = 0;  // the first one highest
            for (size_t plane = 0; plane < static_cast<size_t>(planes); ++plane) {
                // Plane 0 gives the lowest bit of each pixel. A first pixel set in planes 0 and 2
                // adds 0x10000000 and 0x40000000, which makes the value 5.
                pixels |= spread[row[plane * planeBytes + group]] << plane;
            }
            for (size_t i = 0; i < outBytes && group * outBytes + i < stride; ++i)
                out[group * outBytes + i] = static_cast<uint8_t>(pixels >> 8 * (outBytes - 1 - i));
        }
    }
}

void PlanarRgbToPixels(const RasterBuffer& buffer) {
    if (buffer.rowBytes < 3) return;
    const size_t stride = buffer.Stride(), count = static_cast<size_t>(buffer.rowBytes) / 3;
    std::vector<uint8_t> row(stride);
    for (int y = 0; y < buffer.rows; ++y) {
        uint8_t* const out = buffer.bits + stride * static_cast<size_t>(y);
        std::memcpy(row.data(), out, stride);
        // The planes lie count bytes apart: with 10 row bytes they start at 0, 3 and 6, and byte 9
        // stays as it is.
        for (size_t x = 0; x < count; ++x)
            for (size_t plane = 0; plane < 3; ++plane) out[3 * x + plane] = row[plane * count + x];
    }
}

void SwapRasterRedBlue(const RasterBuffer& buffer) {
    // The number of triples comes from the row bytes, not from the width; a negative length counts
    // as none.
    const size_t stride = buffer.Stride(), count = static_cast<size_t>(std::max(buffer.rowBytes, 0)) / 3;
    for (int y = 0; y < buffer.rows; ++y) {
        uint8_t* const row = buffer.bits + stride * static_cast<size_t>(y);
        for (size_t x = 0; x < count; ++x) std::swap(row[3 * x], row[3 * x + 2]);
    }
}

void NibblesToBytes(const RasterBuffer& buffer) {
    const size_t stride = buffer.Stride(), count = std::min(static_cast<size_t>(std::max(buffer.width, 0)), stride);
    for (int y = 0; y < buffer.rows; ++y) {
        uint8_t* const row = buffer.bits + stride * static_cast<size_t>(y);
        // Goes from right to left, because pixel x is read from byte x / 2, which a forward pass
        // would already have overwritten. A first byte 0x3A yields 0xA0 for pixel 1, then 0x30 for
        // pixel 0.
        for (size_t x = count; x-- > 0;)
            row[x] = static_cast<uint8_t>((x % 2 ? row[x / 2] << 4 : row[x / 2]) & 0xF0);
    }
}

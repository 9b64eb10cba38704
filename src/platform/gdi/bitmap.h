#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "platform/gdi/geometry.h"
#include "platform/result.h"

/// A colour of a bitmap's table, in the order in which files store it.
struct PaletteEntry {
    uint8_t blue = 0, green = 0, red = 0, reserved = 0;
    ColorRef Color() const { return Rgb(red, green, blue); }
    bool operator==(const PaletteEntry&) const = default;
};

/// count greys from black to white: entry i = 255 i / (count - 1).
std::vector<PaletteEntry> GreyPalette(int count = 256);

class DeviceBitmap;
using BitmapPtr = std::shared_ptr<DeviceBitmap>;

/// A picture in memory whose bits are open to everybody who holds it: 1, 4 or 8 bits (an index of the colour table, the
/// leftmost pixel in the highest bits), 16 (5-5-5, red highest), 24 (blue, green, red) or 32 (blue, green, red, spare).
/// Rows are padded to 4 bytes and lie bottom-up in memory unless asked otherwise; the size may exceed 4 GB.
/// Not locked: one thread writes at a time.
class DeviceBitmap {
public:
    enum class Place {
        Memory,
        ScratchFile,  ///< in a nameless file of the private temporary folder, mapped; for pictures larger than memory
    };
    struct Layout {
        int width = 0;
        int height = 0;  ///< below 0: the first row in memory is the top one
        int bitsPerPixel = 24;
        /// Missing entries: white, black for 1 bit, else greys.
        std::vector<PaletteEntry> palette = {};
        Place place = Place::Memory;
    };
    /// All bits are 0 (a 1-bit bitmap is white, a deeper one black). Fails for an unknown depth, an empty size, and
    /// when memory or disk don't suffice.
    static Result<BitmapPtr> Create(const Layout& layout);
    /// Rows of a bitmap as one of their own, which shares its bits; they must lie inside.
    static BitmapPtr Rows(const BitmapPtr& whole, int top, int height);
    ~DeviceBitmap();
    DeviceBitmap(const DeviceBitmap&) = delete;
    DeviceBitmap& operator=(const DeviceBitmap&) = delete;

    int Width() const { return m_width; }
    int Height() const { return m_height; }
    int BitsPerPixel() const { return m_bitsPerPixel; }
    bool IsTopDown() const { return m_topDown; }
    /// Bytes of a row with its padding.
    size_t Stride() const { return m_stride; }
    size_t ByteCount() const { return m_stride * static_cast<size_t>(m_height); }

    /// The whole picture in memory order.
    uint8_t* Bits() { return m_bits; }
    const uint8_t* Bits() const { return m_bits; }
    /// Row y counted from the top, whatever the order in memory; y must lie inside.
    uint8_t* Row(int y) { return m_bits + RowOffset(y); }
    const uint8_t* Row(int y) const { return m_bits + RowOffset(y); }

    /// 2, 16 or 256 entries up to 8 bits, none above.
    std::span<const PaletteEntry> Palette() const { return m_palette; }
    /// Replaces entries from `first` on; what lies beyond the table is ignored. The pixels keep their indices.
    void SetPalette(std::span<const PaletteEntry> entries, size_t first = 0);

    /// The pixel value that shows a colour best: an index, or the bits of the pixel. Grey tables go by luminance.
    uint32_t PixelOf(ColorRef color) const;
    ColorRef ColorOf(uint32_t pixel) const;
    /// Both need a place inside the picture, y counted from the top.
    uint32_t GetPixelValue(int x, int y) const;
    void SetPixelValue(int x, int y, uint32_t pixel);

    void Fill(ColorRef color);

private:
    DeviceBitmap() = default;
    size_t RowOffset(int y) const {
        return m_stride * static_cast<size_t>(m_topDown ? y : m_height - 1 - y);
    }

    int m_width = 0, m_height = 0, m_bitsPerPixel = 0;
    bool m_topDown = false, m_mapped = false, m_greyRamp = false;
    size_t m_stride = 0;
    uint8_t* m_bits = nullptr;
    BitmapPtr m_owner;  // of the bits, when that is another one
    std::vector<PaletteEntry> m_palette;
};

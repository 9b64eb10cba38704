/*
 * Holds a raster from its first row to the finished image. CreateRasterBuffer fixes the row layout
 * and the palette, Reach adds room filled with white, and Rows tells a decoder where the next
 * plane goes. CompleteRasterBuffer then turns the coded rows into pixels within the same memory,
 * packs them to the stride of the image, flips them and moves the memory out. This works because
 * the stride is chosen for the larger of the two forms, and a buffer without bits counts as closed
 * throughout.
 */
#include "readers/raster/raster_buffer.h"

#include <bit>
#include <cstring>

#include "drawing/targets/bitmap_layout.h"

namespace {

// Rounds up to whole groups of 4 bytes: 32 bits take 4 bytes, 33 take 8.
constexpr size_t PaddedBytes(uint64_t bits) { return static_cast<size_t>((bits + 31) / 32 * 4); }

size_t ImageStride(int32_t width, int32_t bitsPerPixel) {
    return PaddedBytes(uint64_t{static_cast<uint32_t>(width)} * static_cast<uint32_t>(bitsPerPixel));
}

uint32_t PaletteWord(RasterColour c) { return uint32_t{c.red} << 16 | uint32_t{c.green} << 8 | c.blue; }

uint32_t ReadBits(const uint8_t* row, size_t at, size_t count) {
    uint32_t value = 0;
    for (size_t i = at; i < at + count; ++i) value = value << 1 | (row[i / 8] >> (7 - i % 8) & 1u);
    return value;
}

/// Indices of 2, 3 or 5 to 7 bits get the 4 or 8 bits of the image. Goes from the right, since pixels become wider.
void WidenIndices(const RtlRasterBuffer& buffer, uint8_t* row, int32_t bitsPerPixel) {
    const auto coded = static_cast<size_t>(CodedBits(buffer.format));
    for (auto x = static_cast<size_t>(buffer.width); x-- > 0;) {
        const auto value = static_cast<uint8_t>(ReadBits(row, x * coded, coded));
        if (bitsPerPixel == 8) {
            row[x] = value;
        } else if (x % 2) {
            // Both pixels of the byte are read before it is written, since it may still hold the
            // code of the left one: with 3 bits, pixels 0 and 1 both lie in byte 0. The left pixel
            // is then skipped. An even x gets here just as the last pixel of an odd width.
            const uint32_t left = ReadBits(row, (x - 1) * coded, coded);
            row[x / 2] = static_cast<uint8_t>(left << 4 | value), --x;
        } else {
            row[x / 2] = static_cast<uint8_t>(value << 4);
        }
    }
}

/// Colours of fewer than 8 bits each become blue, green, red.
void WidenColours(const RtlRasterBuffer& buffer, uint8_t* row) {
    const auto coded = static_cast<size_t>(CodedBits(buffer.format));
    for (auto x = static_cast<size_t>(buffer.width); x-- > 0;) {
        size_t at = x * coded;
        uint8_t colour[3] = {};
        // Scales to the full range, so that the highest value becomes 255: of 5 bits, 31 gives 255
        // and 16 gives 131. A primary without bits stays 0. The three are collected first, because
        // writing the pixel can overwrite its own code.
        for (size_t i = 0; i < 3; at += buffer.format.primaryBits[i++])
            if (const size_t count = buffer.format.primaryBits[i])
                colour[i] = static_cast<uint8_t>(ReadBits(row, at, count) * 255 / ((1u << count) - 1));
        for (size_t i = 0; i < 3; ++i) row[3 * x + i] = colour[2 - i];
    }
}

// The inks of a merged pixel have two bits each, in the bits 6, 3 and 0.
constexpr int kCyanShift = 6, kMagentaShift = 3, kYellowShift = 0;

/// The planes of all inks become one byte per pixel.
void MergeComponentPlanes(const RtlRasterBuffer& buffer, uint8_t* row, std::vector<uint8_t>& planes) {
    const size_t planeBytes = buffer.planeBytes, width = static_cast<size_t>(buffer.width);
    // The pixels are written over the planes, so the planes are read from a copy. The vector is
    // handed in to reuse its memory from row to row.
    planes.assign(row, row + buffer.stride);
    std::memset(row, 0, buffer.stride);
    // Inks that meet in a pixel do not add up; the higher level stays. Black over cyan thus cannot
    // overflow the two bits into the next field.
    const auto atLeast = [](uint8_t& pixel, int shift, uint32_t level) {
        if ((pixel >> shift & 3u) < level) pixel = static_cast<uint8_t>((pixel & ~(3u << shift)) | level << shift);
    };
    size_t start = 0;
    std::vector<uint32_t> sums;  // of the dots of each pixel
    for (const _tagComponentData& component : buffer.format.components) {
        const auto bits = static_cast<size_t>(component.Bits()), across = static_cast<size_t>(component.dotsAcross);
        const auto down = static_cast<size_t>(component.dotsDown),
                   size = static_cast<size_t>(component.Planes()) * planeBytes;
        // An ink that cannot be merged is skipped together with its planes, so that the next one
        // still starts at the right place.
        if (component.planeMode != 1 || bits == 0 || start + size > planes.size()) {
            start += size;
            continue;
        }
        sums.assign(width, 0);
        for (size_t dotRow = 0; dotRow < down; ++dotRow, start += bits * planeBytes)
            for (size_t group = 0; group < planeBytes; ++group) {
                // Eight dots that are blank in all planes add nothing and are passed over.
                uint8_t any = 0;
                for (size_t i = 0; i < bits; ++i) any |= planes[start + i * planeBytes + group];
                for (size_t x = group * 8; any && x < std::min(width * across, group * 8 + 8); ++x) {
                    uint32_t value = 0;
                    for (size_t i = 0; i < bits; ++i) {
                        // The value is built from its highest bit down, so planes that start with
                        // the lowest bit are taken in reverse.
                        const size_t plane = component.lowestFirst ? bits - 1 - i : i;
                        value = value << 1 | (planes[start + plane * planeBytes + group] >> (7 - x % 8) & 1u);
                    }
                    sums[x / across] += value;
                }
            }
        // The sum of a pixel whose dots all have the highest value. It scales the sums to levels 0
        // to 3 with rounding: for one bit and 2 by 2 dots it is 4, and sums of 1, 2, 3 and 4 give
        // the levels 1, 2, 2 and 3.
        const auto full = static_cast<uint32_t>(((size_t{1} << bits) - 1) * across * down);
        const bool black = component.ink < 1 || (component.ink > 3 && component.ink != 52 && component.ink != 53);
        for (size_t x = 0; x < width; ++x) {
            if (sums[x] == 0) continue;
            const uint32_t level = (sums[x] * 3 + full / 2) / full;
            if (black || component.ink == 1) atLeast(row[x], kCyanShift, level);
            if (black || component.ink == 2) atLeast(row[x], kMagentaShift, level);
            if (black || component.ink == 3) atLeast(row[x], kYellowShift, level);
            // Light inks reach at most level 1, as 3 / 2 is 1.
            if (component.ink == 52) atLeast(row[x], kCyanShift, level / 2);
            if (component.ink == 53) atLeast(row[x], kMagentaShift, level / 2);
        }
    }
}

// Has an entry for whatever byte MergeComponentPlanes can write. More ink takes away more light,
// in steps of 85: index 0 is white, 0xC0 is full cyan, 0x00FFFF, and 0xDB with all three fields at
// 3 is black.
std::vector<uint32_t> InkPalette() {
    std::vector<uint32_t> palette(256);
    const auto light = [](uint32_t i, int shift) { return (3 - (i >> shift & 3u)) * 85; };
    for (uint32_t i = 0; i < 256; ++i)
        palette[i] = light(i, kCyanShift) << 16 | light(i, kMagentaShift) << 8 | light(i, kYellowShift);
    return palette;
}

void MakePalette(RtlRasterBuffer& buffer, std::span<const RasterColour> colours) {
    const int32_t bitsPerPixel = RasterBitsPerPixel(buffer.format);
    if (bitsPerPixel > 8) return;
    if (buffer.format.MergesInks()) {
        buffer.palette = InkPalette();
        return;
    }
    // Indices for which no colour was given stay 0, which is black.
    buffer.palette.resize(size_t{1} << bitsPerPixel);
    for (size_t i = 0; i < buffer.palette.size(); ++i) {
        if (i < colours.size()) buffer.palette[i] = PaletteWord(colours[i]);
    }
}

/// What rows that are never sent hold: white is either the first or the last colour.
uint8_t WhiteByte(const RtlRasterBuffer& buffer) {
    constexpr uint32_t kWhite = 0xFFFFFF;
    if (buffer.palette.empty()) return 0xFF;
    // The rows are filled while still coded, so a byte of set bits reads as the highest index of
    // bitsPerIndex, not as the end of the palette: with 3 bits that is 7, although the palette has
    // 16 entries.
    const size_t last = (size_t{1} << std::clamp(buffer.format.bitsPerIndex, 1, 8)) - 1;
    return buffer.palette[0] != kWhite && last < buffer.palette.size() && buffer.palette[last] == kWhite ? 0xFF : 0;
}

}  // namespace

// The whole part of the binary logarithm of levels + 1, at most 8: 0 levels give no bits, 1 and 2
// give one, 3 gives two and 255 gives eight.
int32_t _tagComponentData::Bits() const {
    return std::min(static_cast<int32_t>(std::bit_width(static_cast<uint32_t>(std::clamp(levels, 0, 65535)) + 1)) - 1,
                    8);
}

int32_t RasterFormat::DotsAcross(int32_t plane) const {
    if (!MergesInks()) return 1;
    // Counts down through the planes of the inks: with inks of 2 and 4 planes, plane 3 leaves 1
    // after the first ink and falls into the second.
    for (const _tagComponentData& component : components)
        if ((plane -= component.Planes()) < 0) return component.dotsAcross;
    return 1;
}

int32_t RasterFormat::MostDotsAcross() const {
    int32_t most = 1;
    if (MergesInks())
        for (const _tagComponentData& component : components) most = std::max(most, component.dotsAcross);
    return most;
}

int32_t RasterFormat::Planes() const {
    if (encoding == kIndexedByPixel || encoding == kDirectByPixel) return 1;
    return encoding == kDirectByPlane ? 3 : std::clamp(bitsPerIndex, 1, components.empty() ? 8 : 64);
}

int32_t CodedBits(const RasterFormat& format) {
    if (format.encoding == kDirectByPlane) return 8;
    if (format.encoding == kIndexedByPlane) return 1;
    if (format.encoding == kIndexedByPixel) return std::clamp(format.bitsPerIndex, 1, 8);
    // At least 1, because PixelsOfRow divides by the result.
    return std::max(1, format.primaryBits[0] + format.primaryBits[1] + format.primaryBits[2]);
}

uint64_t PixelsOfRow(const RasterFormat& format, uint32_t bytes) {
    return uint64_t{bytes} * 8 / static_cast<uint32_t>(CodedBits(format));
}

int32_t RasterBitsPerPixel(const RasterFormat& format) {
    // Merged inks come first, since their pixels are bytes that index InkPalette, whatever the
    // encoding says.
    if (format.MergesInks()) return 8;
    if (format.encoding == kDirectByPlane || format.encoding == kDirectByPixel) return 24;
    return format.bitsPerIndex <= 1 ? 1 : format.bitsPerIndex <= 4 ? 4 : 8;
}

void RtlRasterBuffer::Reach(int64_t rows) {
    constexpr size_t kFirstRows = 64;
    const size_t have = bits.size() / std::max<size_t>(stride, 1), most = static_cast<size_t>(height);
    const auto wanted = static_cast<size_t>(std::clamp<int64_t>(rows, 0, height));
    // Room at least doubles, so that rows arriving singly do not cause a copy each time: with 64
    // rows, asking for 65 makes 128. Growing may move the memory, after which places obtained from
    // Rows are no longer valid.
    if (wanted > have) bits.resize(stride * std::min(most, std::max({wanted, 2 * have, kFirstRows})), WhiteByte(*this));
}

RasterRows RtlRasterBuffer::Rows(uint32_t row, uint32_t plane) {
    if (!IsOpen()) return {};
    const bool zeroFills = format.encoding <= kIndexedByPixel;
    RasterRows rows{bits.data(), stride, static_cast<uint32_t>(bits.size() / stride), row, planeBytes,
                    static_cast<uint32_t>(format.Planes()), plane, 0, 1, zeroFills};
    if (!format.MergesInks()) return rows;
    int32_t inInk = static_cast<int32_t>(plane);
    for (const _tagComponentData& ink : format.components) {
        if (inInk >= ink.Planes()) {
            inInk -= ink.Planes();
            continue;
        }
        // The planes of one row of dots. Above the upper dots lie the lowest ones of the row
        // before; above the others lie dots of the same row. With 2 bits and 2 dots down, plane 1
        // refers to plane 3 one row up, and plane 3 to plane 1 beside it.
        const int32_t dotRow = ink.Planes() / std::max(ink.dotsDown, 1);
        rows.rowsToAbove = inInk < dotRow;
        rows.planesToAbove = inInk < dotRow ? ink.Planes() - dotRow : -dotRow;
        break;
    }
    return rows;
}

Status CreateRasterBuffer(RtlRasterBuffer& buffer, const RasterFormat& format, int32_t width, int32_t height,
                          std::span<const RasterColour> palette, int32_t firstRows) {
    buffer = {};
    buffer.format = format, buffer.width = width, buffer.height = height;
    if (width < 1 || height < 1) return Error{"The raster is empty."};
    const int32_t bitsPerPixel = RasterBitsPerPixel(format);
    const auto pixels = uint64_t{static_cast<uint32_t>(width)};
    // All planes get the width of the finest ink, so that they lie at equal distances.
    buffer.planeBytes = (pixels * static_cast<uint32_t>(CodedBits(format) * format.MostDotsAcross()) + 7) / 8;
    // Planes may take more than the pixels that they become.
    const uint64_t rowBytes = buffer.planeBytes * static_cast<uint32_t>(format.Planes());
    // Ten pixels in 8 planes of 2 bytes need 16 bytes, but just 12 as merged pixels; the larger
    // number gives the conversion in place enough room.
    buffer.stride = std::max(PaddedBytes(rowBytes * 8), ImageStride(width, bitsPerPixel));
    constexpr size_t kMaxStride = size_t{1} << 30;
    if (buffer.stride > kMaxStride || buffer.stride > RtlRasterBuffer::kMaxBytes / static_cast<uint32_t>(height))
        return Error{"The raster is too large."};
    // Has to come before Reach, which looks up in the palette what white is.
    MakePalette(buffer, palette);
    buffer.Reach(firstRows);
    return {};
}

std::shared_ptr<_tagPlotImage> CompleteRasterBuffer(RtlRasterBuffer& buffer) {
    // Rows that did not arrive become white here, still in coded form, and are converted with the
    // others.
    buffer.Reach(buffer.height);
    buffer.bits.resize(buffer.stride * static_cast<size_t>(buffer.height));
    const int32_t bitsPerPixel = RasterBitsPerPixel(buffer.format);
    const RasterFormat& format = buffer.format;
    const auto eachRow = [&buffer](auto&& change) {
        for (size_t y = 0; y < static_cast<size_t>(buffer.height); ++y) change(buffer.bits.data() + y * buffer.stride);
    };
    const RasterBuffer rows{buffer.width, buffer.height, static_cast<int>(buffer.stride), buffer.bits.data()};
    if (format.MergesInks()) {
        std::vector<uint8_t> planes;
        eachRow([&](uint8_t* row) { MergeComponentPlanes(buffer, row, planes); });
    } else if (format.encoding == kIndexedByPlane) {
        if (format.bitsPerIndex > 1) PlanesToPixels(rows, std::min(format.bitsPerIndex, 8));
    } else if (format.encoding == kIndexedByPixel) {
        if (CodedBits(format) != bitsPerPixel) eachRow([&](uint8_t* row) { WidenIndices(buffer, row, bitsPerPixel); });
    } else if (format.encoding == kDirectByPlane) {
        PlanarRgbToPixels({buffer.width, buffer.height, 3 * buffer.width, buffer.bits.data()});
        SwapRasterRedBlue(rows);
    } else if (CodedBits(format) != 24) {
        eachRow([&](uint8_t* row) { WidenColours(buffer, row); });
    } else {
        SwapRasterRedBlue(rows);
    }

    const size_t stride = ImageStride(buffer.width, bitsPerPixel), height = static_cast<size_t>(buffer.height);
    if (stride != buffer.stride) {
        // Goes from the top, since a row moves towards the start and may then cover only what has
        // already been moved. Source and target can overlap, hence memmove.
        for (size_t y = 1; y < height; ++y)
            std::memmove(buffer.bits.data() + y * stride, buffer.bits.data() + y * buffer.stride, stride);
        buffer.bits.resize(stride * height);
    }
    FlipBitmapVertical(buffer.bits.data(), buffer.width, buffer.height, bitsPerPixel, true);

    auto image = std::make_shared<_tagPlotImage>();
    image->width = buffer.width;
    image->height = buffer.height;
    image->bitsPerPixel = bitsPerPixel;
    image->stride = static_cast<int32_t>(stride);
    // Packing shortens the vector but keeps its memory; a large surplus is given back before the
    // image takes it over.
    if (buffer.bits.capacity() > 2 * buffer.bits.size()) buffer.bits.shrink_to_fit();
    image->bits = std::move(buffer.bits);
    image->palette = std::move(buffer.palette);
    buffer = {};
    return image;
}

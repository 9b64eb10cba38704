#pragma once

#include <array>
#include <memory>
#include <vector>

#include "drawing/plot.h"
#include "readers/raster/row_decoders.h"

enum PixelEncoding : int32_t { kIndexedByPlane = 0, kIndexedByPixel = 1, kDirectByPlane = 2, kDirectByPixel = 3 };

/// One ink of a raster whose rows hold bit planes for every ink.
struct _tagComponentData {
    int32_t horizontalResolution = 0, verticalResolution = 0;
    int32_t levels = 0;
    int32_t planeMode = 0;  // 1: one plane for every bit
    int32_t ink = 0;        // 1 cyan, 2 magenta, 3 yellow, 52 and 53 the light ones of cyan and magenta, else black
    /// Its dots in both directions for one pixel of the image, when it is finer than the others.
    int32_t dotsAcross = 1, dotsDown = 1;
    bool lowestFirst = false;  // the plane of the lowest bit is the first
    /// For one row of the image; those of its upper dots come first.
    int32_t Planes() const { return dotsDown * (planeMode == 1 ? Bits() : 1); }
    int32_t Bits() const;
};

/// How the rows of a raster are coded.
struct RasterFormat {
    int32_t encoding = kIndexedByPlane;
    int32_t bitsPerIndex = 1;                     // also the number of planes
    std::array<uint8_t, 3> primaryBits{8, 8, 8};  // red, green, blue
    std::vector<_tagComponentData> components = {};    // not empty: planes of inks, to be merged
    int32_t resolution = 0;                       // dots per inch of the image; 0 = that of the page

    int32_t Planes() const;
    bool MergesInks() const { return !components.empty(); }
    /// The dots of its ink for a pixel, in the rows of this plane.
    int32_t DotsAcross(int32_t plane) const;
    int32_t MostDotsAcross() const;
};

/// Bits of a pixel in the finished image: 1, 4, 8 or 24.
int32_t RasterBitsPerPixel(const RasterFormat& format);
/// Bits of a pixel as the rows hold it; 1 for planes of bits, 8 for planes of colours.
int32_t CodedBits(const RasterFormat& format);
/// The pixels that a row of one plane holds in so many bytes.
uint64_t PixelsOfRow(const RasterFormat& format, uint32_t bytes);

/// A raster while its rows arrive: they are decoded into the memory that the image then keeps.
struct RtlRasterBuffer {
    static constexpr uint64_t kMaxBytes = uint64_t{4} << 30;

    RasterFormat format;
    int32_t width = 0, height = 0;  // pixels
    size_t planeBytes = 0;          // of a row of one plane
    size_t stride = 0;
    std::vector<uint8_t> bits;      // top row first
    std::vector<uint32_t> palette;  // as in _tagPlotImage

    bool IsOpen() const { return !bits.empty(); }
    /// Makes room for so many rows, at most the height: a few bytes can announce gigabytes.
    void Reach(int64_t rows);
    /// The place for the next row; nothing is left of it below the last one with room.
    RasterRows Rows(uint32_t row, uint32_t plane);
};

/// Fails for an empty size and above kMaxBytes; the buffer is then closed. Memory running out throws std::bad_alloc.
/// `palette` counts for up to 8 bits per pixel. With `firstRows` there is room for these only, and Reach has to be
/// called.
Status CreateRasterBuffer(RtlRasterBuffer& buffer, const RasterFormat& format, int32_t width, int32_t height,
                          std::span<const RasterColour> palette, int32_t firstRows = INT32_MAX);
/// Turns the rows into pixels and the picture bottom row first, in place, and gives the memory away. The buffer is then
/// closed.
std::shared_ptr<_tagPlotImage> CompleteRasterBuffer(RtlRasterBuffer& buffer);

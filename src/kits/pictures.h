#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "platform/result.h"

// Raster files: TIFF, CALS, PNG and JPEG by rows, BMP, GIF and the like through Qt.

struct PictureInfo {
    uint32_t width = 0, height = 0;  // pixels, as stored
    double xDpi = 0, yDpi = 0;       // 0 when the file does not tell
    int bitsPerPixel = 0;            // of the rows that ReadRow gives: 1, 8 or 24
    int storedBitsPerPixel = 0;      // in the file: 8 for a palette of 256 colours, 32 with transparency
    int orientation = 1;             // as in TIFF: 1 upright, 6 and 8 turned by a quarter
    uint64_t heldBytes = 0;          // lie in memory all the time while the picture is read
    int pages = 1;                   // the first page counts none of the smaller copies that follow the last one
};

/// Whether a picture is printed at the size that these tell. Film and photo scans tell thousands, but aren't wanted as
/// small as their film.
inline bool AreUsableDpi(double x, double y) { return std::min(x, y) >= 2 && std::max(x, y) < 1200.5; }

/// What a reader makes of the stored colours.
struct ColourFacts {
    bool hasProfile = false;            // a usable one: by it the rows come as sRGB
    std::array<uint8_t, 3> blackInk{};  // red, green, blue of full black ink, a dark grey; zeros: it has no inks
};

/// One open raster file. Rows are read in order, so that a large sheet never lies in memory whole (interlaced PNG and
/// what Qt reads excepted). Transparent parts are white.
class PictureReader {
public:
    /// Picks the format by the file's contents. Pages count from 0.
    static Result<std::unique_ptr<PictureReader>> Open(const std::string& path, int page = 0);
    /// The same for a file that lies in memory.
    static Result<std::unique_ptr<PictureReader>> OpenBytes(std::string bytes, int page = 0);
    virtual ~PictureReader() = default;
    virtual const PictureInfo& Info() const = 0;
    /// 1 bit (1 = black), 8 bits grey or 24 bits red, green, blue; the row has to hold width x bitsPerPixel, in whole
    /// bytes.
    virtual Status ReadRow(std::span<uint8_t> row) = 0;
    /// Before the first row: transparent pixels come as pure white, and white ones a little darker. False when the
    /// picture has no transparent parts, or can't tell them.
    virtual bool MarkTransparent() { return false; }
    /// Not part of Info, since the picture's profile has to be worked out for it, as for the first row.
    virtual ColourFacts Colours() { return {}; }
    /// Rows from one place to the next where reading can begin, so that several readers share a picture; 0 when it has
    /// to be read from its first row.
    virtual uint32_t RowsApart() const { return 0; }
    /// Goes on at such a place.
    virtual void StartAt(uint32_t /*row*/) {}
    size_t RowBytes() const { return (size_t{Info().width} * Info().bitsPerPixel + 7) / 8; }
};

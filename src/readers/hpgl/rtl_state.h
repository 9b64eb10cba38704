#pragma once

#include <array>
#include <bitset>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "drawing/geometry.h"
#include "drawing/plot.h"
#include "readers/hpgl/geometry.h"
#include "readers/raster/raster_buffer.h"

/// How the colours of rasters are coded, and the colours themselves.
struct RtlColours {
    RasterFormat format;
    std::array<uint16_t, 3> white{255, 255, 255}, black{};  // references of red, green, blue
    std::vector<RasterColour> palette;
    std::bitset<256> given;  // entries that the drawing has set
};

/// A pattern that the drawing defines. Fills show its average colour.
struct _tagPattern {
    int identifier = 0;
    RasterColour average;
};

struct _tagDownloadFont {
    int identifier = 0;
    std::string name;
    int scale = 0;  // units of an em, for outlines
};

struct _tagDownloadCharacter {
    enum Format : uint8_t { Bitmap = 4, Outline = 15 };
    int font = 0, code = 0;
    Format format = Bitmap;
    // Of a bitmap: in dots; the bits are rows padded to 4 bytes, bottom row first; none when their coding is unknown.
    int left = 0, top = 0, width = 0, height = 0, advance = 0;
    std::vector<uint8_t> bits;
    // Of an outline: in units of the font's scale, upwards. Every contour is a closed figure of path points.
    struct Point {
        int x = 0, y = 0;
        bool onCurve = true;
    };
    std::vector<std::vector<Point>> contours;
};

/// What rasters, rectangles and text of RTL and PCL keep from section to section of a file.
struct RtlRasterState {
    HpglPoint cursor;             // decipoints
    /// Colours 0x00BBGGRR. Sections of HP-GL/2 that change pen colours write them here.
    std::array<uint32_t, 256> palette{};

    int resolution = 0;           // dots per inch; 0 = none given yet
    RtlColours colours;           // the palette is that of the section in hand
    bool paletteInstalled = false;
    std::vector<RtlColours> savedColours;
    /// Pixels, and decipoints for the destination; -1 = unknown.
    int sourceWidth = -1, sourceHeight = -1, destinationWidth = -1, destinationHeight = -1;

    std::vector<_tagPattern> patterns;
    int patternIdentifier = 0;

    HpglPoint frameAnchor, frameSize;  // of the picture frame, decipoints; size 0 = the page
    HpglPoint paper{6120, 7920};  // decipoints, upright
    bool landscape = false;
    HpglPoint PageSize() const { return landscape ? HpglPoint{paper.y, paper.x} : paper; }

    PlotFont font;
    int symbolSet = 0;            // of its texts, as labels number them
    std::vector<_tagDownloadFont> fonts;
    std::vector<_tagDownloadCharacter> characters;
};

/// The average colour of the pattern with this number, when there is one.
std::optional<uint32_t> PatternColour(const RtlRasterState& state, int identifier);

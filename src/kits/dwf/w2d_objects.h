#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// What a W2D stream consists of. Points are absolute whole numbers, y grows upwards; angles count 65536 to a turn,
// counter-clockwise. Attributes hold from one object to the next, and each of them comes complete.

struct W2dPoint {
    int32_t x = 0, y = 0;
    bool operator==(const W2dPoint&) const = default;
};

struct W2dRgba {
    uint8_t red = 255, green = 255, blue = 255, alpha = 255;
    bool operator==(const W2dRgba&) const = default;
};

/// The first object of every stream.
struct W2dHeader {
    int version = 600;  // 06.00
};

struct W2dColour {
    W2dRgba colour;
    int32_t index = -1;  // into the colour map; below 0: `colour` holds
    bool operator==(const W2dColour&) const = default;
};
struct W2dBackground : W2dColour {};
struct W2dColourMap {
    std::vector<W2dRgba> entries;
};
struct W2dVisibility {
    bool visible = true;
};

struct W2dLineWeight {
    int32_t weight = 0;  // in the drawing's units
    bool operator==(const W2dLineWeight&) const = default;
};
struct W2dLinePattern {
    int32_t number = 1;  // 1 solid, up to 35
    bool operator==(const W2dLinePattern&) const = default;
};
struct W2dDashPattern {
    int32_t number = 0;
    std::vector<int32_t> lengths;
};
struct W2dLineStyle {
    enum Join { Miter, Bevel, Round, Diamond };
    enum Cap { Butt, Square, RoundCap, DiamondCap };
    bool adaptPatterns = false;
    double patternScale = 0;
    int32_t join = Miter, startCap = Butt, endCap = Butt, dashStartCap = Butt, dashEndCap = Butt;
    int32_t miterAngle = 10, miterLength = 6;
    bool operator==(const W2dLineStyle&) const = default;
};
struct W2dFillPattern {
    int32_t number = 1;  // 1 solid, up to 10
    double scale = 1;
};
struct W2dMergeControl {
    enum { Opaque = 309, Merge = 310, Transparent = 311 };
    int32_t value = Opaque;
    bool operator==(const W2dMergeControl&) const = default;
};

struct W2dFont {
    enum Style : uint8_t { Bold = 1, Italic = 2, Underlined = 4 };
    std::u16string name = u"Arial";
    uint8_t charSet = 1, pitch = 2, family = 0x10, style = 0;
    int32_t height = 1000;
    uint16_t rotation = 0;
    uint16_t widthScale = 1024, spacing = 1024;  // 1024 = natural
    uint16_t oblique = 0;
    int32_t flags = 0;
    bool operator==(const W2dFont&) const = default;
};
struct W2dTextAlignment {
    uint8_t place = 0;  // 0 left, 1 centre, 2 right
};
struct W2dEmbeddedFont {
    std::string typeface, logfont;
    std::string data;  // an embedded-font stream
};

struct W2dMarkerSymbol {
    int32_t symbol = 0;
};
struct W2dMarkerSize {
    int32_t size = 0;
};

struct W2dOrigin {
    W2dPoint point;
};
struct W2dView {
    W2dPoint low, high;
};
struct W2dUnits {
    std::u16string name;
    std::array<double, 16> matrix{};  // rows first; the last row moves
};
struct W2dPlotInfo {
    bool show = true;
    int32_t rotation = 0;  // degrees
    bool inches = true;    // else millimetres
    double width = 0, height = 0;
    double left = 0, bottom = 0, right = 0, top = 0;  // the printable area
    std::array<double, 9> toPaper{};                  // rows first
};

/// Closed figures, one after another.
struct W2dContours {
    std::vector<uint32_t> counts;  // their sum is the number of points
    std::vector<W2dPoint> points;
    bool operator==(const W2dContours&) const = default;
};
/// Clips what follows; without contours nothing is clipped any more.
struct W2dViewport {
    std::u16string name;
    std::optional<W2dContours> contours;
    bool operator==(const W2dViewport&) const = default;
};

struct W2dPolyline {
    std::vector<W2dPoint> points;
    bool filled = false;
};
struct W2dTriangles {
    std::vector<W2dPoint> points;  // every point makes a triangle with the two before it
};
struct W2dMarkers {
    std::vector<W2dPoint> points;
};
struct W2dShadedLine {
    std::vector<W2dPoint> points;
    std::vector<W2dRgba> colours;
};
struct W2dShadedTriangles : W2dShadedLine {};
struct W2dEllipse {
    W2dPoint centre;
    uint32_t major = 0, minor = 0;
    uint32_t start = 0, end = 65536;  // end lies above start
    uint16_t tilt = 0;
    bool filled = false;
};
struct W2dText {
    W2dPoint position;
    std::u16string text;
    /// Start and end at the lower edge, end and start at the upper one.
    std::optional<std::array<W2dPoint, 4>> bounds;
};
struct W2dImage {
    enum Format { Bitonal = 2, Group3X, Indexed, Mapped, Rgb, Rgba, Jpeg, Group4, Png = 12, Group4X };
    int32_t format = Mapped;
    uint16_t columns = 0, rows = 0;
    W2dPoint low, high;
    int32_t id = 0;
    std::vector<W2dRgba> colours;
    std::string data;
};

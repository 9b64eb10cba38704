#pragma once

#include <array>
#include <cstdint>

/// Corners in logical units, rows first.
struct MarkerRect {
    int32_t top = 0, left = 0, bottom = 0, right = 0;
    bool operator==(const MarkerRect&) const = default;
};

enum MarkerStyle : uint32_t { kMarkerSolid = 0, kMarkerNoPattern = 5, kMarkerDashed = 7 };
enum MarkerLineEnd : uint32_t { kEndRound = 0, kEndSquare = 0x100, kEndFlat = 0x200, kEndTriangle = 0x300 };
enum MarkerLineJoin : uint32_t {
    kJoinRound = 0, kJoinBevel = 0x1000, kJoinMiter = 0x2000, kJoinMiterBevel = 0x3000, kJoinTriangle = 0x4000,
    kJoinNone = 0x5000
};
enum MarkerFill : int32_t { kFillSolid = 0, kFillHatch = 3, kFillCrossHatch = 4, kFillShade = 10 };

/// How a drawing target draws one path. Lengths are in logical units. A fresh record holds the readers' defaults; the
/// renderer must also give the clip rectangle and the hatch box, since what lies outside is not drawn.
struct MarkerAttributes {
    static constexpr int kMaxDashes = 20;

    uint32_t style = kMarkerSolid;
    uint32_t lineEnd = kEndFlat;
    uint32_t lineJoin = kJoinNone;
    float miterLimit = 5.0f;
    int32_t width = 0;             // 0 = the thinnest line
    uint32_t colour = 0;           // 0x00BBGGRR
    int32_t greyLevel = 15;        // index for the shade patterns; -1 = none
    int32_t lineType = 0;          // 0 = dots at the vertices, negative = adaptive pattern
    int32_t patternLength = 0;     // as the drawing gave it, for the reader only
    int32_t patternUnit = 0;       // 0 logical units, else millimetres
    int32_t rop2 = 13;             // binary raster operation 1 to 16; 13 = copy the pen
    int32_t fillType = kFillSolid;
    float hatchSpacing = 0;        // for kFillShade the percentage
    float hatchAngle = 0;          // degrees
    int32_t winding = 1;           // 0 = even-odd rule
    int32_t hatchAnchorX = 0, hatchAnchorY = 0;  // a hatch line passes through it
    int32_t colourTarget = 0;      // 1 = draw the colour itself, 0 = halftone patterns
    int32_t luminanceHalftone = 0;  // the pattern comes from the colour's luminance instead of the grey level
    int32_t dashCount = 0;
    std::array<int32_t, kMaxDashes> dashes{};  // dash first, then gap; unused ones are 0
    MarkerRect clip;
    uint8_t clipValid = 0;
    MarkerRect hatchBox;

    bool operator==(const MarkerAttributes&) const = default;
};

/// The mapping from logical units to device pixels, in the order in which it is applied.
struct MDCMapping {
    static constexpr int32_t kIsotropic = 7;

    int32_t mapMode = kIsotropic;
    int32_t windowExtX = 1, windowExtY = 1;
    int32_t windowOrgX = 0, windowOrgY = 0;
    int32_t viewportExtX = 1, viewportExtY = 1;
    int32_t viewportOrgX = 0, viewportOrgY = 0;
    bool operator==(const MDCMapping&) const = default;
};

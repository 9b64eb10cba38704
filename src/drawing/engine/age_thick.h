#pragma once

#include <optional>

#include "drawing/engine/age_path.h"
#include "drawing/engine/age_raster.h"

/// Draws segments of middling width (1.2 to 11.75 pixels) straight into the bitmap: a rectangle or a quadrilateral each
/// and a round dot at every vertex. Meant for operations that may be applied twice (mask, copy, merge).
class AgeThickPen {
public:
    AgeThickPen(const AgePainter& painter, AgeFixed width) : m_painter(painter), m_width(width) {}
    void DrawThickSegment(AgePoint from, AgePoint to);

private:
    void FillThickQuad(const AgePoint (&corners)[4]) const;
    void DrawRoundDot(AgePoint centre) const;
    const AgePainter& m_painter;
    AgeFixed m_width;
    std::optional<AgePoint> m_lastEnd;  // its dot is there already
};

/// dx / dy; 262143 for a level line.
AgeFixed EdgeSlope(AgeFixed dx, AgeFixed dy);

/// Draws a flattened path with a pen of the given width (0 counts as one pixel).
AgeResult DoDrawThickPath(AgePathView path, const AgePainter& painter, AgeFixed width);

#pragma once

#include "drawing/engine/age_path.h"
#include "drawing/engine/age_raster.h"

/// A pixel of the sheet.
struct AgePixel {
    int32_t y = 0, x = 0;
    bool operator==(const AgePixel&) const = default;
};

/// Draws a line one pixel wide; its last pixel stays open, a line without length is one pixel. Level and upright lines
/// use the painter's raster operation; the pixels of all others take the tile's bits (copy).
void DrawLineSegment(const AgePainter& painter, AgePixel from, AgePixel to);

/// Draws those pixels of a slanted line that lie in the rectangle. They are the pixels of the whole line, wherever it
/// is cut. The rectangle must lie within the painter's bitmap.
void ClipLineToRect(const AgePainter& painter, const AgeRect& rect, AgePixel from, AgePixel to);

/// Draws a flattened path with lines one pixel wide.
AgeResult DoDrawPath(AgePathView path, const AgePainter& painter);

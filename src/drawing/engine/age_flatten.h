#pragma once

#include "drawing/engine/age_path.h"

/// Transforms every point and replaces curves by lines. `flat` is cleared first; its memory is used again.
AgeResult DoFlattenPath(AgePathView path, const AgeTransform& transform, AgePath& flat);

struct AgeArc {
    AgeFixed angleStep = 0;  // 0: chosen from the tolerance
    AgeFixed tolerance = kAgeOne;
    AgeFixed x1 = 0, y1 = 0, x2 = 0, y2 = 0;  // the bounding box; an axis given in reverse turns the direction
    AgePoint start;
    AgeFixed sweep = 0;
};

/// The points of an arc, the start point first.
std::vector<AgePoint> FlattenEllipse(const AgeArc& arc, int maximumSteps);

/// Appends `LineTo` commands that end at the curve's last point.
void FlattenBezierSegment(const AgePoint (&points)[4], AgeFixed tolerance, AgePath& out);

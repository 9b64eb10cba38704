#pragma once

#include "drawing/engine/age_path.h"

struct AgeEnvelope {
    int32_t endCap = 0;    // 0 flat, 1 square, 2 triangle, 3 round
    int32_t lineJoin = 0;  // 0 none, 1 bevel, 2 miter, 3 round, 4 triangle, 5 miter-bevel
    AgeFixed miterLimit = 5 * kAgeOne;  // miter length / pen width
    AgeFixed width = 0;
};

/// The outline of a stroke: closed polygons, one per segment, join and cap, all of the same direction, so that the
/// nonzero winding rule fills their union. After a failure the outline is empty.
AgeResult DoLineEnvelope(AgePathView path, const AgeEnvelope& envelope, AgePath& outline);

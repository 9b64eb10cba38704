#pragma once

#include "drawing/engine/age_path.h"

struct AgeDashes {
    std::vector<AgeFixed> lengths;  // dash, gap, dash, gap ...; none: solid
    bool fitted = false;            // stretched to whole repeats on every segment; else the pattern runs on
    AgeFixed phase = 0;             // where in the pattern a path starts when the pattern runs on
};

/// Turns a flattened path into dashes (`LineTo`) and gaps (`MoveTo`). No dash is shorter than `shortest`. Far outside
/// `visible` (as wide as the pen reaches) many repeats may become one gap; the dashes within are the same.
AgeResult DoDashPath(AgePathView path, const AgeDashes& dashes, const AgeRect& visible, AgePath& dashed,
                     AgeFixed shortest = kAgeOne);

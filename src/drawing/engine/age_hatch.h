#pragma once

#include <optional>

#include "drawing/engine/age_path.h"

/// A family of parallel lines.
struct AgeHatch {
    AgeFixed angle = 6433;                     // 45 degrees, upward to the right on the page
    std::vector<AgeFixed> spacings{
        163840};  // between successive lines, taken in turn; `HatchingPolygon` sets the least
    std::optional<AgePoint> anchor = {};       // a line passes through it; none: the first line touches the figures
};

/// Closed figures without their closing point.
using AgeFigures = std::vector<std::vector<AgePoint>>;

/// Cuts the lines of every hatch to the inside of the figures and writes them as one open figure of `MoveTo` and
/// `LineTo`. Lines that pass `visible` may be left out unless `everyLine` is set. Lines lie
/// at least `leastSpacing` apart. False without figures or hatches.
bool HatchingPolygon(const AgeFigures& figures, bool nonzero, std::span<const AgeHatch> hatches,
                     const AgeRect& visible, bool everyLine, AgePath& lines, AgeFixed leastSpacing = kAgeOne);

#pragma once

#include "readers/hpgl/context.h"

/// As SP; numbers above the pen count start again at pen 1.
void SelectPen(HpglContext& context, double pen);
/// What the widths are without PW, in the unit in force.
void ResetPenWidths(HpglContext& context);
/// As NP without a number.
constexpr int kPensByDefault = 255;

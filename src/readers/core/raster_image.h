#pragma once

#include "drawing/plot.h"
#include "drawing/targets/mdc.h"

/// Puts a picture between two corners, given in device pixels. `ditherType` as in dither.h, `intensity` 50 is neutral.
void DrawRasterImage(MDC& target, IntPoint first, IntPoint second, const PlotImageNode& node, int ditherType,
                     int intensity);

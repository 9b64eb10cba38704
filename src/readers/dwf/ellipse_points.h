/*
 * Converts W2D angles and computes points on a tilted ellipse or a part of it.
 */
#pragma once

#include <cmath>
#include <numbers>

#include "kits/dwf/w2d_objects.h"
#include "platform/gdi/geometry.h"

// A full turn is 65536 units, so 16384 gives a quarter.
constexpr double W2dRadians(double angle) { return angle * 2 * std::numbers::pi / 65536; }

/// Point `index` of `count` along the curve, in the drawing's units.
inline RealPoint EllipsePoint(const W2dEllipse& ellipse, uint32_t index, uint32_t count) {
    // Index 0 falls on the start and count - 1 on the end; count must be at least 2.
    const double angle =
                     W2dRadians(ellipse.start + double(index) * (double(ellipse.end) - ellipse.start) / (count - 1)),
                 tilt = W2dRadians(ellipse.tilt);
    const double along = ellipse.major * std::cos(angle), across = ellipse.minor * std::sin(angle);
    return {ellipse.centre.x + along * std::cos(tilt) - across * std::sin(tilt),
            ellipse.centre.y + along * std::sin(tilt) + across * std::cos(tilt)};
}

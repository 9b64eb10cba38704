#pragma once

#include <algorithm>
#include <cmath>
#include <numbers>

#include "drawing/geometry.h"
#include "drawing/marker_attributes.h"
#include "platform/gdi/font.h"

// What colour targets and writers of vector formats make of dashes, shades and hatches.

/// Dots at the vertices.
inline bool IsDotted(const MarkerAttributes& a) { return a.dashCount == 1 && a.lineType == 0; }

inline double DashSum(const MarkerAttributes& a) {
    double sum = 0;
    for (int i = 0; i < std::min(a.dashCount, MarkerAttributes::kMaxDashes); ++i)
        sum += std::max(0, a.dashes[static_cast<size_t>(i)]);
    return sum;
}

/// Brings an adaptive pattern that would repeat so many times to a whole number of repeats.
inline double AdaptiveScale(double repeats) {
    double whole = std::max(1.0, std::round(repeats));
    if (repeats - whole > 0.001) ++whole;
    return repeats / whole;
}

/// Between white (0 percent) and the colour; black gives greys.
inline ColorRef ShadeOf(ColorRef colour, float percent) {
    const float shade = std::clamp(percent, 0.0f, 100.0f);
    const auto tint = [shade](int part) {
        return static_cast<int>(((100 - shade) * 255 + shade * static_cast<float>(part)) / 100);
    };
    return Rgb(tint(RedOf(colour)), tint(GreenOf(colour)), tint(BlueOf(colour)));
}

/// The lines that fall into both boxes, from end to end of the hatch box; `draw` gets the two ends of each, logical
/// units.
template <class Draw>
void ForEachHatchLine(const MarkerAttributes& a, double degrees, const PlotBox& visible, double leastSpacing,
                      Draw draw) {
    const double spacing = std::max({1.0, double{a.hatchSpacing}, leastSpacing});
    const double angle = degrees * std::numbers::pi / 180;
    if (!std::isfinite(spacing) || !std::isfinite(angle)) return;
    const double sine = std::sin(angle), cosine = std::cos(angle);
    struct Range {
        double low = 1e300, high = -1e300;
        void Grow(double v) { low = std::min(low, v), high = std::max(high, v); }
    };
    // u runs along the lines, v from line to line, both from the anchor.
    const auto project = [&](double left, double top, double right, double bottom, Range& u, Range& v) {
        for (const double x : {left, right})
            for (const double y : {top, bottom}) {
                const double dx = x - a.hatchAnchorX, dy = y - a.hatchAnchorY;
                u.Grow(dx * cosine - dy * sine);
                v.Grow(dy * cosine + dx * sine);
            }
    };
    Range u, v, visibleU, visibleV;
    project(a.hatchBox.left, a.hatchBox.top, a.hatchBox.right, a.hatchBox.bottom, u, v);
    project(visible.x1, visible.y1, visible.x2, visible.y2, visibleU, visibleV);
    const double first = std::round(std::max(v.low, visibleV.low) / spacing);
    const double last = std::round(std::min(v.high, visibleV.high) / spacing);
    const double stagger = a.style & 7 ? DashSum(a) / 2 : 0;
    for (double k = first; k <= last; ++k) {
        const auto at = [&](double along, uint8_t type) {
            return PathPoint{a.hatchAnchorX + k * spacing * sine + along * cosine,
                             a.hatchAnchorY + k * spacing * cosine - along * sine, type};
        };
        draw(at(std::fmod(k, 2) == 0 ? u.low - stagger : u.low, kPathMove), at(u.high, kPathLine));
    }
}

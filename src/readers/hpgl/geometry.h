#pragma once

#include <cmath>

#include "drawing/geometry.h"

/// A point or a direction in the drawing's user units, or between them and plot units. Scaled drawings hold map
/// coordinates of seven digits and more, so floats would not do.
struct HpglPoint {
    double x = 0, y = 0;

    HpglPoint operator+(HpglPoint other) const { return {x + other.x, y + other.y}; }
    HpglPoint operator-(HpglPoint other) const { return {x - other.x, y - other.y}; }
    HpglPoint operator*(double factor) const { return {x * factor, y * factor}; }
    HpglPoint& operator+=(HpglPoint other) { return *this = *this + other; }
    double Length() const { return std::hypot(x, y); }
    PlotPoint ToPlot() const { return {static_cast<float>(x), static_cast<float>(y)}; }
    bool operator==(const HpglPoint&) const = default;
};

/// Length 1; (1, 0) for a vector without length.
inline HpglPoint NormalizeVector(HpglPoint vector) {
    const double length = vector.Length();
    return length > 0 && std::isfinite(length) ? vector * (1 / length) : HpglPoint{1, 0};
}

/// x' = a x + b y + c, y' = d x + e y + f.
struct HpglMatrix {
    double a = 1, b = 0, c = 0, d = 0, e = 1, f = 0;

    HpglPoint Apply(HpglPoint p) const { return {a * p.x + b * p.y + c, d * p.x + e * p.y + f}; }
    HpglPoint ApplyVector(HpglPoint v) const { return {a * v.x + b * v.y, d * v.x + e * v.y}; }
    /// (0, 0) where the matrix has no inverse.
    HpglPoint InverseTransformVector(HpglPoint v) const {
        const double det = a * e - b * d;
        return det != 0 ? HpglPoint{(v.x * e - v.y * b) / det, (v.y * a - v.x * d) / det} : HpglPoint{};
    }
    HpglPoint InverseTransformPoint(HpglPoint p) const { return InverseTransformVector({p.x - c, p.y - f}); }
    bool operator==(const HpglMatrix&) const = default;
};

#pragma once

#include <algorithm>

/// A point in plot units.
struct PlotPoint {
    float x = 0, y = 0;
    bool operator==(const PlotPoint&) const = default;
};

/// A box in plot units; x1 <= x2 and y1 <= y2 unless it is empty.
struct PlotBox {
    float x1 = 0, y1 = 0, x2 = 0, y2 = 0;

    /// The box that every Grow replaces.
    static constexpr PlotBox Empty() { return {2147483648.0f, 2147483648.0f, -2147483648.0f, -2147483648.0f}; }
    constexpr bool IsEmpty() const { return !(x1 <= x2 && y1 <= y2); }
    void Grow(float x, float y) {
        x1 = std::min(x1, x), y1 = std::min(y1, y);
        x2 = std::max(x2, x), y2 = std::max(y2, y);
    }
    /// An empty box changes nothing.
    void Grow(const PlotBox& other) {
        x1 = std::min(x1, other.x1), y1 = std::min(y1, other.y1);
        x2 = std::max(x2, other.x2), y2 = std::max(y2, other.y2);
    }
    constexpr PlotBox Inflated(float by) const { return {x1 - by, y1 - by, x2 + by, y2 + by}; }
    bool operator==(const PlotBox&) const = default;
};

/// True when the boxes share at least a point; the common part is always written.
inline bool IntersectBoxes(const PlotBox& a, const PlotBox& b, PlotBox& common) {
    common = {std::max(a.x1, b.x1), std::max(a.y1, b.y1), std::min(a.x2, b.x2), std::min(a.y2, b.y2)};
    return common.x2 - common.x1 >= 0 && common.y2 - common.y1 >= 0;
}

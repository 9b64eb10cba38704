#include "platform/gdi/scan.h"

namespace {
constexpr double kFar = 1e9;  // rows beyond this don't exist
}

void ScanConverter::AddPolygon(std::span<const RealPoint> points) {
    if (points.size() < 3) return;
    for (const RealPoint& point : points)
        if (!std::isfinite(point.x) || !std::isfinite(point.y)) return;
    RealPoint previous = points.back();
    for (const RealPoint& point : points) {
        AddEdge(previous, point);
        previous = point;
    }
}

void ScanConverter::AddEdge(RealPoint a, RealPoint b) {
    int direction = 1;
    if (a.y > b.y) {
        std::swap(a, b);
        direction = -1;
    }
    if (a.y > kFar || b.y < -kFar) return;
    const int top = a.y < -kFar ? static_cast<int>(-kFar) : CeilToInt(a.y);
    const int bottom = b.y > kFar ? static_cast<int>(kFar) : CeilToInt(b.y);
    if (top < bottom) m_edges.push_back({a.x, a.y, (b.x - a.x) / (b.y - a.y), top, bottom, direction});
}

void ScanConverter::SortEdges() {
    std::ranges::stable_sort(m_edges, {}, &Edge::top);
}

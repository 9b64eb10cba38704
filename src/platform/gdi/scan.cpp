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
    const auto [low, high] = std::ranges::minmax(m_edges, {}, &Edge::top);
    const int64_t rows = int64_t{high.top} - low.top + 1;
    if (rows > 4 * static_cast<int64_t>(m_edges.size()) + 64) {
        std::ranges::stable_sort(m_edges, {}, &Edge::top);
        return;
    }
    // Letters have many edges in few rows: counting them is quicker than comparing.
    const int first = low.top;
    m_places.assign(static_cast<size_t>(rows) + 1, 0);
    for (const Edge& edge : m_edges) ++m_places[static_cast<size_t>(edge.top - first) + 1];
    for (size_t i = 1; i < m_places.size(); ++i) m_places[i] += m_places[i - 1];
    m_sorted.resize(m_edges.size());
    for (const Edge& edge : m_edges) m_sorted[m_places[static_cast<size_t>(edge.top - first)]++] = edge;
    std::swap(m_edges, m_sorted);
}

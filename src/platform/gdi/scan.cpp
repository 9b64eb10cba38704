/*
 * Prepares outlines for Scan: AddPolygon turns sides into edges covering the rows [top, bottom),
 * with a direction for the winding count, and SortEdges orders them by top so that Scan can take
 * them up in one pass.
 */
#include "platform/gdi/scan.h"

namespace {
/// The first of the rows at or below y. Rows beyond the limits don't exist.
int FirstRow(double y) { return CeilToInt(std::clamp(y, -1e9, 1e9)); }
}

void ScanConverter::AddPolygon(std::span<const RealPoint> points) {
    if (points.size() < 3) return;
    for (const RealPoint& point : points)
        if (!std::isfinite(point.x) || !std::isfinite(point.y)) return;
    RealPoint a = points.back();
    int rowOfA = FirstRow(a.y);
    for (const RealPoint& b : points) {
        const int rowOfB = FirstRow(b.y);
        // A side between two rows, such as y 1.2 to 1.8, crosses none and is dropped. This also
        // keeps horizontal sides out of the division below.
        if (rowOfA != rowOfB) {
            const bool down = rowOfA < rowOfB;
            const RealPoint& upper = down ? a : b;
            m_edges.push_back({upper.x, upper.y, (b.x - a.x) / (b.y - a.y), std::min(rowOfA, rowOfB),
                               std::max(rowOfA, rowOfB), down ? 1 : -1});
        }
        a = b;
        rowOfA = rowOfB;
    }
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
    // Counts go one place further on, so the sums become starting places: tops 5, 7, 5 go to 0, 2,
    // 1, equal ones in their old order.
    for (const Edge& edge : m_edges) ++m_places[static_cast<size_t>(edge.top - first) + 1];
    for (size_t i = 1; i < m_places.size(); ++i) m_places[i] += m_places[i - 1];
    m_sorted.resize(m_edges.size());
    for (const Edge& edge : m_edges) m_sorted[m_places[static_cast<size_t>(edge.top - first)]++] = edge;
    std::swap(m_edges, m_sorted);
}

#pragma once

#include <cmath>
#include <span>
#include <vector>

#include "platform/gdi/region.h"

/// The same as std::ceil, without a call; for values that fit an int.
inline int CeilToInt(double value) {
    const int whole = static_cast<int>(value);
    return whole + (value > whole);
}

/// What becomes of parts so thin that they pass between two pixel centres of a row.
enum class ThinParts { Drop, Keep, Only };

/// Finds the pixels inside closed outlines, row by row. Each row is computed from the outlines alone, so any clipping
/// gives the same pixels.
class ScanConverter {
public:
    void Clear() { m_edges.clear(); }
    /// Closed by itself; points that aren't finite drop the outline.
    void AddPolygon(std::span<const RealPoint> points);

    /// Calls put(y, x0, x1) for the runs [x0, x1) inside the clip, rows downwards, runs to the right.
    template <class Put>
    void Scan(const IntRect& clip, FillRule rule, Put&& put, ThinParts thin = ThinParts::Drop);

private:
    struct Edge {
        double x, y, slope;
        int top, bottom, direction;
    };
    static constexpr double kThinnest = 0.3;  // pixels; what is thinner is the tip of something
    struct Crossing {
        double x;
        const Edge* edge;
        /// Of two in one place the one that was added first.
        bool operator<(const Crossing& other) const { return x < other.x || (x == other.x && edge < other.edge); }
    };
    void SortEdges();
    /// The first whole coordinate at or after x, held inside [low, high].
    static int FirstPixel(double x, int low, int high) {
        return x <= low ? low : x >= high ? high : CeilToInt(x);
    }

    std::vector<Edge> m_edges, m_sorted;
    std::vector<size_t> m_places;  // where the next edge of a row goes
    std::vector<const Edge*> m_active;
    std::vector<Crossing> m_crossings;
};

template <class Put>
void ScanConverter::Scan(const IntRect& clip, FillRule rule, Put&& put, ThinParts thin) {
    if (clip.IsEmpty() || m_edges.empty()) return;
    SortEdges();
    m_active.clear();
    size_t next = 0;
    for (int y = clip.top; y < clip.bottom; ++y) {
        std::erase_if(m_active, [y](const Edge* edge) { return edge->bottom <= y; });
        if (m_active.empty()) {
            while (next < m_edges.size() && m_edges[next].bottom <= y) ++next;
            if (next == m_edges.size()) return;
            if (m_edges[next].top > y) y = m_edges[next].top;
            if (y >= clip.bottom) return;
        }
        for (; next < m_edges.size() && m_edges[next].top <= y; ++next)
            if (m_edges[next].bottom > y) m_active.push_back(&m_edges[next]);

        m_crossings.clear();
        for (const Edge* edge : m_active) {
            const Crossing crossing{edge->x + (y - edge->y) * edge->slope, edge};
            m_crossings.push_back(crossing);
            size_t at = m_crossings.size() - 1;
            for (; at > 0 && crossing < m_crossings[at - 1]; --at) m_crossings[at] = m_crossings[at - 1];
            m_crossings[at] = crossing;
        }
        // Their order changes little from row to row.
        for (size_t i = 0; i < m_active.size(); ++i) m_active[i] = m_crossings[i].edge;
        double entered = 0;
        int winding = 0, start = clip.left, runStart = clip.left - 1, runEnd = runStart;
        for (const Crossing& crossing : m_crossings) {
            const bool wasInside = rule == FillRule::Winding ? winding != 0 : winding & 1;
            winding += crossing.edge->direction;
            const bool inside = rule == FillRule::Winding ? winding != 0 : winding & 1;
            if (inside == wasInside) continue;
            int x = FirstPixel(crossing.x, clip.left, clip.right);
            if (inside) {
                start = x;
                entered = crossing.x;
                continue;
            }
            if (thin != ThinParts::Drop) {
                if (x <= start && crossing.x - entered > kThinnest) {
                    start = FirstPixel((entered + crossing.x) / 2 - 0.5, clip.left - 1, clip.right);
                    x = start >= clip.left && start < clip.right ? start + 1 : start;
                } else if (thin == ThinParts::Only) {
                    continue;
                }
            }
            if (x > start) {
                if (start > runEnd) {
                    if (runEnd > runStart) put(y, runStart, runEnd);
                    runStart = start;
                }
                runEnd = x;
            }
        }
        if (runEnd > runStart) put(y, runStart, runEnd);
    }
}

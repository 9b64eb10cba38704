/*
 * Fills polygons row by row. FillPolygonPath gathers the points of each figure, and EdgeTable
 * turns the sides into edges that know their rows and their x in the first of them. ScanEdgeTable
 * then goes down the rows with a sorted list of active edges, moving them by their slopes and
 * merging in those that start, while EmitRowSpans combines them into spans for the filler. All
 * lists live in AgeFillMemory and are overwritten by the next call, so one memory serves one fill
 * at a time.
 */
#include "drawing/engine/age_fill.h"

#include <limits>

namespace {

using Edges = std::vector<AgeEdge>;

// Edges carry kAgeFinerBits extra fraction bits, so that adding a slope row after row loses less.
constexpr AgeFixed Finer(AgeFixed v) { return v * (AgeFixed{1} << kAgeFinerBits); }
constexpr int32_t Column(AgeFixed finer) { return AgeFloorPixel(finer >> kAgeFinerBits); }

class EdgeTable {
public:
    /// Rows [top, bottom) are wanted.
    EdgeTable(Edges& edges, int32_t top, int32_t bottom) : m_edges(edges), m_top(top), m_bottom(bottom) {
        m_edges.clear();
    }

    void AddFigure(std::vector<AgePoint>& points) {
        if (points.empty()) return;
        AgePoint low = points[0], high = points[0];
        for (const AgePoint p : points) {
            low = {std::min(low.x, p.x), std::min(low.y, p.y)};
            high = {std::max(high.x, p.x), std::max(high.y, p.y)};
        }
        if (AgeCeilPixel(low.y) == AgeCeilPixel(high.y)) {  // between two rows: the figure covers the next one
            // With y from 3.2 to 3.7 both ends round up to 4 and no row is crossed. The figure
            // becomes its bounding box, stretched down to y = 5, whose upright sides cover row 4.
            const AgeFixed bottom = (AgeCeilPixel(high.y) + AgeFixed{1}) * kAgeOne;
            points = {low, {low.x, bottom}, {high.x, bottom}, {high.x, low.y}};
        } else if (AgeCeilPixel(high.y) < m_top || AgeCeilPixel(low.y) >= m_bottom) {
            // The row of the lowest point still counts, because a flat side there gets an edge of
            // its own; hence < m_top and not <=.
            return;
        }
        if (points.size() < 3) return;  // a line has no inside
        AgePoint previous = points.back();
        for (const AgePoint p : points) {
            AddEdge(previous, p);
            previous = p;
        }
    }

private:
    void AddEdge(AgePoint from, AgePoint to) {
        const int32_t row0 = AgeCeilPixel(from.y), row1 = AgeCeilPixel(to.y);
        // A side that crosses no row becomes an edge for one row, with its right end kept in
        // slope. Direction 0 marks it: it covers pixels but does not change the winding.
        if (row0 == row1) {
            if (row0 >= m_top && row0 < m_bottom)
                m_edges.push_back(
                    {row0, row0 + 1, Finer(std::min(from.x, to.x)), Finer(std::max(from.x, to.x)), 0, 0, 0});
            return;
        }
        const bool down = from.y < to.y;
        if (!down) std::swap(from, to);
        const int32_t start = std::min(row0, row1), end = std::max(row0, row1);
        if (start >= m_bottom || end <= m_top) return;
        // A side from (2, 1.5) to (6, 3.5) covers rows 2 and 3: the slope is 2 and before is 0.5,
        // so x is 3 in row 2 and 5 in row 3.
        const AgeFixed before = start * kAgeOne - from.y;  // from the upper end to the start row
        AgeFixed slope = 0, x = Finer(from.x);
        if (end - start > kAgeLongSide) {
            // Rounding errors in the slope add up over many rows, so a long side gets its slope
            // computed directly at the finer scale.
            slope = static_cast<AgeFixed>(static_cast<double>(to.x - from.x) / static_cast<double>(to.y - from.y) *
                                          static_cast<double>(Finer(kAgeOne)));
            x += FixedProduct(slope, before);
        } else if (from.x != to.x) {
            slope = FixedQuotient(to.x - from.x, to.y - from.y);
            x += Finer(FixedProduct(slope, before));
            slope = Finer(std::clamp(slope, -2 * kAgeFarthest, 2 * kAgeFarthest));
        }
        const int32_t first = std::max(start, m_top);
        // Skips the unwanted rows in one step: from start 4 to m_top 10 adds six slopes.
        x += slope * (AgeFixed{first} - start);
        m_edges.push_back({first, end, x, slope, down ? -1 : 1, 0, 0});
    }

    Edges& m_edges;
    int32_t m_top, m_bottom;
};

/// Edges that are alike in all this may change places without a change of pixels.
bool Before(const AgeEdge& a, const AgeEdge& b) {
    if (a.x != b.x) return a.x < b.x;
    if (a.first != b.first) return a.first < b.first;
    if (a.last != b.last) return a.last < b.last;
    return a.direction < b.direction;
}

// An edge covers its own column up to just short of its column in the next row, so shallow edges
// leave no holes. At x = 2 with slope 3 that is 2 to 4; at x = 8 with slope -3 it is 6 to 8.
void Cover(AgeEdge& edge, int32_t row) {
    edge.first = edge.last = Column(edge.x);
    if (edge.direction == 0) {
        edge.last = Column(edge.slope);
    } else if (row + 1 < edge.endRow) {
        const int32_t next = Column(edge.x + edge.slope);
        if (next < edge.first) edge.first = next + 1;
        else if (next > edge.last) edge.last = next - 1;
    }
}

/// Edges change places rarely from row to row; where many do, a full sort is quicker.
void SortActive(Edges& active) {
    size_t moves = 0;
    const size_t most = active.size() * 8 + 64;
    for (size_t i = 1; i < active.size(); ++i) {
        if (!Before(active[i], active[i - 1])) continue;
        const AgeEdge edge = active[i];
        size_t j = i;
        for (; j > 0 && Before(edge, active[j - 1]); --j) active[j] = active[j - 1];
        active[j] = edge;
        moves += i - j;
        // The moved edge is back in the list by now, so the full sort finds it complete.
        if (moves > most) return std::sort(active.begin(), active.end(), Before);
    }
}

/// Both are sorted.
void MergeActive(Edges& active, const Edges& added) {
    size_t old = active.size(), fresh = added.size();
    active.resize(old + fresh);
    // Filling from the back moves old edges before their places are overwritten. Old 1, 5 and
    // fresh 3: 5 goes to the third place, 3 to the second, and 1 stays.
    for (size_t to = active.size(); fresh > 0; --to)
        active[to - 1] = old > 0 && Before(added[fresh - 1], active[old - 1]) ? active[--old] : added[--fresh];
}

/// The edges by start row: counted into place, or sorted where there are few edges for many rows.
void OrderEdges(AgeFillMemory& memory) {
    const Edges& edges = memory.edges;
    auto& order = memory.order;
    auto& rows = memory.rows;
    order.resize(edges.size());
    if (edges.empty()) return;
    int32_t first = edges[0].startRow, last = first;
    for (const AgeEdge& edge : edges) {
        first = std::min(first, edge.startRow);
        last = std::max(last, edge.startRow);
    }
    const size_t range = static_cast<size_t>(last - first) + 1;
    if (range > edges.size() * 4) {
        for (size_t i = 0; i < order.size(); ++i) order[i] = static_cast<uint32_t>(i);
        std::sort(order.begin(), order.end(),
                  [&](uint32_t a, uint32_t b) { return edges[a].startRow < edges[b].startRow; });
        return;
    }
    // Counts sit one place up, so that the sums give each row's first free position. Start rows 4,
    // 6, 4 give counts 0, 2, 0, 1, sums 0, 2, 2, 3 and the order 0, 2, 1.
    rows.assign(range + 1, 0);
    for (const AgeEdge& edge : edges) ++rows[static_cast<size_t>(edge.startRow - first) + 1];
    for (size_t i = 1; i < rows.size(); ++i) rows[i] += rows[i - 1];
    for (size_t i = 0; i < edges.size(); ++i)
        order[rows[static_cast<size_t>(edges[i].startRow - first)]++] = static_cast<uint32_t>(i);
}

// A span grows while the winding is open or the next edge touches pixels already covered. Edges
// over 2 to 4 and 9 to 9 with opposite directions give one span, 2 to 9, both ends included. For
// even-odd, -1 and 1 both have the low bit set and flip the count.
template <class Emit>
void EmitRowSpans(const Edges& active, bool nonzero, Emit&& emit) {
    int32_t crossings = 0;
    const auto cross = [&](const AgeEdge& edge) {
        crossings = nonzero ? crossings + edge.direction : crossings ^ (edge.direction & 1);
    };
    for (size_t i = 0; i + 1 < active.size();) {
        const int32_t start = active[i].first;
        int32_t end = active[i].last;
        cross(active[i++]);
        while (i < active.size() && (crossings != 0 || end >= active[i].first)) {
            end = std::max(end, active[i].last);
            cross(active[i++]);
        }
        emit(start, end);
    }
}

void ScanEdgeTable(AgeFillMemory& memory, int32_t bottom, bool nonzero, AgeSpanFiller& filler,
                   const AgeRect& columns) {
    Edges &edges = memory.edges, &active = memory.active, &added = memory.added;
    OrderEdges(memory);
    active.clear();
    size_t next = 0;
    for (int32_t row = 0; next < edges.size() || !active.empty(); ++row) {
        // Jumps over rows without edges; the loop condition ensures that one is left to read.
        if (active.empty()) row = edges[memory.order[next]].startRow;
        if (row >= bottom) break;
        size_t kept = 0;
        for (AgeEdge& edge : active) {
            // Must come before the step, because a flat edge keeps a position in slope, not a
            // distance to add.
            if (edge.endRow == row) continue;
            edge.x += edge.slope;
            Cover(edge, row);
            active[kept++] = edge;
        }
        active.resize(kept);
        SortActive(active);
        added.clear();
        for (; next < edges.size() && edges[memory.order[next]].startRow == row; ++next) {
            added.push_back(edges[memory.order[next]]);
            Cover(added.back(), row);
        }
        if (!added.empty()) {
            SortActive(added);
            MergeActive(active, added);
        }
        EmitRowSpans(active, nonzero, [&](int32_t x0, int32_t x1) {
            x0 = std::max(x0, columns.left);
            x1 = std::min(x1, columns.right);
            if (x0 <= x1) filler.Span(x0, x1, row);
        });
    }
}

}  // namespace

AgeResult FillPolygonPath(AgePathView path, AgeSpanFiller& filler, int32_t fillRule, const AgeRect* clip,
                          AgeFillMemory& memory) {
    AgeRect bounds = filler.Bounds();
    AgeRect columns{0, std::numeric_limits<int32_t>::min(), 0, std::numeric_limits<int32_t>::max()};
    if (clip != nullptr) {
        // The clip only saves work here: it is widened slightly, so spans may still reach a column
        // past it on either side.
        bounds.top = std::max(bounds.top, clip->top - 1);
        bounds.bottom = std::min(bounds.bottom, clip->bottom + 2);
        columns.left = clip->left - 1;
        columns.right = clip->right + 1;
    }
    EdgeTable table(memory.edges, bounds.top, bounds.bottom);
    AgePathReader reader(path, "FillPolygonPath");
    memory.points.clear();
    while (reader.Next()) {
        if (reader.Command() <= AgeMoveTo) {
            memory.points.push_back(reader.Point());
        } else {
            table.AddFigure(memory.points);
            memory.points.clear();
        }
    }
    // Nothing is painted until the whole path has been read without a fault.
    if (reader.Result() != AGE_SUCCESS || bounds.Empty()) return reader.Result();
    ScanEdgeTable(memory, bounds.bottom, fillRule == kFillNonzero, filler, columns);
    return AGE_SUCCESS;
}

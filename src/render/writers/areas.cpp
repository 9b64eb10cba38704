/*
 * Turns paths into polygons filled by the odd-even rule, then clips them, measures them, or cuts
 * parallel lines to the pieces inside them. MakeArea comes first and settles the fill rule, so the
 * other functions need not know whether the path was a winding one. Figures are treated as closed
 * throughout: the last point connects back to the first, whether or not it is repeated.
 */
#include "render/writers/areas.h"

#include <QPainterPath>

#include <cmath>

namespace {

/// What of the figure lies on one side of a line along an axis.
void Cut(std::vector<RealPoint>& figure, double RealPoint::* axis, double limit, bool keepsLower) {
    std::vector<RealPoint> kept;
    const auto inside = [&](const RealPoint& p) { return keepsLower ? p.*axis <= limit : p.*axis >= limit; };
    for (size_t i = 0; i < figure.size(); ++i) {
        const RealPoint &p = figure[i], &q = figure[(i + 1) % figure.size()];
        if (inside(p)) kept.push_back(p);
        // Past this check the two ends lie on different sides, so the division below cannot be by
        // zero. From 4 to 16 with a limit of 10, the share is 6 / 12 = 0.5.
        if (inside(p) == inside(q)) continue;
        const double share = (limit - p.*axis) / (q.*axis - p.*axis);
        RealPoint crossing{p.x + share * (q.x - p.x), p.y + share * (q.y - p.y)};
        // Removes the rounding error, so that clipped edges lie exactly on the limit.
        crossing.*axis = limit;
        kept.push_back(crossing);
    }
    figure = std::move(kept);
}

}  // namespace

Area MakeArea(std::span<const PathPoint> path, bool winding) {
    Area area = FlattenPath(path);
    std::erase_if(area, [](const FlatFigure& figure) { return figure.points.size() < 3; });
    // A lone triangle cannot overlap itself, so both fill rules agree and the detour through Qt is
    // spared.
    if (!winding || (area.size() == 1 && area[0].points.size() < 4)) return area;
    QPainterPath whole;
    whole.setFillRule(Qt::WindingFill);
    for (const FlatFigure& figure : area) {
        whole.moveTo(figure.points[0].x, figure.points[0].y);
        for (const RealPoint& p : std::span(figure.points).subspan(1)) whole.lineTo(p.x, p.y);
        whole.closeSubpath();
    }
    area.clear();
    // Simplifying merges overlaps into outlines that no longer cross, which gives the same area
    // under the odd-even rule.
    for (const QPolygonF& polygon : whole.simplified().toSubpathPolygons()) {
        FlatFigure& figure = area.emplace_back();
        figure.closed = true;
        for (const QPointF& p : polygon) figure.points.push_back({p.x(), p.y()});
    }
    return area;
}

// Each cut works on the result of the one before. A figure outside the box loses its points on the
// way and is removed at the end.
Area ClipArea(const Area& area, const PlotBox& box) {
    Area clipped = area;
    for (FlatFigure& figure : clipped) {
        Cut(figure.points, &RealPoint::x, box.x1, false), Cut(figure.points, &RealPoint::x, box.x2, true);
        Cut(figure.points, &RealPoint::y, box.y1, false), Cut(figure.points, &RealPoint::y, box.y2, true);
    }
    std::erase_if(clipped, [](const FlatFigure& figure) { return figure.points.size() < 3; });
    return clipped;
}

PlotBox BoundsOf(const Area& area) {
    PlotBox bounds = PlotBox::Empty();
    for (const FlatFigure& figure : area)
        for (const RealPoint& p : figure.points) bounds.Grow(static_cast<float>(p.x), static_cast<float>(p.y));
    return bounds;
}

// Only the direction of the first line and the starting points of the others are used. The pieces
// reach as far as the area does, even beyond the ends of the given lines.
void ForEachPieceInside(const Area& area, std::span<const std::pair<RealPoint, RealPoint>> lines,
                        const std::function<void(RealPoint, RealPoint)>& draw) {
    if (lines.empty()) return;
    const RealPoint start = lines[0].first, end = lines[0].second;
    const double length = std::hypot(end.x - start.x, end.y - start.y), c = (end.x - start.x) / length,
                 s = (end.y - start.y) / length;
    // For a line without length the quotients above are not numbers; they are dropped here before
    // anything uses them.
    if (!(length > 0)) return;
    const auto along = [&](RealPoint p) { return (p.x - start.x) * c + (p.y - start.y) * s; };
    double side = 1;  // the distances grow from line to line
    const auto across = [&](RealPoint p) { return ((p.y - start.y) * c - (p.x - start.x) * s) * side; };
    // The binary search below needs rising distances, so the axis is flipped if the lines run to
    // the other side.
    if (across(lines.back().first) < 0) side = -1;
    std::vector<double> places;
    for (const auto& line : lines) places.push_back(across(line.first));

    std::vector<std::vector<double>> crossings(lines.size());
    for (const FlatFigure& figure : area)
        for (size_t i = 0; i < figure.points.size(); ++i) {
            const RealPoint p = figure.points[i], q = figure.points[(i + 1) % figure.points.size()];
            const double from = across(p), to = across(q);
            // The range includes the lower end of the edge and excludes the upper one, so a corner
            // shared by two edges is not counted twice where the outline passes through. With
            // lines at 0, 10 and 20, an edge from 10 to 20 meets only the one at 10. An edge
            // parallel to the lines meets none, which also avoids dividing by zero.
            const auto first = std::ranges::lower_bound(places, std::min(from, to)),
                       last = std::ranges::lower_bound(places, std::max(from, to));
            for (auto place = first; place < last; ++place)
                crossings[static_cast<size_t>(place - places.begin())].push_back(
                    along(p) + (*place - from) / (to - from) * (along(q) - along(p)));
        }
    for (size_t k = 0; k < lines.size(); ++k) {
        std::ranges::sort(crossings[k]);
        const auto at = [&](double u) {
            // Turns the distances back into coordinates; multiplying by side again undoes the
            // flip.
            return RealPoint{start.x + u * c - places[k] * side * s, start.y + u * s + places[k] * side * c};
        };
        // Between the first and second crossing lies area, between the second and third a gap: 2,
        // 5, 7, 9 gives 2 to 5 and 7 to 9.
        for (size_t i = 0; i + 1 < crossings[k].size(); i += 2) draw(at(crossings[k][i]), at(crossings[k][i + 1]));
    }
}

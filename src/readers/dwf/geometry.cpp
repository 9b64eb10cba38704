/*
 * Turns the vector objects of a W2D stream into paths and shaded nodes of the page. A handler
 * first drops what isn't to be drawn, then calls Settle with a point of the object before the
 * object's path is mapped and built. Paths grow in m_words and m_box, shared by the handlers:
 * Begin empties them, Put and EndFigure fill them, and Add or AddPath hands them on. Shaded
 * objects bypass these and go through AddShaded with a colour for each vertex.
 */
#include <algorithm>
#include <cmath>
#include <numbers>

#include "platform/rounding.h"
#include "readers/dwf/ellipse_points.h"
#include "readers/dwf/render_pass.h"

namespace {

constexpr float kMarkerWidth = 0.13229166f;  // millimetres
constexpr float kWidestClip = 100 * kPlotUnitsPerInch;

}  // namespace

// Word 0 counts the figures and EndFigure raises it; the commands follow from word 1 on. The box
// starts empty and Put grows it with each point.
void DwfRenderPass::Begin() {
    m_words.assign(1, 0);
    m_box = PlotBox::Empty();
}

void DwfRenderPass::Put(uint32_t command, PlotPoint point) {
    const uint32_t words[] = {command, PathWord(point.x), PathWord(point.y)};
    m_words.insert(m_words.end(), words, words + 3);
    m_box.Grow(point.x, point.y);
}

void DwfRenderPass::EndFigure(bool closed) {
    m_words.push_back(closed ? PathCommand::CloseFigure : PathCommand::EndFigure);
    ++m_words[0];
}

// The counts share out the points in order: counts 4 and 3 take points 0 to 3 and then 4 to 6.
// Their sum must not exceed the number of points. All figures go into one path, and a count of 0
// adds no figure.
void DwfRenderPass::AddFigures(PlotOperation operation, std::span<const uint32_t> counts,
                               std::span<const W2dPoint> points) {
    Begin();
    for (const uint32_t count : counts) {
        for (uint32_t i = 0; i < count; ++i) Put(i == 0 ? PathCommand::MoveTo : PathCommand::LineTo, Map(points[i]));
        if (count > 0) EndFigure(true);
        points = points.subspan(count);
    }
    if (m_words[0] > 0) Add(operation);
}

// Visibility isn't asked here, as a clip set while objects are hidden still holds for later ones.
// A viewport without contours ends the clip.
void DwfRenderPass::On(const W2dViewport& viewport) {
    if (!viewport.contours || viewport.contours->points.empty()) return m_state.EndClip();
    const W2dContours& area = *viewport.contours;
    // As long as the place of the drawing is open, a clip of more than 100 inches either way is
    // ignored. Returning before Settle leaves the settling to a later object.
    if (!m_state.settled && !m_state.placed) {
        PlotBox box = PlotBox::Empty();
        for (const W2dPoint& point : area.points) box.Grow(Map(point).x, Map(point).y);
        if (box.x2 - box.x1 > kWidestClip || box.y2 - box.y1 > kWidestClip) return;
    }
    Settle(area.points[0]);
    AddFigures(kPlotClip, area.counts, area.points);
}

void DwfRenderPass::On(const W2dContours& area) {
    if (!IsDrawn() || area.points.empty()) return;
    Settle(area.points[0]);
    AddFigures(kPlotFill, area.counts, area.points);
}

void DwfRenderPass::On(const W2dPolyline& line) {
    if (!IsDrawn() || line.points.empty()) return;
    Settle(line.points[0]);
    const auto count = static_cast<uint32_t>(line.points.size());
    if (line.filled) {
        if (count >= 3) AddFigures(kPlotFill, {&count, 1}, line.points);
        return;
    }
    Begin();
    // Only the counter is there before the first point, so that one becomes the MoveTo.
    for (const W2dPoint& point : line.points)
        Put(m_words.size() == 1 ? PathCommand::MoveTo : PathCommand::LineTo, Map(point));
    const PlotPoint first = Map(line.points.front()), last = Map(line.points.back());
    // A line closes when its ends round to the same whole plot units: (10.2, 5.4) and (9.8, 5.0)
    // both give (10, 5). With two points there is nothing to close.
    EndFigure(count >= 3 && RoundToInt(first.x) == RoundToInt(last.x) && RoundToInt(first.y) == RoundToInt(last.y));
    Add(kPlotStroke);
}

void DwfRenderPass::On(const W2dTriangles& triangles) {
    constexpr uint32_t kCorners = 3;
    if (!IsDrawn() || triangles.points.empty()) return;
    Settle(triangles.points[0]);
    // Each triangle becomes a path of its own. Points left over at the end are ignored: 7 points
    // make two triangles.
    for (size_t i = 0; i + kCorners <= triangles.points.size(); ++i)
        AddFigures(kPlotFill, {&kCorners, 1}, std::span(triangles.points).subspan(i, kCorners));
}

void DwfRenderPass::On(const W2dEllipse& ellipse) {
    if (!IsDrawn()) return;
    Settle(ellipse.centre);
    const uint32_t degrees =
        static_cast<uint32_t>(uint64_t{ellipse.end - ellipse.start} * 180 >> 16);  // in steps of two
    uint32_t count = degrees + 1;
    if (ellipse.filled) {
        if (degrees < 1) return;
    } else {
        // Small ones need fewer points.
        const double radius = std::max(1.0, m_state.transform.Scale() * ellipse.major);
        // Puts points about two plot units apart on the arc. For a full turn, a radius of 10 gives
        // step 6 and 31 points, and a radius of 100 gives step 1 and 181 points; tiny ones keep at
        // least 4.
        const auto step = std::max(1u, static_cast<uint32_t>(180 / std::numbers::pi / radius + 0.5));
        count = std::max(4u, degrees / step + 1);
    }
    Begin();
    for (uint32_t i = 0; i < count; ++i) {
        const RealPoint point = EllipsePoint(ellipse, i, count);
        Put(i == 0 ? PathCommand::MoveTo : PathCommand::LineTo, m_state.transform.Map(point.x, point.y));
    }
    // A filled part of a turn runs through the centre and becomes a slice; a full turn of 65536
    // needs no such corner.
    if (ellipse.filled && ellipse.end - ellipse.start < 65536) Put(PathCommand::LineTo, Map(ellipse.centre));
    EndFigure(ellipse.filled);
    Add(ellipse.filled ? kPlotFill : kPlotStroke);
}

// Adds one marker to the path that On has begun. The symbol must lie in 0 to 5, as it also indexes
// kShapes.
void DwfRenderPass::PutMarker(W2dPoint at) {
    struct Stroke {
        double x1, y1, x2, y2;  // in sizes of the marker
    };
    static constexpr Stroke kPlus[] = {{-1, 0, 1, 0}, {0, -1, 0, 1}};
    static constexpr Stroke kCross[] = {{-1, -1, 1, 1}, {-1, 1, 1, -1}};
    static constexpr Stroke kAsterisk[] = {{-1, 0, 1, 0}, {-0.5, 0.866, 0.5, -0.866}, {0.5, 0.866, -0.5, -0.866}};
    static constexpr std::span<const Stroke> kShapes[] = {{}, kPlus, kCross, kAsterisk};

    const PlotPoint centre = Map(at);
    // A dot is a stroke one plot unit across and down, whatever the marker size.
    if (m_symbol == 0) {
        Put(PathCommand::MoveTo, centre);
        Put(PathCommand::LineTo, {centre.x + 1, centre.y + 1});
        return EndFigure(false);
    }
    // Symbols 4 and 5 are circles. The arc's words are pushed by hand because Put would write just
    // one point after the command, so the count of figures and the box are also kept up here, by
    // EndFigure and Grow.
    if (m_symbol > 3) {
        const PlotPoint reach = m_state.transform.Turn(m_symbolSize, 0);
        const float radius = std::hypot(reach.x, reach.y);
        const PlotBox box = {centre.x - radius, centre.y - radius, centre.x + radius, centre.y + radius};
        Put(PathCommand::MoveTo, {box.x2, centre.y});
        m_words.push_back(PathCommand::ArcTo);
        for (const float value : {box.x1, box.y1, box.x2, box.y2, box.x2, centre.y, 360.0f, 5.0f, 0.0f})
            m_words.push_back(PathWord(value));
        m_box.Grow(box);
        return EndFigure(false);
    }
    for (const Stroke& stroke : kShapes[m_symbol]) {
        const double size = m_symbolSize;
        // The ends are worked out in drawing units and then mapped, so the strokes turn and scale
        // with the drawing.
        Put(PathCommand::MoveTo, m_state.transform.Map(at.x + stroke.x1 * size, at.y + stroke.y1 * size));
        Put(PathCommand::LineTo, m_state.transform.Map(at.x + stroke.x2 * size, at.y + stroke.y2 * size));
        EndFigure(false);
    }
}

void DwfRenderPass::On(const W2dMarkers& markers) {
    if (!IsDrawn() || markers.points.empty() || m_symbol < 0 || m_symbol > 5) return;
    Settle(markers.points[0]);
    Begin();
    for (const W2dPoint& point : markers.points) PutMarker(point);
    // Markers don't go through Add, because their pen has a fixed width instead of the current
    // one.
    PlotPathAttributes attributes = Attributes(kPlotStroke);
    attributes.width = kMarkerWidth;
    m_state.AddPath(kPlotStroke, attributes, m_words, m_box);
}

// Uses the points and colours from `from` to `from + count`, which must exist in both lists. The
// box is worked out first, so that a shape outside the clip makes no node and doesn't enlarge the
// page.
void DwfRenderPass::AddShaded(int shape, const W2dShadedLine& line, size_t from, size_t count) {
    m_vertices.clear();
    PlotBox box = PlotBox::Empty();
    for (size_t i = from; i < from + count; ++i) {
        const PlotPoint point = Map(line.points[i]);
        const W2dRgba& colour = line.colours[i];
        m_vertices.push_back({Rgb(colour.red, colour.green, colour.blue), point.x, point.y});
        box.Grow(point.x, point.y);
    }
    m_state.CheckMemory(m_vertices.size() * sizeof(PlotVertex));
    if (!m_state.IsInClip(box)) return;
    if (PlotShadedNode* const node = m_state.page.AddShaded(shape, m_vertices)) {
        node->box = box;
        node->pen = m_pen;
        m_state.GrowPage(box);
    }
}

void DwfRenderPass::On(const W2dShadedLine& line) {
    if (!m_visible || line.points.empty()) return;
    Settle(line.points[0]);
    AddShaded(PlotShadedNode::kLineStrip, line, 0, line.points.size());
}

void DwfRenderPass::On(const W2dShadedTriangles& triangles) {
    if (!m_visible || triangles.points.empty()) return;
    Settle(triangles.points[0]);
    // Three vertices make one node; one or two left over at the end are ignored.
    for (size_t i = 0; i + 3 <= triangles.points.size(); ++i) AddShaded(PlotShadedNode::kTriangle, triangles, i, 3);
}

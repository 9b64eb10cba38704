/*
 * Sets the mapping that both drawing back ends share and turns path commands into points, clip
 * regions or an engine path. SetMapping brings the device context and the engine's transform into
 * agreement and sets m_mapped, which CanDraw asks for. RegionOf gathers figures through
 * AddPathPoints and flattens them for SelectClipPath, while AddToEnginePath fills m_enginePath
 * step by step. A walker knows of damage only after it has gone through the path, so IsSound comes
 * after the loop.
 */
#include "drawing/targets/mdc.h"

#include <cmath>
#include <numbers>

#include "drawing/units.h"
#include "platform/gdi/stroke.h"
#include "platform/log_file.h"

namespace {

/// An arc as Bezier curves, a quarter turn each at most; it goes on from the points that are there.
void AddArc(std::vector<PathPoint>& points, const PathStep& step) {
    const double cx = (double{step.Arg(0)} + step.Arg(2)) / 2, cy = (double{step.Arg(1)} + step.Arg(3)) / 2;
    const double rx = std::abs(double{step.Arg(2)} - step.Arg(0)) / 2,
                 ry = std::abs(double{step.Arg(3)} - step.Arg(1)) / 2;
    const double startX = step.Arg(4), startY = step.Arg(5);
    // An equal start point isn't repeated; a different one is joined by a line.
    if (points.empty() || points.back().x != startX || points.back().y != startY)
        points.push_back({startX, startY, points.empty() ? kPathMove : kPathLine});
    // A flat box leaves only the start point, since the radii are divisors below.
    if (rx == 0 || ry == 0) return;
    const double sweep = std::clamp(double{step.Arg(6)}, -360.0, 360.0) * std::numbers::pi / 180;
    // The small amount taken off keeps rounding from adding a piece: 90 degrees give 1, 100 give 2
    // of 50 each, 360 give 4. A sweep of 0 still gives one, so that the division below holds.
    const int pieces = std::max(1, static_cast<int>(std::ceil(std::abs(sweep) / (std::numbers::pi / 2) - 1e-9)));
    const double turn = sweep / pieces, tangent = 4.0 / 3 * std::tan(turn / 4);
    // Dividing by the radii gives the angle on the unit circle. y is turned round here and in
    // `add`, so a positive sweep goes counter-clockwise on a page whose y grows downwards.
    double angle = std::atan2((cy - startY) / ry, (startX - cx) / rx);
    const auto add = [&](double a, double along) {
        points.push_back({cx + rx * (std::cos(a) - along * std::sin(a)), cy - ry * (std::sin(a) + along * std::cos(a)),
                          kPathBezier});
    };
    for (int i = 0; i < pieces; ++i, angle += turn) {
        add(angle, tangent);
        add(angle + turn, -tangent);
        add(angle + turn, 0);
    }
}

// Compares the polygon's area by the shoelace formula with that of its bounding box: (0,0),
// (10,0), (10,5), (0,5) sum to 100, half of which is 50, and the box has 50 too. `box` is filled
// in either case. There must be at least one corner.
bool IsUprightRectangle(std::span<const IntPoint> corners, IntRect& box) {
    double area = 0;
    box = {corners[0].x, corners[0].y, corners[0].x, corners[0].y};
    for (size_t i = 0; i < corners.size(); ++i) {
        const IntPoint a = corners[i], b = corners[(i + 1) % corners.size()];
        area += double(a.x) * b.y - double(b.x) * a.y;
        box = {std::min(box.left, a.x), std::min(box.top, a.y), std::max(box.right, a.x), std::max(box.bottom, a.y)};
    }
    const double boxArea = (double(box.right) - box.left) * (double(box.bottom) - box.top);
    return std::abs(std::abs(area) / 2 - boxArea) < 1;
}

}  // namespace

void AddPathPoints(std::vector<PathPoint>& points, const PathStep& step) {
    switch (step.command) {
        case PathCommand::LineTo:
        case PathCommand::MoveTo: {
            // A line with no point before it has nowhere to start from, so it becomes the figure's
            // move.
            const bool line = step.command == PathCommand::LineTo && !points.empty();
            points.push_back({step.Arg(0), step.Arg(1), line ? kPathLine : kPathMove});
            break;
        }
        case PathCommand::ArcTo: AddArc(points, step); break;
        case PathCommand::Bezier:
            // Point 0 is where the curve starts; if points are there already, the curve goes on
            // from the last of them instead.
            if (points.empty() && step.points > 0) points.push_back({step.Arg(0), step.Arg(1), kPathMove});
            // Each curve takes three more points: 7 points give two curves, while of 6 the last
            // two are dropped.
            for (size_t i = 1; i + 2 < step.points; i += 3)
                for (size_t k = i; k < i + 3; ++k)
                    points.push_back({step.Arg(2 * k), step.Arg(2 * k + 1), kPathBezier});
            break;
        default: break;
    }
}

AgeBitmap DescribeBitmap(DeviceBitmap& bitmap) {
    // In a bottom-up bitmap the next row down lies at a lower address, hence the negative stride.
    const auto stride = static_cast<ptrdiff_t>(bitmap.Stride());
    return {bitmap.Row(0), bitmap.IsTopDown() ? stride : -stride, 0, 0, bitmap.Height(), bitmap.Width(),
            bitmap.BitsPerPixel()};
}

int MDC::SetMapping(const MDCMapping& mapping, MDCMapping* previous) {
    const Mapping& old = GetMapping();
    // `old` refers to the live mapping, so it is copied out before the setters change it. The
    // caller gets it even when the new record is refused.
    if (previous)
        *previous = {static_cast<int32_t>(old.Mode()), old.WindowExt().cx,   old.WindowExt().cy,
                     old.WindowOrg().x,                old.WindowOrg().y,    old.ViewportExt().cx,
                     old.ViewportExt().cy,             old.ViewportOrg().x,  old.ViewportOrg().y};
    const auto mode = static_cast<MapMode>(mapping.mapMode);
    // Stays false on the early returns, so CanDraw then refuses every path.
    m_mapped = false;
    if (mode != MapMode::Text && mode != MapMode::Isotropic && mode != MapMode::Anisotropic) return 0;
    if (mapping.windowExtX == 0 || mapping.windowExtY == 0 || mapping.viewportExtX == 0 || mapping.viewportExtY == 0)
        return 0;
    SetMapMode(mode);
    SetWindowExt(mapping.windowExtX, mapping.windowExtY);
    SetWindowOrg(mapping.windowOrgX, mapping.windowOrgY);
    SetViewportExt(mapping.viewportExtX, mapping.viewportExtY);
    SetViewportOrg(mapping.viewportOrgX, mapping.viewportOrgY);

    // The extent is read back and measured through the context, so the engine gets what the
    // context made of the record.
    const IntSize window = GetMapping().WindowExt(), device = LPtoDP(window);
    const auto fixed = [](int x, int y) { return AgePoint{x * kAgeOne, y * kAgeOne}; };
    m_mapped = AgeSetMapping({fixed(mapping.windowOrgX, mapping.windowOrgY),
                              fixed(mapping.viewportOrgX, mapping.viewportOrgY), fixed(window.cx, window.cy),
                              fixed(device.cx, device.cy)},
                             m_context);
    // Lines and texts of the context then lie exactly where the engine's transform puts its paths.
    const auto extent = [](AgeFixed scale, int size) {
        return RoundToInt(static_cast<double>(scale) / kAgeFactorOne * size);
    };
    // Has to follow AgeSetMapping, whose transform it reads.
    SetViewportExt(extent(m_context.transform.m00, window.cx), extent(m_context.transform.m11, window.cy));
    return m_mapped;
}

int MDC::RenderStroke(const MarkerAttributes& attributes, MDCPath path) {
    if (attributes.fillType == kFillSolid) return StrokePath(attributes, path);
    MarkerAttributes stroke = attributes;
    stroke.fillType = kFillSolid;
    return StrokePath(stroke, path);
}

// Each figure is turned into pixels at its end command; points after the last end command add
// nothing. The walker's fault isn't looked at here, so MDCGDI::FillPath walks the path once before
// it calls this.
DeviceRegion MDC::RegionOf(MDCPath path, FillRule rule, const ToPixel& toPixel, bool& isRectangle) const {
    isRectangle = false;
    std::vector<PathPoint> figure;
    std::vector<IntPoint> points;
    std::vector<int> counts;
    PathWalker walker(path);
    for (PathStep step; walker.Next(step);) {
        if (step.command < PathCommand::EndFigure) {
            AddPathPoints(figure, step);
            // A move inside a figure becomes a line, so that the figure stays one outline.
            if (step.command == PathCommand::MoveTo && figure.size() > 1) figure.back().type = kPathLine;
            continue;
        }
        const size_t first = points.size();
        for (const FlatFigure& flat : FlattenPath(figure))
            for (const RealPoint p : flat.points) points.push_back(toPixel(p.x, p.y));
        figure.clear();
        // Fewer than three points enclose nothing; they are taken out again so that `points` and
        // `counts` stay in step.
        if (points.size() - first > 2) counts.push_back(static_cast<int>(points.size() - first));
        else points.resize(first);
    }
    if (counts.empty()) return {};
    IntRect box;
    if ((counts[0] == 4 && counts.size() == 1) || counts[0] == 5)
        isRectangle = IsUprightRectangle(std::span(points).first(static_cast<size_t>(counts[0])), box);
    if (isRectangle) return DeviceRegion(box);
    const BitmapPtr& bitmap = GetCurrentBitmap();
    return DeviceRegion::PolyPolygon(points, counts, rule,
                                     bitmap ? IntRect{0, 0, bitmap->Width(), bitmap->Height()} : IntRect{});
}

int MDC::SelectClipPath(const MarkerAttributes& attributes, MDCPath path, CombineMode mode) {
    bool isRectangle = false;
    const auto toPixel = [this](double x, double y) { return LPtoDP(IntPoint{RoundToInt(x), RoundToInt(y)}); };
    DeviceRegion region =
        RegionOf(path, attributes.winding ? FillRule::Winding : FillRule::Alternate, toPixel, isRectangle);
    if (isRectangle) region = GrownClipRectangle(region);
    CombineClipRgn(region, mode);
    return 1;
}

DeviceRegion MDC::GrownClipRectangle(const DeviceRegion& rectangle) {
    const IntRect box = rectangle.GetRgnBox();
    return DeviceRegion(IntRect{box.left - 2, box.top - 2, box.right + 2, box.bottom + 2});
}

bool MDC::IsSound(const char* module, const char* operation, MDCPath path, const PathWalker& walker) {
    if (walker.Fault() == PathFault::None) return true;
    if (walker.Fault() == PathFault::UnknownCommand)
        TraceLog("DV_ABORT in %s: %s", module, PathCommandError(operation, path, walker.Position()).c_str());
    else
        TraceLog("Error: %s entered with a path that is cut off.", operation);
    return false;
}

void MDC::AddToEnginePath(const PathStep& step, bool closeAll) {
    constexpr double kRadians = std::numbers::pi / 180;
    switch (step.command) {
        case PathCommand::LineTo: m_enginePath.LineTo(step.Arg(0), step.Arg(1)); break;
        case PathCommand::MoveTo: m_enginePath.MoveTo(step.Arg(0), step.Arg(1)); break;
        case PathCommand::ArcTo:
            // Angles go from degrees to radians. The last argument is scaled to device size,
            // without sign because the mapping may mirror x.
            m_enginePath.ArcTo(step.Arg(0), step.Arg(1), step.Arg(2), step.Arg(3), step.Arg(4), step.Arg(5),
                               step.Arg(6) * kRadians, step.Arg(7) * kRadians,
                               std::abs(step.Arg(8) * static_cast<double>(m_context.transform.m00) / kAgeFactorOne));
            break;
        case PathCommand::Bezier:
            m_coordinates.resize(size_t{2} * step.points);
            for (size_t i = 0; i < m_coordinates.size(); ++i) m_coordinates[i] = step.Arg(i);
            m_enginePath.Bezier(m_coordinates);
            break;
        default:
            // Fills pass closeAll, since an area needs a closed outline; strokes leave a figure
            // open unless its command closes it.
            if (closeAll || step.command == PathCommand::CloseFigure) m_enginePath.CloseFigure();
            else m_enginePath.EndFigure();
    }
}

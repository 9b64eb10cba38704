#pragma once

#include <functional>
#include <optional>

#include "drawing/engine/age_context.h"
#include "drawing/halftones.h"
#include "drawing/marker_attributes.h"
#include "drawing/path.h"
#include "platform/gdi/device_context.h"
#include "platform/rounding.h"

/// The drawing target of the whole system: readers set the mapping from a page window and then hand over every path
/// with its attributes; texts and images go through the same device context. The two back ends are MDCGDI (colour and
/// grey) and MDCAGE (one bit).
///
/// Order of use: Attach a context that holds the target bitmap (or SelectBitmap), PrepareTarget, SetMapping, then any
/// number of paths. All state belongs to the target, so different targets may draw at the same time on different
/// threads.
///
/// The attributes' clip rectangle holds only while `clipValid` is set, on both back ends: a path's own box would cut
/// off half the width of its outermost lines, so renderers give the window in which the path shows.
class MDC : public DeviceContext {
public:
    /// Looks at the selected bitmap. 0 when there is none that this back end can draw on.
    virtual int PrepareTarget() = 0;

    using DeviceContext::SetMapping;
    /// Applies the record to the context, in its order, and tells what was in force before. 0 for an extent of 0; then
    /// paths aren't drawn until another mapping is set.
    int SetMapping(const MDCMapping& mapping, MDCMapping* previous = nullptr);
    /// The device pixel of a logical point.
    virtual IntPoint MapPoint(float x, float y) const = 0;

    /// Which patterns stand for colours while the attributes ask for halftones.
    void SetHalftone(const HalftoneSelection& halftone) { m_halftone = halftone; }

    using DeviceContext::FillPath;
    using DeviceContext::StrokePath;
    /// Non-zero on success; 0 for a path without figures and for a damaged one, which is told in the log. The path is
    /// left as it is.
    virtual int FillPath(const MarkerAttributes& attributes, MDCPath path) = 0;
    virtual int StrokePath(const MarkerAttributes& attributes, MDCPath path) = 0;
    int RenderFill(const MarkerAttributes& attributes, MDCPath path) { return FillPath(attributes, path); }
    /// A stroke whatever the record's fill type is.
    int RenderStroke(const MarkerAttributes& attributes, MDCPath path);

    using DeviceContext::SelectClipPath;
    /// Makes the inside of the path the clip region, by the record's winding rule. An upright rectangle becomes two
    /// pixels larger on every side. Always 1.
    int SelectClipPath(const MarkerAttributes& attributes, MDCPath path, CombineMode mode = CombineMode::Copy);
    using DeviceContext::PathToRegion;
    /// The inside of the path in device pixels, for targets that clip by masks. 1 for an upright rectangle (again two
    /// pixels larger), else 0. MDCGDI clips by itself: it gives 1 and no region.
    virtual int PathToRegion(MDCPath path, std::optional<DeviceRegion>& region) = 0;

    /// The result of the last fill or stroke by the engine.
    AgeResult LastResult() const { return m_lastResult; }

protected:
    MDC() = default;
    using ToPixel = std::function<IntPoint(double x, double y)>;
    /// The inside of a path; tells whether it is an upright rectangle.
    DeviceRegion RegionOf(MDCPath path, FillRule rule, const ToPixel& toPixel, bool& isRectangle) const;
    static DeviceRegion GrownClipRectangle(const DeviceRegion& rectangle);
    /// Writes a damaged path to the log; true for a sound one. The walker has gone through it.
    static bool IsSound(const char* module, const char* operation, MDCPath path, const PathWalker& walker);
    /// True when there is something to draw, and a mapping for it.
    bool CanDraw(MDCPath path) const { return m_mapped && !path.empty() && path[0] != 0; }
    /// Adds the command to the engine path. A positive sweep turns counter-clockwise on the page.
    void AddToEnginePath(const PathStep& step, bool closeAll);

    AgeContext m_context;  // MDCGDI uses its transform only
    AgePathBuilder m_enginePath;
    std::vector<double> m_coordinates;
    HalftoneSelection m_halftone;
    AgeResult m_lastResult = AGE_SUCCESS;
    bool m_mapped = true;
};

/// Adds a command in the coding of PolyDraw; the first point of a figure starts it. Ends of figures add nothing.
void AddPathPoints(std::vector<PathPoint>& points, const PathStep& step);

/// Gives the lines of a path one after another in `points`, whose last one closes the figure where the path says so;
/// `draw` is told whether there are curves among them, and may change them.
template <class Draw>
void WalkStrokes(PathWalker& walker, std::vector<PathPoint>& points, Draw draw) {
    bool curved = false, innerMoves = false;
    PathPoint start;
    points.clear();
    for (PathStep step; walker.Next(step);) {
        const bool closes = step.command == PathCommand::CloseFigure;
        if (step.command < PathCommand::EndFigure) {
            if (step.command == PathCommand::MoveTo && !points.empty()) {
                draw(curved);
                points.clear();
                innerMoves = true;
            }
            AddPathPoints(points, step);
            if (!innerMoves && !points.empty()) start = points.front();
            curved |= step.command > PathCommand::MoveTo;
            continue;
        }
        if (closes && innerMoves && points.size() > 1)
            points.push_back({start.x, start.y, kPathLine});
        else if (closes && points.size() > 2)
            points.back().type |= kPathClose;
        draw(curved);
        points.clear();
        curved = innerMoves = false;
    }
}

/// The bitmap as the engine sees it: row 0 is the top one. The bitmap must outlive the description.
AgeBitmap DescribeBitmap(DeviceBitmap& bitmap);

/*
 * Draws paths through the device context, with the engine's help for fills. StrokePath selects a
 * pen and lets WalkStrokes hand each line to DrawGdiFigure, which passes it to DrawAdaptive when
 * dashes are to fit the segments. FillPath either collects the engine's runs into a region for a
 * brush, or clips to the path and draws hatch lines with a pen. m_points holds the current line of
 * a stroke and is changed while drawing; PenFor keeps its pen in m_pen, which the figure methods
 * read, so it has to run first.
 */
#include "drawing/targets/mdcgdi.h"

#include <cmath>

#include "drawing/targets/line_patterns.h"

/// Limits drawing to the attributes' clip rectangle and a pixel around it.
class MDCGDI::ClipGuard {
public:
    ClipGuard(MDCGDI& target, const MarkerAttributes& attributes) : m_target(target) {
        if (!attributes.clipValid) return;
        const MarkerRect& c = attributes.clip;
        const IntRect box = target.LPtoDP(IntRect{c.left, c.top, c.right, c.bottom}).Normalized();
        m_state = target.SaveDC();
        // Right and bottom are exclusive, hence one more there: corners at pixels 10 and 20 let 9
        // to 21 through.
        target.CombineClipRgn(DeviceRegion(IntRect{box.left - 1, box.top - 1, box.right + 2, box.bottom + 2}),
                              CombineMode::And);
    }
    ~ClipGuard() {
        if (m_state) m_target.RestoreDC(m_state);
    }
    ClipGuard(const ClipGuard&) = delete;
    ClipGuard& operator=(const ClipGuard&) = delete;

private:
    MDCGDI& m_target;
    int m_state = 0;
};

namespace {

/// Collects the runs of a fill; those that touch become one.
class SpanCollector final : public AgeSpanFiller {
public:
    SpanCollector(const DeviceBitmap& bitmap, std::vector<IntRect>& spans)
        : m_bounds{.bottom = bitmap.Height(), .right = bitmap.Width()}, m_spans(spans) {
        m_spans.clear();
    }
    AgeRect Bounds() const override { return m_bounds; }
    // Both ends of a run are included, but the right edge of a rectangle isn't: 2 to 5 is kept as
    // 2 to 6, and a run from 6 to 9 on the same row extends it to 10. Only the last rectangle is
    // compared, so runs have to come row by row, from left to right.
    void Span(int32_t x0, int32_t x1, int32_t y) override {
        x0 = std::max(x0, 0);
        x1 = std::min(x1, m_bounds.right - 1);
        if (x0 > x1) return;
        if (!m_spans.empty() && m_spans.back().top == y && m_spans.back().right >= x0)
            m_spans.back().right = std::max(m_spans.back().right, x1 + 1);
        else
            m_spans.push_back({x0, y, x1 + 1, y + 1});
    }

private:
    AgeRect m_bounds;
    std::vector<IntRect>& m_spans;
};

}  // namespace

IntPoint MDCGDI::MapPoint(float x, float y) const {
    // Fractions are cut off towards 0 before mapping: 2.9 becomes 2 and -2.9 becomes -2.
    const auto whole = [](float v) { return RoundToInt(std::trunc(v)); };
    return LPtoDP(IntPoint{whole(x), whole(y)});
}

int MDCGDI::PathToRegion(MDCPath, std::optional<DeviceRegion>& region) {
    region.reset();
    return 1;
}

// A pixel's width in logical units; at least 1, as the whole number can come out as 0 where a unit
// covers several pixels.
double MDCGDI::PixelLength() const { return std::max(1, std::abs(DPtoLP(IntSize{1, 1}).cx)); }

/// Null for colour, black and white.
const HalftonePattern* MDCGDI::PatternOf(const MarkerAttributes& a) const {
    if (a.colourTarget) return nullptr;
    if (a.luminanceHalftone) return &m_halftone.ForLuminance(ColourLuminance(a.colour));
    return a.greyLevel > 0 ? &m_halftone.ForGreyLevel(a.greyLevel, a.colour) : nullptr;
}

DeviceBrush MDCGDI::MakeGdiBrush(const MarkerAttributes& a) const {
    if (const HalftonePattern* pattern = PatternOf(a)) return DeviceBrush::Pattern(*pattern);
    // Without colour, white stays white and everything else turns black.
    const ColorRef colour = a.colourTarget || (a.colour & kWhite) == kWhite ? a.colour & kWhite : kBlack;
    if (a.fillType != kFillShade) return DeviceBrush::Solid(colour);
    return DeviceBrush::Solid(ShadeOf(colour, a.hatchSpacing));
}

DevicePen MDCGDI::MakeGdiPen(const MarkerAttributes& a, double figureLength) const {
    MarkerAttributes plain = a;
    // Otherwise the ink of an outline would take on the percentage of a shade.
    plain.fillType = kFillSolid;
    DevicePen pen{.width = std::abs(a.width), .ink = MakeGdiBrush(plain)};
    if (IsDotted(a)) return pen;
    const uint32_t cap = a.lineEnd & 0x0F00, join = a.lineJoin & 0xF000;
    pen.cap = cap == kEndSquare || cap == kEndFlat ? static_cast<PenCap>(cap) : PenCap::Round;
    pen.join = join == kJoinRound || join == kJoinMiter ? static_cast<PenJoin>(join) : PenJoin::Bevel;
    const int count = std::min(a.dashCount, MarkerAttributes::kMaxDashes);
    if (!(a.style & 7) || count < 1) return pen;
    // A segment of 230 with a pattern of 100 holds 2.3 repeats; they are brought to 3, and the
    // dashes shrink to about 0.77. A figure length of 0 leaves them alone.
    const double scale = figureLength > 0 ? AdaptiveScale(figureLength / std::max(1.0, DashSum(a))) : 1;
    pen.style = PenStyle::User;
    for (int i = 0; i < count; ++i) {
        int dash = RoundToInt(std::max(0, a.dashes[static_cast<size_t>(i)]) * scale);
        // Or nothing would be seen of it.
        if (i % 2 == 0 && pen.cap == PenCap::Flat) dash = std::max(dash, static_cast<int>(PixelLength()));
        pen.dashes.push_back(dash);
    }
    // With an odd count dashes and gaps would swap roles from one repeat to the next.
    if (count % 2) pen.dashes.push_back(0);
    return pen;
}

const DevicePen& MDCGDI::PenFor(const MarkerAttributes& attributes) {
    MarkerAttributes wanted = attributes;  // without what changes from path to path
    // MakeGdiPen reads none of these, so a difference in them must not cost a new pen.
    wanted.clip = wanted.hatchBox = {};
    wanted.hatchAnchorX = wanted.hatchAnchorY = 0;
    // The halftone goes into the ink and the pixel length into the shortest dash, so a change of
    // either needs a new pen.
    if (!m_penValid || wanted != m_penAttributes || m_halftone != m_penHalftone || m_penPixel != PixelLength()) {
        m_pen = MakeGdiPen(attributes);
        m_penAttributes = wanted;
        m_penHalftone = m_halftone;
        m_penPixel = PixelLength();
        m_penValid = true;
    }
    return m_pen;
}

int MDCGDI::StrokePath(const MarkerAttributes& attributes, MDCPath path) {
    if (!CanDraw(path)) return 0;
    const ClipGuard guard(*this, attributes);
    SetROP2(attributes.rop2);
    SetMiterLimit(attributes.miterLimit);
    DevicePen previous = SelectPen(PenFor(attributes));

    bool done = true;
    PathWalker walker(path);
    // `&=` doesn't short-circuit, so the figures after a failed one are still drawn.
    WalkStrokes(walker, m_points, [&](bool curved) { done &= DrawGdiFigure(attributes, curved); });
    SelectPen(std::move(previous));
    return IsSound("mdcgdi", "StrokePath", path, walker) && done;
}

bool MDCGDI::DrawGdiFigure(const MarkerAttributes& a, bool curved) {
    if (m_points.size() < 2 && !IsDotted(a)) return true;
    const double pixel = PixelLength();
    if (IsDotted(a)) {
        // A pen wider than a pixel gets a line of no length and makes the dot by its own width; a
        // thinner one gets a line one pixel long.
        const double size = a.width * std::abs(GetMapping().ScaleX()) > 1 ? 0 : pixel;
        bool done = true;
        for (const PathPoint& p : m_points) {
            const PathPoint dot[] = {{p.x, p.y, kPathMove}, {p.x + size, p.y + size, kPathLine}};
            done &= PolyDraw(dot);
        }
        return done;
    }
    // Two equal points would make a line of no length, so it is stretched by a pixel each way.
    if (m_points.size() == 2 && m_points[0].x == m_points[1].x && m_points[0].y == m_points[1].y) {
        m_points[1].x += pixel;
        m_points[1].y += pixel;
    }
    if (a.lineType < 0 && !curved && m_pen.style == PenStyle::User) return DrawAdaptive(a);
    return PolyDraw(m_points);
}

/// Whole repeats of the pattern on every segment.
bool MDCGDI::DrawAdaptive(const MarkerAttributes& a) {
    // The figure is drawn in runs, and a closing flag would lead back to the start of the last run
    // only; an explicit point takes its place.
    if (m_points.back().type & kPathClose) {
        m_points.back().type = kPathLine;
        m_points.push_back({m_points[0].x, m_points[0].y, kPathLine});
    }
    bool done = true;
    // No length lies within 10 of this, so the first segment gets its own pen.
    double fitted = -100;
    size_t first = 0;  // where the run begins that is drawn with the present pen
    const auto draw = [&](size_t end) {
        if (end - first < 2) return;
        m_points[first].type = kPathMove;
        done &= PolyDraw(std::span(m_points).subspan(first, end - first));
    };
    // Segments within 10 of the length the pen was made for share it. With lengths 100, 105 and
    // 300, points 0 to 2 are drawn with the first pen and points 2 to 3 with the second; both runs
    // hold the corner between them.
    for (size_t i = 1; i < m_points.size(); ++i) {
        const double length = std::hypot(m_points[i].x - m_points[i - 1].x, m_points[i].y - m_points[i - 1].y);
        if (std::abs(length - fitted) <= 10) continue;
        draw(i);
        first = i - 1;
        fitted = length;
        SelectPen(MakeGdiPen(a, length));
    }
    draw(m_points.size());
    // The next figure of the path expects the common pen.
    SelectPen(m_pen);
    return done;
}

int MDCGDI::FillPath(const MarkerAttributes& attributes, MDCPath path) {
    if (!CanDraw(path) || !GetCurrentBitmap()) return 0;
    const ClipGuard guard(*this, attributes);
    if (attributes.fillType != kFillHatch && attributes.fillType != kFillCrossHatch)
        return FillSpans(attributes, path, MakeGdiBrush(attributes));

    PathWalker walker(path);
    // Goes through the path only to learn of a fault before anything is clipped or drawn.
    for (PathStep step; walker.Next(step);) {}
    if (!IsSound("mdcgdi", "FillPath", path, walker)) return 0;
    const int state = SaveDC();
    bool isRectangle = false;
    const auto toPixel = [this](double x, double y) { return LPtoDP(IntPoint{RoundToInt(x), RoundToInt(y)}); };
    CombineClipRgn(RegionOf(path, attributes.winding ? FillRule::Winding : FillRule::Alternate, toPixel, isRectangle),
                   CombineMode::And);
    SetROP2(attributes.rop2);
    SetMiterLimit(attributes.miterLimit);
    SelectPen(PenFor(attributes));
    // Needs the clip region from above, as the lines are chosen by the clip box.
    DrawGdiHatch(attributes, attributes.hatchAngle);
    if (attributes.fillType == kFillCrossHatch) DrawGdiHatch(attributes, attributes.hatchAngle + 90.0);
    RestoreDC(state);
    return 1;
}

bool MDCGDI::FillSpans(const MarkerAttributes& attributes, MDCPath path, const DeviceBrush& brush) {
    m_enginePath.Clear();
    PathWalker walker(path);
    for (PathStep step; walker.Next(step);) AddToEnginePath(step, true);
    if (!IsSound("mdcgdi", "FillPath", path, walker)) return false;
    SpanCollector spans(*GetCurrentBitmap(), m_spans);
    m_lastResult =
        m_enginePath.Finite() ? AgeFlattenPath(m_enginePath.Path(), m_context, m_flat) : AGE_PATH_HAS_BAD_COMMAND;
    if (m_lastResult == AGE_SUCCESS)
        m_lastResult = FillPolygonPath(m_flat, spans, attributes.winding ? kFillNonzero : kFillEvenOdd, nullptr,
                                       m_context.work.fill);
    SetROP2(attributes.rop2);
    const bool done = m_lastResult == AGE_SUCCESS && FillRgn(DeviceRegion::FromSortedRects(m_spans), brush);
    // The guard saves no state without a clip rectangle, so the operation is set back here, after
    // a failure too.
    SetROP2(kRop2CopyPen);
    return done;
}

void MDCGDI::DrawGdiHatch(const MarkerAttributes& a, double degrees) {
    const IntRect clip = GetClipBox();
    // A line whose middle lies outside the clip box can still reach into it by half its width, so
    // the box grows before lines are chosen.
    const double pixel = PixelLength(), reach = std::abs(a.width) + 2 * pixel;
    const auto whole = [](int v) { return static_cast<float>(v); };
    const PlotBox visible{whole(clip.left), whole(clip.top), whole(clip.right), whole(clip.bottom)};
    // Lines closer than the pixels make a solid area anyway.
    ForEachHatchLine(a, degrees, visible.Inflated(static_cast<float>(reach)), pixel / 2,
                     [this](const PathPoint& from, const PathPoint& to) {
                         const PathPoint line[] = {from, to};
                         PolyDraw(line);
                     });
}

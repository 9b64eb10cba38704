/*
 * Chooses how a flattened path is stroked or filled. DoStrokePath limits the pen, replaces the
 * path by its dashes if there are any, and goes on to one-pixel lines, the thick pen or a filled
 * outline, depending on width, raster operation and clip rectangle. DoFillPath fills directly or
 * makes hatch lines, which go through DoStrokePath in turn. The stages leave their paths in
 * separate members of the caller's workspace, because a later stage still reads what an earlier
 * one wrote.
 */
#include "drawing/engine/age_stroke.h"

#include <cstdio>
#include <optional>

#include "drawing/engine/age_lines.h"
#include "drawing/engine/age_thick.h"

namespace {

constexpr AgeFixed kThinnest = 9830;           // 1.2 pixels: up to here one-pixel lines will do
constexpr AgeFixed kWidestThickPen = 96256;    // 11.75 pixels
constexpr int kSegmentsPerPiece = 500;
constexpr AgeFixed kWidestPen = kAgeOne << 15;  // pens wider than the widest sheets are nobody's

/// Hatch lines and dashes that a very wide pen smears together needn't be drawn one by one.
AgeFixed LeastSpacing(AgeFixed penWidth) { return std::max(kAgeOne, std::min(penWidth, kWidestPen) / 64); }
// A pen 1024 pixels wide gives 16 pixels for hatch lines and 4 for dashes. Up to 64 and 256 pixels
// of width the lower limit of one pixel holds.
AgeFixed ShortestDash(AgeFixed penWidth) { return std::max(kAgeOne, std::min(penWidth, kWidestPen) / 256); }

/// The painter's bounds with room for a pen at their edge.
AgeRect Reach(const AgeRect& bounds, const AgeEnvelope& pen) {
    // Limited before the product and again after it, so the room is at most 32772 pixels and fits
    // 32 bits.
    AgeFixed width = std::clamp<AgeFixed>(pen.width, 0, kWidestPen);
    if (pen.lineJoin == 2 || pen.lineJoin == 5)  // their tips go farther
        width = std::max(width, FixedProduct(width, std::clamp<AgeFixed>(pen.miterLimit, 0, kWidestPen)));
    const auto room = static_cast<int32_t>((std::clamp<AgeFixed>(width, 0, kWidestPen) >> kAgeFractionBits) + 4);
    return {bounds.top - room, bounds.left - room, bounds.bottom + room, bounds.right + room};
}

AgeResult FillOutline(AgePathView path, const AgeEnvelope& pen, const AgeSurface& surface, const AgePainter& painter,
                      AgeWorkspace& work) {
    // `path` must not be a view of work.outline, which receives the result.
    const AgeResult result = DoLineEnvelope(path, pen, work.outline);
    if (result != AGE_SUCCESS) return result;
    AgeBitmapSpanFiller filler(painter);
    return FillPolygonPath(work.outline, filler, kFillNonzero, surface.clipRectangle, work.fill);
}

/// Outlines that are cut to a clip rectangle are made in pieces: one per figure, long runs of dashes in several.
AgeResult StrokeInPieces(AgePathView path, const AgeEnvelope& pen, const AgeSurface& surface,
                         const AgePainter& painter, AgeWorkspace& work) {
    AgePathReader reader(path, "DoLineEnvelope", AgePathReader::FlatOnlyHexOffset);
    AgeResult result = AGE_SUCCESS;
    size_t start = 1;
    int segments = 0;
    // Copies the words from `start` to `end` behind a figure count of 1. A cut within a figure
    // lacks its end command, which `unfinished` adds.
    const auto draw = [&](size_t end, bool unfinished) {
        work.piece.assign(1, 1);
        work.piece.insert(work.piece.end(), path.begin() + static_cast<ptrdiff_t>(start),
                          path.begin() + static_cast<ptrdiff_t>(end));
        if (unfinished) work.piece.push_back(AgeEndFigure);
        const AgeResult piece = FillOutline(work.piece, pen, surface, painter, work);
        // The first failure is kept, but the remaining pieces are still drawn.
        if (result == AGE_SUCCESS) result = piece;
        start = end;
        // After a cut, the MoveTo at which it was made already belongs to the next piece and
        // counts as its first command.
        segments = 1;
    };
    // A figure that is closed needs its first point until its end.
    std::optional<bool> open;
    const auto endsOpen = [&] {
        // A copy of the reader looks ahead, so the walk itself stays where it is. A path that
        // breaks off before the figure's end counts as not open.
        AgePathReader ahead = reader;
        while (ahead.Next())
            if (ahead.Command() >= AgeEndFigure) return ahead.Command() == AgeEndFigure;
        return false;
    };
    while (reader.Next()) {
        if (reader.Command() >= AgeEndFigure) {
            draw(reader.End(), false);
            open.reset();
        } else if (reader.Command() == AgeMoveTo && segments > kSegmentsPerPiece) {
            // Asked at most once per figure, since looking ahead walks to its end. In a path's
            // first figure, made of plain dashes with two commands each, the cut comes at the
            // 252nd MoveTo, after 502 commands.
            if (!open) open = endsOpen();
            // A closed figure is not cut; it is drawn whole at its end.
            if (*open) draw(reader.Offset(), true);
            else segments = 1;
        } else {
            ++segments;
        }
    }
    // A fault in the path itself goes before a failure of a piece.
    return reader.Result() != AGE_SUCCESS ? reader.Result() : result;
}

/// The figures of a path for hatching; figures of fewer than three points have no inside.
AgeResult CollectFigures(AgePathView path, AgeFigures& figures, size_t& lastCommand) {
    AgePathReader reader(path, "DoFillPath");
    std::vector<AgePoint> figure;
    while (reader.Next()) {
        lastCommand = reader.Offset();
        // MoveTo adds a point just as LineTo does, so a move within a figure becomes one of its
        // corners.
        if (reader.Command() <= AgeMoveTo) {
            figure.push_back(reader.Point());
            continue;
        }
        size_t points = figure.size();
        // The closing point is counted but not stored. A, B, C closed and A, B, C, A closed both
        // count 4; A, B closed counts 3 and is kept.
        if (points > 0 && reader.Command() == AgeCloseFigure && !AgeNear(figure.front(), figure.back(), kAgeEpsilon))
            ++points;  // the closing point
        if (points >= 3) figures.push_back(std::move(figure));
        // A vector that was moved from has no certain content, so it is cleared before the next
        // figure.
        figure.clear();
    }
    return reader.Result();
}

/// The pixels of an area within the painter's bounds.
class AreaCollector final : public AgeSpanFiller {
public:
    explicit AreaCollector(const AgeRect& bounds) : m_bounds(bounds) {}
    AgeRect Bounds() const override { return m_bounds; }
    void Span(int32_t x0, int32_t x1, int32_t y) override {
        // x1 is the last column of the span, hence + 1: columns 3 to 7 become [3, 8). Spans must
        // come row by row and from left to right, as RegionAddRect needs it.
        x0 = std::max(x0, m_bounds.left), x1 = std::min(x1 + 1, m_bounds.right);
        if (x0 < x1) RegionAddRect(area, y, x0, y + 1, x1);
    }
    // Without a single span this stays without rectangles, which an AgePainter takes as nothing
    // open; a null region would open everything.
    AgeRegion area;

private:
    const AgeRect m_bounds;
};

std::vector<AgePoint> BoxAround(const AgeFigures& figures, AgeFixed margin) {
    // Needs a first figure with a point. The caller tests for figures, and CollectFigures stores
    // none without points.
    AgePoint low = figures[0][0], high = low;
    for (const auto& figure : figures)
        for (const AgePoint p : figure) {
            low = {std::min(low.x, p.x), std::min(low.y, p.y)};
            high = {std::max(high.x, p.x), std::max(high.y, p.y)};
        }
    low = {low.x - margin, low.y - margin}, high = {high.x + margin, high.y + margin};
    return {low, {high.x, low.y}, high, {low.x, high.y}};
}

AgeResult DrawHatched(AgePathView path, const AgeFillState& state, AgeWorkspace& work) {
    const AgeSurface& surface = state.stroke.surface;
    AgeFigures figures;
    size_t lastCommand = 0;
    const AgeResult collected = CollectFigures(path, figures, lastCommand);
    if (collected != AGE_SUCCESS) return collected;
    // Tested before the rule is reduced to a yes or no for HatchingPolygon, where an unknown one
    // would pass as even-odd.
    if (state.fillRule != kFillEvenOdd && state.fillRule != kFillNonzero) {
        std::printf("\nError: DoFillPath entered with an unknown fill style: 0x%02x at offset %02x.\n\n",
                    static_cast<unsigned>(state.fillRule), static_cast<unsigned>(lastCommand * 4));
        return AGE_BAD_FILL_STYLE;
    }
    // A dash pattern that runs on needs the lines before the first visible one, too.
    const AgeDashes& dashes = *state.stroke.dashes;
    const bool everyLine = !dashes.lengths.empty() && !dashes.fitted;
    AgeEnvelope pen = *state.stroke.pen;
    pen.lineJoin = 0;  // hatch lines have no corners
    const AgeRect visible = Reach(surface.bitmap.Place(), pen);
    // Thin lines are cut to the figures as geometry. Wide ones are cut by pixels further down, so
    // undashed lines with anchored hatches may run through a box one pen width larger than the
    // figures.
    const bool wide = pen.width > kThinnest;
    // Wide lines are cut at the outline, not before it.
    if (wide && !figures.empty() && dashes.lengths.empty() &&
        std::ranges::all_of(state.hatches, [](const AgeHatch& hatch) { return hatch.anchor.has_value(); }))
        figures = {BoxAround(figures, std::min(pen.width, kWidestPen))};
    if (!HatchingPolygon(figures, state.fillRule == kFillNonzero, state.hatches, visible, everyLine,
                         work.hatchLines, LeastSpacing(pen.width))) {
        std::fputs("\nHatchingPolygon returned FALSE.\n\n", stdout);
        return AGE_SYSTEM_ERROR;
    }
    // These lines already end at the outline; the surface's own clipping is enough.
    if (!wide) return DoStrokePath(work.hatchLines, {surface, &pen, &dashes}, work);
    AreaCollector inside(surface.bitmap.Place());
    // Fills the original path, not the box that may have taken the place of `figures`. The clip
    // rectangle is left out here and still applies when the lines are stroked.
    const AgeResult filled = FillPolygonPath(path, inside, state.fillRule, nullptr, work.fill);
    if (filled != AGE_SUCCESS) return filled;
    if (surface.clipRegion != nullptr) inside.area = RegionCombine(inside.area, *surface.clipRegion, kRegionAnd);
    AgeSurface cut = surface;
    // `cut` points into `inside`, which therefore has to live until the stroke is done.
    cut.clipRegion = &inside.area;
    return DoStrokePath(work.hatchLines, {cut, &pen, &dashes}, work);
}

}  // namespace

AgeResult DoStrokePath(AgePathView path, const AgeStrokeState& state, AgeWorkspace& work) {
    const AgeSurface& surface = state.surface;
    const AgePainter painter(surface.bitmap, surface.clipRegion, *surface.tile, surface.rasterOperation);
    AgeEnvelope pen = *state.pen;
    // A negative width becomes 0, and the upper limit holds for all branches below.
    pen.width = std::clamp<AgeFixed>(pen.width, 0, kWidestPen);
    if (!state.dashes->lengths.empty()) {
        const AgeResult result =
            DoDashPath(path, *state.dashes, Reach(painter.Bounds(), pen), work.dashed, ShortestDash(pen.width));
        if (result != AGE_SUCCESS) return result;
        // From here `path` is a view of work.dashed, so no later stage may change that member.
        path = work.dashed;
    }
    const int32_t operation = surface.rasterOperation;
    if (surface.clipRectangle != nullptr) {
        // A line of width 0 has no area, so its outline would have nothing to fill.
        if (pen.width == 0) pen.width = kAgeOne;
        return StrokeInPieces(path, pen, surface, painter, work);
    }
    // Slanted one-pixel lines copy the tile's bits whatever the operation, so only copy may go
    // this way.
    if (pen.width <= kThinnest && operation == kRopCopy) return DoDrawPath(path, painter);
    // Masking, copying and merging give the same pixel when applied twice; other operations go to
    // the outline. Merge with width 0 is drawn 1.2 pixels wide here, while copy with 12 pixels is
    // too wide and is filled as an outline.
    if (pen.width <= kWidestThickPen && (operation == kRopMask || operation == kRopCopy || operation == kRopMerge))
        return DoDrawThickPath(path, painter, std::max(pen.width, kThinnest));
    return FillOutline(path, pen, surface, painter, work);
}

AgeResult DoFillPath(AgePathView path, const AgeFillState& state, AgeWorkspace& work) {
    const AgeSurface& surface = state.stroke.surface;
    switch (state.fillMode) {
        case 0: {
            const AgePainter painter(surface.bitmap, surface.clipRegion, *surface.tile, surface.rasterOperation);
            AgeBitmapSpanFiller filler(painter);
            return FillPolygonPath(path, filler, state.fillRule, surface.clipRectangle, work.fill);
        }
        // Both modes leave the bitmap untouched and count as success, without a look at the path.
        case 1:
        case 2: return AGE_SUCCESS;
        case 3: return DrawHatched(path, state, work);
        default:
            std::printf("\nError: DoFillPath entered with an unknown fill mode: 0x%02x.\n\n",
                        static_cast<unsigned>(state.fillMode));
            return AGE_BAD_FILL_MODE;
    }
}

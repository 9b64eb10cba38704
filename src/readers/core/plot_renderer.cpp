/*
 * Walks the display list of a page in its order and draws each node that is visible and whose pen,
 * if it has one, is drawn. SetMapping comes first: it lays the page on the target and derives the
 * pixel size, the ratio and the visible part, on which widths, margins and visibility tests rest.
 * Two things carry over between nodes: the attributes built for the last path record and the font
 * last selected. Clip paths work by going back to a saved state of the target, so saving and
 * restoring have to stay in step.
 */
#include "readers/core/plot_renderer.h"

#include <algorithm>
#include <cmath>

#include "drawing/targets/gouraud.h"
#include "platform/rounding.h"
#include "readers/core/raster_image.h"

namespace {

// Made at the first call and kept to the end of the program, so renderers can hold a reference to
// it. The initialisation of a local static is safe with several threads.
const _tagStructPenSet& FreshPenSet() {
    static const _tagStructPenSet penSet = [] {
        _tagStructPenSet made;
        return CreateEmptyPenTable(made);
    }();
    return penSet;
}

bool IsFinite(const PlotBox& box) {
    return std::isfinite(box.x1) && std::isfinite(box.y1) && std::isfinite(box.x2) && std::isfinite(box.y2);
}

PlotBox Sorted(const PlotBox& box) {
    return {std::min(box.x1, box.x2), std::min(box.y1, box.y2), std::max(box.x1, box.x2), std::max(box.y1, box.y2)};
}

}  // namespace

// Page, parameters, pen set and target are held by reference and have to outlive the renderer.
PlotRenderer::PlotRenderer(const _tagPlotPage& page, const _tagRenderParams& params, MDC& target)
    : m_page(page), m_params(params), m_penSet(params.penSet ? *params.penSet : FreshPenSet()), m_target(target) {}

// False means that there is nothing to draw. Bad boxes and a missing bitmap are turned down before
// the target is touched, but when just the visible part is empty, the mapping is already in force
// and m_pixel and m_ratio are set.
bool PlotRenderer::SetMapping() {
    const PlotBox& window = m_params.window;
    const BitmapPtr& bitmap = m_target.GetCurrentBitmap();
    if (!bitmap || !IsFinite(window) || !IsFinite(m_params.pageRect)) return false;
    const double width = std::abs(double{window.x2} - window.x1), height = std::abs(double{window.y2} - window.y1);
    if (width < 1 || height < 1) return false;
    const int deviceX = RoundToInt(std::abs(double{m_params.pageRect.x2} - m_params.pageRect.x1));
    const int deviceY = RoundToInt(std::abs(double{m_params.pageRect.y2} - m_params.pageRect.y1));
    if (deviceX < 1 || deviceY < 1) return false;
    // The window grows by a pixel's worth, so that what lies on its right and bottom edge is seen.
    const auto unitsPerPixel = [](double extent, int device) {
        // An extent of 1000 units on 100 pixels gives (1000 + 10) / 100 = 10.1 units a pixel
        // instead of 10.
        extent = RoundToInt(extent);
        return (extent + RoundToInt(extent / device)) / device;
    };
    // The larger scale serves both axes: the whole window fits, and circles stay round.
    const double scale = std::max(unitsPerPixel(width, deviceX), unitsPerPixel(height, deviceY));
    MDCMapping& mapping = m_mapping = {};
    mapping.windowOrgX = RoundToInt(std::trunc(window.x1)), mapping.windowOrgY = RoundToInt(std::trunc(window.y1));
    mapping.windowExtX = RoundToInt(deviceX * scale), mapping.windowExtY = RoundToInt(deviceY * scale);
    mapping.viewportExtX = deviceX, mapping.viewportExtY = deviceY;
    // For a strip that begins at row 300 of the page, the origin moves up by 300, so that this row
    // falls on the strip's first.
    mapping.viewportOrgX = -m_params.origin.x, mapping.viewportOrgY = -m_params.origin.y;
    if (!m_target.SetMapping(mapping)) return false;

    const IntPoint origin = m_params.origin;
    m_pageRect = {-origin.x, -origin.y, deviceX - origin.x, deviceY - origin.y};
    const Mapping& inForce = m_target.GetMapping();
    // The bound keeps a scale of zero from dividing by zero.
    m_pixel = static_cast<float>(1 / std::max(std::abs(inForce.ScaleX()), 1e-9));
    // The sheet's corners, two pixels further out, go back into plot units. They are sorted
    // afterwards, because an axis may run backwards.
    const RealPoint first = inForce.ToLogical({-2, -2});
    const RealPoint last = inForce.ToLogical({bitmap->Width() + 2.0, bitmap->Height() + 2.0});
    const PlotBox sheet = Sorted({static_cast<float>(first.x), static_cast<float>(first.y), static_cast<float>(last.x),
                                  static_cast<float>(last.y)});
    // The pixels across the target, divided by those the window would take at the internal
    // resolution.
    m_ratio = deviceX / (width * kInternalResolution / kPlotUnitsPerInch);
    return IntersectBoxes(Sorted(window).Inflated(static_cast<float>(m_params.overhang) * m_pixel), sheet, m_visible);
}

// Looks for the widest stroke among the drawn pens. With a widest line of 100 units and a pixel of
// 10 units the result is 100 / 10 / 2 = 5.
int PlotRenderer::Overhang() {
    (void)SetMapping();  // of a target without a place on the page
    int widest = 0;
    const PlotPathAttributes* last = nullptr;
    for (_tagPlotNode* node = m_page.firstNode; node; node = node->next) {
        const PlotPathNode* const path = AsPath(node);
        // Neighbouring paths often share a record, and its width needs working out only once.
        if (!path || path->operation != kPlotStroke || path->attributes == last) continue;
        last = path->attributes;
        if (const PenEntry& pen = m_penSet.Pen(last->pen); pen.drawn) widest = std::max(widest, LineWidth(*last, pen));
    }
    // Lines count up to ten inches, so that a wild width can't blow up the margin.
    return RoundToInt(std::ceil(static_cast<float>(std::min(widest, 10 * kPlotUnitsPerInch)) / m_pixel / 2));
}

// Boxes that only touch the visible part count as visible.
bool PlotRenderer::IsVisible(const PlotBox& box, float margin) const {
    // Written so that a box without numbers isn't visible.
    return box.x1 - margin <= m_visible.x2 && box.x2 + margin >= m_visible.x1 && box.y1 - margin <= m_visible.y2 &&
           box.y2 + margin >= m_visible.y1;
}

// Half the line's width, stretched for ends and corners, plus a pixel for rounding. A hairline
// counts as one pixel wide. For a width of 20 units and a miter limit of 10 it is 10 * 10 = 100
// units and a pixel.
float PlotRenderer::Margin(const PlotPathNode& node) const {
    const PlotPathAttributes& a = *node.attributes;
    const PenEntry& pen = m_penSet.Pen(a.pen);
    const float width = std::max(static_cast<float>(LineWidth(a, pen)), m_pixel);
    const bool fromDrawing = Uses(kCapsFromDrawing);
    const float miter =
        (fromDrawing ? a.lineJoin : pen.join) == kJoinMiter ? fromDrawing ? a.miterLimit : pen.miterLimit : 1;
    // The lower bound of 1.5 covers square ends, whose corners lie about 1.41 half widths from the
    // end point; the upper one keeps an extreme miter limit in check.
    return width / 2 * std::clamp(miter, 1.5f, 1000.0f) + m_pixel;
}

void PlotRenderer::Render() {
    if (!m_page.firstNode || !SetMapping()) return;
    m_target.SetHalftone(HalftoneSelection(m_penSet));
    // Two states are nested: this one is the target as the caller left it, and m_savedState below
    // includes the clip to the page, to which every new clip path returns.
    const int before = m_target.SaveDC();
    // Patterns go on from strip to strip.
    m_target.SetBrushOrg(m_pageRect.left, m_pageRect.top);
    const BitmapPtr& bitmap = m_target.GetCurrentBitmap();
    const IntRect sheet{0, 0, bitmap->Width(), bitmap->Height()};
    const int more = m_params.overhang;
    const IntRect open{m_pageRect.left - more, m_pageRect.top - more, m_pageRect.right + more,
                       m_pageRect.bottom + more};
    // The region is needed only where the sheet reaches beyond the page and its overhang.
    if (open.Intersected(sheet) != sheet) m_target.CombineClipRgn(DeviceRegion(open), CombineMode::And);
    m_savedState = m_target.SaveDC();

    const PlotPathAttributes* marginOf = nullptr;
    float margin = 0;
    for (_tagPlotNode* node = m_page.firstNode; node; node = node->next) {
        if (const PlotPathNode* path = AsPath(node)) {
            // A clip path goes through even if its pen isn't drawn or its box lies outside: it
            // decides what is seen of the nodes after it, and skipping it would leave the previous
            // clip in force.
            if (!m_penSet.Pen(path->attributes->pen).drawn && path->operation != kPlotClip) continue;
            if (path->attributes != marginOf) margin = Margin(*path), marginOf = path->attributes;
            if (path->operation == kPlotClip || IsVisible(path->box, margin)) DrawPathNode(*path, margin);
        } else if (const PlotTextNode* text = AsText(node)) {
            // Some letters reach out of the box of their line.
            const float reach = std::abs(static_cast<float>(text->font.height));
            if (m_penSet.Pen(text->pen).drawn && IsVisible(text->box, reach)) DrawTextInWindow(*text, reach);
        } else if (const PlotImageNode* image = AsImage(node)) {
            if (IsVisible(image->box, m_pixel)) DrawImageNode(*image);
        } else if (const PlotShadedNode* shaded = AsShaded(node)) {
            if (m_penSet.Pen(shaded->pen).drawn && IsVisible(shaded->box, m_pixel)) DrawShadedNode(*shaded);
        } else if (const PlotLineTypeNode* lineType = AsLineType(node)) {
            // A definition holds for the paths after it. Dashes already built may come from the
            // old one, so the record is forgotten and the next path builds its attributes again.
            m_lineTypes.Set(lineType->definition);
            m_attributesOf = nullptr;
        }
    }
    // Takes back the clips, the brush origin and whatever else was selected on the way.
    m_target.RestoreDC(before);
}

void PlotRenderer::DrawPathNode(const PlotPathNode& node, float margin) {
    if (node.operation == kPlotClip) return SelectClip(node);
    if (!node.path) return;
    // Records are told apart by address; the display list doesn't change during a render, so the
    // same address means the same content.
    if (node.attributes != m_attributesOf) {
        BuildPathAttributes(*node.attributes);
        m_attributesOf = node.attributes;
    }
    // Rounds outwards to whole units, so that no ink at the edge is lost. The rectangle takes y
    // before x.
    const auto whole = [](const PlotBox& box) {
        return MarkerRect{RoundToInt(std::floor(box.y1)), RoundToInt(std::floor(box.x1)), RoundToInt(std::ceil(box.y2)),
                          RoundToInt(std::ceil(box.x2))};
    };
    m_attributes.hatchBox = whole(node.box);
    const PlotBox &window = node.window, ink = node.box.Inflated(margin);
    const bool inside = window.x1 <= ink.x1 && window.y1 <= ink.y1 && window.x2 >= ink.x2 && window.y2 >= ink.y2;
    // A window without extent means no clip, and neither does one that holds all the ink, margin
    // included, which saves the target the work.
    m_attributes.clipValid = window.x1 < window.x2 && window.y1 < window.y2 && !inside;
    if (m_attributes.clipValid) m_attributes.clip = whole(node.window);
    // With outlineFills even areas are stroked, so from here on they follow the rules of lines.
    const bool stroke = node.operation == kPlotStroke || m_params.outlineFills;
    // In one bit, lines of all pens are black, the white one's too; but a white area hides what lies beneath it.
    const int grey = m_penSet.Pen(node.attributes->pen).greyIndex;
    m_attributes.greyLevel = !stroke && grey == 0 && (m_attributes.colour & kWhite) == kWhite ? -1 : grey;
    m_attributes.rop2 = RasterOperationOf(*node.attributes, stroke);
    // Used for areas only: the stroke is tested first below, so outlines ignore the pattern.
    const PlotFillPattern* const pattern =
        Uses(kFillFromDrawing) ? m_page.owner.FillPattern(node.attributes->pattern) : nullptr;
    if (stroke) m_target.RenderStroke(m_attributes, node.Path());
    else if (pattern) FillWithPattern(node, *pattern);
    else m_target.RenderFill(m_attributes, node.Path());
}

/// A clip path holds until the next one.
void PlotRenderer::SelectClip(const PlotPathNode& node) {
    // Going back drops the previous clip path, as And could only narrow it further. Restoring uses
    // the saved state up, hence a new one at once for the next clip.
    m_target.RestoreDC(m_savedState);
    m_savedState = m_target.SaveDC();
    // The restored state has another font, so the next text must select its own again.
    m_fontSelected = false;
    // A clip node without a path leaves just the clip to the page.
    if (!node.path) return;
    MarkerAttributes attributes;
    attributes.winding = node.attributes->fillMode;
    m_target.SelectClipPath(attributes, node.Path(), CombineMode::And);
}

void PlotRenderer::DrawImageNode(const PlotImageNode& node) {
    if (!node.image) return;
    const PlotBox& at = node.destination;
    DrawRasterImage(m_target, m_target.MapPoint(at.x1, at.y1), m_target.MapPoint(at.x2, at.y2), node,
                    m_penSet.rasterDither, m_penSet.intensity);
}

void PlotRenderer::DrawShadedNode(const PlotShadedNode& node) {
    const std::span<const PlotVertex> vertices = node.Vertices();
    // A single vertex without finite coordinates drops the whole node.
    for (const PlotVertex& vertex : vertices)
        if (!std::isfinite(vertex.x) || !std::isfinite(vertex.y)) return;
    if (node.shape == PlotShadedNode::kTriangle && vertices.size() >= 3) {
        CGouraudTriangle triangle;
        triangle.SetTarget(m_target, m_penSet.rasterDither);
        triangle.SetVertices(vertices.first<3>());
        triangle.Draw();
    } else if (node.shape == PlotShadedNode::kLineStrip) {
        CGouraudLine line;
        line.SetTarget(m_target, m_penSet.rasterDither);
        // Each pair of neighbours makes a line, 4 vertices giving 3. Adding to i, instead of
        // subtracting from the size, keeps an empty strip from wrapping around.
        for (size_t i = 0; i + 1 < vertices.size(); ++i) {
            line.SetVertices(vertices.subspan(i).first<2>());
            line.Draw();
        }
    }
}

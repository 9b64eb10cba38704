/*
 * Walks the display lists and pictures of a sheet and hands the derived writer what can be seen,
 * in sheet coordinates. Draw goes through the items in order; DrawItem sends each node to its own
 * method, which asks EnterWindow first and then calls Stroke, Fill, Put or Shade. Clip and window
 * are state shared by the nodes: a clip holds until the next clip node or the end of its item, and
 * a window is changed only when a node needs another. m_points is a scratch buffer that clips,
 * paths and texts overwrite.
 */
#include "render/writers/vector_sheet_drawer.h"

#include <cstring>

#include "drawing/targets/line_patterns.h"

namespace {

/// A pixel at the internal resolution: what lies on the edge of a window is seen.
constexpr float kPixel = static_cast<float>(kPlotUnitsPerInch) / kInternalResolution;

constexpr int kDarken = 136;

bool HasSize(const PlotBox& box) { return box.x1 < box.x2 && box.y1 < box.y2; }

bool IsFinite(std::span<const PathPoint> points) {
    return std::ranges::all_of(points, [](const PathPoint& p) { return std::isfinite(p.x) && std::isfinite(p.y); });
}

void Move(std::span<PathPoint> points, const SheetTransform& transform, double x = 0, double y = 0) {
    for (PathPoint& p : points) {
        const RealPoint at = transform.Apply(p.x + x, p.y + y);
        p.x = at.x, p.y = at.y;
    }
}

}  // namespace

void VectorSheetDrawer::Draw(const _tagVectorPageLayout& layout) {
    const PlotBox whole{0, 0, static_cast<float>(layout.width), static_cast<float>(layout.height)};
    if (!IntersectBoxes(whole, layout.shown, m_sheet) || !HasSize(m_sheet)) return;
    for (const _tagVectorPageItem& item : layout.items) {
        m_clip = m_limits = m_sheet;
        DrawItem(item);
        // Ends the item's clip and window, so that neither the cut-out nor the next item is
        // cropped by them.
        ChangeClip(nullptr, SheetTransform(item));
        if (&item == &layout.items.front() && HasSize(layout.cutOut)) CutOut(layout.cutOut);
    }
}

// Fills without asking EnterWindow, as Draw has just closed the clip. The area is on the sheet
// already.
void VectorSheetDrawer::CutOut(const PlotBox& area) {
    if (m_picturesOnly) return;
    const PathPoint box[] = {{area.x1, area.y1, kPathMove},
                             {area.x2, area.y1, kPathLine},
                             {area.x2, area.y2, kPathLine},
                             {area.x1, area.y2, kPathLine | kPathClose}};
    MarkerAttributes white;
    white.colour = kWhite;
    const SheetTransform none{_tagVectorPageItem{}};
    Fill({.attributes = white, .transform = none, .pen = _tagStructPenSet::kPens - 1, .shown = m_sheet}, box);
}

void VectorSheetDrawer::DrawItem(const _tagVectorPageItem& item) {
    const SheetTransform transform(item);
    // Written so that a scale that isn't a number is refused too; at 0, Undo would divide by zero.
    if (!(item.scale > 0)) return;
    if (item.picture)
        return PutImage(
            {.view = PictureView::Of(*item.picture), .rasterOperation = item.darkens ? kDarken : kEffectOpaque},
            item.box, transform);
    if (!item.page) return;
    m_shown = transform.Undo(m_sheet);
    m_page = item.page;
    m_font.reset();  // another drawing may mean another one by the same name
    m_style = std::make_unique<DrawingStyle>(*item.page, item.penSet, item.scale);
    for (_tagPlotNode* node = item.page->firstNode; node; node = node->next) {
        if (const PlotPathNode* path = AsPath(node)) {
            // Clips are followed even when only pictures are wanted, as they crop the pictures
            // too.
            if (path->operation == kPlotClip) ChangeClip(path, transform);
            else if (path->path && !m_picturesOnly && m_style->IsDrawn(path->attributes->pen))
                DrawPath(*path, transform, item.scale);
        } else if (const PlotTextNode* text = AsText(node)) {
            if (!m_picturesOnly && m_style->IsDrawn(text->pen)) DrawText(*text, transform, item.scale);
        } else if (const PlotImageNode* image = AsImage(node)) {
            DrawImage(*image, transform);
        } else if (const PlotShadedNode* shaded = AsShaded(node)) {
            if (m_style->IsDrawn(shaded->pen)) DrawShaded(*shaded, transform);
        } else if (const PlotLineTypeNode* lineType = AsLineType(node)) {
            m_style->SetLineType(lineType->definition);
        }
    }
}

void VectorSheetDrawer::ChangeClip(const PlotPathNode* node, const SheetTransform& transform) {
    // SetClipPath expects that no window is open, so this comes first.
    if (m_hasWindow) SetWindow(nullptr);
    m_hasWindow = false;
    m_clip = m_limits = m_sheet;
    m_points.clear();
    if (node && node->path) CollectArea(node->Path(), transform);
    // A path that encloses nothing, or is faulty, ends the clip like a null node: what follows is
    // seen on the whole sheet.
    if (m_points.empty()) {
        if (m_hasClip) SetClipPath({}, false);
        m_hasClip = false;
        return;
    }
    PlotBox bounds = PlotBox::Empty();
    for (const PathPoint& p : m_points) bounds.Grow(static_cast<float>(p.x), static_cast<float>(p.y));
    if (!IntersectBoxes(m_sheet, bounds.Inflated(kPixel), m_clip)) m_clip = PlotBox::Empty();
    m_limits = m_clip;
    m_hasClip = true;
    SetClipPath(m_points, node->attributes->fillMode != 0);
}

// Works out what the clip and the window leave open, and opens or closes the window only when that
// differs from the present state. On false nothing has changed: the former window stays open, and
// m_window still tells which.
bool VectorSheetDrawer::EnterWindow(const PlotBox& window, const PlotBox& ink, const SheetTransform& transform) {
    // A window around all of the ink would crop nothing, so it isn't opened. One without a size
    // counts as none.
    const bool inside = window.x1 <= ink.x1 && window.y1 <= ink.y1 && window.x2 >= ink.x2 && window.y2 >= ink.y2;
    const bool wanted = HasSize(window) && !inside;
    PlotBox limits = m_clip;
    const PlotBox open = wanted ? transform.Apply(window).Inflated(kPixel) : PlotBox();
    if (wanted && !IntersectBoxes(m_clip, open, limits)) return false;
    PlotBox seen;
    if (!IntersectBoxes(limits, transform.Apply(ink), seen)) return false;
    // Ten nodes in a row that need the same window cause one SetWindow call. m_limits changes
    // along with the window, so between changes it already has the right value.
    if (wanted != m_hasWindow || (wanted && open != m_window)) {
        m_limits = limits;
        m_hasWindow = wanted;
        m_window = open;
        SetWindow(wanted ? &m_window : nullptr);
    }
    return true;
}

void VectorSheetDrawer::CollectArea(MDCPath path, const SheetTransform& transform) {
    m_points.clear();
    m_figure.clear();
    PathWalker walker(path);
    for (PathStep step; walker.Next(step);) {
        if (step.command < PathCommand::EndFigure) {
            AddPathPoints(m_figure, step);
            // A move before the figure has ended becomes a line, so that its points enclose one
            // area.
            if (step.command == PathCommand::MoveTo && m_figure.size() > 1) m_figure.back().type = kPathLine;
            continue;
        }
        // A figure counts only once it has been ended, and one point alone encloses nothing.
        if (m_figure.size() > 1) {
            m_figure.back().type |= kPathClose;
            m_points.insert(m_points.end(), m_figure.begin(), m_figure.end());
        }
        m_figure.clear();
    }
    // One bad point drops the whole path; a part of it could fill the wrong area.
    if (walker.Fault() != PathFault::None || !IsFinite(m_points)) m_points.clear();
    Move(m_points, transform);
}

void VectorSheetDrawer::DrawPath(const PlotPathNode& node, const SheetTransform& transform, double scale) {
    const MarkerAttributes& built = m_style->Of(node);
    // How far the ink may reach beyond the box. A width of 20 and a miter limit of 10 give 100;
    // other joins give 15, which also covers the corners of a square cap, some 1.42 half widths
    // away.
    const float reach = static_cast<float>(built.width) / 2 *
                        (built.lineJoin == kJoinMiter ? std::clamp(built.miterLimit, 1.5f, 1000.0f) : 1.5f);
    if (!EnterWindow(node.window, node.box.Inflated(reach + kPixel), transform)) return;
    // A copy, as the hatch box belongs to this node alone. Style refers to it, so it has to
    // outlive the calls below.
    MarkerAttributes attributes = built;
    // Takes y before x, rounded outwards: 3.2 to 7.1 becomes 3 to 8.
    attributes.hatchBox = {RoundToInt(std::floor(node.box.y1)), RoundToInt(std::floor(node.box.x1)),
                           RoundToInt(std::ceil(node.box.y2)), RoundToInt(std::ceil(node.box.x2))};
    const Style style{attributes, transform, scale, node.attributes->pen, m_style->MergeOf(node), m_shown};
    if (node.operation == kPlotFill) {
        CollectArea(node.Path(), transform);
        if (!m_points.empty()) Fill(style, m_points);
        return;
    }
    PathWalker walker(node.Path());
    WalkStrokes(walker, m_points, [&](bool curved) {
        // Unlike in a fill, a bad point costs only its own stroke. A single point passes only for
        // dotted lines.
        if ((m_points.size() < 2 && !IsDotted(attributes)) || !IsFinite(m_points)) return;
        Move(m_points, transform);
        // A line without a length leaves a dot.
        if (m_points.size() == 2 && m_points[0].x == m_points[1].x && m_points[0].y == m_points[1].y)
            m_points[1].x += kPixel;
        Stroke(style, m_points, curved);
    });
}

void VectorSheetDrawer::DrawText(const PlotTextNode& node, const SheetTransform& transform, double scale) {
    // Some letters reach out of the box of their line.
    const float reach = std::abs(static_cast<float>(node.font.height));
    if (!EnterWindow(node.window, node.box.Inflated(reach), transform)) return;
    // Texts that follow each other in one font share it. The bytes are compared, so a difference
    // in padding merely makes the font again.
    if (!m_font || std::memcmp(&m_fontOf, &node.font, sizeof m_fontOf) != 0) {
        m_font = TextFont::Make(m_page->FontOf(node));
        m_fontOf = node.font;
    }
    MarkerAttributes attributes;
    attributes.colour = m_style->ColourOf(node);
    const Style style{attributes, transform, scale, node.pen, kEffectOpaque, m_shown};
    // A writer that doesn't place the text itself gets its letters as areas instead, within the
    // same window.
    if (PutText(style, node, *m_font, transform.Apply(node.x, node.y))) return;
    m_points = m_font->Outline(node.Characters(), node.characterExtra);
    if (m_points.empty() || !IsFinite(m_points)) return;
    Move(m_points, transform, node.x, node.y);
    Fill(style, m_points);
}

void VectorSheetDrawer::DrawShaded(const PlotShadedNode& node, const SheetTransform& transform) {
    std::vector<PlotVertex> vertices(node.Vertices().begin(), node.Vertices().end());
    PlotBox box = PlotBox::Empty();
    // The box stays in the drawing's units, because EnterWindow transforms it, while the vertices
    // go to the sheet. They are copies: the display list isn't changed.
    for (PlotVertex& v : vertices) {
        if (!std::isfinite(v.x) || !std::isfinite(v.y)) return;
        box.Grow(v.x, v.y);
        const RealPoint at = transform.Apply(v.x, v.y);
        v.x = static_cast<float>(at.x), v.y = static_cast<float>(at.y);
    }
    if (vertices.size() < 2 || !EnterWindow({}, box.Inflated(kPixel), transform)) return;
    // By the shape: some drawings count the corners of their triangles in other ways.
    if (node.shape == PlotShadedNode::kTriangle && vertices.size() >= 3) Shade(std::span(vertices).first<3>());
    else if (node.shape == PlotShadedNode::kLineStrip && !m_picturesOnly) {
        MarkerAttributes attributes;
        attributes.width = RoundToInt(kPixel);
        ShadeLine({attributes, transform, 1, node.pen, kEffectOpaque, m_shown}, vertices);
    }
}

// Cuts a segment between two colours into 32 pieces and strokes each in the colour of its middle:
// red from 0 to 255 starts at 4 and ends at 251. Neighbours compute their common end from the same
// share, so no gap opens.
void VectorSheetDrawer::ShadeLine(const Style& style, std::span<const PlotVertex> line) {
    constexpr int kPieces = 32;
    MarkerAttributes attributes = style.attributes;
    for (size_t k = 0; k + 1 < line.size(); ++k) {
        const PlotVertex &from = line[k], &to = line[k + 1];
        const int pieces = from.colour == to.colour ? 1 : kPieces;
        const auto between = [](double share, double a, double b) { return a + share * (b - a); };
        for (int i = 0; i < pieces; ++i) {
            const auto point = [&](int end, uint8_t type) {
                return PathPoint{between(double(end) / pieces, from.x, to.x),
                                 between(double(end) / pieces, from.y, to.y), type};
            };
            const PathPoint piece[] = {point(i, kPathMove), point(i + 1, kPathLine)};
            const auto part = [&](uint8_t a, uint8_t b) { return RoundToInt(between((i + 0.5) / pieces, a, b)); };
            attributes.colour =
                Rgb(part(RedOf(from.colour), RedOf(to.colour)), part(GreenOf(from.colour), GreenOf(to.colour)),
                    part(BlueOf(from.colour), BlueOf(to.colour)));
            Stroke({attributes, style.transform, 1, style.pen, style.merge, style.shown}, piece, false);
        }
    }
}

void VectorSheetDrawer::DrawImage(const PlotImageNode& node, const SheetTransform& transform) {
    if (!node.image) return;
    const PlotBox& at = node.destination;
    // The destination may have its corners in either order, but PutImage refuses a box with x1
    // above x2.
    const PlotBox corners{std::min(at.x1, at.x2), std::min(at.y1, at.y2), std::max(at.x1, at.x2),
                          std::max(at.y1, at.y2)};
    PutImage(
        {.view = PictureView::Of(*node.image), .rasterOperation = node.rasterOperation, .opaque = node.opaque != 0},
        corners, transform);
}

void VectorSheetDrawer::PutImage(Image&& image, const PlotBox& corners, const SheetTransform& transform) {
    // One coordinate that isn't finite spoils the sum, so a single test is enough.
    if (image.view.width == 0 || !HasSize(corners) || !std::isfinite(corners.x1 + corners.y1 + corners.x2 + corners.y2))
        return;
    if (!EnterWindow({}, corners, transform)) return;
    image.topLeft = transform.Apply(corners.x1, corners.y1);
    image.topRight = transform.Apply(corners.x2, corners.y1);
    image.bottomLeft = transform.Apply(corners.x1, corners.y2);
    Put(image);
}

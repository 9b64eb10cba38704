#pragma once

#include <memory>

#include "readers/core/drawing_style.h"
#include "render/writers/picture_view.h"
#include "render/writers/vector_page.h"

/// Goes through the drawings of a sheet, in the order in which they lie upon each other, and hands over what can be
/// seen. Writers of vector formats derive from it. All points are on the sheet: plot units from its upper left corner.
class VectorSheetDrawer {
public:
    virtual ~VectorSheetDrawer() = default;
    void Draw(const _tagVectorPageLayout& layout);

protected:
    /// Colour, line and fill of the attributes are as they are drawn; the lengths and angles in them are those of
    /// the drawing.
    struct Style {
        const MarkerAttributes& attributes;
        const SheetTransform& transform;
        double scale = 1;
        int pen = 0;
        int merge = kEffectOpaque;
        PlotBox shown;       // the part of the drawing that lies on the sheet, in its own units
    };
    struct Image {
        PictureView view;
        int rasterOperation = 252;
        bool opaque = true;
        RealPoint topLeft = {}, topRight = {}, bottomLeft = {};
    };

    /// Takes the place of the last one; an empty path ends the clip. No window is open then.
    virtual void SetClipPath(std::span<const PathPoint> path, bool winding) = 0;
    /// Within the clip path; null for none.
    virtual void SetWindow(const PlotBox* window) = 0;
    /// Points in the coding of PolyDraw; a path may have many figures.
    virtual void Stroke(const Style& style, std::span<const PathPoint> line, bool curved) = 0;
    virtual void Fill(const Style& style, std::span<const PathPoint> area) = 0;
    virtual void Put(const Image& image) = 0;
    virtual void Shade(std::span<const PlotVertex, 3> triangle) = 0;
    /// A text with its baseline's start on the sheet. False: its letters are filled as areas.
    virtual bool PutText(const Style&, const PlotTextNode&, const TextFont&, RealPoint) { return false; }
    /// A thin line that changes its colour from point to point; else it is stroked in pieces of one colour each.
    virtual void ShadeLine(const Style& style, std::span<const PlotVertex> line);

    /// Where something can be seen now.
    const PlotBox& Limits() const { return m_limits; }
    /// Paths and texts are left out.
    bool m_picturesOnly = false;

private:
    void DrawItem(const _tagVectorPageItem& item);
    void DrawPath(const PlotPathNode& node, const SheetTransform& transform, double scale);
    void DrawText(const PlotTextNode& node, const SheetTransform& transform, double scale);
    void DrawShaded(const PlotShadedNode& node, const SheetTransform& transform);
    void DrawImage(const PlotImageNode& node, const SheetTransform& transform);
    void PutImage(Image&& image, const PlotBox& corners, const SheetTransform& transform);
    void ChangeClip(const PlotPathNode* node, const SheetTransform& transform);
    /// False when nothing of the node can be seen. `ink` and the window are the drawing's.
    bool EnterWindow(const PlotBox& window, const PlotBox& ink, const SheetTransform& transform);
    void CutOut(const PlotBox& area);
    /// The figures of a path that fill it.
    void CollectArea(MDCPath path, const SheetTransform& transform);

    PlotBox m_sheet;               // the part that isn't cropped
    PlotBox m_clip;                // of that, what the clip path can let through
    PlotBox m_limits;
    PlotBox m_shown;               // m_sheet in the drawing's units
    PlotBox m_window;              // the open one, on the sheet
    bool m_hasWindow = false, m_hasClip = false;
    std::unique_ptr<DrawingStyle> m_style;
    std::vector<PathPoint> m_points, m_figure;
    const _tagPlotPage* m_page = nullptr;  // that is drawn
    std::shared_ptr<const TextFont> m_font;
    PlotFont m_fontOf;
};

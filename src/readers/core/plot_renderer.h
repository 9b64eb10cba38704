#pragma once

#include "drawing/line_types.h"
#include "readers/core/vector_file.h"

/// Draws one page of a display list into a target, by the rules of the pen set. All state lives for one render, and the
/// display list isn't changed, so that several threads may draw the same one.
class PlotRenderer {
public:
    PlotRenderer(const _tagPlotPage& page, const _tagRenderParams& params, MDC& target);
    void Render();
    /// Half of the widest line, device pixels.
    int Overhang();

private:
    friend class DrawingStyle;  // for writers of vector formats
    bool SetMapping();
    /// Ink of the node beyond its box, in plot units.
    float Margin(const PlotPathNode& node) const;
    bool IsVisible(const PlotBox& box, float margin) const;

    void BuildPathAttributes(const PlotPathAttributes& node);
    int32_t LineWidth(const PlotPathAttributes& node, const PenEntry& pen) const;
    int32_t RasterOperation(int mergeMode) const;
    int32_t RasterOperationOf(const PlotPathAttributes& node, bool stroke) const;
    void SetDashes();
    /// As direct colour wants it, and with white pens black where asked.
    uint32_t ColourOf(uint32_t drawing, const PenEntry& pen) const;
    uint32_t WhiteAsBlack(uint32_t colour) const;

    void DrawPathNode(const PlotPathNode& node, float margin);
    void FillWithPattern(const PlotPathNode& node, const PlotFillPattern& pattern);
    void SelectClip(const PlotPathNode& node);
    void DrawTextInWindow(const PlotTextNode& node, float reach);
    void DrawTextNode(const PlotTextNode& node);
    void DrawImageNode(const PlotImageNode& node);
    void DrawShadedNode(const PlotShadedNode& node);

    bool Uses(PenSetOption option) const { return m_penSet.FromDrawing(option); }

    const _tagPlotPage& m_page;
    const _tagRenderParams& m_params;
    const _tagStructPenSet& m_penSet;
    MDC& m_target;

    MDCMapping m_mapping;
    IntRect m_pageRect;         // the whole page on the target, device pixels
    PlotBox m_visible;          // the part of the window that falls on the target
    float m_pixel = 1;          // a device pixel in plot units
    double m_ratio = 1;         // of the target's resolution to the internal one
    int m_savedState = 0;

    LineTypeTable m_lineTypes;
    MarkerAttributes m_attributes;
    const PlotPathAttributes* m_attributesOf = nullptr;  // the record that they were built from
    PlotFont m_font;
    bool m_fontSelected = false;
};

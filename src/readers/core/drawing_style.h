#pragma once

#include "drawing/targets/mdcgdi.h"
#include "readers/core/plot_renderer.h"

/// How a drawing looks by the rules of its pen set, for those who write it in other formats: just as the renderer draws
/// it in colour. Lengths are in plot units of the drawing.
class DrawingStyle {
public:
    /// `scale` is the zoom of the drawing on its sheet. The page has to live as long.
    DrawingStyle(const _tagPlotPage& page, const _tagStructPenSet* penSet, double scale);

    bool IsDrawn(int pen) const { return m_renderer.m_penSet.Pen(pen).drawn != 0; }
    /// Valid until the next call.
    const MarkerAttributes& Of(const PlotPathNode& node);
    ColorRef ColourOf(const PlotTextNode& node) const;
    /// The merge mode of a path, 252 where it simply covers what lies beneath.
    int MergeOf(const PlotPathNode& node) const;
    /// For the paths that follow.
    void SetLineType(const LineTypeDefinition& definition);

private:
    const _tagRenderParams m_params;
    MDCGDI m_target;
    PlotRenderer m_renderer;
};

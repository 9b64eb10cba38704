/*
 * Draws the text nodes of a page, cut to their window where their ink may cross it.
 * DrawTextInWindow sets the clip and hands over to DrawTextNode, which selects a font only when it
 * changes and then either writes in a plain colour or fills the letters' outlines with a halftone.
 */
#include <algorithm>
#include <cstring>

#include "readers/core/plot_renderer.h"

void PlotRenderer::DrawTextInWindow(const PlotTextNode& node, float reach) {
    const PlotBox &window = node.window, ink = node.box.Inflated(reach);
    const bool inside = window.x1 <= ink.x1 && window.y1 <= ink.y1 && window.x2 >= ink.x2 && window.y2 >= ink.y2;
    // The condition is negated as a whole, so a window with coordinates that aren't numbers counts
    // as no window.
    if (!(window.x1 < window.x2 && window.y1 < window.y2) || inside) return DrawTextNode(node);
    const IntPoint first = m_target.MapPoint(window.x1, window.y1), last = m_target.MapPoint(window.x2, window.y2);
    const int before = m_target.SaveDC();
    // The mapping may turn the corners around, so they are sorted; one is added because the region
    // leaves out its right and bottom edge.
    m_target.CombineClipRgn(DeviceRegion({std::min(first.x, last.x), std::min(first.y, last.y),
                                          std::max(first.x, last.x) + 1, std::max(first.y, last.y) + 1}),
                            CombineMode::And);
    DrawTextNode(node);
    m_target.RestoreDC(before);
    // Restoring brought back the font from before, so what DrawTextNode remembers no longer holds.
    m_fontSelected = false;
}

void PlotRenderer::DrawTextNode(const PlotTextNode& node) {
    const PenEntry& pen = m_penSet.Pen(node.pen);
    // Compares bytes; a difference without meaning costs no more than selecting the font again.
    if (!m_fontSelected || std::memcmp(&m_font, &node.font, sizeof m_font) != 0) {
        m_target.SelectFont(m_page.FontOf(node));
        m_target.SetTextAlign(TextAlign::BaselineLeft);
        m_target.SetBkTransparent(true);
        m_font = node.font;
        m_fontSelected = true;
    }
    // Not part of the remembered font, so it is set for each text.
    m_target.SetTextCharacterExtra(node.characterExtra);
    const auto draw = [&] { m_target.TextOut(node.x, node.y, node.Characters()); };

    const uint32_t colour = ColourOf(node.colour, pen);
    // Black and white need no halftone.
    const bool plain = (colour & kWhite) == kWhite || (colour & kWhite) == kBlack;
    if (m_params.directColour || plain || (!Uses(kShadedHalftone) && Uses(kFillFromDrawing))) {
        uint32_t shown = m_params.directColour ? colour : WhiteAsBlack(colour);
        // As lines do: without halftones every colour but white is ink.
        if (m_target.GetCurrentBitmap()->BitsPerPixel() == 1 && (shown & kWhite) != kWhite) shown = kBlack;
        m_target.SetTextColor(shown);
        draw();
        return;
    }
    const HalftoneSelection halftone(m_penSet);
    const HalftonePattern& pattern = Uses(kShadedHalftone) ? halftone.ForLuminance(ColourLuminance(colour))
                                                           : halftone.ForGreyLevel(pen.greyIndex, colour);
    // Between these calls the text adds its outlines to a path instead of drawing, so that a
    // pattern brush can fill it.
    m_target.BeginPath();
    draw();
    m_target.EndPath();
    const DeviceBrush previous = m_target.SelectBrush(DeviceBrush::Pattern(pattern));
    // With winding, places where letters overlap stay filled.
    const FillRule rule = m_target.SetPolyFillMode(FillRule::Winding);
    m_target.DeviceContext::FillPath();
    m_target.SetPolyFillMode(rule);
    m_target.SelectBrush(previous);
}

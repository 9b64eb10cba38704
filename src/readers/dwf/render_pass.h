/*
 * Keeps the drawing state that a W2D stream sets bit by bit and applies it when an object to draw
 * arrives, so a setting acts on the objects behind it. The short overloads store a value, the
 * others work on the DwfReadState shared with the other streams of the sheet. A path is put
 * together in m_words and m_box by Begin, Put and EndFigure, and Add hands it over.
 */
#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

#include "kits/dwf/w2d_reader.h"
#include "readers/dwf/read_state.h"

/// Turns the objects of one W2D stream into nodes of the display list.
class DwfRenderPass : public W2dHandler {
public:
    // Keeps a reference, so the state must outlive the pass.
    explicit DwfRenderPass(DwfReadState& state);

    void On(const W2dHeader& header) override;
    void On(const W2dColour& colour) override;
    void On(const W2dBackground& background) override;
    void On(const W2dColourMap& map) override;
    void On(const W2dVisibility& visibility) override { m_visible = visibility.visible; }
    void On(const W2dLineWeight& weight) override { m_weight = weight.weight; }
    void On(const W2dLinePattern& pattern) override { m_pattern = pattern.number; }
    void On(const W2dLineStyle& style) override { m_style = style; }
    void On(const W2dFillPattern& pattern) override { m_fill = pattern; }
    void On(const W2dMergeControl& merge) override { m_merge = merge.value; }
    void On(const W2dFont& font) override { m_font = font; }
    void On(const W2dTextAlignment& alignment) override;
    void On(const W2dEmbeddedFont& font) override;
    void On(const W2dMarkerSymbol& symbol) override { m_symbol = symbol.symbol; }
    void On(const W2dMarkerSize& size) override { m_symbolSize = size.size; }
    void On(const W2dView& view) override;
    void On(const W2dPlotInfo& info) override;

    void On(const W2dViewport& viewport) override;
    void On(const W2dContours& area) override;
    void On(const W2dPolyline& line) override;
    void On(const W2dTriangles& triangles) override;
    void On(const W2dMarkers& markers) override;
    void On(const W2dShadedLine& line) override;
    void On(const W2dShadedTriangles& triangles) override;
    void On(const W2dEllipse& ellipse) override;

    void On(const W2dText& text) override;
    void On(const W2dImage& image) override;

private:
    // A colour with alpha 0 hides an object just as visibility does.
    bool IsDrawn() const { return m_visible && m_colour.alpha != 0; }
    /// The first point shows whether the drawing lies where the package says, or far from any paper.
    void Settle(W2dPoint first);
    // Reads the shared transform anew for each point, so a change of it acts from the next point
    // on.
    PlotPoint Map(W2dPoint point) const { return m_state.transform.Map(point); }
    PlotPathAttributes Attributes(PlotOperation operation) const;
    /// Starts the next path.
    void Begin();
    void Put(uint32_t command, PlotPoint point);
    void EndFigure(bool closed);
    // Takes the attributes as they are at this moment. AddPath drops the path when m_box lies
    // outside the clip.
    void Add(PlotOperation operation) { m_state.AddPath(operation, Attributes(operation), m_words, m_box); }
    /// One figure after another, all closed.
    void AddFigures(PlotOperation operation, std::span<const uint32_t> counts, std::span<const W2dPoint> points);
    void PutMarker(W2dPoint at);
    void AddShaded(int shape, const W2dShadedLine& line, size_t from, size_t count);
    std::shared_ptr<_tagPlotImage> DecodePicture(const W2dImage& image, bool& opaque) const;
    std::shared_ptr<_tagPlotImage> DecodePixels(const W2dImage& image, bool& opaque) const;

    DwfReadState& m_state;
    bool m_visible = true;
    W2dRgba m_colour;
    int32_t m_pen = 225;  // the nearest entry of the palette
    std::array<W2dRgba, 256> m_palette;
    // Empty until the stream sets a weight, which keeps "none given" apart from a weight of 0.
    std::optional<int32_t> m_weight;
    int32_t m_pattern = 1, m_merge = W2dMergeControl::Opaque;
    W2dLineStyle m_style;
    W2dFillPattern m_fill;
    W2dFont m_font;
    uint8_t m_alignment = 0;
    int32_t m_symbol = 0, m_symbolSize = 0;
    std::vector<uint32_t> m_words;  // the path that is being put together
    // Bounds of that path in plot units; the clip test and the page extents go by it, not by the
    // points.
    PlotBox m_box;
    std::vector<PlotVertex> m_vertices;
};

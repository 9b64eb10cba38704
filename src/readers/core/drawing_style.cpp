#include "readers/core/drawing_style.h"

namespace {

/// Ten inches at the internal resolution: pen widths in pixels need the size of one.
_tagRenderParams Params(const _tagStructPenSet* penSet, double scale) {
    constexpr float kInches = 10, kUnits = kInches * kPlotUnitsPerInch;
    const float pixels = std::max(1.0f, static_cast<float>(scale) * kInches * kInternalResolution);
    _tagRenderParams params;
    params.window = {0, 0, kUnits, kUnits};
    params.pageRect = {0, 0, pixels, pixels};
    params.penSet = penSet;
    params.directColour = true;
    return params;
}

}  // namespace

DrawingStyle::DrawingStyle(const _tagPlotPage& page, const _tagStructPenSet* penSet, double scale)
    : m_params(Params(penSet, scale)), m_renderer(page, m_params, m_target) {
    if (const auto pixel = DeviceBitmap::Create({.width = 1, .height = 1, .bitsPerPixel = 24}))
        m_target.SelectBitmap(pixel.Value());
    (void)m_renderer.SetMapping();
}

const MarkerAttributes& DrawingStyle::Of(const PlotPathNode& node) {
    if (node.attributes != m_renderer.m_attributesOf) {
        m_renderer.BuildPathAttributes(*node.attributes);
        m_renderer.m_attributesOf = node.attributes;
    }
    return m_renderer.m_attributes;
}

ColorRef DrawingStyle::ColourOf(const PlotTextNode& node) const {
    return m_renderer.ColourOf(node.colour, m_renderer.m_penSet.Pen(node.pen)) & kWhite;
}

int DrawingStyle::MergeOf(const PlotPathNode& node) const {
    const PlotPathAttributes& a = *node.attributes;
    if (!m_renderer.Uses(kMergeFromDrawing)) return m_renderer.m_penSet.Pen(a.pen).effect;
    return a.mergeFlag ? a.mergeMode : kEffectOpaque;
}

void DrawingStyle::SetLineType(const LineTypeDefinition& definition) {
    m_renderer.m_lineTypes.Set(definition);
    m_renderer.m_attributesOf = nullptr;
}

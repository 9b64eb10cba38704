#pragma once

#include "drawing/targets/mdc.h"

/// Draws in colour or grey with the pens and brushes of the device context: for windows and for bitmaps of 4 bits per
/// pixel and more.
class MDCGDI final : public MDC {
public:
    int PrepareTarget() override { return 1; }
    IntPoint MapPoint(float x, float y) const override;
    using MDC::FillPath;
    using MDC::StrokePath;
    int FillPath(const MarkerAttributes& attributes, MDCPath path) override;
    int StrokePath(const MarkerAttributes& attributes, MDCPath path) override;
    using MDC::PathToRegion;
    int PathToRegion(MDCPath path, std::optional<DeviceRegion>& region) override;

private:
    class ClipGuard;
    DevicePen MakeGdiPen(const MarkerAttributes& attributes, double figureLength = 0) const;
    DeviceBrush MakeGdiBrush(const MarkerAttributes& attributes) const;
    const HalftonePattern* PatternOf(const MarkerAttributes& attributes) const;
    const DevicePen& PenFor(const MarkerAttributes& attributes);
    bool DrawGdiFigure(const MarkerAttributes& attributes, bool curved);
    bool DrawAdaptive(const MarkerAttributes& attributes);
    void DrawGdiHatch(const MarkerAttributes& attributes, double degrees);
    bool FillSpans(const MarkerAttributes& attributes, MDCPath path, const DeviceBrush& brush);
    /// The length of a device pixel in logical units, at least 1.
    double PixelLength() const;

    DevicePen m_pen;
    MarkerAttributes m_penAttributes;  // what m_pen was made for
    HalftoneSelection m_penHalftone;
    double m_penPixel = 0;
    bool m_penValid = false;
    std::vector<PathPoint> m_points;   // of the present figure
    std::vector<IntRect> m_spans;
    AgePath m_flat;
};

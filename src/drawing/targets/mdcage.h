#pragma once

#include "drawing/targets/mdc.h"

/// Draws into a one-bit bitmap (1 = black) with the system's own vector engine. Colours become black, white or halftone
/// patterns.
class MDCAGE final : public MDC {
public:
    /// 0 unless the selected bitmap has one bit per pixel.
    int PrepareTarget() override;
    IntPoint MapPoint(float x, float y) const override;
    using MDC::FillPath;
    using MDC::StrokePath;
    int FillPath(const MarkerAttributes& attributes, MDCPath path) override;
    int StrokePath(const MarkerAttributes& attributes, MDCPath path) override;
    using MDC::PathToRegion;
    int PathToRegion(MDCPath path, std::optional<DeviceRegion>& region) override;

private:
    bool Ready();
    AgePoint ToDevice(AgeFixed x, AgeFixed y) const;
    /// The pattern as the engine must have it to start at the brush origin; `back` undoes that.
    AgeTile AtBrushOrg(const AgeTile& pattern, bool back = false) const;
    void LoadAttributes(const MarkerAttributes& attributes, bool fill);
    BitmapPtr m_bitmap;
    std::optional<DeviceRegion> m_clip;  // the context's clip region, when the engine was last told
    AgeRegion m_region;                  // the same for the engine, inside the bitmap
    AgeRect m_limit;                     // of the attributes that were loaded last, device pixels
};

/// The pattern's upper left quarter, doubled and turned by 45 degrees: thin diagonals keep their grey.
AgeTile RotatePattern45(const AgeTile& pattern);

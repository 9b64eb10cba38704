#pragma once

#include <span>

#include "platform/gdi/geometry.h"

enum class MapMode {
    Text = 1,         ///< a logical unit is a pixel; extents can't be set
    Isotropic = 7,    ///< both axes keep the same scale: one viewport extent is shrunk whenever an extent is set
    Anisotropic = 8,  ///< extents as given
};

/// From logical units (the window) to device pixels (the viewport). All results are exact integer arithmetic, rounded
/// to the nearest pixel, halves upwards, so that a drawing cut into strips meets at the seams.
class Mapping {
public:
    /// Each setter returns what was in force before. An extent with a 0 is refused: nothing changes.
    MapMode SetMapMode(MapMode mode);
    IntSize SetWindowExt(IntSize extent);
    IntSize SetViewportExt(IntSize extent);
    IntPoint SetWindowOrg(IntPoint origin);
    IntPoint SetViewportOrg(IntPoint origin);

    MapMode Mode() const { return m_mode; }
    IntSize WindowExt() const { return m_windowExt; }
    IntSize ViewportExt() const { return m_viewportExt; }
    IntPoint WindowOrg() const { return m_windowOrg; }
    IntPoint ViewportOrg() const { return m_viewportOrg; }

    IntPoint LPtoDP(IntPoint point) const;
    IntPoint DPtoLP(IntPoint point) const;
    /// Sizes go by the magnitude of the extents and keep their sign.
    IntSize LPtoDP(IntSize size) const;
    IntSize DPtoLP(IntSize size) const;
    IntRect LPtoDP(const IntRect& rect) const;
    IntRect DPtoLP(const IntRect& rect) const;
    void LPtoDP(std::span<IntPoint> points) const;

    /// For outlines: to a small part of a pixel.
    RealPoint ToDevice(RealPoint point) const;
    RealPoint ToLogical(RealPoint point) const;
    double ScaleX() const { return double(m_viewportExt.cx) / m_windowExt.cx; }
    double ScaleY() const { return double(m_viewportExt.cy) / m_windowExt.cy; }

    bool operator==(const Mapping&) const = default;

private:
    void KeepIsotropic();

    MapMode m_mode = MapMode::Text;
    IntSize m_windowExt{1, 1}, m_viewportExt{1, 1};
    IntPoint m_windowOrg, m_viewportOrg;
};

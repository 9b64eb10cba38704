#pragma once

#include <array>

#include "drawing/plot.h"
#include "platform/gdi/device_context.h"

/// How greys become dots on one-bit targets.
enum class GouraudHalftone { ErrorDiffusion = 1, Dispersed = 2, Clustered = 3 };

struct GouraudVertex {
    IntPoint point;                 // device pixels
    std::array<int, 3> colour{};    // blue, green, red
    bool operator==(const GouraudVertex&) const = default;
};

/// A triangle whose colour runs from corner to corner, drawn into the bitmap of a device context.
class CGouraudTriangle {
public:
    virtual ~CGouraudTriangle() = default;
    /// The context must outlive the drawing. Any other halftone number counts as clustered.
    void SetTarget(DeviceContext& target, int halftone);
    /// In logical units.
    void SetVertices(std::span<const PlotVertex, 3> vertices);
    void SetDeviceVertices(std::span<const ColorRef, 3> colours, std::span<const IntPoint, 3> points);
    void Draw();

private:
    DeviceContext* m_target = nullptr;
    GouraudHalftone m_halftone = GouraudHalftone::Dispersed;
    std::array<GouraudVertex, 3> m_vertices;
};

/// A line, one pixel wide, whose colour runs from end to end; its end point stays open.
class CGouraudLine {
public:
    virtual ~CGouraudLine() = default;
    void SetTarget(DeviceContext& target, int halftone);
    void SetVertices(std::span<const PlotVertex, 2> vertices);
    void Draw();

private:
    DeviceContext* m_target = nullptr;
    GouraudHalftone m_halftone = GouraudHalftone::Dispersed;
    std::array<GouraudVertex, 2> m_vertices;
};

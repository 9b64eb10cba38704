#pragma once

#include <span>

#include "drawing/geometry.h"
#include "kits/dwf/w2d_objects.h"

/// From the whole numbers of a drawing to plot units, y downwards; the paper's lower left corner is (0, 0). Coordinates
/// may be in the thousands of millions with an offset to match: all of it is computed in double precision.
struct DwfTransform {
    double xx = 1, xy = 0, yx = 0, yy = 1, dx = 0, dy = 0;

    /// Rows first, for row vectors; the last row moves.
    static DwfTransform FromMatrix(std::span<const double> matrix, size_t columns, double factor);

    PlotPoint Map(double x, double y) const { return {ToPlot(x * xx + y * yx + dx), ToPlot(-(x * xy + y * yy + dy))}; }
    PlotPoint Map(W2dPoint point) const { return Map(point.x, point.y); }
    /// A distance, not a place.
    PlotPoint Turn(double x, double y) const { return {ToPlot(x * xx + y * yx), ToPlot(-(x * xy + y * yy))}; }
    /// Plot units of a length along the drawing's x.
    double Scale() const;
    bool IsUsable() const;

private:
    /// Damaged drawings may lead anywhere.
    static float ToPlot(double value) {
        constexpr double kFarthest = 1e9;
        return value >= -kFarthest ? static_cast<float>(value < kFarthest ? value : kFarthest)
                                   : static_cast<float>(-kFarthest);
    }
};

#pragma once

#include <functional>
#include <span>
#include <vector>

#include "platform/gdi/font.h"
#include "platform/gdi/pens.h"
#include "platform/gdi/scan.h"

/// One figure of a path as a line of straight pieces, in device pixels.
struct FlatFigure {
    std::vector<RealPoint> points;
    bool closed = false;
};

/// Curves become lines that stay within a tenth of a pixel.
std::vector<FlatFigure> FlattenPath(std::span<const PathPoint> path);

/// The dashes of a line (dash, gap, …; an even number) that come near the visible rectangle, each with its corners.
/// Dashes without a length are left out unless they are dots.
void ForEachDash(const FlatFigure& figure, std::span<const double> dashes, const IntRect& visible, double reach,
                 bool dots, const std::function<void(std::span<const RealPoint> dash)>& draw);

struct StrokeStyle {
    double width = 0;  ///< pixels, above 1
    PenCap cap = PenCap::Round;
    PenJoin join = PenJoin::Round;
    double miterLimit = 10;
    std::vector<double> dashes = {};  ///< pixels: dash, gap, …; an even number; empty = solid
};

/// Adds the area of the stroked figure to the converter; to be filled with the winding rule. What can't reach the
/// visible rectangle may be left out.
void AddStroke(ScanConverter& out, const FlatFigure& figure, const StrokeStyle& style, const IntRect& visible);

/// The pixels of a line one pixel wide, from a up to but not including b.
void ThinLine(IntPoint a, IntPoint b, const IntRect& clip, const std::function<void(int y, int x0, int x1)>& put);
/// The same for the figure with the dashes of the style; a closed one ends on its first pixel.
void ThinFigure(const FlatFigure& figure, std::span<const double> dashes, const IntRect& clip,
                const std::function<void(int y, int x0, int x1)>& put);

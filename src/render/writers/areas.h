#pragma once

#include <functional>
#include <span>
#include <vector>

#include "drawing/geometry.h"
#include "platform/gdi/stroke.h"

/// An area as closed figures of straight lines; what lies in an odd number of them belongs to it.
using Area = std::vector<FlatFigure>;

/// With `winding` the path fills what its figures go around, also where they overlap.
Area MakeArea(std::span<const PathPoint> path, bool winding);
/// The part in the box.
Area ClipArea(const Area& area, const PlotBox& box);
PlotBox BoundsOf(const Area& area);
/// The pieces of parallel lines that lie in the area; the lines come in the order of their distance from the first one.
void ForEachPieceInside(const Area& area, std::span<const std::pair<RealPoint, RealPoint>> lines,
                        const std::function<void(RealPoint from, RealPoint to)>& draw);

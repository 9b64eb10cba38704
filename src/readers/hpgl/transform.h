#pragma once

#include "readers/hpgl/context.h"

/// Sets the matrix from the scaling, P1 and P2, the rotation and the shape of the page.
void ComputeUserToPlotMatrix(HpglContext& context);
/// From user units to P1 and P2's plane alone, without the turn on the page.
HpglMatrix ScalingMatrix(const HpglContext& context);
/// The page's upper right corner along the axes of the drawing, in P1 and P2's plane; the lower left one is (0, 0).
HpglPoint PageCorner(const HpglContext& context);
/// P1 and P2 at the corners of the page.
void DefaultP1P2(HpglContext& context);
/// With it, a drawing in a printer's page stands upright.
inline int UprightRotation(const HpglSheet& page) { return page.width > page.length ? 180 : 90; }
/// Turns a direction as the page is turned, without scaling it.
HpglPoint OrientVector(const HpglContext& context, HpglPoint vector);

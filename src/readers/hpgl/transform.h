#pragma once

#include "readers/hpgl/context.h"

/// Sets the matrix from the scaling, P1 and P2, the rotation and the shape of the page.
void ComputeUserToPlotMatrix(HpglContext& context);
/// From user units to P1 and P2's plane alone, without the turn on the page.
HpglMatrix ScalingMatrix(const HpglContext& context);
/// Turns a direction as the page is turned, without scaling it.
HpglPoint OrientVector(const HpglContext& context, HpglPoint vector);

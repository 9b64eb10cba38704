#pragma once

#include "readers/hpgl/context.h"
#include "readers/hpgl/instructions.h"

// Curves as runs of lines. Angles are in degrees, counter-clockwise in user units.

/// The angle of one chord for an arc instruction; its last argument, when given, is an angle or a deviation (CT).
double ChordAngle(const HpglContext& context, HpglArguments arguments, size_t index, double radius, double sweep);

/// Draws from the pen around the centre where the pen is down or a polygon is collected, and moves the pen.
void ArcAroundCentre(HpglContext& context, HpglPoint centre, double sweep, double chordAngle);
/// The same with the exact end.
void ArcToEnd(HpglContext& context, HpglPoint centre, double sweep, double chordAngle, HpglPoint end);
/// From the pen through a point to the end.
void ThreePointArc(HpglContext& context, HpglPoint through, HpglPoint end, HpglArguments arguments);
/// Around the pen, which stays; drawn with the pen up as well. A figure of its own.
void Circle(HpglContext& context, double radius, double chordAngle);
/// A closed figure of the polygon, from the pen.
void RectangleFromPen(HpglContext& context, HpglPoint corner);
void Wedge(HpglContext& context, double radius, double start, double sweep, double chordAngle);

/// Opens the figure that waits for its first point (PM1).
void OpenPendingFigure(HpglContext& context, HpglPoint point);

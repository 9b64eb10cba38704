#pragma once

#include <string>

#include "render/view/graphics_pipeline.h"

class QColor;

// What the status bar says about the layer that is worked on.

/// "36.00x24.00 in", or whole millimetres, rounded up.
std::string SizeInDisplayUnit(double width, double height, int decimals = 2, const char* between = "x");
/// In the order of the panes from the second one on: sheet, drawing, image zoom, total zoom, offset.
std::vector<std::string> StatusTexts(const CImageDrawState& layer);
/// The pen that drew a point, or a scan's colour there.
std::string PenInformation(CImageSource& source, const QColor& colour);

#pragma once

#include <memory>

#include "drawing/units.h"
#include "readers/hpgl/context.h"

// Images and rectangles of RTL and PCL on the page.

constexpr double kPlotUnitsPerDecipoint = kPlotUnitsPerInch / 720.0;

PlotBox DecipointBox(HpglPoint first, HpglPoint last);
/// Widens the page by a box, but not beyond the picture frame.
void GrowPageInFrame(HpglContext& context, const PlotBox& box);
void EmitRasterImage(HpglContext& context, const PlotBox& box, std::shared_ptr<_tagPlotImage> image,
                     int logicalOperation, bool opaque);
/// A filled path.
void EmitArea(HpglContext& context, const PlotPathAttributes& attributes, MDCPath path, const PlotBox& box);
/// Filled with a colour 0x00BBGGRR, or with a shade of 0 to 100 percent of it.
void EmitFilledBox(HpglContext& context, const PlotBox& box, uint32_t colour, int shade);

#pragma once

#include <string_view>

#include "readers/hpgl/context.h"

/// Runs a section of RTL or PCL from behind ESC%[entry]A, and leaves the position at the ESC of the next "ESC%" or at
/// the end. Everything drawn before lies in the display list.
///
/// Taken from the context, and given back to it: the merge opcode (as logical operation) and the transparency (inverse
/// of the opaque source), the palette and the cursor in context.rtl. With entry 1 the cursor starts at the pen:
/// context.matrix.Apply(context.pen) / kPlotUnitsPerDecipoint. context.job tells the language and the resolution.
/// When the job's language is PCL, a section also hands its palette to the pens (context.pens), sets plotLength and
/// plotWidth from its picture frame, the plot rectangle to (0, 0, width, length), and the rotation to 90 or 180.
void RunRtlSection(HpglContext& context, std::string_view data, size_t& position, int entry);

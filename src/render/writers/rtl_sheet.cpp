#include "render/writers/rtl_sheet.h"

#include "drawing/units.h"
#include "platform/rounding.h"
#include "platform/text.h"

std::string RtlSheetStart(IntSize pixels, double width, double length) {
    constexpr int kDecipointsPerInch = 720;
    const int across = RoundToInt(width * kPlotUnitsPerInch), along = RoundToInt(length * kPlotUnitsPerInch);
    std::string text = Format("\x1B%%0BBPINPS%d,%dRO%dIP0,0,1016,1016SC0,%d,0,%dPUPA0,%d;\x1B%%1A\x1B*v6W", along,
                              across, along < across ? 180 : 90, kPlotUnitsPerInch, kPlotUnitsPerInch, along);
    text += {0, 3, 8, 8, 8, 8};  // red, green, blue by pixel, 8 bits each
    return text + Format("\x1B*r%dS\x1B*r%dT\x1B*t%dH\x1B*t%dV\x1B*r3A", pixels.cx, pixels.cy,
                         RoundToInt(width * kDecipointsPerInch), RoundToInt(length * kDecipointsPerInch));
}

std::string RtlSheetEnd() { return "\x1B*rC\x1B%0BPG;"; }

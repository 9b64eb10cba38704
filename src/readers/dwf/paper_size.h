#pragma once

#include "kits/dwf/w2d_reader.h"

struct DwfPaperSize {
    double width = 0, height = 0;  // inches
    bool inches = true;            // the unit of everything else in the record
};
DwfPaperSize PaperSizeOf(const W2dPlotInfo& info);
/// What a stream itself tells of its paper; false when it doesn't.
bool ReadPaperSize(ByteStream stream, DwfPaperSize& size);

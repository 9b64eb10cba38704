#pragma once

#include <functional>

#include "readers/dwf/read_state.h"

/// Called while streams are read; false stops.
using DwfProgress = std::function<bool(uint64_t bytes)>;

/// Reads all drawings, pictures and fonts of a sheet. What is damaged is left out: see DwfReadState::Miss.
void ReadEPlotPage(const DwfPackage& package, const DwfSheet& sheet, DwfReadState& state, bool fitPaper,
                   const DwfProgress& progress);
/// Reads a drawing without a package; fails when it is none.
Status ReadPlainW2d(ByteStream stream, DwfReadState& state, bool fitPaper, const DwfProgress& progress);

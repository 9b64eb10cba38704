#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "core/sheet_sizes.h"
#include "records/job_tree.h"

// Sizes as the editor shows them, and where a drawing lies on its sheet. units is the value of the Units setting: 1
// millimetres, anything else inches.

/// A size text ("24x36") as the name of its standard sheet, else in the operator's units.
std::string FormatSizeText(const std::string& size, int units);
std::string FormatSizeInUnits(float width, float height, int units);

/// "Portrait" and "Landscape" for a file that is turned to the sheet, else the degrees.
std::string GetRotationText(int rotation, uint8_t orientation);

/// Inches by which a drawing may be larger than a sheet that holds it. A page of a metric size may be as much larger as
/// the steps between these sizes are rounded. Any other size may be that of the ink, with a line at its very edge.
float EdgeToleranceOf(const _tagJobFileInfo& record);

/// Gives the file the smallest of the sheets that holds its drawing at its zoom, upright or turned, and turns it so
/// that it needs no more of the roll than necessary. The sheet stays as it is when none is large enough.
void FitFileToStandardSheet(_tagJobFileInfo& record, const std::vector<SheetInfoPtr>& sheets);
/// The same with another tolerance.
void FitFileToStandardSheet(_tagJobFileInfo& record, const std::vector<SheetInfoPtr>& sheets, float tolerance);

/// From the sheet's upper left corner to the image's, for the placements 0 to 9; other codes leave x and y as they
/// were.
void GetAlignmentOffsets(float imageWidth, float imageHeight, float sheetWidth, float sheetHeight, int placement,
                         float& x, float& y);

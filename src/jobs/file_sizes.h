#pragma once

#include "records/job_records.h"

/// Inches.
struct Sides {
    float width = 0, height = 0;
    bool IsEmpty() const { return !(width > 0 && height > 0); }
    bool IsWide() const { return width > height; }
    bool IsHigh() const { return height > width; }
    Sides Turned() const { return {height, width}; }
};

/// What drawings count as whose size isn't told by their first bytes.
constexpr Sides kUnknownDrawing{30, 42};

/// But for the rounding of stored sizes; the viewer rounds sides up to whole inches.
bool IsSame(Sides a, Sides b);

bool IsSideways(const _tagJobFileInfo& record);

Sides PaperOf(const _tagJobFileInfo& record);
/// The same as it is printed: upright or across, where the record says so.
Sides SheetOf(const _tagJobFileInfo& record);
/// False, and the record as it was, for a size that is no sheet.
bool SetPaper(_tagJobFileInfo& record, Sides paper);

/// The drawing as it is in its file.
Sides DrawingOf(const _tagJobFileInfo& record);
/// As it lies on the paper, zoomed and turned.
Sides ImageOf(const _tagJobFileInfo& record);

/// No side of the image is longer than that of the sheet by more than `tolerance` inches.
bool FitsOn(Sides image, Sides sheet, float tolerance);

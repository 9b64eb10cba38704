#include "jobs/file_fitting.h"

#include <algorithm>
#include <cmath>

#include "jobs/file_sizes.h"
#include "records/job_values.h"
#include "records/sheet_sizes.h"

namespace {

/// 1 as well when the sheet is the drawing's own: a plan must not lose its scale for a rounded size.
float FactorToFit(Sides drawing, Sides paper) {
    const bool fits = FitsOn(drawing.width, paper.width) && FitsOn(drawing.height, paper.height);
    if (fits && (IsSameLength(drawing.width, paper.width) || IsSameLength(drawing.height, paper.height))) return 1;
    return std::min(paper.width / drawing.width, paper.height / drawing.height);
}

}  // namespace

void KeepOnSheet(_tagJobFileInfo& record) {
    if (record.placement != kJobPlaceByOffset) return;
    const Sides sheet = SheetOf(record), image = ImageOf(record);
    record.shiftX = std::clamp(record.shiftX, 0.f, std::max(sheet.width - image.width, 0.f));
    record.shiftY = std::clamp(record.shiftY, 0.f, std::max(sheet.height - image.height, 0.f));
}

void FitToPage(_tagJobFileInfo& record) {
    const Sides paper = SheetOf(record), drawing = IsSideways(record) ? DrawingOf(record).Turned() : DrawingOf(record);
    if (paper.IsEmpty() || drawing.IsEmpty()) return;
    if (record.sheetChoice == kJobSheetChosen) record.sheetChoice = kJobSheetFitted;
    const float factor = FactorToFit(drawing, paper);
    const float percent = std::floor(factor * 10'000 + 0.1f) / 100;  // as it is stored, never more than fits
    SplitZoomPercent(percent, record.zoom, record.zoomFraction);
    KeepOnSheet(record);
}

void FitToSheet(_tagJobFileInfo& record, float width, float height) {
    const Sides drawing = DrawingOf(record), sheet{width, height};
    if (drawing.IsEmpty() || !SetPaper(record, sheet)) return;
    record.sheetChoice = kJobSheetFitted;
    const bool across = (sheet.IsWide() && drawing.IsHigh()) || (sheet.IsHigh() && drawing.IsWide());
    const bool along = (sheet.IsWide() && drawing.IsWide()) || (sheet.IsHigh() && drawing.IsHigh());
    // A turn that an earlier sheet needed goes with it.
    if (across || (along && IsSideways(record))) {
        record.rotation = across ? 90 : 0;
        record.orientation = kJobOrientationByRotation;
    }
    FitToPage(record);
}

void FitToRoll(_tagJobFileInfo& record, float roll) {
    const Sides drawing = DrawingOf(record);
    if (drawing.IsEmpty()) return;
    const bool across = drawing.IsHigh() ? FitsOn(drawing.height, roll) : !FitsOn(drawing.width, roll);
    const float side = across ? drawing.height : drawing.width, along = across ? drawing.width : drawing.height;
    FitToSheet(record, roll, IsSameLength(side, roll) ? along : along * roll / side);
    record.sheetChoice = kJobSheetOfRoll;
}

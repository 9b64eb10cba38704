#include "windows/editor/file_fitting.h"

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

void FitToPage(WholeSheet& sheet) {
    const Sides paper = PaperOf(sheet), drawing = IsSideways(sheet) ? DrawingOf(sheet).Turned() : DrawingOf(sheet);
    if (paper.IsEmpty() || drawing.IsEmpty()) return;
    const float factor = FactorToFit(drawing, paper);
    const float percent = std::floor(factor * 10'000 + 0.1f) / 100;  // as it is stored, never more than fits
    SplitZoomPercent(percent, sheet.zoom, sheet.zoomFraction);
}

void FitToSheet(WholeSheet& sheet, float width, float height) {
    const Sides drawing = DrawingOf(sheet), paper{width, height};
    if (drawing.IsEmpty() || !SetPaper(sheet, paper)) return;
    const bool across = (paper.IsWide() && drawing.IsHigh()) || (paper.IsHigh() && drawing.IsWide());
    const bool along = (paper.IsWide() && drawing.IsWide()) || (paper.IsHigh() && drawing.IsHigh());
    sheet.sheetChoice = kJobSheetChosen;
    // A turn that an earlier sheet needed goes with it.
    if (across || (along && IsSideways(sheet))) {
        sheet.rotation = across ? 90 : 0;
        sheet.orientation = kJobOrientationByRotation;
    }
    FitToPage(sheet);
}

void FitToRoll(WholeSheet& sheet, float roll) {
    const Sides drawing = DrawingOf(sheet);
    if (drawing.IsEmpty()) return;
    const bool across = drawing.IsHigh() ? FitsOn(drawing.height, roll) : !FitsOn(drawing.width, roll);
    const float side = across ? drawing.height : drawing.width, along = across ? drawing.width : drawing.height;
    FitToSheet(sheet, roll, IsSameLength(side, roll) ? along : along * roll / side);
}

/*
 * Turns drawings and the paper under them. RotateSheet takes either degrees, which set the
 * drawing's rotation, or a code for an upright or sideways sheet, which lays the paper first and
 * then the drawing on it. TurnPaper turns the paper alone, unless drawings that share the sheet
 * would lose their room; then both go through RotateByDegrees together.
 */
#include "windows/editor/file_rotation.h"

#include "jobs/file_sizes.h"
#include "records/job_values.h"
#include "records/sheet_sizes.h"
#include "windows/editor/file_zoom.h"

namespace {

/// Where the image's corner is after the sheet was turned clockwise.
void TurnShift(_tagJobFileInfo& record, int degrees, Sides paper, Sides image) {
    // Both sizes are those from before the turn. An image of 4 by 3 at 1, 2 on paper of 10 by 8
    // has 5 free on the right and 3 below. After 90 degrees it lies at 3, 1, after 180 at 5, 3 and
    // after 270 at 2, 5.
    const float x = record.shiftX, y = record.shiftY;
    const float right = paper.width - image.width - x, below = paper.height - image.height - y;
    switch (degrees) {
        case 90: record.shiftX = below, record.shiftY = x; break;
        case 180: record.shiftX = right, record.shiftY = below; break;
        case 270: record.shiftX = y, record.shiftY = right; break;
        default: break;
    }
}

/// Drawings side by side have room on the paper, and would not if they or the paper were turned alone.
bool MustTurnTogether(const WholeSheet& sheet) {
    // An image of 30 by 10 fits on paper of 34 by 12 but not on 12 by 34, so it must turn along.
    // One that is too large already has no room to lose.
    const auto isRoom = [](Sides image, Sides paper) {
        return FitsOn(image.width, paper.width) && FitsOn(image.height, paper.height);
    };
    const Sides image = ImageOf(sheet), paper = PaperOf(sheet);
    return sheet.isShared && isRoom(image, paper) && !isRoom(image, paper.Turned());
}

void RotateByDegrees(WholeSheet& sheet, int degrees, bool withPaper) {
    // The clockwise step from the present rotation to the wanted one: from 270 to 0 it is 90.
    // Paper and shifts turn by this step, while the record gets the wanted angle itself.
    const int turned = (degrees - DecodeRotationCode(sheet.rotation) + 360) % 360;
    const Sides paper = PaperOf(sheet), image = ImageOf(sheet);
    const bool sideways = turned == 90 || turned == 270;
    if (sideways && MustTurnTogether(sheet)) withPaper = true;
    sheet.orientation = kJobOrientationByRotation;
    sheet.rotation = static_cast<int16_t>(degrees);
    if (!withPaper || !sheet.hasPaper || paper.IsEmpty()) return;
    // A half turn keeps the paper's sides, yet the shifts below still have to change.
    if (sideways) SetPaper(sheet, paper.Turned());
    if (sheet.placement == kJobPlaceByOffset && !image.IsEmpty()) TurnShift(sheet, turned, paper, image);
}

/// The paper is laid as wanted, then the drawing to the paper.
void RotateToPaper(WholeSheet& sheet, bool wide, bool upsideDown, uint8_t orientation) {
    const Sides paper = PaperOf(sheet), drawing = DrawingOf(sheet);
    const auto liesWrong = [wide](Sides sides) { return wide ? sides.IsHigh() : sides.IsWide(); };
    int16_t rotation = 0;
    if (liesWrong(paper)) {
        SetPaper(sheet, paper.Turned());
        rotation = upsideDown ? 180 : 0;
    }
    // The drawing is judged by its unturned shape, so an earlier rotation is replaced and not
    // added to. This outranks the value set for the paper.
    if (liesWrong(drawing)) rotation = upsideDown ? 270 : 90;
    sheet.rotation = rotation;
    sheet.orientation = orientation;
}

}  // namespace

void RotateSheet(WholeSheet& sheet, int code, bool withPaper) {
    switch (code) {
        case kTurnPortrait:
        case kTurnPortrait180: RotateToPaper(sheet, false, code == kTurnPortrait180, kJobOrientationByRotation); break;
        case kTurnLandscape:
        case kTurnLandscape180: RotateToPaper(sheet, true, code == kTurnLandscape180, kJobOrientationByRotation); break;
        case kTurnPrintPortrait: RotateToPaper(sheet, false, false, kJobOrientationPortrait); break;
        case kTurnPrintLandscape: RotateToPaper(sheet, true, false, kJobOrientationLandscape); break;
        // The codes lie outside the four angles, so whatever is left counts as degrees. Only here
        // does withPaper matter.
        default: RotateByDegrees(sheet, code, withPaper);
    }
}

void TurnPaper(WholeSheet& sheet) {
    if (MustTurnTogether(sheet)) return RotateByDegrees(sheet, (DecodeRotationCode(sheet.rotation) + 90) % 360, true);
    SetPaper(sheet, PaperOf(sheet).Turned());
    if (!IsSame(PaperOf(sheet), ImageOf(sheet))) sheet.sheetChoice = ChoiceOfChangedSheet(sheet.sheetChoice);
}

void SetFilesRotation(JobModel& model, int code, int scope) {
    const bool withPaper = DoesPaperFollow();
    ChangeDrawings(model, scope, [=](WholeSheet& sheet) { RotateSheet(sheet, code, withPaper); });
}

#include "windows/editor/file_rotation.h"

#include "jobs/file_sizes.h"
#include "records/job_values.h"
#include "windows/editor/file_zoom.h"

namespace {

/// Where the image's corner is after the sheet was turned clockwise.
void TurnShift(_tagJobFileInfo& record, int degrees, Sides paper, Sides image) {
    const float x = record.shiftX, y = record.shiftY;
    const float right = paper.width - image.width - x, below = paper.height - image.height - y;
    switch (degrees) {
        case 90: record.shiftX = below, record.shiftY = x; break;
        case 180: record.shiftX = right, record.shiftY = below; break;
        case 270: record.shiftX = y, record.shiftY = right; break;
        default: break;
    }
}

void RotateByDegrees(_tagJobFileInfo& record, int degrees, bool withPaper) {
    const int turned = (degrees - DecodeRotationCode(record.rotation) + 360) % 360;
    const Sides paper = PaperOf(record), image = ImageOf(record);
    record.orientation = kJobOrientationByRotation;
    record.rotation = static_cast<int16_t>(degrees);
    if (!withPaper || paper.IsEmpty()) return;
    if (turned == 90 || turned == 270) SetPaper(record, paper.Turned());
    if (record.placement == kJobPlaceByOffset && !image.IsEmpty()) TurnShift(record, turned, paper, image);
}

/// The paper is laid as wanted, then the drawing to the paper.
void RotateToSheet(_tagJobFileInfo& record, bool wide, bool upsideDown, uint8_t orientation) {
    const Sides paper = PaperOf(record), drawing = DrawingOf(record);
    const auto liesWrong = [wide](Sides sides) { return wide ? sides.IsHigh() : sides.IsWide(); };
    int16_t rotation = 0;
    if (liesWrong(paper)) {
        SetPaper(record, paper.Turned());
        rotation = upsideDown ? 180 : 0;
    }
    if (liesWrong(drawing)) rotation = upsideDown ? 270 : 90;
    record.rotation = rotation;
    record.orientation = orientation;
}

}  // namespace

void RotateRecord(_tagJobFileInfo& record, int code, bool withPaper) {
    switch (code) {
        case kTurnPortrait:
        case kTurnPortrait180: RotateToSheet(record, false, code == kTurnPortrait180, kJobOrientationByRotation); break;
        case kTurnLandscape:
        case kTurnLandscape180:
            RotateToSheet(record, true, code == kTurnLandscape180, kJobOrientationByRotation);
            break;
        case kTurnPrintPortrait: RotateToSheet(record, false, false, kJobOrientationPortrait); break;
        case kTurnPrintLandscape: RotateToSheet(record, true, false, kJobOrientationLandscape); break;
        default: RotateByDegrees(record, code, withPaper);
    }
}

void SetFilesRotation(JobModel& model, int code, int scope) {
    const bool withPaper = DoesPaperFollow();
    model.ChangeScope(scope, [=](_tagJobFileInfo& record) { RotateRecord(record, code, withPaper); });
}

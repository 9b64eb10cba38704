/*
 * Changes one setting at a time for the files of a scope. What belongs to a single row, such as
 * copies, pens or margins, goes through ChangeScope, whose FileSettings gives access to those
 * fields alone. What alters the paper goes through ChangeSheets and works on a WholeSheet, since
 * other drawings may lie on the same sheet. The helpers at the top hold the sheet calculations,
 * and the public functions mostly choose the route and pass the values on.
 */
#include "windows/editor/file_properties.h"

#include <algorithm>
#include <span>

#include "jobs/file_crop.h"
#include "jobs/file_fitting.h"
#include "jobs/file_sizes.h"
#include "jobs/size_texts.h"
#include "platform/text.h"
#include "records/job_values.h"
#include "records/sheet_sizes.h"
#include "windows/editor/file_rotation.h"
#include "windows/editor/sheet_changes.h"

namespace {

// The text is first written into a blank record. If it doesn't fit there, no file has been touched
// yet, so a scope is never left half changed.
bool SetPath(JobModel& model, std::span<char> (*field)(FileSettings&), const std::string& text, int scope) {
    FileSettings trial{_tagJobFileInfo()};
    if (!WriteField(field(trial), text)) return false;
    model.ChangeScope(scope, [&](FileSettings& file) { WriteField(field(file), text); });
    return true;
}

// Paper and image are measured before SetPaper, because the offsets are worked out on the old
// paper. Paper of 10 by 8 with borders of 1 left and right and 0.5 above and below becomes 12 by
// 9. If the drawing lay 2 from the left and 2 from the top, it now gets shifts of 3 and 2.5 and is
// placed by offset.
void AddBorders(WholeSheet& sheet, const SheetEdges& borders) {
    const Sides paper = PaperOf(sheet), image = ImageOf(sheet);
    if (!SetPaper(sheet, {paper.width + borders.left + borders.right, paper.height + borders.top + borders.bottom}))
        return;
    sheet.sheetChoice = ChoiceOfChangedSheet(sheet.sheetChoice);
    if (borders.left == 0 && borders.top == 0) return;
    GetAlignmentOffsets(image.width, image.height, paper.width, paper.height, sheet.placement, sheet.shiftX,
                        sheet.shiftY);
    sheet.shiftX += borders.left;
    sheet.shiftY += borders.top;
    sheet.placement = kJobPlaceByOffset;
}

/// What shares a sheet is measured as it lies there, and so is what the drawing's own size would cut.
void TakeDrawingSize(WholeSheet& sheet) {
    const Sides image = ImageOf(sheet), drawing = DrawingOf(sheet);
    // An image larger than the drawing, say 12 by 9.6 for a drawing of 10 by 8, gets paper of its
    // own size. If it fits within the drawing's size, the paper takes that size over as it is
    // written in the record.
    if (sheet.isShared || !FitsOn(image.width, drawing.width) || !FitsOn(image.height, drawing.height))
        SetPaper(sheet, image);
    else std::ranges::copy(sheet.drawingSize, sheet.paperSize);
    KeepOnSheet(sheet);
    sheet.sheetChoice = kJobSheetByDrawing;
}

// The search works on a copy. The sheet takes it over only when it ends with a paper; otherwise
// its paper and rotation stay as they were and just the orientation is set.
void TakeBestSheet(WholeSheet& sheet, const std::vector<SheetInfoPtr>& sheets) {
    WholeSheet best = sheet;
    // A turn that the sheet needed until now goes with it.
    if (sheet.isShared || best.rotation % 180 != 0) best.rotation = 0;
    WriteField(best.paperSize, "");
    FitFileToStandardSheet(best, sheets);
    if (!PaperOf(best).IsEmpty()) {
        sheet = best;
        if (sheet.isShared) sheet.sheetChoice = kJobSheetChosen;
    }
    sheet.orientation = kJobOrientationByRotation;
}

}  // namespace

void SetFilesEnabled(JobModel& model, bool enabled, int scope) {
    // The last argument brings in the disabled files. Without it a file that is off could not be
    // switched on again.
    model.ChangeScope(scope, [=](FileSettings& file) { file.enabled = enabled; }, true);
}

// The record keeps copies in 16 bits, so the caller must stay within 32767.
void SetFilesCopies(JobModel& model, int copies, int scope) {
    model.ChangeScope(scope, [=](FileSettings& file) { file.copies = static_cast<int16_t>(copies); });
}

void SetFilesMedia(JobModel& model, int media, int scope) {
    model.ChangeScope(scope, [=](FileSettings& file) { file.media = media; });
}

// The job's own mode also counts for files that are added later: FileAdding::Insert picks a mode
// by bit depth only while it is kJobColorAuto.
void SetFilesColorMode(JobModel& model, int mode, int scope) {
    const auto value = static_cast<uint8_t>(mode);
    if (model.IsWholeJob()) model.Settings().colorMode = value;
    model.ChangeScope(scope, [=](FileSettings& file) { file.colorMode = value; });
}

bool SetFilesPenSet(JobModel& model, const std::string& path, int scope) {
    return SetPath(model, [](FileSettings& file) -> std::span<char> { return file.penSet; }, path, scope);
}

bool SetFilesFoldPreset(JobModel& model, const std::string& path, int scope) {
    return SetPath(model, [](FileSettings& file) -> std::span<char> { return file.foldPreset; }, path, scope);
}

void SetFilesPaperSize(JobModel& model, const std::string& size, int scope) {
    ChangeSheets(model, scope, [&size](WholeSheet& sheet) {
        WriteField(sheet.paperSize, size);
        sheet.sheetChoice = kJobSheetChosen;
    });
}

void SetFilesAlignment(JobModel& model, int placement, float x, float y, int scope) {
    const bool shifted = placement == kJobPlaceByOffset;
    model.ChangeScope(scope, [=](FileSettings& file) {
        // Any other placement clears the shifts, so no old offsets are left in the record.
        file.placement = placement;
        file.shiftX = shifted ? x : 0;
        file.shiftY = shifted ? y : 0;
    });
}

void CopyAlignment(JobModel& model, JobRowId from, int scope) {
    const StampRules rules;
    const JobModel::Bulk bulk(model);
    for (const JobRowId row : model.RowsInScope(scope)) {
        if (!MayGivePlace(model, from, row)) continue;
        // The place is worked out anew for each row, before its record is changed, because the
        // sheets may differ in size.
        model.Change({row}, [like = AsOnSheetOf(model, from, row, rules)](_tagJobFileInfo& record) {
            const _tagJobFileInfo before = record;
            const bool shifted = like.placement == kJobPlaceByOffset;
            record.placement = like.placement;
            record.shiftX = shifted ? like.shiftX : 0;
            record.shiftY = shifted ? like.shiftY : 0;
            // CarryCrop needs the record from before the move beside the new one, hence the copy
            // above.
            CarryCrop(before, record);
        });
    }
    model.SetModified(true);
}

void SetFilesMargins(JobModel& model, const SheetEdges& margins, int scope) {
    model.ChangeScope(scope, [&margins](FileSettings& file) {
        file.marginLeft = margins.left;
        file.marginTop = margins.top;
        file.marginRight = margins.right;
        file.marginBottom = margins.bottom;
    });
}

void AddFileBorders(JobModel& model, const SheetEdges& borders, int scope) {
    ChangeSheets(model, scope, [&borders](WholeSheet& sheet) { AddBorders(sheet, borders); });
}

void SetPaperToImageSize(JobModel& model, int scope) { ChangeSheets(model, scope, TakeDrawingSize); }

void RotatePaper(JobModel& model, int scope) { ChangeSheets(model, scope, TurnPaper); }

void FitPaperToSheet(JobModel& model, const std::vector<SheetInfoPtr>& sheets, int scope) {
    ChangeSheets(model, scope, [&sheets](WholeSheet& sheet) { TakeBestSheet(sheet, sheets); });
}

#include "windows/editor/file_properties.h"

#include <algorithm>

#include "jobs/file_sizes.h"
#include "jobs/size_texts.h"
#include "platform/text.h"

namespace {

template <size_t Size>
bool SetText(JobModel& model, char (_tagJobFileInfo::*field)[Size], const std::string& text, int scope) {
    _tagJobFileInfo trial;
    if (!WriteField(trial.*field, text)) return false;
    model.ChangeScope(scope, [&](_tagJobFileInfo& record) { std::ranges::copy(trial.*field, record.*field); });
    return true;
}

void AddBorders(_tagJobFileInfo& record, const SheetEdges& borders) {
    const Sides paper = PaperOf(record), image = ImageOf(record);
    if (!SetPaper(record, {paper.width + borders.left + borders.right, paper.height + borders.top + borders.bottom}))
        return;
    if (borders.left == 0 && borders.top == 0) return;
    GetAlignmentOffsets(image.width, image.height, paper.width, paper.height, record.placement, record.shiftX,
                        record.shiftY);
    record.shiftX += borders.left;
    record.shiftY += borders.top;
    record.placement = kJobPlaceByOffset;
}

}  // namespace

void SetFilesEnabled(JobModel& model, bool enabled, int scope) {
    model.ChangeScope(scope, [=](_tagJobFileInfo& record) { record.enabled = enabled; }, true);
}

void SetFilesCopies(JobModel& model, int copies, int scope) {
    model.ChangeScope(scope, [=](_tagJobFileInfo& record) { record.copies = static_cast<int16_t>(copies); });
}

void SetFilesMedia(JobModel& model, int media, int scope) {
    model.ChangeScope(scope, [=](_tagJobFileInfo& record) { record.media = media; });
}

void SetFilesColorMode(JobModel& model, int mode, int scope) {
    const auto value = static_cast<uint8_t>(mode);
    if (model.IsWholeJob()) model.Settings().colorMode = value;
    model.ChangeScope(scope, [=](_tagJobFileInfo& record) { record.colorMode = value; });
}

bool SetFilesPenSet(JobModel& model, const std::string& path, int scope) {
    return SetText(model, &_tagJobFileInfo::penSet, path, scope);
}

bool SetFilesFoldPreset(JobModel& model, const std::string& path, int scope) {
    return SetText(model, &_tagJobFileInfo::foldPreset, path, scope);
}

void SetFilesPaperSize(JobModel& model, const std::string& size, int scope) {
    SetText(model, &_tagJobFileInfo::paperSize, size, scope);
}

void SetFilesAlignment(JobModel& model, int placement, float x, float y, int scope) {
    const bool shifted = placement == kJobPlaceByOffset;
    model.ChangeScope(scope, [=](_tagJobFileInfo& record) {
        record.placement = placement;
        record.shiftX = shifted ? x : 0;
        record.shiftY = shifted ? y : 0;
    });
}

void SetFilesMargins(JobModel& model, const SheetEdges& margins, int scope) {
    model.ChangeScope(scope, [&margins](_tagJobFileInfo& record) {
        record.marginLeft = margins.left;
        record.marginTop = margins.top;
        record.marginRight = margins.right;
        record.marginBottom = margins.bottom;
    });
}

void AddFileBorders(JobModel& model, const SheetEdges& borders, int scope) {
    model.ChangeScope(scope, [&borders](_tagJobFileInfo& record) { AddBorders(record, borders); });
}

void SetPaperToImageSize(JobModel& model, int scope) {
    model.ChangeScope(scope, [](_tagJobFileInfo& record) { std::ranges::copy(record.drawingSize, record.paperSize); });
}

void RotatePaper(JobModel& model, int scope) {
    model.ChangeScope(scope, [](_tagJobFileInfo& record) { SetPaper(record, PaperOf(record).Turned()); });
}

void FitPaperToSheet(JobModel& model, const std::vector<SheetInfoPtr>& sheets, int scope) {
    model.ChangeScope(scope, [&sheets](_tagJobFileInfo& record) {
        FitFileToStandardSheet(record, sheets);
        record.orientation = kJobOrientationByRotation;
    });
}

/*
 * Prepares files for a device in two steps: type and drawing size are read anew, then the paper
 * size is turned to suit the drawing or the orientation mode. The second step works on the size
 * that the first one stored, so their order matters. Sizes pass between the steps as text in the
 * records.
 */
#include "jobs/device_orientation.h"

#include <utility>

#include "core/strings.h"
#include "core/text_ids.h"
#include "jobs/file_record.h"
#include "jobs/late_progress.h"
#include "platform/text.h"
#include "records/job_values.h"

namespace {

struct Size {
    explicit Size(std::span<const char> field) {
        std::string units;
        ParseSizeText(ReadField(field), width, height, units);
    }
    void Turn() { std::swap(width, height); }
    bool IsPortrait() const { return width < height; }
    // A square is neither portrait nor landscape, so a square sheet is left as it is.
    bool IsLandscape() const { return width > height; }
    float width = 0, height = 0;
};

bool IsSideways(const _tagJobFileInfo& file) { return file.rotation == 90 || file.rotation == 270; }

/// Takes type and drawing size from the file itself; a file that isn't recognised keeps both.
void Measure(_tagJobFileInfo& file) {
    CJobFileDef fresh;
    fresh.record = std::make_unique<_tagJobFileInfo>();
    fresh.record->page = file.page;
    InitJobFileFromPath(GetFilePath(file), fresh);
    const bool hasSize = Size(file.drawingSize).width > 0;
    if (fresh.record->fileType != kFileUnknown || !hasSize)
        WriteField(file.drawingSize, ReadField(fresh.record->drawingSize));
    if (fresh.record->fileType != kFileUnknown) file.fileType = fresh.record->fileType;
}

void Orient(_tagJobFileInfo& file, int printerType) {
    Size image(file.drawingSize), sheet(file.paperSize);
    // Written as a negation so that a NaN also falls back to the drawing's side.
    if (!(sheet.width > 0)) sheet.width = image.width;
    if (!(sheet.height > 0)) sheet.height = image.height;
    const bool toDrawing = printerType == kShortSideAcross || file.orientationMode == 0;
    if (toDrawing) {
        // A 300x200 drawing at 90 degrees counts as 200x300, so a 200x300 sheet isn't turned;
        // except on kShortSideAcross the rotation becomes 270.
        if (IsSideways(file)) {
            image.Turn();
            // These stations count the quarter turns the other way round.
            if (printerType != kShortSideAcross) file.rotation = file.rotation == 90 ? 270 : 90;
        }
        if (sheet.IsPortrait() && image.IsLandscape()) sheet.Turn();
    } else if (file.orientationMode == 1 && (IsSideways(file) ? sheet.IsPortrait() : sheet.IsLandscape())) {
        // In mode 1 upright files end up on a portrait sheet and sideways ones on a landscape
        // sheet.
        sheet.Turn();
    }
    WriteField(file.paperSize, Format("%.2fx%.2f", sheet.width, sheet.height));
}

}  // namespace

Status OrientFilesForDevice(JobFileList& files, int printerType) {
    LateProgress progress(LoadResString(kTextProcessing), files.size());
    for (const auto& file : files) {
        if (!progress.Next()) return CancelledByOperator();
        // Must come before Measure, which hands the page on to the reading of the file.
        if (printerType == kKestrinStation) file->record->page = 0;
        Measure(*file->record);
        Orient(*file->record, printerType);
        for (const auto& overlay : file->overlays) {
            if (printerType == kKestrinStation) overlay->record->page = 0;
            Measure(*overlay->record);
        }
    }
    return {};
}

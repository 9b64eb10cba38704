#include "windows/editor/kept_settings.h"

#include <algorithm>
#include <cmath>

#include "jobs/chosen_pens.h"
#include "platform/files.h"
#include "platform/text.h"
#include "records/job_values.h"
#include "windows/editor/row_texts.h"

namespace {

/// Some files hold lengths as dots.
float Rounded(float inches) { return std::round(inches * 100) / 100; }

/// The record with everything else as in a new one.
_tagJobFileInfo SettingsOf(const _tagJobFileInfo& file) {
    static const _tagJobFileInfo fresh;
    _tagJobFileInfo settings = file;
    WriteField(settings.version, ReadField(fresh.version));
    WriteField(settings.folder, GetFilePath(file));
    for (const std::span<char> text :
         {std::span<char>(settings.name), std::span<char>(settings.sourceFolder), std::span<char>(settings.sourceName),
          std::span<char>(settings.drawingSize), std::span<char>(settings.fileId), std::span<char>(settings.pixelSize)})
        std::ranges::fill(text, '\0');
    settings.bitsPerPixel = fresh.bitsPerPixel;
    settings.setting808 = fresh.setting808;
    settings.fileType = fresh.fileType;
    settings.pageCount = fresh.pageCount;
    settings.resolutionX = settings.resolutionY = fresh.resolutionX;
    settings.printType = fresh.printType;
    settings.overlayCount = settings.pagesExpanded = 0;
    SplitZoomPercent(GetZoomPercent(file.zoom, file.zoomFraction), settings.zoom, settings.zoomFraction);
    // Every file that is added gets the site's own pens: that is no choice of the operator.
    if (!IsChosenPenSet(ReadField(file.penSet))) std::ranges::fill(settings.penSet, '\0');
    const std::string paper = ReadField(file.paperSize);
    WriteField(settings.paperSize, Format("%.2fx%.2f", GetSizeWidth(paper), GetSizeHeight(paper)));
    const bool shifted = file.placement == kJobPlaceByOffset;
    settings.shiftX = shifted ? Rounded(file.shiftX) : 0;
    settings.shiftY = shifted ? Rounded(file.shiftY) : 0;
    return settings;
}

_tagJobSettings SettingsOf(const _tagJobSettings& job) {
    static const _tagJobSettings fresh;
    _tagJobSettings settings = job;
    std::ranges::copy(fresh.jobNumber, settings.jobNumber);
    std::ranges::copy(fresh.jobName, settings.jobName);
    std::ranges::copy(fresh.accountShort, settings.accountShort);  // repeats the account
    std::ranges::copy(fresh.submitDate, settings.submitDate);
    std::ranges::copy(fresh.printedDate, settings.printedDate);
    settings.printedCount = fresh.printedCount;
    settings.status = fresh.status;
    settings.fileCount = fresh.fileCount;
    settings.dispatchPrinterType = fresh.dispatchPrinterType;
    if (job.copies <= 1) settings.collate = 0;
    if (job.dueDate[0]) WriteField(settings.dueDate, "given");  // the form differs
    // Every job has a name for its colour set; few have the file.
    if (!FileExists(GetColorSetPath(&job, nullptr))) std::ranges::fill(settings.colorSet, '\0');
    return settings;
}

bool HasSameFiles(const JobFileList& files, const JobFileList& stored) {
    return std::ranges::equal(files, stored, [](const auto& file, const auto& other) {
        return SettingsOf(*file->record) == SettingsOf(*other->record) && HasSameFiles(file->overlays, other->overlays);
    });
}

}  // namespace

bool HasSameSettings(const CJobDef& job, const CJobDef& stored) {
    const _tagJobSettings settings = SettingsOf(*job.settings);
    _tagJobSettings kept = SettingsOf(*stored.settings);
    if (!job.settings->addressText[0]) std::ranges::fill(kept.addressText, '\0');  // headings without addresses
    return settings == kept && *job.address == *stored.address &&
           HasSameFiles(job.files, stored.files);
}

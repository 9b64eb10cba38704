#include "dispatch/page_files.h"

#include "dispatch/cancel_watch.h"
#include "jobs/file_record.h"
#include "jobs/ps_convertor.h"
#include "platform/files.h"
#include "platform/log_file.h"
#include "platform/notice.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "render/writers/raster_files.h"

namespace {

constexpr double kDpiWhenUnknown = 72;

/// The entry of a page that was made.
std::unique_ptr<CJobFileDef> MakePageEntry(const CJobFileDef& source, const std::string& page) {
    auto entry = std::make_unique<CJobFileDef>(source);
    _tagJobFileInfo& record = *entry->record;
    record.fileType = kFileTiff;
    record.page = 0;
    record.pageCount = 1;
    record.pagesExpanded = 1;
    WriteField(record.folder, GetFilePart(page, FilePart::Folder));
    for (const std::span<char> name : {std::span<char>(record.name), std::span<char>(record.sourceName)})
        WriteField(name, GetFilePart(page, FilePart::Name));
    if (!HasPath(record, page)) return nullptr;
    return entry;
}

}  // namespace

int ConvertPdfPages(CDispatchInfo& item, size_t position, std::string& failure) {
    constexpr int kReplaced = 1, kFailed = 7;
    const CJobFileDef& file = *item.files[position];
    const _tagJobFileInfo& record = *file.record;
    const auto work = item.WorkFolder();
    if (!work) return kFailed;
    const auto folder = MakeTempFolder(work.Value(), "pages");
    if (!folder) return kFailed;

    PsConversionOptions options;
    SetConversionOutput(options, record.colorMode == kJobColorColor);
    options.outputFolder = folder.Value();
    if (record.pagesExpanded) options.page = record.page + 1;
    const CancelWatch cancel(item);
    const auto made = ConvertFileToPages(GetFilePath(record), record.pageCount, options, cancel.event);
    if (!made || made.Value().torn || !made.Value().missing.empty()) {
        failure = GetFilePath(record) + ": " +
                  (!made               ? made.Failure().text
                   : made.Value().torn ? "the file is incomplete: its last pages are missing."
                                       : "not every page could be converted.");
        TraceLog("%s", failure.c_str());
        return kFailed;
    }
    for (const int page : made.Value().incomplete)
        Notice(Format("%s: page %d is damaged. Parts of it may be missing.", GetFilePath(record).c_str(), page));
    const bool ownSheets = HavePagesOwnSheets(file, item.fitSheet);
    const int16_t rotation = OwnRotation(file, item.fitSheet);
    JobFileList pages;
    for (const std::string& page : made.Value().files) {
        pages.push_back(MakePageEntry(file, page));
        if (!pages.back()) return kFailed;
        if (!ownSheets) continue;
        pages.back()->record->rotation = rotation;
        MeasurePage(*pages.back(), page);
        if (item.fitSheet) item.fitSheet(*pages.back());
    }
    const auto at = item.files.erase(item.files.begin() + static_cast<ptrdiff_t>(position));
    item.files.insert(at, std::make_move_iterator(pages.begin()), std::make_move_iterator(pages.end()));
    return kReplaced;
}

Status ConvertImageToPdf(const std::string& imagePath, const std::string& pdfPath) {
    return WrapTiffAsPdf(imagePath, pdfPath, kDpiWhenUnknown);
}

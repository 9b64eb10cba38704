#include "windows/editor/page_splitting.h"

#include <algorithm>
#include <span>

#include "core/settings.h"
#include "core/sheet_sizes.h"
#include "core/strings.h"
#include "core/text_ids.h"
#include "jobs/file_pages.h"
#include "jobs/file_record.h"
#include "jobs/file_types.h"
#include "jobs/late_progress.h"
#include "platform/text.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/editor/plot_list_view.h"
#include "windows/editor/row_texts.h"
#include "windows/editor/work_ahead.h"

namespace {

bool IsSameDrawing(const _tagJobFileInfo& a, const _tagJobFileInfo& b) {
    return std::ranges::equal(a.name, b.name) && std::ranges::equal(a.folder, b.folder);
}

/// Several windows may tell of the same file.
bool IsSplit(const JobModel& model, JobRowId row, JobRowId after) {
    const _tagJobFileInfo* next = model.Record(model.Sibling(after, 1));
    return next && next->page == model.Record(row)->page + 1 && IsSameDrawing(*next, *model.Record(row));
}

/// False when the operator stops it.
bool LayAll(const JobFileList& pages, const CJobFileDef& first, const std::vector<SheetInfoPtr>& standard,
            BusyWork& busy) {
    constexpr size_t kAtOnce = 8, kOfOneReading = 100;
    const std::string path = GetFilePath(*first.record);
    LateProgress progress(LoadResString(kTextAddingFiles), pages.size());
    const SheetFollower sheets = SheetOfPages(first, standard);
    // The file is opened for each part, which takes the longer the more pages it has; plots are read whole for it.
    const size_t length = IsPlot(first.record->fileType) ? pages.size() : kOfOneReading;
    std::vector<std::span<const std::unique_ptr<CJobFileDef>>> parts;
    for (size_t at = 0; at < pages.size(); at += length)
        parts.push_back(std::span(pages).subspan(at, std::min(length, pages.size() - at)));
    return WorkAhead(
        busy, parts, kAtOnce, [&path](const auto& part) { MeasurePages(part, path); },
        [&](const auto& part) {
            for (const auto& page : part) {
                sheets.Lay(*page);
                if (!progress.Next()) return busy.Stop();
            }
        });
}

}  // namespace

std::vector<SheetInfoPtr> StandardSheetsFor(IMainFrame& frame, const _tagJobFileInfo& record) {
    std::vector<SheetInfoPtr> sheets;
    if (record.sheetChoice == kJobSheetStandard || CSettingsManager().GetBestPageSizeAuto())
        frame.Services().sheetSizes.GetEnabledSheetSizes(sheets, true);
    return sheets;
}

bool SplitPages(CPlotListView& view, BusyWork& busy, JobRowId row, int pageCount, JobRowId after) {
    JobModel& model = view.Model();
    if (after == kNoRow) after = row;
    if (!model.Find(row) || pageCount < 2 || IsSplit(model, row, after)) return false;
    CJobFileDef source(*model.Find(row));
    JobFileList pages = SplitIntoPages(source, pageCount);
    const _tagJobFileInfo& first = *source.record;
    if (HavePagesOwnSizes(first) && !LayAll(pages, source, StandardSheetsFor(view.Frame(), first), busy))
        return false;  // the row goes on printing all its pages
    const JobModel::Bulk bulk(model);
    model.Change({row}, [&first](_tagJobFileInfo& record) {
        record.pageCount = first.pageCount;
        record.pagesExpanded = 1;
    });
    const JobRowId parent = model.ParentOf(after);
    for (auto& page : pages) after = model.Insert(std::move(page), parent, after);
    return true;
}

#include "windows/editor/page_splitting.h"

#include <algorithm>

#include "core/settings.h"
#include "core/sheet_sizes.h"
#include "core/strings.h"
#include "core/text_ids.h"
#include "jobs/file_record.h"
#include "jobs/file_types.h"
#include "jobs/late_progress.h"
#include "jobs/overlay_places.h"
#include "jobs/size_texts.h"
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

/// Several at a time. False when the operator stops it.
bool MeasureAll(IMainFrame& frame, const JobFileList& pages, const std::string& path, BusyWork& busy) {
    constexpr size_t kAtOnce = 8;
    LateProgress progress(LoadResString(kTextAddingFiles), pages.size());
    const bool isPlot = IsPlot(pages.front()->record->fileType);
    if (isPlot) busy.Run([&] { MeasurePages(pages, path); });
    const auto measure = [&](const std::unique_ptr<CJobFileDef>& page) {
        if (!isPlot) MeasurePage(*page, path);
    };
    return WorkAhead(busy, pages, kAtOnce, measure, [&](const std::unique_ptr<CJobFileDef>& page) {
        FitToBestSheet(frame, *page);
        if (!progress.Next()) busy.Stop();
    });
}

}  // namespace

FitSheet BestSheetFor(IMainFrame& frame) {
    if (!CSettingsManager().GetBestPageSizeAuto()) return {};
    std::vector<SheetInfoPtr> sheets;
    frame.Services().sheetSizes.GetEnabledSheetSizes(sheets, true);
    return [sheets](CJobFileDef& file) {
        const _tagJobFileInfo before = *file.record;
        FitFileToStandardSheet(*file.record, sheets);
        FollowSheet(file, before);
    };
}

void FitToBestSheet(IMainFrame& frame, CJobFileDef& file) {
    if (const FitSheet fit = BestSheetFor(frame)) fit(file);
}

bool SplitPages(CPlotListView& view, BusyWork& busy, JobRowId row, int pageCount, bool keepSizes,
                JobRowId after) {
    JobModel& model = view.Model();
    if (after == kNoRow) after = row;
    if (!model.Find(row) || pageCount < 2 || IsSplit(model, row, after)) return false;
    CJobFileDef source(*model.Find(row));
    source.record->pageCount = static_cast<int16_t>(std::min<int>(pageCount, INT16_MAX));
    source.record->pagesExpanded = 1;
    const std::string path = GetFilePath(*source.record);
    const int16_t rotation = keepSizes ? source.record->rotation : OwnRotation(source, BestSheetFor(view.Frame()));

    JobFileList pages;
    for (auto page = static_cast<int16_t>(source.record->page + 1); page < source.record->pageCount; ++page) {
        auto copy = std::make_unique<CJobFileDef>(source);
        copy->record->page = page;
        copy->record->rotation = rotation;
        pages.push_back(std::move(copy));
    }
    if (!keepSizes && !MeasureAll(view.Frame(), pages, path, busy))
        return false;  // the row goes on printing all its pages
    const JobModel::Bulk bulk(model);
    model.Change({row}, [&source](_tagJobFileInfo& record) {
        record.pageCount = source.record->pageCount;
        record.pagesExpanded = 1;
    });
    const JobRowId parent = model.ParentOf(after);
    for (auto& page : pages) after = model.Insert(std::move(page), parent, after);
    return true;
}

bool SplitPages(CPlotListView& view, BusyWork& busy, JobRowId row, int pageCount) {
    const _tagJobFileInfo* record = view.Model().Record(row);
    if (!record) return false;
    return SplitPages(view, busy, row, pageCount, !HavePagesOwnSizes(record->fileType));
}

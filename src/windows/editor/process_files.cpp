#include "windows/editor/process_files.h"

#include "core/operator.h"
#include "core/settings.h"
#include "core/strings.h"
#include "core/text_ids.h"
#include "platform/text.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/progress_bar.h"
#include "windows/editor/drawing_size.h"
#include "windows/editor/file_adding.h"
#include "windows/editor/page_splitting.h"
#include "windows/editor/plot_list_view.h"
#include "windows/editor/row_texts.h"
#include "windows/editor/work_ahead.h"

namespace {

bool IsWaiting(const _tagJobFileInfo& file) {
    return file.enabled != 0 && file.pagesExpanded == 0 && file.page == 0 && file.fileType != kFileUnknown &&
           file.fileType != kFileTiff && file.fileType != kFileCals;
}

/// Nothing else can read PostScript.
bool BecomesPictures(int type) {
    return type == kFilePostScript ||
           ((type == kFilePdf || type == kFilePdfPages) && CSettingsManager().GetPdfEngineOption() == 1);
}

/// The pages take the place of the file once there are any. False: the operator wants no further files.
bool Convert(CPlotListView& view, BusyWork& busy, JobRowId row, bool& ask) {
    JobModel& model = view.Model();
    const CJobFileDef settings(*model.Find(row));
    FileAdding adding(view, busy, &settings);
    const bool goOn = adding.AddPages(GetFilePath(*settings.record), {model.ParentOf(row), row}, ask);
    if (adding.Added() > 0) model.Remove({row});
    return goOn;
}

/// Each page gets a row and its size. Gives the new rows.
std::vector<JobRowId> TakePages(CPlotListView& view, BusyWork& busy, JobRowId row, const std::vector<Sides>& sizes) {
    JobModel& model = view.Model();
    const bool split = SplitPages(view, busy, row, static_cast<int>(sizes.size()));
    std::vector<JobRowId> pages{row};
    for (size_t page = 1; split && page < sizes.size(); ++page) pages.push_back(model.Sibling(pages.back(), 1));
    for (size_t page = 0; page < pages.size(); ++page)
        model.Change({pages[page]}, [&size = sizes[page]](_tagJobFileInfo& record) {
            if (!size.IsEmpty())
                WriteField(record.drawingSize, Format("%.2fx%.2f", double{size.width}, double{size.height}));
        });
    pages.erase(pages.begin());
    return pages;
}

Status Measure(CPlotListView& view, BusyWork& busy, JobRowId row) {
    const std::string path = GetFilePath(*view.Model().Record(row));
    const int type = view.Model().Record(row)->fileType;
    Result<std::vector<Sides>> sizes = Error{};
    busy.Run([&] { sizes = MeasureDrawing(path, type, [&busy] { return busy.IsStopped(); }); });
    if (busy.IsStopped()) return {};
    if (!sizes) return sizes.Failure();
    TakePages(view, busy, row, sizes.Value());
    return {};
}

}  // namespace

void ProcessFiles(CPlotListView& view) {
    if (!FollowChangedDrawings(view, false)) return;
    std::vector<std::string> failures;
    {
        BusyWork busy(view);
        const std::vector<JobRowId> rows = view.Model().AllRows();
        CProgressBar progress(QString::fromStdString(LoadResString(kTextProcessing)), 25,
                              static_cast<int>(rows.size()));
        bool ask = true;
        int done = 0;
        for (const JobRowId row : rows) {
            if (!busy.GoOn(&progress, done++)) return;
            const _tagJobFileInfo* file = view.Model().Record(row);
            if (!file || !IsWaiting(*file)) continue;
            if (BecomesPictures(file->fileType)) {
                if (!Convert(view, busy, row, ask)) return;
            } else if (const Status measured = Measure(view, busy, row); !measured) {
                failures.push_back(measured.Failure().text);
            }
        }
        if (busy.IsStopped()) return;
    }
    if (failures.empty()) AskOperator(kBoxOk | kBoxInformation, LoadResString(196));
    else AskOperator(kBoxOk | kBoxWarning, LoadResString(585) + ":" + ListForMessage(failures));
}

bool ReadPages(CPlotListView& view, BusyWork& busy, std::vector<JobRowId>& rows) {
    struct Reading {
        JobRowId row;
        std::string path;
        int type;
        std::vector<Sides> sizes;  // of the pages; empty ones are known already
    };
    constexpr size_t kAtOnce = 6;
    JobModel& model = view.Model();
    std::deque<Reading> files;
    for (const JobRowId row : rows) {
        const _tagJobFileInfo* file = model.Record(row);
        if (file->pagesExpanded != 0 || file->page != 0) continue;
        const auto pages = static_cast<size_t>(std::max<int>(1, file->pageCount));
        files.push_back({row, GetFilePath(*file), file->fileType, std::vector<Sides>(pages)});
    }
    CProgressBar progress(ResText(kTextProcessing), 25, static_cast<int>(files.size()));
    const auto read = [&busy](Reading& file) {
        if (file.type == kFileTiff || file.type == kFileCals) return;  // measured when they were added
        if (auto sizes = MeasureDrawing(file.path, file.type, [&busy] { return busy.IsStopped(); }))
            file.sizes = sizes.Value();
    };
    const auto take = [&](const Reading& file) {
        const std::vector<JobRowId> pages = TakePages(view, busy, file.row, file.sizes);
        rows.insert(rows.end(), pages.begin(), pages.end());
    };
    return WorkAhead(busy, files, kAtOnce, read, take, &progress);
}

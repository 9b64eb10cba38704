#include "windows/editor/changed_drawings.h"

#include <sys/stat.h>

#include <algorithm>
#include <cmath>
#include <deque>

#include "core/operator.h"
#include "core/text_ids.h"
#include "jobs/file_record.h"
#include "platform/files.h"
#include "platform/text.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/progress_bar.h"
#include "windows/editor/drawing_size.h"
#include "windows/editor/file_adding.h"
#include "windows/editor/page_splitting.h"
#include "windows/editor/plot_list_view.h"
#include "windows/editor/work_ahead.h"

namespace {

int64_t Nanoseconds(const timespec& time) { return int64_t{time.tv_sec} * 1'000'000'000 + time.tv_nsec; }

struct Changed {
    JobRowId row;
    CJobFileDef file;
    Sides before;  // the drawing
};

/// As if the file was added now; plots that don't tell their size are read whole.
void Measure(Changed& changed, const BusyWork& busy) {
    _tagJobFileInfo& record = *changed.file.record;
    const std::string path = GetFilePath(record), paper = ReadField(record.paperSize);
    const _tagJobFileInfo before = record;
    MeasurePage(changed.file, path);
    constexpr Sides kNotTold{30, 42};
    const Sides told = DrawingOf(record);
    if (IsSame(told, kNotTold) && !IsSame(told, changed.before))
        if (const auto pages = MeasureDrawing(path, record.fileType, [&busy] { return busy.IsStopped(); }))
            if (const auto page = static_cast<size_t>(std::max<int16_t>(record.page, 0));
                page < pages.Value().size() && !pages.Value()[page].IsEmpty()) {
                const Sides size = pages.Value()[page];
                WriteField(record.drawingSize, Format("%.2fx%.2f", double{size.width}, double{size.height}));
            }
    if (IsSame(DrawingOf(record), changed.before)) record = before;
    else WriteField(record.paperSize, paper);
}

/// The row gets its new size. Answers what the operator has to know.
std::string Take(CPlotListView& view, Changed& changed, bool isOverlay) {
    _tagJobFileInfo& record = *changed.file.record;
    const CJobFileDef* const now = view.Model().Find(changed.row);
    if (!now || IsSame(DrawingOf(record), changed.before)) return {};
    const FitSheet fit = BestSheetFor(view.Frame());
    const bool ownSheet = !isOverlay && HasOwnSheet(*now, fit);
    if (ownSheet) {
        SetPaper(record, ImageOf(record));
        if (fit) fit(changed.file);
    }
    view.Model().Change({changed.row}, [&record](_tagJobFileInfo& to) { to = record; });
    if (ownSheet || isOverlay) return {};
    const Sides drawing = ImageOf(record), paper = PaperOf(record);
    return Format("%s: %.2f x %.2f in, on a sheet of %.2f x %.2f in", GetFilePath(record).c_str(),
                  double{drawing.width}, double{drawing.height}, double{paper.width}, double{paper.height});
}

}  // namespace

std::string KnownDrawings::StampOf(const std::string& path) {
    struct stat status;
    if (stat(path.c_str(), &status) != 0) return {};
    return Format("%lld %lld %llu", static_cast<long long>(Nanoseconds(status.st_mtim)),
                  static_cast<long long>(status.st_size), static_cast<unsigned long long>(status.st_ino));
}

void KnownDrawings::NoteOpened(const JobFileList& files, const std::string& jobPath) {
    struct stat job, drawing;
    const bool hasJob = stat(jobPath.c_str(), &job) == 0;
    for (const auto& file : files) {
        const std::string path = GetFilePath(*file->record);
        // A copy may bring its old date along, but not the time of its own coming.
        const bool isNewer =
            hasJob && stat(path.c_str(), &drawing) == 0 && Nanoseconds(drawing.st_ctim) >= Nanoseconds(job.st_mtim);
        if (isNewer) m_stamps[path].clear();
        else Note(path);
        NoteOpened(file->overlays, jobPath);
    }
}

void KnownDrawings::NoteMoved(const std::string& from, const std::string& to) {
    const auto known = m_stamps.find(from);
    if (known == m_stamps.end()) return;
    const std::string stamp = known->second;
    const auto [place, isNew] = m_stamps.try_emplace(to, stamp);
    if (!isNew && place->second != stamp) place->second.clear();
}

bool KnownDrawings::IsChanged(const std::string& path) const {
    const auto known = m_stamps.find(path);
    if (known == m_stamps.end()) return false;
    const std::string now = StampOf(path);
    return !now.empty() && now != known->second;
}

bool FollowChangedDrawings(CPlotListView& view, bool beforeSending) {
    JobModel& model = view.Model();
    std::deque<Changed> files;
    for (const JobRowId row : model.AllRows())
        if (const _tagJobFileInfo& record = *model.Record(row); view.Drawings().IsChanged(GetFilePath(record)))
            files.push_back({row, *model.Find(row), DrawingOf(record)});
    if (files.empty()) return true;

    constexpr size_t kAtOnce = 6;
    std::vector<std::string> told;
    {
        BusyWork busy(view);
        CProgressBar progress(ResText(kTextProcessing), 25, static_cast<int>(files.size()));
        const auto take = [&](Changed& changed) {
            if (std::string text = Take(view, changed, model.IsOverlay(changed.row)); !text.empty())
                told.push_back(std::move(text));
        };
        if (!WorkAhead(
                busy, files, kAtOnce, [&busy](Changed& changed) { Measure(changed, busy); }, take, &progress))
            return false;
    }
    for (const Changed& changed : files) view.Drawings().NoteMeasured(GetFilePath(*changed.file.record));
    if (told.empty()) return true;
    const std::string text = "These drawings were replaced by others of another size:" + ListForMessage(told);
    if (!beforeSending) return AskOperator(kBoxOk | kBoxWarning, text) == kAnswerOk;
    return AskOperator(kBoxYesNo | kBoxWarning | kBoxDefault2, text + "\nDo you want to send them so?") == kAnswerYes;
}

bool AreDrawingsReady(CPlotListView& view) {
    JobModel& model = view.Model();
    std::vector<JobRowId> missing;
    std::vector<std::string> paths;
    for (const JobRowId row : model.AllRows()) {
        const _tagJobFileInfo& record = *model.Record(row);
        const JobRowId file = model.ParentOf(row);
        if (record.enabled == 0 || (file != kNoRow && model.Record(file)->enabled == 0)) continue;
        if (const std::string path = GetFilePath(record); !IsReadableFile(path)) {
            missing.push_back(row);
            paths.push_back(path);
        }
    }
    if (!missing.empty()) {
        const std::string text = "These files are missing or can't be read:" + ListForMessage(paths);
        if (AskOperator(kBoxYesNo | kBoxWarning | kBoxDefault2, text + "\nDo you want to send the job without them?") !=
            kAnswerYes)
            return false;
        model.Change(missing, [](_tagJobFileInfo& record) { record.enabled = 0; });
    }
    if (model.NthFile(0, true) == kNoRow) {
        AskOperator(kBoxOk | kBoxWarning, "All files of this job are disabled. There is nothing to send.");
        return false;
    }
    return FollowChangedDrawings(view, true);
}

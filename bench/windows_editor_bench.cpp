/*
 * Times what a user does in the job editor's list, on jobs of up to 5,000 files: loading, adding,
 * changing, sorting, moving, deleting, saving and opening. Several benchmarks build an Editor, act
 * on its model or run a command on its view, and then call Settle, so that the time includes
 * events and painting. Where a step uses up the job, it is put back while the timer is paused.
 * Saving and opening use JobOnDisk, which has real plots in a folder of its own. The Qt
 * application exists before main starts.
 */
#include <benchmark/benchmark.h>

#include <QApplication>
#include <QTemporaryDir>

#include "drawing/stamps/stamp_file.h"
#include "jobs/file_record.h"
#include "platform/application.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "windows/controls/command_ids.h"
#include "windows/editor/add_file_commands.h"
#include "windows/editor/job_file_commands.h"
#include "windows/editor/job_list_ctrl.h"
#include "windows/editor/row_texts.h"
#include "windows/editor/tests/editor_frame.h"

namespace {

constexpr int kFiles = 5000;

/// Every tenth file with an overlay.
CJobDef LargeJob() {
    CJobDef job;
    // Makes one node with its record, for drawings and overlays alike. The paths need not exist,
    // since the files are only listed here.
    const auto file = [](const std::string& name) {
        auto node = std::make_unique<CJobFileDef>();
        node->record = std::make_unique<_tagJobFileInfo>();
        WriteField(node->record->folder, "/plots");
        WriteField(node->record->name, name);
        WriteField(node->record->drawingSize, "24x36");
        WriteField(node->record->paperSize, "24x36");
        WriteField(node->record->penSet, "/pensets/default.ppn");
        return node;
    };
    for (int i = 0; i < kFiles; ++i) {
        // Scrambles the names without repeating one, because 7919 and 5000 have no common factor.
        // The second row is A-02919.plt and the third A-00838.plt.
        job.files.push_back(file(Format("A-%05d.plt", i * 7919 % kFiles)));
        if (i % 10 == 0) job.files.back()->overlays.push_back(file("stamp.tif"));
    }
    return job;
}

/// Everything that waits, drawing included.
void Settle(CPlotListView& view) {
    // Runs the events that are waiting first, so that the painting shows their result. repaint
    // draws at once, even when nothing has asked for it, so each pass pays for one full painting
    // of the rows in view.
    QApplication::processEvents();
    view.List().viewport()->repaint();
}

// A shown window with the large job already loaded and painted, so that a benchmark's loop begins
// from a settled state. The members are made in the order they are declared, before the
// constructor's body runs: the view needs the frame, and the model belongs to the view.
struct Editor {
    Editor() {
        view.resize(1200, 800);
        view.show();
        view.Model().SetJob(LargeJob());
        Settle(view);
    }
    EditorFrame frame;
    CPlotListView view{frame};
    JobModel& model = view.Model();
};

void LoadAndShow(benchmark::State& state) {
    // Made once and const, so every pass loads the same job and building it isn't timed.
    const CJobDef job = LargeJob();
    EditorFrame frame;
    CPlotListView view{frame};
    view.resize(1200, 800);
    view.show();
    for (auto _ : state) {
        view.Model().SetJob(job);
        Settle(view);
    }
}
BENCHMARK(LoadAndShow)->Unit(benchmark::kMillisecond);

/// Recognised and measured, with a live window.
void AddPlotFiles(benchmark::State& state) {
    constexpr int kPlots = 1000;
    // Declared before the window, so the plots stay on disk until the view is gone. The folder is
    // deleted at the end.
    const QTemporaryDir folder;
    std::vector<std::string> paths;
    for (int i = 0; i < kPlots; ++i) {
        paths.push_back(JoinPath({folder.path().toStdString(), Format("p%04d.plt", i)}));
        // PS counts 1016 units to the inch, so each plot is 42 by 30 inches and has a size to be
        // measured.
        if (!SaveWholeFile(paths.back(), "IN;PS42672,30480;SP1;PU0,0;PD4000,4000;PU;"))
            return state.SkipWithError("no files");
    }
    EditorFrame frame;
    CPlotListView view{frame};
    view.resize(1200, 800);
    view.show();
    for (auto _ : state) {
        // Emptying the list is part of the measured time.
        view.Model().ClearJob();
        AddFiles(view, paths);
        Settle(view);
    }
}
BENCHMARK(AddPlotFiles)->Unit(benchmark::kMillisecond);

void AddOneByOne(benchmark::State& state) {
    EditorFrame frame;
    CPlotListView view{frame};
    view.resize(1200, 800);
    view.show();
    for (auto _ : state) {
        state.PauseTiming();
        view.Model().ClearJob();
        // A new job is needed in each pass, because Insert takes the files out of it. Making the
        // job is left out of the time.
        CJobDef job = LargeJob();
        state.ResumeTiming();
        for (auto& file : job.files) view.Model().Insert(std::move(file));
        Settle(view);
    }
}
BENCHMARK(AddOneByOne)->Unit(benchmark::kMillisecond);

void ChangeAll(benchmark::State& state) {
    Editor editor;
    int16_t copies = 0;
    for (auto _ : state) {
        // A new number in every pass, so that each record really changes.
        ++copies;
        editor.model.ChangeScope(kScopeAll, [copies](FileSettings& record) { record.copies = copies; });
        Settle(editor.view);
    }
}
BENCHMARK(ChangeAll)->Unit(benchmark::kMillisecond);

/// "Apply All" of the zoom on 2,000 files.
void ApplyAll(benchmark::State& state) {
    Editor editor;
    // Replaces the 5,000 files that Editor has loaded with the first 2,000 of the same list.
    CJobDef job = LargeJob();
    job.files.resize(2000);
    editor.model.SetJob(std::move(job));
    editor.view.List().SetClickedColumn(kColumnZoom);
    int16_t zoom = 100;
    for (auto _ : state) {
        // The zoom of the first file goes up by one in every pass, from 101, so the command has a
        // value to spread that the other files don't have yet. The file is changed and selected
        // before the command runs.
        editor.model.Change({editor.model.FileAt(0)}, [&](_tagJobFileInfo& record) { record.zoom = ++zoom; });
        editor.model.Select({editor.model.FileAt(0)});
        editor.view.Run({.id = kCmdRowApplyAll});
        Settle(editor.view);
    }
}
BENCHMARK(ApplyAll)->Unit(benchmark::kMillisecond);

/// "Fit to", with a stamp in the corner of every sheet.
void FitAllToSheet(benchmark::State& state) {
    const QTemporaryDir folder;
    CStampState stamp;
    stamp.m_Lines = {"ISSUED"};
    stamp.m_nAnchor = 8;
    stamp.m_fOffsetX = stamp.m_fOffsetY = -10;
    CPersistStampState file;
    file.m_fStampWidth = 2, file.m_fStampHeight = 0.5f;
    CJobFileDef overlay;
    overlay.record = std::make_unique<_tagJobFileInfo>();
    const std::string path = JoinPath({folder.path().toStdString(), "issued.psf"});
    // The stamp is written first and then read back from its path, as a real overlay would be. The
    // order matters: the second call needs the file of the first.
    if (!file.Write(path, stamp) || !InitJobFileFromPath(path, overlay)) return state.SkipWithError("no stamp");
    Editor editor;
    CJobDef job = LargeJob();
    for (auto& drawing : job.files) {
        // Placed against each drawing before the copy is made, so each drawing keeps the overlay
        // as placed for it. Every tenth file already has an overlay and so ends up with two.
        PlaceStamp(*overlay.record, *drawing->record);
        drawing->overlays.push_back(std::make_unique<CJobFileDef>(overlay));
    }
    editor.model.SetJob(std::move(job));
    // One selection serves all passes.
    editor.model.SelectAllFiles();
    bool isSmall = false;
    for (auto _ : state) {
        // Switches between 12 by 18 and 24 by 36, so that no pass finds the files already fitted
        // to its sheet.
        isSmall = !isSmall;
        const auto sheet = std::make_shared<_tagSheetInfo>();
        sheet->SheetSizeX = isSmall ? 12 : 24;
        sheet->SheetSizeY = isSmall ? 18 : 36;
        editor.view.Run({.id = kCmdFitToSheet, .sheet = sheet});
        Settle(editor.view);
    }
}
BENCHMARK(FitAllToSheet)->Unit(benchmark::kMillisecond);

/// Every file gets its copy.
void DoubleUpAll(benchmark::State& state) {
    CJobDef job = LargeJob();
    for (auto& file : job.files) file->record->pagesExpanded = 1;
    Editor editor;
    for (auto _ : state) {
        state.PauseTiming();
        // Goes back to the job without copies. Otherwise each pass would work on a longer list
        // than the one before.
        editor.model.SetJob(job);
        state.ResumeTiming();
        editor.view.Run({.id = kCmdDoubleUpVertical100});
        Settle(editor.view);
    }
}
BENCHMARK(DoubleUpAll)->Unit(benchmark::kMillisecond);

void SelectAllAndMove(benchmark::State& state) {
    Editor editor;
    for (auto _ : state) {
        // Collects the 2,500 files at places 1, 3, 5 and so on. They are looked up again in every
        // pass, because a move changes which files stand there, and that search is timed too.
        std::vector<JobRowId> odd;
        for (int i = 1; i < editor.model.FileCount(); i += 2) odd.push_back(editor.model.FileAt(i));
        editor.model.Select(odd);
        editor.model.MoveSelected(-1);
        Settle(editor.view);
    }
}
BENCHMARK(SelectAllAndMove)->Unit(benchmark::kMillisecond);

void Sort(benchmark::State& state) {
    Editor editor;
    bool ascending = false;
    for (auto _ : state) {
        // Turns the order round each time, so that a pass never starts with the list as it should
        // end.
        editor.model.SortFiles(ascending = !ascending);
        Settle(editor.view);
    }
}
BENCHMARK(Sort)->Unit(benchmark::kMillisecond);

void DeleteHalf(benchmark::State& state) {
    const CJobDef job = LargeJob();
    Editor editor;
    for (auto _ : state) {
        state.PauseTiming();
        editor.model.SetJob(job);
        // The rows are taken after the job is set, since they belong to that job, and all of them
        // before the first is removed, so the places don't shift during the search. 2,500 of 5,000
        // files go.
        std::vector<JobRowId> odd;
        for (int i = 1; i < editor.model.FileCount(); i += 2) odd.push_back(editor.model.FileAt(i));
        state.ResumeTiming();
        editor.model.Remove(odd);
        Settle(editor.view);
    }
}
BENCHMARK(DeleteHalf)->Unit(benchmark::kMillisecond);

/// 2,000 small plots that exist, in a job file of this kind.
struct JobOnDisk {
    // The folder has its name by the time this body runs, because members are made first. The path
    // is set after the job and takes its form from the kind.
    explicit JobOnDisk(int kind) {
        CJobDef job;
        for (int i = 0; i < 2000; ++i) {
            auto node = std::make_unique<CJobFileDef>();
            node->record = std::make_unique<_tagJobFileInfo>();
            const std::string name = Format("A-%04d.plt", i);
            WriteField(node->record->folder, folder);
            WriteField(node->record->name, name);
            if (FILE* file = std::fopen(JoinPath({folder, name}).c_str(), "w")) {
                // A plot of 36 by 24 inches, at 1016 units to the inch, with a single line.
                std::fputs("\x1B%0BIN;PS36576,24384;SP1PU0,0PD900,900;", file);
                std::fclose(file);
            }
            job.files.push_back(std::move(node));
        }
        view.resize(1200, 800);
        view.show();
        view.Model().SetJob(std::move(job));
        view.Model().SetPath(JobFilePathForKind(JoinPath({folder, "job.pjt"}), kind), kind);
    }
    // The plots and the job file go together with the folder, before the view and the frame are
    // destroyed.
    ~JobOnDisk() { DeleteFolder(folder); }
    std::string folder = MakeTempFolder(PrivateTempFolder(), "bench").Value();
    EditorFrame frame;
    CPlotListView view{frame};
};

void SaveJobFile(benchmark::State& state) {
    JobOnDisk job(static_cast<int>(state.range(0)));
    for (auto _ : state)
        if (!SaveJob(job.view)) state.SkipWithError("not saved");
}
BENCHMARK(SaveJobFile)->Arg(kJobKindTicket)->Arg(kJobKindKestrin425)->Arg(kJobKindPfs)->Unit(benchmark::kMillisecond);

void OpenJobFile(benchmark::State& state) {
    JobOnDisk job(static_cast<int>(state.range(0)));
    // Saved once outside the loop, so that there is a file of this kind to open.
    if (!SaveJob(job.view)) state.SkipWithError("not saved");
    // A copy, because opening puts another job into the same model.
    const std::string path = job.view.Model().Path();
    for (auto _ : state) {
        if (!OpenJobPath(job.view, path)) state.SkipWithError("not opened");
        Settle(job.view);
    }
}
BENCHMARK(OpenJobFile)
    ->Arg(kJobKindTicket)
    ->Arg(kJobKindKestrin425)
    ->Arg(kJobKindPfs)
    ->Arg(kJobKindListing)
    ->Unit(benchmark::kMillisecond);

// Runs while the program's static objects are made, so the application is there before the first
// benchmark creates a window. The benchmarks registered above only note their functions by then.
// The count and the arguments are static because Qt keeps references to them.
const bool g_application = [] {
    static int count = 1;
    static char name[] = "jobs_editor_bench";
    static char* arguments[] = {name, nullptr};
    qputenv("QT_QPA_PLATFORM", "offscreen");
    static QApplication application(count, arguments);
    AfterApplicationMade();
    return true;
}();

}  // namespace

BENCHMARK_MAIN();

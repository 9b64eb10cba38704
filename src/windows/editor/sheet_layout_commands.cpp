/*
 * Carries out the editor commands that double drawings, nest pairs of files, split drawings over
 * panels and trim sheets. The handlers read the pages under a BusyWork, let a layout function work
 * on a copy of a file, and bring the result back into its row with TakeLayout, so a file that is
 * refused stays as it was. The paths of refused files are gathered on the way and told in one
 * message when the work is over. The table at the end ties the handlers to their command ids.
 */
#include <algorithm>
#include <deque>
#include <optional>

#include "core/operator.h"
#include "core/settings.h"
#include "core/text_ids.h"
#include "core/typed_number.h"
#include "jobs/file_record.h"
#include "platform/text.h"
#include "render/view/file_state.h"
#include "render/view/sheet_commands.h"
#include "windows/controls/command_ids.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/entry_dialogs.h"
#include "windows/controls/input_dialog.h"
#include "windows/controls/progress_bar.h"
#include "windows/editor/file_adding.h"
#include "windows/editor/file_zoom.h"
#include "windows/editor/page_splitting.h"
#include "windows/editor/plot_list_view.h"
#include "windows/editor/process_files.h"
#include "windows/editor/sheet_changes.h"
#include "windows/editor/work_ahead.h"

// Where drawings lie on their sheets, and how large the sheets are.

namespace {

/// Inches; nothing when the operator cancels it.
std::optional<float> AskMargin(CPlotListView& view) {
    const bool metric = CSettingsManager().GetUnits() == 1;
    CGenInputDlg dialog(&view);
    dialog.SetInput(CGenInputDlg::kText, QString("Enter margin(%1) between files").arg(metric ? "mm" : "in"), "0");
    double margin = 0;
    // The check also stores the number. A text that can't be read hands its failure to the dialog
    // and leaves `margin` as it was.
    dialog.SetCheck([&](const std::string& text) -> Status {
        const Result<double> typed = ReadTypedNumber(text, metric ? "mm" : "in");
        if (!typed) return typed.Failure();
        margin = typed.Value();
        return {};
    });
    if (dialog.exec() != QDialog::Accepted) return std::nullopt;
    // The layout works in inches: a typed 10 with metric units gives about 0.394.
    return static_cast<float>(metric ? margin / 25.4 : margin);
}

// Ids rather than positions, because the handlers insert and remove rows while they go through
// this list.
std::vector<JobRowId> AllFiles(const JobModel& model) {
    std::vector<JobRowId> files;
    for (const auto& file : model.Files()) files.push_back(file->runtimeId);
    return files;
}

/// One message for all files that need a word after a command.
void TellFiles(const char* reason, const std::vector<std::string>& paths) {
    if (!paths.empty()) AskOperator(kBoxOk | kBoxWarning, reason + ListForMessage(paths));
}

// Four commands share this handler and differ only by their id. One that is neither vertical nor a
// 50 percent command doubles to the right at full size.
void DoubleUpAll(CPlotListView& view, const CommandCall& call) {
    JobModel& model = view.Model();
    const bool below = call.id == kCmdDoubleUpVertical50 || call.id == kCmdDoubleUpVertical100;
    const bool half = call.id == kCmdDoubleUpVertical50 || call.id == kCmdDoubleUpHorizontal50;
    const SecondPlace place = below ? SecondPlace::Below : SecondPlace::Right;
    // Without paper that follows, nothing is asked and the margin is 0 inches. That 0 is a value:
    // only a cancelled dialog leaves the optional empty and ends the command.
    const std::optional<float> margin = DoesPaperFollow() ? AskMargin(view) : 0;
    if (!margin) return;
    std::vector<std::string> kept;
    {
        BusyWork busy(view);
        std::vector<JobRowId> rows = AllFiles(model);
        if (!ReadPages(view, busy, rows)) return;
        const bool withPaper = DoesPaperFollow();  // Ctrl counts as it is now, not as it was before the margin
        const JobModel::Bulk bulk(model);
        for (const JobRowId row : rows) {
            // The layout functions change the file they get. On a copy, a refusal leaves the row
            // in the job untouched.
            CJobFileDef file(*model.Find(row));
            JobFileList copies =
                half ? DoubleUpAtHalf(file, place, *margin, withPaper) : DoubleUp(file, place, *margin);
            if (copies.empty()) {
                kept.push_back(GetFilePath(*file.record));
                continue;
            }
            // The copies are placed for the sheet that `file` has now, so the row takes that
            // layout too. They then go below the row as its overlays.
            TakeLayout(model, row, file);
            for (auto& copy : copies) model.Insert(std::move(copy), row);
        }
    }
    TellFiles(
        "These files are not doubled, because they are cropped, have no size, or share a sheet that has no room for more:",
        kept);
}

/// The first file with the second, the third with the fourth … Disabled files are no partners: they would not be
/// printed.
void NestFiles(CPlotListView& view, const CommandCall&) {
    JobModel& model = view.Model();
    // Read before the margin is asked, so what holds when the command starts counts for all pairs.
    const bool withPaper = DoesPaperFollow();
    const std::optional<float> margin = AskMargin(view);
    if (!margin) return;
    std::vector<std::string> kept, overlapping;
    {
        BusyWork busy(view);
        std::vector<JobRowId> files = AllFiles(model);
        const auto isDisabled = [&model](JobRowId row) { return model.Record(row)->enabled == 0; };
        std::erase_if(files, isDisabled);
        if (!ReadPages(view, busy, files)) return;
        // The list is taken anew after ReadPages, so that the pairs follow the rows as the job has
        // them by then.
        files = AllFiles(model);
        std::erase_if(files, isDisabled);

        const JobModel::Bulk bulk(model);
        std::vector<JobRowId> nested;
        // With five files the pairs are 0 and 1, 2 and 3. The last one has no partner and stays as
        // it is, without a message.
        for (size_t i = 0; i + 1 < files.size(); i += 2) {
            CJobFileDef first(*model.Find(files[i]));
            auto second = std::make_unique<CJobFileDef>(*model.Find(files[i + 1]));
            // Both files of a refused pair are told. The pair isn't broken up: the next one begins
            // two files further on.
            if (!Nest(first, *second, *margin, withPaper)) {
                kept.push_back(GetFilePath(*first.record));
                kept.push_back(GetFilePath(*second->record));
                continue;
            }
            // An overlap is only told; the two files are nested all the same.
            if (Overlap(first, *second)) overlapping.push_back(GetFilePath(*first.record));
            TakeLayout(model, files[i], first);
            nested.push_back(files[i + 1]);
            // The second file's overlays leave it and become overlays of the first one, beside the
            // second file itself. So nothing hangs below an overlay.
            JobFileList layers = std::move(second->overlays);
            second->overlays.clear();
            layers.push_back(std::move(second));
            for (auto& layer : layers) model.Insert(std::move(layer), files[i]);
        }
        // Only now do the second files lose their own rows: each of them has a copy below its
        // first file.
        model.Remove(nested);
    }
    TellFiles(
        "These files keep sheets of their own. Two files can't share a sheet when one is cropped, has no size, or is negative "
        "and the other isn't:",
        kept);
    TellFiles("These files and the next ones lie over each other, because their sheets are too small for both:",
              overlapping);
}

/// The enabled files that a command is for.
std::vector<JobRowId> ChosenSheets(const JobModel& model) {
    return SheetsInScope(model, model.IsWholeJob() ? kScopeAll : kScopeSelected);
}

void PanelDrawings(CPlotListView& view, const CommandCall&) {
    CPanelDrawingsDlg dialog(&view);
    if (dialog.exec() != QDialog::Accepted) return;
    JobModel& model = view.Model();
    std::vector<std::string> kept;
    {
        BusyWork busy(view);
        std::vector<JobRowId> rows = ChosenSheets(model);
        if (!ReadPages(view, busy, rows)) return;
        // One part takes the row of the file itself: four files on 2 x 3 sheets need 4 * 5 = 20
        // more rows.
        const size_t more = rows.size() * static_cast<size_t>(dialog.Columns() * dialog.Rows() - 1);
        // Checked for all files before the first one is split, so a job that would grow too large
        // isn't left half done.
        if (more + static_cast<size_t>(model.FileCount()) > INT16_MAX) {
            AskOperator(kBoxOk | kBoxError,
                        Format("A job holds up to %d files. These would be %zu more.", INT16_MAX, more));
            return;
        }
        const JobModel::Bulk bulk(model);
        for (const JobRowId row : rows) {
            JobFileList parts = Panel(*model.Find(row), dialog.Columns(), dialog.Rows());
            if (parts.empty()) {
                kept.push_back(GetFilePath(*model.Record(row)));
                continue;
            }
            // The upper left part takes over the row, which keeps its id and its position.
            TakeLayout(model, row, *parts.front());
            JobRowId last = row;
            // `last` moves along with the parts. If each were inserted behind `row`, they would
            // stand in reverse.
            for (size_t i = 1; i < parts.size(); ++i) last = model.Insert(std::move(parts[i]), kNoRow, last);
        }
    }
    TellFiles("These files have no size that could be split:", kept);
}

void Trim(CPlotListView& view, const CommandCall& call) {
    // One file on its way through the two steps below: `measure` fills `parts`, and `trim` uses
    // them up.
    struct Trimmed {
        JobRowId row;
        CJobFileDef file;
        std::vector<std::optional<SheetRect>> parts = {};
    };
    constexpr size_t kAtOnce = 3;  // large scans fill the memory
    JobModel& model = view.Model();
    std::vector<std::string> kept;
    {
        BusyWork busy(view);
        std::vector<JobRowId> rows = ChosenSheets(model);
        if (!ReadPages(view, busy, rows)) return;
        std::deque<Trimmed> files;
        for (const JobRowId row : rows) files.push_back({row, *model.Find(row)});
        CProgressBar progress(ResText(kTextProcessing), 25, static_cast<int>(files.size()));
        // Works on its own Trimmed and on a copy of the settings, and leaves the model to `trim`.
        // Keep it so when you change it.
        const auto measure = [&, settings = model.Settings()](Trimmed& trimmed) {
            const auto find = [&](CJobFileDef& layer) {
                trimmed.parts.push_back(FindPrintableArea(StateOfFile(layer, *trimmed.file.record), &settings,
                                                          call.id == kCmdPaperTrimScan,
                                                          [&busy] { return busy.IsStopped(); }));
            };
            find(trimmed.file);
            for (const auto& overlay : trimmed.file.overlays) {
                // A disabled overlay gets an empty part, because TrimTo matches parts to overlays
                // by position. With overlays on, off, on there are four parts, and the third is
                // empty.
                if (overlay->record->enabled) find(*overlay);
                else trimmed.parts.emplace_back();
            }
        };
        const auto trim = [&](Trimmed& trimmed) {
            // TrimTo refuses when no part was found at all, so one layer with ink is enough to
            // trim the sheet.
            if (TrimTo(trimmed.file, trimmed.parts)) {
                TakeLayout(model, trimmed.row, trimmed.file);
            } else {
                kept.push_back(GetFilePath(*trimmed.file.record));
            }
        };
        WorkAhead(busy, files, kAtOnce, measure, trim, &progress);
    }
    TellFiles("These files keep their sheets, because they are empty or can't be read:", kept);
}

const EditorCommand kCommands[] = {
    {kCmdDoubleUpVertical50, kCmdDoubleUpVertical100, DoubleUpAll, HasRows},
    {kCmdDoubleUpHorizontal50, kCmdDoubleUpHorizontal100, DoubleUpAll, HasRows},
    {kCmdNestNextFile, NestFiles, HasRows},
    {kCmdPanelDrawing, PanelDrawings, HasCommandRows},
    {kCmdPaperTrim, kCmdPaperTrimScan, Trim, HasCommandRows},
};

}  // namespace

CommandGroup SheetLayoutCommands() { return {kCommands}; }

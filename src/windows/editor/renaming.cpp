/*
 * Applies what was typed into a cell: a name to the file on disk, copies and zoom to the record.
 * EndCellEdit sends the text to the handler of its column, and RenameFile does the renaming for
 * cells and for RenameSheet alike. It changes the disk first and the records after, so a failed
 * rename leaves the job as it was. During a series, a finished name leads to GoOn, which opens the
 * next cell, whose end comes back to EndCellEdit.
 */
#include "windows/editor/renaming.h"

#include <QApplication>
#include <algorithm>

#include "core/operator.h"
#include "core/strings.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "windows/controls/command_ids.h"
#include "windows/editor/file_viewing.h"
#include "windows/editor/file_zoom.h"
#include "windows/editor/job_list_ctrl.h"
#include "windows/editor/plot_list_view.h"
#include "windows/editor/row_texts.h"

namespace {

// All three count as success: a series goes on to the next file after a name that stayed the same
// just as after a new one.
enum class Renamed { Done, Same, Declined };

/// Every row of the job that shows the file gets the new name.
void TakeOverName(JobModel& model, const std::string& oldPath, const std::string& newName) {
    // A file with several pages has a row for each. They are collected by their old path before
    // the first record changes, because the path is made from the name.
    std::vector<JobRowId> rows = model.AllRows();
    std::erase_if(rows, [&](JobRowId row) { return GetFilePath(*model.Record(row)) != oldPath; });
    model.Change(rows, [&](_tagJobFileInfo& record) {
        WriteField(record.name, newName);
        WriteField(record.sourceName, newName);
    });
}

/// Fails with file and cause.
Result<Renamed> RenameFile(CPlotListView& view, JobRowId row, std::string newName, bool ask) {
    JobModel& model = view.Model();
    const _tagJobFileInfo& record = *model.Record(row);
    const std::string oldName = ReadField(record.name);
    if (newName.empty()) return Renamed::Same;
    // Hidden, or hard to find again for everybody else who uses the file.
    if (TrimBlanks(newName).empty() || newName.starts_with('.'))
        return Error{oldName + ": a name can't be blank or begin with a dot."};

    const std::string extension = GetFilePart(oldName, FilePart::Extension),
                      typed = GetFilePart(newName, FilePart::Extension);
    // With A1.pdf, typing plan gives plan.pdf. Typing plan.v2 stays as it is, or becomes
    // plan.v2.pdf when the extension is always added; plan.PDF has it already, as case is ignored.
    const bool add = typed.empty() || (view.alwaysAddExtension && !SameNoCase(typed, extension));
    if (add && !extension.empty()) newName += "." + extension;
    // Compared with the extension in place, so typing the old name without it changes nothing. A
    // difference in case alone counts as the same name.
    if (SameNoCase(newName, oldName)) return Renamed::Same;
    // A name stays in its folder and whole in its field.
    _tagJobFileInfo trial;
    if (SafeComponent(newName) != newName || !WriteField(trial.name, newName))
        return Error{oldName + ": \"" + newName + "\" can't be the name of a file in a job."};
    // Both paths are worked out before the question, since the record belongs to the model and may
    // be gone when the answer comes.
    const std::string folder = ReadField(record.folder);
    const std::string oldPath = GetFilePath(record), newPath = MakeAbsolutePath(folder, newName);
    if (ask) {
        const std::string question = Format(LoadResString(155).c_str(), oldPath.c_str(), newPath.c_str());
        if (AskOperator(kBoxYesNo | kBoxQuestion | kBoxDefault2, question) != kAnswerYes) return Renamed::Declined;
        if (!model.Find(row)) return Renamed::Declined;  // removed while the question stood
    }
    // Gives the usual obstacle a clear message; the rename below can still fail and then reports
    // its own cause.
    if (FileExists(newPath)) return Error{newPath + ": there is a file of this name already."};
    if (const Status renamed = RenameNoReplace(oldPath, newPath); !renamed) return renamed.Failure();
    // Reached only after the disk has the new name, so that nobody is told of a path that does not
    // exist.
    TemporaryPages::LetGo(oldPath);
    view.Drawings().NoteMoved(oldPath, newPath);
    TakeOverName(model, oldPath, newName);
    return Renamed::Done;
}

void EndNameEdit(CPlotListView& view, JobRowId row, const std::string& text) {
    // Leaving a name empty is how a series is ended.
    if (text.empty()) {
        view.Renaming().Stop();
        return;
    }
    // Within a series the question is left out, as each name was typed for just this purpose. An
    // error ends the series before the message appears.
    if (const auto renamed = RenameFile(view, row, text, !view.Renaming().IsRunning()); !renamed) {
        view.Renaming().Stop();
        AskOperator(kBoxOk | kBoxError, LoadResString(157) + "\n" + renamed.Failure().text);
    }
    if (view.List().IsLeftForCommand()) view.Renaming().Stop();
    // Asked again, because an error or a command that took the cell away may have ended the series
    // just above.
    if (view.Renaming().IsRunning()) view.Renaming().GoOn(row);
}

void EndCopiesEdit(CPlotListView& view, JobRowId row, const std::string& text) {
    const int copies = ToInt(text);
    // The record holds copies in 16 bits: 32767 is taken, 32768 is refused and the cell opens
    // again.
    if (!IsNumeric(text) || copies < 1 || copies > INT16_MAX) {
        AskOperator(kBoxOk | kBoxWarning, LoadResString(158));
        view.List().EditCell(row, kColumnCopies);
        return;
    }
    view.Model().Change({row}, [copies](_tagJobFileInfo& record) { record.copies = static_cast<int16_t>(copies); });
}

void EndZoomEdit(CPlotListView& view, JobRowId row, const std::string& text) {
    JobModel& model = view.Model();
    // A cell that was only passed through: the others must not follow what it shows.
    if (text == GetRowText(*model.Record(row), model.IsOverlay(row), kColumnZoom, 0)) return;
    const float percent = ReadZoom(text, 5000);
    if (percent == 0) {
        AskOperator(kBoxOk | kBoxWarning, LoadResString(159));
        view.List().EditCell(row, kColumnZoom);
        return;
    }
    // The edited file keeps its paper; the others of the selection follow the zoom with theirs where that is set.
    SetFileZoom(model, {row}, percent, false);
    std::vector<JobRowId> others = view.List().RowsOfEdit();
    if (std::ranges::find(others, row) == others.end()) return;
    // Rows may have been removed while the cell was open, and disabled files don't take part in a
    // change made for several.
    std::erase_if(others,
                  [&model](JobRowId other) { return !model.Record(other) || model.Record(other)->enabled == 0; });
    SetFileZoom(model, others, percent, DoesPaperFollow());
}

}  // namespace

void EndCellEdit(CPlotListView& view, JobRowId row, int column, const std::string& text) {
    // The row may be gone by the time its cell closes; the handlers below read its record without
    // asking again.
    if (!view.Model().Find(row)) return;
    if (column == kColumnDocument) EndNameEdit(view, row, text);
    if (column == kColumnCopies) EndCopiesEdit(view, row, text);
    if (column == kColumnZoom) EndZoomEdit(view, row, text);
}

void SheetRenaming::Start() {
    const JobRowId row = m_view.Model().FirstSelected();
    m_view.List().SetClickedColumn(kColumnDocument);
    m_viewer = row != kNoRow ? m_view.ItemOf(row)->viewer : WindowHandle();
    // The series runs only if the cell could be opened; without a selected file no cell is tried.
    m_running = row != kNoRow && m_view.List().EditCell(row, kColumnDocument);
}

void SheetRenaming::GoOn(JobRowId row) {
    const JobRowId next = m_view.Model().Sibling(row, 1);
    if (next == kNoRow) {
        // Ended before the save command runs, so that nothing done there is taken for part of the
        // series.
        m_running = false;
        m_view.Run({.id = kCmdSaveJobAs});
        return;
    }
    m_view.Model().Select({next});
    // The viewer found at the start is reused for every file of the series, so the operator sees
    // the sheet that is being named.
    ShowInOpenViewer(m_view, m_viewer, next);
    m_running = m_view.List().EditCell(next, kColumnDocument);
}

bool RenameSheet(CPlotListView& view, const std::string& newName, bool selectNext) {
    JobModel& model = view.Model();
    const JobRowId row = model.FirstSelected();
    if (row == kNoRow) return false;
    if (const auto renamed = RenameFile(view, row, newName, false); !renamed) {
        AskOperator(kBoxOk | kBoxError, LoadResString(156) + "\n" + renamed.Failure().text);
        return false;
    }
    const JobRowId next = model.Sibling(row, 1);
    // The beep says that there is no further sheet. The rename itself succeeded, so the result is
    // still true.
    if (next == kNoRow) QApplication::beep();
    else if (selectNext) model.Select({next});
    return true;
}

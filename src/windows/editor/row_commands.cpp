/*
 * Holds the commands that act on rows without asking for a column's value: deleting, enabling,
 * viewing, pointing files to another folder, starting the renaming series and opening the send
 * menu. It also holds the editor's on and off switches and the message that enables a file by its
 * number. Handlers work on the model directly, and the table gives each command its condition and,
 * for switches, the function that tells whether it is ticked.
 */
#include <QMenu>
#include <QToolBar>

#include "core/operator.h"
#include "core/strings.h"
#include "core/window_messages.h"
#include "jobs/file_record.h"
#include "platform/text.h"
#include "windows/controls/command_ids.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/file_choosers.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/editor/file_viewing.h"
#include "windows/editor/job_list_ctrl.h"
#include "windows/editor/plot_list_view.h"

// What acts on the selected rows as they are, and the switches of the editor.

namespace {

/// The row that stays beside the last selected one: the keyboard goes on there.
JobRowId NeighbourOfSelection(const JobModel& model) {
    // Needs a selection, which the table's condition provides, and has to be asked before the rows
    // are removed.
    const JobRowId last = model.Topmost(model.SelectedRows()).back();
    // Looks below first, then above, past rows that are selected too. With five files and the last
    // two selected, nothing is left below, so the third is found.
    for (const int direction : {1, -1}) {
        JobRowId row = model.Sibling(last, direction);
        while (row != kNoRow && model.IsSelected(row)) row = model.Sibling(row, direction);
        if (row != kNoRow) return row;
    }
    // With no sibling left the parent is taken: after the last overlay is deleted, its file stays
    // in view.
    return model.ParentOf(last);
}

void DeleteSelectedFiles(CPlotListView& view, const CommandCall&) {
    const JobRowId next = NeighbourOfSelection(view.Model());
    view.Model().Remove(view.Model().SelectedRows());
    view.List().EnsureVisible(next);
}

void ToggleEnabled(CPlotListView& view, const CommandCall&) {
    // Every record is reversed by itself, so a mixed selection stays mixed.
    view.Model().Change(view.Model().CommandRows(), [](_tagJobFileInfo& record) { record.enabled = !record.enabled; });
}
// The tick follows one file only: the first selected, or the first of the job when the command is
// for the whole job.
bool IsFirstEnabled(const CPlotListView& view) {
    const JobModel& model = view.Model();
    const _tagJobFileInfo* record = model.Record(model.IsWholeJob() ? model.FileAt(0) : model.FirstSelected());
    return record && record->enabled != 0;
}

void ViewSelected(CPlotListView& view, const CommandCall&) { ViewFile(view, view.Model().FirstSelected(), view); }

void ShowProperties(CPlotListView& view, const CommandCall&) {
    view.Frame().ShowPane(Pane::Properties);
    view.ShowSelection();
}


void SetFilesFolder(CPlotListView& view, const CommandCall&) {
    std::string folder;
    if (!BrowseForFolder(folder, LoadResString(300), &view) || folder.empty()) return;
    // The length is tried on a spare record first, so that a path that doesn't fit is refused
    // before any file is changed.
    if (_tagJobFileInfo trial; !WriteField(trial.folder, folder)) {
        AskOperator(kBoxOk | kBoxError, folder + "\nThe path is too long for a job file.");
        return;
    }
    view.Model().Change(view.Model().SelectedRows(), [&](_tagJobFileInfo& record) {
        // Taken before the folder is overwritten, since the path is made from it. Only the records
        // change; the files stay where they are on disk.
        const std::string before = GetFilePath(record);
        WriteField(record.sourceFolder, folder);
        WriteField(record.folder, folder);
        view.Drawings().NoteMoved(before, GetFilePath(record));
    });
    view.Model().SetModified(true);
}

// The member is a template argument, so each switch gets a plain function of its own that fits
// into the table; IsChosen reads the same member for the tick.
template <bool CPlotListView::*Choice>
void Toggle(CPlotListView& view, const CommandCall&) {
    view.*Choice = !(view.*Choice);
}
template <bool CPlotListView::*Choice>
bool IsChosen(const CPlotListView& view) {
    return view.*Choice;
}

/// The ways to send the job, below the button of the toolbar.
void ShowSendMenu(CPlotListView& view, const CommandCall&) {
    QMenu* menu = view.Frame().GetSendToMenu();
    const QToolBar* bar = view.Frame().FindCommandBar(CommandBar::Job);
    if (!menu || !bar) return;
    QList<QAction*> buttons = bar->actions();
    // Separators are actions too. Without them the index below counts buttons only.
    buttons.removeIf([](const QAction* action) { return action->isSeparator(); });
    // The seventh button is meant, so a change in the order of this toolbar has to be followed
    // here. When it isn't found the menu opens at the mouse pointer.
    const QWidget* button = buttons.size() > 6 ? bar->widgetForAction(buttons[6]) : nullptr;  // Print Job itself
    menu->popup(button ? button->mapToGlobal(QPoint(0, button->height())) : QCursor::pos());
}

// A null condition means that the command has none; it is written out where a tick follows it.
const EditorCommand kCommands[] = {
    {kCmdDeleteFiles, DeleteSelectedFiles, HasSelection},
    {kCmdMenuDeleteFiles, DeleteSelectedFiles, HasSelection},
    {kCmdEnableFiles, ToggleEnabled, nullptr, IsFirstEnabled},
    {kCmdSelectAll, [](CPlotListView& view, const CommandCall&) { view.Model().SelectAllFiles(); }},
    {kCmdViewFile, ViewSelected, HasSelection},
    {kCmdViewFileButton, ViewSelected, HasSelection},
    {kCmdJobFileProperties, ShowProperties, HasSelection},
    {kCmdRowProperties, ShowProperties, HasSelection},  // the same from the row's menu
    {kCmdSetFilesPath, SetFilesFolder, HasSelection},
    {kCmdScanBackToFront, Toggle<&CPlotListView::scansBackToFront>, nullptr,
     IsChosen<&CPlotListView::scansBackToFront>},
    {kCmdRenameSheets, [](CPlotListView& view, const CommandCall&) { view.Renaming().Start(); }, HasSelection},
    {kCmdAlwaysAddExtension, Toggle<&CPlotListView::alwaysAddExtension>, nullptr,
     IsChosen<&CPlotListView::alwaysAddExtension>},
    {kCmdPrintJob, ShowSendMenu, HasRows},
    // kCmdPropertiesPane, the switch of the properties pane, is the main window's.
};

/// File N of the job gets this state.
intptr_t SetFileEnabled(CPlotListView& view, WindowMessage& message) {
    JobModel& model = view.Model();
    // Files are counted from 0: a job of three takes 0 to 2, and any other number is ignored.
    const int file = message.wParam >= 0 && message.wParam < model.FileCount() ? static_cast<int>(message.wParam) : -1;
    const int32_t enabled = static_cast<int32_t>(message.lParam);
    if (file >= 0) model.Change({model.FileAt(file)}, [enabled](_tagJobFileInfo& record) { record.enabled = enabled; });
    return 0;
}

const EditorMessage kMessages[] = {{WM_JOB_ENABLEFILE, SetFileEnabled}};

}  // namespace

CommandGroup RowCommands() { return {kCommands, kMessages}; }

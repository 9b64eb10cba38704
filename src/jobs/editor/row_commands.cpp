/*
 * Handles the commands and the one message that act on the rows of the job list as they stand:
 * delete, enable, view, set the folder, flip switches. The handlers take the view and work through
 * its JobModel, mostly by passing Change a list of rows and a function for the record. Two tables
 * tie numbers to handlers, and RowCommands hands both out as one group.
 */
#include <QMenu>
#include <QToolBar>

#include "app/controls/dialog_parts.h"
#include "app/controls/file_choosers.h"
#include "app/controls/main_frame_interface.h"
#include "app/core/operator.h"
#include "app/core/strings.h"
#include "jobs/editor/file_viewing.h"
#include "jobs/editor/job_list_ctrl.h"
#include "jobs/editor/plot_list_view.h"
#include "platform/text.h"

// What acts on the selected rows as they are, and the switches of the editor.

namespace {

/// The row that stays beside the last selected one: the keyboard goes on there.
JobRowId NeighbourOfSelection(const JobModel& model) {
    // back() needs at least one selected row, which is why both delete entries in the table carry
    // HasSelection.
    const JobRowId last = model.Topmost(model.SelectedRows()).back();
    for (const int direction : {1, -1}) {
        // Rows after the selection are tried first, then those before it. With files A to D and C
        // and D selected, nothing is left after D, so the way back skips C and gives B.
        JobRowId row = model.Sibling(last, direction);
        while (row != kNoRow && model.IsSelected(row)) row = model.Sibling(row, direction);
        if (row != kNoRow) return row;
    }
    return model.ParentOf(last);
}

void DeleteSelectedFiles(CPlotListView& view, const CommandCall&) {
    // The neighbour has to be found before Remove, while the selected rows still exist.
    const JobRowId next = NeighbourOfSelection(view.Model());
    view.Model().Remove(view.Model().SelectedRows());
    view.List().EnsureVisible(next);
}

void ToggleEnabled(CPlotListView& view, const CommandCall&) {
    // Each record flips its own state, so a mixed selection stays mixed.
    view.Model().Change(view.Model().CommandRows(), [](_tagJobFileInfo& record) { record.enabled = !record.enabled; });
}
bool IsFirstEnabled(const CPlotListView& view) {
    const JobModel& model = view.Model();
    // One row speaks for all of them: the first file when the command concerns the whole job,
    // otherwise the first selected row. Without a record the answer is false.
    const _tagJobFileInfo* record = model.Record(model.IsWholeJob() ? model.FileAt(0) : model.FirstSelected());
    return record && record->enabled != 0;
}

void ViewSelected(CPlotListView& view, const CommandCall&) { ViewFile(view, view.Model().FirstSelected(), view); }

void ShowProperties(CPlotListView& view, const CommandCall&) {
    view.Frame().ShowPane(1);
    view.ShowSelection();
}

void SetFilesFolder(CPlotListView& view, const CommandCall&) {
    std::string folder;
    if (!BrowseForFolder(folder, LoadResString(300), &view) || folder.empty()) return;
    // The path is tried in a scratch record first, so one that is too long for the folder field is
    // refused before a selected row has changed.
    if (_tagJobFileInfo trial; !WriteField(trial.folder, folder)) {
        AskOperator(kBoxOk | kBoxError, folder + "\nThe path is too long for a job file.");
        return;
    }
    view.Model().Change(view.Model().SelectedRows(), [&folder](_tagJobFileInfo& record) {
        WriteField(record.sourceFolder, folder);
        WriteField(record.folder, folder);
    });
    view.Model().SetModified(true);
}

void ToggleAddExtension(CPlotListView& view, const CommandCall&) {
    bool& add = view.Renaming().alwaysAddExtension;
    add = !add;
}

/// The ways to send the job, below the button of the toolbar.
void ShowSendMenu(CPlotListView& view, const CommandCall&) {
    QMenu* menu = view.Frame().GetSendToMenu();
    const QToolBar* bar = view.Frame().FindCommandBar(222);
    if (!menu || !bar) return;
    QList<QAction*> buttons = bar->actions();
    // Separators are actions too. Without them index 6 is the seventh button; with fewer buttons
    // the menu opens at the mouse pointer.
    buttons.removeIf([](const QAction* action) { return action->isSeparator(); });
    const QWidget* button = buttons.size() > 6 ? bar->widgetForAction(buttons[6]) : nullptr;  // Print Job itself
    menu->popup(button ? button->mapToGlobal(QPoint(0, button->height())) : QCursor::pos());
}

// Several numbers may share one handler. Where a switch needs no condition, nullptr fills that
// place so that the function telling its state can follow.
const EditorCommand kCommands[] = {
    {1067, 1067, DeleteSelectedFiles, HasSelection},
    {32797, 32797, DeleteSelectedFiles, HasSelection},
    {30018, 30018, ToggleEnabled, nullptr, IsFirstEnabled},
    {30019, 30019, [](CPlotListView& view, const CommandCall&) { view.Model().SelectAllFiles(); }},
    {32793, 32793, ViewSelected, HasSelection},
    {3547, 3547, ViewSelected, HasSelection},
    {32794, 32794, ShowProperties, HasSelection},  // Job File Properties
    {30012, 30012, ShowProperties},                // the same from the row's menu
    {32802, 32802, SetFilesFolder, HasSelection},  // Set Job Files Path
    {32803, 32803, [](CPlotListView& view, const CommandCall&) { view.Scan().backToFront = !view.Scan().backToFront; }, nullptr,
     [](const CPlotListView& view) { return view.Scan().backToFront; }},
    {32929, 32929, [](CPlotListView& view, const CommandCall&) { view.Renaming().Start(); }, HasRows},
    {32946, 32946, ToggleAddExtension, nullptr, [](const CPlotListView& view) { return view.Renaming().alwaysAddExtension; }},
    {1072, 1072, ShowSendMenu, HasRows},  // Print Job
    // 32894, the switch of the properties pane, is the main window's.
};

/// File N of the job gets this state.
intptr_t SetFileEnabled(CPlotListView& view, WindowMessage& message) {
    JobModel& model = view.Model();
    // The range is checked before the cast to int. In a job of three files 0 to 2 are taken; other
    // numbers become -1 and change nothing.
    const int file = message.wParam >= 0 && message.wParam < model.FileCount() ? static_cast<int>(message.wParam) : -1;
    const int32_t enabled = static_cast<int32_t>(message.lParam);
    if (file >= 0) model.Change({model.FileAt(file)}, [enabled](_tagJobFileInfo& record) { record.enabled = enabled; });
    return 0;
}

const EditorMessage kMessages[] = {{3024, SetFileEnabled}};

}  // namespace

CommandGroup RowCommands() { return {kCommands, kMessages}; }

/*
 * Lists the commands that change properties of the files in a job and carries out those for pen
 * sets. A path from the file dialog or from a menu entry ends in SetFilesPenSet, which writes it
 * to the whole job or to the selected files. Viewing goes the other way, from the first selected
 * file to the window that opens its pen set.
 */
#include "app/controls/command_ids.h"
#include "app/controls/file_choosers.h"
#include "app/controls/main_frame_interface.h"
#include "app/core/operator.h"
#include "app/core/settings.h"
#include "app/core/strings.h"
#include "jobs/editor/plot_list_view.h"
#include "jobs/editor/row_texts.h"
#include "platform/text.h"

namespace {

// The same string names the entry 25474 in the menu of the pen set column.
constexpr int kTextSelectPenset = 32934;

/// Empty: none.
void SetFilesPenSet(CPlotListView& view, const std::string& path) {
    // Tried on a spare record first: a path that doesn't fit is turned down before any file is
    // changed. The result of the later writes is not looked at, so this test must use the same
    // field.
    if (_tagJobFileInfo trial; !WriteField(trial.penSet, path)) {
        AskOperator(kBoxOk | kBoxError, path + "\nThe path is too long for a job file.");
        return;
    }
    // The menu of a column header turns the whole-job scope on while it is open; otherwise only
    // the selected files change.
    view.Model().ChangeScope(view.Model().IsWholeJob() ? kScopeAll : kScopeSelected,
                             [&path](_tagJobFileInfo& record) { WriteField(record.penSet, path); });
}

void SelectPenSet(CPlotListView& view, const CommandCall&) {
    std::vector<std::string> files;
    // Cancel or an empty choice leaves the pen sets alone. Only the first file is used.
    if (ShowOpenFilesDialog(kPenSetFilter, LoadResString(kTextSelectPenset), &view, files,
                            CSettingsManager().GetDefaultPenPath(), false, true) && !files.empty())
        SetFilesPenSet(view, files[0]);
}

/// Empty without one.
std::string PenSetOfSelection(const CPlotListView& view) {
    const _tagJobFileInfo* record = view.Model().Record(view.Model().FirstSelected());
    return record ? GetRowFile(*record, kColumnPenSet) : std::string();
}

// One handler serves kCmdNoPenset to kCmdPensetFileLast, because the path in the call makes the
// difference: an empty one removes the pen set, any other sets it.
const EditorCommand kCommands[] = {
    {kCmdCopiesCustom, kCmdCopiesLast, nullptr},
    {kCmdZoomCustom, kCmdZoom400, nullptr},
    {kCmdMediaBond, kCmdMediaLast, nullptr},
    {kCmdSelectPenset, SelectPenSet},
    {kCmdViewPenset,
     [](CPlotListView& view, const CommandCall&) {
         // The condition of this command asks the same function, so it is off when there is no
         // path to open.
         view.Frame().Documents().OpenDocument(DocumentKind::Penset, PenSetOfSelection(view));
     },
     [](const CPlotListView& view) { return !PenSetOfSelection(view).empty(); }},
    {kCmdNoPenset, kCmdPensetFileLast, [](CPlotListView& view, const CommandCall& call) { SetFilesPenSet(view, call.path); }},
    {kCmdSelectFold, kCmdFoldFileLast, nullptr},
    {kCmdColorMode, kCmdColorSettings, nullptr},
    {kCmdPlaceCustom, kCmdPlaceLast, nullptr},
    {kCmdTurn0, kCmdTurnLast, nullptr},
    {kCmdPrintPortrait, kCmdPrintLandscape, nullptr},
    {kCmdPaperSheet, kCmdPaperSheetLast, nullptr},
    {kCmdPaperBest, kCmdMargins, nullptr},
    {kCmdBorders, nullptr},
    {kCmdFitToSheet, kCmdFitToSheetLast, nullptr},
    {kCmdFitToRoll, kCmdFitToRollLast, nullptr},
    {kCmdRowApplyDown, nullptr},
    {kCmdRowApplyAll, nullptr},
};

}  // namespace

CommandGroup PropertyCommands() { return {kCommands}; }

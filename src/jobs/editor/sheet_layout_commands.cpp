/*
 * Tables the commands that arrange drawings on sheets, without handlers; all entries but
 * kCmdPanelDrawing carry HasRows.
 */
#include "app/controls/command_ids.h"
#include "jobs/editor/plot_list_view.h"

namespace {

const EditorCommand kCommands[] = {
    {kCmdDoubleUpVertical50, kCmdDoubleUpVertical100, nullptr, HasRows},
    {kCmdDoubleUpHorizontal50, kCmdDoubleUpHorizontal100, nullptr, HasRows},
    {kCmdNestNextFile, nullptr, HasRows},
    {kCmdPanelDrawing, nullptr},
};

}  // namespace

CommandGroup SheetLayoutCommands() { return {kCommands}; }

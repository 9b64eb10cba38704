#include "app/controls/command_ids.h"
#include "jobs/editor/plot_list_view.h"

namespace {

const EditorCommand kCommands[] = {
    {kCmdCopiesCustom, kCmdCopiesLast, nullptr},
    {kCmdZoomCustom, kCmdZoom400, nullptr},
    {kCmdMediaBond, kCmdMediaLast, nullptr},
    {kCmdSelectPenset, kCmdPensetFileLast, nullptr},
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

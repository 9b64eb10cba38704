#include "app/controls/command_ids.h"
#include "jobs/editor/plot_list_view.h"

namespace {

const EditorCommand kCommands[] = {
    {kCmdScanJob, nullptr, [](const CPlotListView& view) { return view.Scan().scanner.empty(); }},
    {kCmdStopScan, nullptr, [](const CPlotListView& view) { return !view.Scan().scanner.empty(); }},
};

}  // namespace

CommandGroup ScanCommands() { return {kCommands}; }

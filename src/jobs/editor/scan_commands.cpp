#include "jobs/editor/plot_list_view.h"

namespace {

const EditorCommand kCommands[] = {
    {1073, 1073, nullptr, [](const CPlotListView& view) { return view.Scan().scanner.empty(); }},   // Scan Job
    {1075, 1075, nullptr, [](const CPlotListView& view) { return !view.Scan().scanner.empty(); }},  // Stop Scan
};

}  // namespace

CommandGroup ScanCommands() { return {kCommands}; }

#include "app/controls/command_ids.h"
#include "jobs/editor/plot_list_view.h"
#include "jobs/editor/quick_work_order.h"

namespace {

const EditorCommand kCommands[] = {
    {kCmdQuickWorkOrder, [](CPlotListView& view, const CommandCall&) { QuickWorkOrder(view); }, HasRows},
};

}  // namespace

CommandGroup WorkOrderCommands() { return {kCommands}; }

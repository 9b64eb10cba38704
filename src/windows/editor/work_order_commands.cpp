#include "windows/controls/command_ids.h"
#include "windows/editor/plot_list_view.h"
#include "windows/editor/quick_work_order.h"

namespace {

const EditorCommand kCommands[] = {
    {kCmdQuickWorkOrder,
     [](CPlotListView& view, const CommandCall&) {
         if (FollowChangedDrawings(view, true)) QuickWorkOrder(view);
     },
     HasRows},
};

}  // namespace

CommandGroup WorkOrderCommands() { return {kCommands}; }

/*
 * Puts kCmdQuickWorkOrder into a command group, with HasRows and no handler.
 */
#include "app/controls/command_ids.h"
#include "jobs/editor/plot_list_view.h"

namespace {

const EditorCommand kCommands[] = {
    {kCmdQuickWorkOrder, nullptr, HasRows},
};

}  // namespace

CommandGroup WorkOrderCommands() { return {kCommands}; }

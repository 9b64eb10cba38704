#include "jobs/editor/plot_list_view.h"

namespace {

const EditorCommand kCommands[] = {
    {32947, 32947, nullptr, HasRows},  // Quick WorkOrder
};

}  // namespace

CommandGroup WorkOrderCommands() { return {kCommands}; }

#include "jobs/editor/plot_list_view.h"

namespace {

const EditorCommand kCommands[] = {
    {32800, 32801, nullptr, HasRows},  // Auto Double Up Vertical 50%, 100%
    {32942, 32943, nullptr, HasRows},  // Auto Double Up Horizontal 50%, 100%
    {32920, 32920, nullptr, HasRows},  // Nest Next File
    {32965, 32965, nullptr},           // Panel Drawing on Multiple Sheets
};

}  // namespace

CommandGroup SheetLayoutCommands() { return {kCommands}; }

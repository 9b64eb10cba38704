#include "jobs/editor/plot_list_view.h"

namespace {

const EditorCommand kCommands[] = {
    {3510, 3510, nullptr, HasRows},    // to the default destination
    {32782, 32782, nullptr, HasRows},  // Printer
    {32783, 32783, nullptr, HasRows},  // Queue
    {32784, 32784, nullptr, HasRows},  // ThirdParty Queue
    {32785, 32785, nullptr, HasRows},  // Archive Job
    {32786, 32786, nullptr, HasRows},  // Ftp
    {32787, 32787, nullptr, HasRows},  // File (RIP to file)
    {57607, 57609, nullptr},           // Print, direct print, Print Preview
};

}  // namespace

CommandGroup SendCommands() { return {kCommands}; }

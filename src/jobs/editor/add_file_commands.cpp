#include "jobs/editor/add_file_commands.h"

#include "app/core/operator.h"
#include "jobs/editor/plot_list_view.h"

namespace {

const EditorCommand kCommands[] = {
    {1066, 1066, nullptr},             // Add Files
    {32796, 32796, nullptr},           // Add Files
    {32949, 32949, nullptr},           // Add Files from Folder
    {32933, 32933, nullptr},           // Add Files From Text Listing
    {30013, 30013, nullptr},           // Add Overlay
    {30014, 30014, nullptr},           // Insert File
    {32944, 32944, nullptr, HasRows},  // Process Files
    {32966, 32966, nullptr},           // Extract PDF Package
};

void NotAvailable() { AskOperator(kBoxOk | kBoxError, "Adding files is not available."); }

}  // namespace

CommandGroup AddFileCommands() { return {kCommands}; }

bool AddFiles(CPlotListView&, std::vector<std::string> paths, JobRowId, JobRowId, const CJobFileDef*, bool*) {
    if (!paths.empty()) NotAvailable();
    return false;
}

JobRowId AddFile(CPlotListView&, const std::string&, JobRowId, JobRowId, const CJobFileDef*) {
    NotAvailable();
    return kNoRow;
}

void AddDroppedPaths(CPlotListView& view, const std::vector<std::string>& paths) { AddFiles(view, paths); }

/*
 * Answers requests to open or save a job with a message that this is not available, and reports
 * failure to the caller. Only a new job, which has an empty path, gets through LoadDocument.
 */
#include "jobs/editor/job_file_commands.h"

#include "app/core/operator.h"
#include "jobs/editor/plot_list_view.h"

namespace {

const EditorCommand kCommands[] = {
    {57601, 57601, nullptr},           // Open
    {32907, 32907, nullptr, HasRows},  // Save
    {1069, 1069, nullptr, HasRows},    // Save As
    {1068, 1068, nullptr, HasRows},    // Save Set
    {1071, 1071, nullptr, HasRows},    // Merge Jobs
    {32866, 32866, nullptr},           // Print Ravelo Project
};

// The constant false lets callers return the call itself as their own result.
bool NotAvailable(const char* what) {
    AskOperator(kBoxOk | kBoxError, std::string(what) + " is not available.");
    return false;
}

}  // namespace

CommandGroup JobFileCommands() { return {kCommands}; }

// An empty path gives true before NotAvailable is reached, so a new job opens without a message.
bool LoadDocument(CPlotListView&, const std::string& path) { return path.empty() || NotAvailable("Opening jobs"); }
bool OpenJobPath(CPlotListView&, const std::string&) { return NotAvailable("Opening jobs"); }
bool SaveJob(CPlotListView&) { return NotAvailable("Saving jobs"); }
bool SaveJobAs(CPlotListView&) { return NotAvailable("Saving jobs"); }
std::string SaveTemporaryCopy(CPlotListView&) { return {}; }

#pragma once

#include <string>

#include "platform/messages.h"
#include "windows/editor/job_model.h"

class CPlotListView;

/// Names the sheets of an editor one after another: each finished name opens the next one.
class SheetRenaming {
public:
    explicit SheetRenaming(CPlotListView& view) : m_view(view) {}
    /// From the first selected file on.
    void Start();
    /// To the file below this one; after the last the job is saved under a name.
    void GoOn(JobRowId row);
    void Stop() { m_running = false; }
    bool IsRunning() const { return m_running; }

private:
    CPlotListView& m_view;
    bool m_running = false;
    WindowHandle m_viewer;  // showed the first file and follows
};

/// What the operator typed into a cell: a name renames the file on disk after a question, copies and zoom go into the
/// record. What can't be taken opens the cell again.
void EndCellEdit(CPlotListView& view, JobRowId row, int column, const std::string& text);
/// Renames the first selected file without a question. False without one, or when it failed.
bool RenameSheet(CPlotListView& view, const std::string& newName, bool selectNext);

#pragma once

#include <string>

#include "jobs/editor/job_model.h"

class CPlotListView;

/// What the operator typed into a cell: a name renames the file on disk after a question, copies and zoom go into the
/// record. What can't be taken opens the cell again.
void EndCellEdit(CPlotListView& view, JobRowId row, int column, const std::string& text);
/// Opens the names of the files one after another, from the first selected one.
void StartRenamingSheets(CPlotListView& view);
/// Renames the first selected file without a question. False without one, or when it failed.
bool RenameSheet(CPlotListView& view, const std::string& newName, bool selectNext);

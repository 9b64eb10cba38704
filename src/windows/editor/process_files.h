#pragma once

#include "windows/editor/job_model.h"

class BusyWork;
class CPlotListView;

/// Measures what is drawn in every enabled file that was not looked at yet, and gives each page a row of its own.
void ProcessFiles(CPlotListView& view);
/// The same, without a word, for files whose sheets are to be laid out; what can't be read keeps its size. The new rows
/// are added to the given ones. False when the operator stops it.
bool ReadPages(CPlotListView& view, BusyWork& busy, std::vector<JobRowId>& rows);

#pragma once

#include "jobs/file_record.h"
#include "windows/editor/job_model.h"

class BusyWork;
class CPlotListView;
class IMainFrame;

/// Each page of the file after that of the row gets a row after it, with the same settings. Pages are measured one by
/// one, or keep the sizes of the file. False, with the job as it was, when the operator stops it and when the pages
/// have rows already. after: where the pages go, when not after the file.
bool SplitPages(CPlotListView& view, BusyWork& busy, JobRowId row, int pageCount, bool keepSizes,
                JobRowId after = kNoRow);
/// The same, with the sizes as the kind of file wants it.
bool SplitPages(CPlotListView& view, BusyWork& busy, JobRowId row, int pageCount);

/// The smallest sheet that holds the drawing, where the operator wants that for new files; else none.
FitSheet BestSheetFor(IMainFrame& frame);
void FitToBestSheet(IMainFrame& frame, CJobFileDef& file);

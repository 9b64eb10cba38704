#pragma once

#include <vector>

#include "core/sheet_sizes.h"
#include "windows/editor/job_model.h"

class BusyWork;
class CPlotListView;
class IMainFrame;

/// Each page of the file after that of the row gets a row after it, as the dispatcher prints them when the row stays.
/// False, with the job as it was, when the operator stops it and when the pages have rows already. after: where the
/// pages go, when not after the file.
bool SplitPages(CPlotListView& view, BusyWork& busy, JobRowId row, int pageCount, JobRowId after = kNoRow);

/// What the file's drawing gets the smallest sheet from that holds it; none: it gets one of its own size.
std::vector<SheetInfoPtr> StandardSheetsFor(IMainFrame& frame, const _tagJobFileInfo& record);

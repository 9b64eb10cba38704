#pragma once

#include "windows/editor/job_model.h"

class CPlotListView;
class QMenu;
class QPoint;

/// The context menu of the list: what can be done with the selected rows, then the values of the clicked column.
/// Without a selection the ways to fill the job. Column -1: beside the rows.
void ShowListMenu(CPlotListView& view, const QPoint& globalPosition, JobRowId row, int column);
/// The values of a column for every file of the job.
void ShowHeaderMenu(CPlotListView& view, const QPoint& globalPosition, int column);

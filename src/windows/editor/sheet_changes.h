#pragma once

#include "windows/editor/job_model.h"
#include "windows/editor/sheet_layout.h"

// How commands change the sheets of a job, so that the overlays on a sheet go along with their file. A scope says which
// rows a command acts on, as for JobModel::RowsInScope.

/// The enabled files whose sheets a scope means. An overlay in the scope stands for the file on whose sheet it lies.
std::vector<JobRowId> SheetsInScope(const JobModel& model, int scope);
/// Carries out the change on each sheet of SheetsInScope.
void ChangeSheets(JobModel& model, int scope, const SheetChange& change);
/// For zooms and turns. The row of a file is changed with all that lies on its sheet; the row of an overlay is changed
/// alone, and the sheet below it stays.
void ChangeDrawings(JobModel& model, const std::vector<JobRowId>& rows, const SheetChange& change);
/// The same for the enabled rows of a scope. An overlay whose file is in the scope is changed once, with the file.
void ChangeDrawings(JobModel& model, int scope, const SheetChange& change);

/// A copy of the record of `row`, to take settings from for `other`. When both are overlays, the copy has the place
/// that `row` would have on the sheet of `other`.
_tagJobFileInfo AsOnSheetOf(const JobModel& model, JobRowId row, JobRowId other, const StampRules& rules = {});

/// Whether `other` may take the place of `row`. Not between a stamp and a drawing that are both overlays: at a stamp's
/// place a drawing would cover the drawings beside it.
bool MayGivePlace(const JobModel& model, JobRowId row, JobRowId other);

/// Stores the records of `file`, a changed copy of the row and its overlays, in the job.
void TakeLayout(JobModel& model, JobRowId row, const CJobFileDef& file);

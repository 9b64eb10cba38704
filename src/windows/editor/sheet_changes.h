#pragma once

#include "windows/editor/job_model.h"
#include "windows/editor/sheet_layout.h"

// The one road by which commands change the sheets of a job: each file with all that lies on it.

/// The enabled files that a scope means for their sheets: overlays stand for their file, which has the sheet.
std::vector<JobRowId> SheetsInScope(const JobModel& model, int scope);
/// Changes the sheets of a scope.
void ChangeSheets(JobModel& model, int scope, const SheetChange& change);
/// Zooms and turns: files as whole sheets, overlays alone on theirs.
void ChangeDrawings(JobModel& model, const std::vector<JobRowId>& rows, const SheetChange& change);
/// The enabled rows of a scope. Overlays go with their file, when that is among them.
void ChangeDrawings(JobModel& model, int scope, const SheetChange& change);

/// The record of a row; an overlay's as it would lie on the sheet of another overlay.
_tagJobFileInfo AsOnSheetOf(const JobModel& model, JobRowId row, JobRowId other, const StampRules& rules = {});

/// False between overlays when only one is a stamp: its place would lay a drawing over those beside it.
bool MayGivePlace(const JobModel& model, JobRowId row, JobRowId other);

/// The row and its overlays get what was laid out in a copy of them.
void TakeLayout(JobModel& model, JobRowId row, const CJobFileDef& file);

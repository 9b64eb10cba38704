#pragma once

#include <vector>

#include "jobs/editor/job_model.h"

/// Gives the rows this zoom. With the paper its size and the drawing's own shifts grow by the same factor.
void SetFileZoom(JobModel& model, const std::vector<JobRowId>& rows, float percent, bool withPaper);
/// While Ctrl is held, or always where the site has set it so.
bool DoesZoomTakePaper();
/// The enabled files of a scope, with their paper when it takes it.
void SetFilesZoom(JobModel& model, float percent, int scope);

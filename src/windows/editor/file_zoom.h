#pragma once

#include <string>
#include <vector>

#include "windows/editor/job_model.h"

/// What the operator typed, "33.5 %" too; 0 when it is no zoom from 1 to the largest.
float ReadZoom(const std::string& text, float largest);
/// Gives the rows this zoom. With the paper its size and the drawing's own shifts grow by the same factor.
void SetFileZoom(JobModel& model, const std::vector<JobRowId>& rows, float percent, bool withPaper);
/// A new zoom or rotation changes the paper too: while Ctrl is held, or always where the site has set it so.
bool DoesPaperFollow();
/// The enabled files of a scope, with their paper when it follows.
void SetFilesZoom(JobModel& model, float percent, int scope);

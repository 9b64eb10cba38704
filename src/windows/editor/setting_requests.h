#pragma once

#include <string>

#include "windows/editor/job_model.h"

class CPlotListView;
struct WindowMessage;

/// The rows that "Apply Down" reaches from this one: files from it on; for an overlay those below it and those of the
/// following files.
std::vector<JobRowId> RowsFrom(const JobModel& model, JobRowId row);
/// Where a setting of this file is copied to: enabled files from it on, or all; between overlays when it is one. None
/// when it is not selected any more.
std::vector<JobRowId> RowsForCopies(const JobModel& model, JobRowId source, bool downward);
/// Copies one setting of the selected file. The names are those of JobSettingRequest; nothing happens for others.
void ApplySettingToFiles(JobModel& model, JobRowId source, const std::string& name, bool downward);

/// What other windows ask about the settings of the job and its files.
void RunSettingRequest(CPlotListView& view, const WindowMessage& message);

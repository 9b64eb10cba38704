#pragma once

#include <string>

#include "jobs/editor/job_model.h"

class CPlotListView;
struct WindowMessage;

/// The rows that "Apply Down" reaches from this one: files from it on; for an overlay those below it and those of the
/// following files.
std::vector<JobRowId> RowsFrom(const JobModel& model, JobRowId row);
/// Copies one setting of the selected file to the enabled files from it on, or to all; between overlays when it is one.
/// The names are those of JobSettingRequest. Nothing happens for others and when the source is not selected any more.
void ApplySettingToFiles(JobModel& model, JobRowId source, const std::string& name, bool downward);

/// What other windows ask about the settings of the job and its files.
void RunSettingRequest(CPlotListView& view, const WindowMessage& message);

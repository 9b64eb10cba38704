#pragma once

#include "windows/editor/job_model.h"

/// Gives colour settings of the selected file to others of the job, in its colour-set file. The groups: A all, Q
/// quality, P preset, R rendering intent, O and I the profiles of output and input, C the adjustments.
void CopyColorsToFiles(JobModel& model, JobRowId source, char group, bool downward);

#pragma once

#include "records/job_tree.h"

/// What a job was ordered for, as plain text: "wo.txt" in the temporary folder. It is opened by the desktop's text
/// viewer, or sent to a printer that the operator chooses. Failures are told.
void PrintWorkOrderSummary(const _tagJobSettings& settings, const JobFileList& files, bool open);

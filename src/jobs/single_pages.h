#pragma once

#include "platform/result.h"
#include "records/job_tree.h"

/// True when the row prints one page of several.
bool IsSinglePage(const _tagJobFileInfo& record);
Error CantHoldSinglePage(const _tagJobFileInfo& record);

/// For job files that know whole files only: fails when a row of the job prints one page of several.
Status CheckWholeFiles(const JobFileList& files);

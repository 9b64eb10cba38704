#pragma once

#include "jobs/records/job_tree.h"
#include "platform/result.h"

/// For job files that know whole files only: fails when a row of the job prints one page of several.
Status CheckWholeFiles(const JobFileList& files);

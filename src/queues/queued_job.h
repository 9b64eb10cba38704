#pragma once

#include <string>

#include "platform/notice.h"
#include "platform/result.h"
#include "records/job_tree.h"

/// Reads a job of a queue, of any kind but work orders, ready to be sent.
Result<CJobDef> ReadQueuedJob(const std::string& path);

/// What the job names and nobody prints, since it is missing or can't be read, each with its reason.
void TellOfLeftOutFiles(const std::string& path, const JobFileList& files, Notices& notices);

#pragma once

#include <string>

#include "platform/notice.h"
#include "platform/result.h"
#include "records/job_tree.h"

/// Reads a job of a queue, of any kind but work orders, ready to be sent.
Result<CJobDef> ReadQueuedJob(const std::string& path);
/// A ticket that was copied into a queue without its drawings may find others of their names there: then neither is
/// printed. May have to read large drawings.
Status CheckMeant(const std::string& path);

/// What the job names and nobody prints, since it is missing or can't be read, each with its reason.
void TellOfLeftOutFiles(const std::string& path, const JobFileList& files, Notices& notices);

#pragma once

#include <string>

#include "jobs/kestrin_job.h"
#include "platform/result.h"

/// Writes a job of this system as a Kestrin job, the inverse of what CKSJobTicketReader and OrientFilesForDevice make
/// of one. Fails for single pages of a file.
Status WriteKestrinJob(const std::string& path, const CJobDef& job, KestrinVersion version);

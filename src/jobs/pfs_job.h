#pragma once

#include <string>

#include "platform/result.h"
#include "records/job_tree.h"

// INI job files (".pfs"): the section "JOB" and one section "FILE.%d" for each file, counted from 1.

/// Fills the job's notes, project, media and sets and appends the files, measured. A failure leaves the job as it was.
Status ReadPfsJob(const std::string& path, CJobDef& job);
/// The keys that the reader knows, of the enabled files. Fails for overlays and single pages, which would print as
/// whole files of their own.
Status WritePfsJob(const std::string& path, const CJobDef& job);

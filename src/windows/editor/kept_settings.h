#pragma once

#include "records/job_tree.h"

/// True when nothing that the operator can set differs between the job and what came back from its file. Facts that are
/// read from the drawings again, the job's name and its dates don't count.
bool HasSameSettings(const CJobDef& job, const CJobDef& stored);

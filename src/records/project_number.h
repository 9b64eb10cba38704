#pragma once

#include "platform/text.h"
#include "records/job_records.h"

/// The accounting of a job stores one text as the name and the number of its project: a new number is its name, too.
inline bool IsProjectNamedByNumber(const _tagJobSettings& job) {
    return job.projectNumber[0] && ReadField(job.projectName) == ReadField(job.projectNumber);
}

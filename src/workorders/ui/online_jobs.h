#pragma once

#include "jobs/records/job_tree.h"

/// Projects of the online order service.
class CRaveloJobBuilder {
public:
    virtual ~CRaveloJobBuilder() = default;
    /// False when no project was chosen; the arguments are then as they were.
    bool BuildJob(JobFileList& files, _tagJobSettings& settings);
};

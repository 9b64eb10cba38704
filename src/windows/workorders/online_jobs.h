#pragma once

#include "records/job_tree.h"

struct _tagDVRVLibInitInfo;

/// Projects of the online order service.
class CRaveloJobBuilder {
public:
    virtual ~CRaveloJobBuilder() = default;
    /// Asks for a project and its files. False when none was chosen; the arguments are then as they were.
    bool BuildJob(JobFileList& files, _tagJobSettings& settings);

private:
    /// Settings that connect; the operator is asked for them when the stored ones don't.
    bool GetDatabaseSettings(_tagDVRVLibInitInfo& found);
    bool TestConnection(const _tagDVRVLibInitInfo& database);
};

/// The stored settings of the order database, changed by the operator.
void EditOrderDatabase();

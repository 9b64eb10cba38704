#pragma once

#include "dispatch/dispatch_info.h"

/// Appends the record of one dispatch to the site's dispatch log: a CSV file for each month, or for each day.
Status WriteDispatchLog(const CDispatchInfo& item, bool success);

/// Office documents are counted by their own program.
bool IsCounted(const _tagJobFileInfo& record);

/// Printed with the customer's drawings, but none of them: nobody is billed for it.
bool IsCoverSheet(const CDispatchInfo& item, const _tagJobFileInfo& record);

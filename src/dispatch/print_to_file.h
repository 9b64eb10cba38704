#pragma once

#include "dispatch/dispatch_info.h"

/// Writes every enabled file of the item into its output folder in the output type, then the job file when it is
/// wanted, then the ".done" marker. CancelledByOperator() when the item was cancelled.
Status PrintToFile(CDispatchInfo& item);

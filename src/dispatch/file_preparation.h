#pragma once

#include <functional>

#include "dispatch/dispatch_info.h"

/// Takes one prepared file to the device before the next one is prepared. The list has one entry.
using SendPreparedFile = std::function<Status(JobFileList prepared)>;

/// Turns every enabled file of the item into what its device takes, in the item's work folder, and appends one entry
/// for each to the output. Files with several pages get their further pages as new entries of the item's list.
/// pageNames: named after the sources instead of by chance. With `send` every file goes out at once (item.currentFile,
/// fileCount and currentFileName tell which) and nothing is appended. CancelledByOperator() when the item was
/// cancelled.
Status ProcessJobFiles(CDispatchInfo& item, JobFileList& output, bool pageNames, const SendPreparedFile& send = {});

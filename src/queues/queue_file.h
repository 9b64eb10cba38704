#pragma once

#include "queues/queue_info.h"
#include "platform/result.h"

/// Writes the queue file and the settings file into the queue's folder. The record's passwords become what is stored.
Status WriteQueueFiles(CQueueInfo& queue);
/// Path and name are those of the file.
Result<CQueueInfo> ReadQueueFiles(const std::string& queueFile);

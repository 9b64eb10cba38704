#pragma once

#include "platform/result.h"

class CQueueInfo;
struct QueueOptions;

/// Jobs that the queue delivers as the options say must not come back to it, also not through other queues: they would
/// go round without end.
Status CheckRoute(const CQueueInfo& queue, const QueueOptions& options);

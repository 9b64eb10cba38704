#pragma once

#include "platform/result.h"

class CDispatchInfo;
class Progress;

/// Copies a job into the hot-folder queue that it names. A failure has the whole sentence for the operator.
Status CopyIntoQueue(const CDispatchInfo& item, Progress& progress);

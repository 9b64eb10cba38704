#pragma once

#include <memory>
#include <string>

#include "dispatch/dispatch_info.h"
#include "records/job_tree.h"

class CQueueInfo;
struct QueueOptions;
struct SendToChoice;

/// True also when the queue names no destination.
bool GoesToPrinter(const QueueOptions& options);
/// Where the queue sends it, with the job's own copies, roll and order, for the "Send Job to" sheet to begin with.
QueueOptions OptionsForJob(const CQueueInfo& queue, const CJobDef& job);

/// The dispatch item of a job that goes the way of its queue or, with a choice, that of the operator. Takes a job
/// number when it goes into a Kestrin queue.
std::unique_ptr<CDispatchInfo> BuildQueueDispatch(const std::string& path, CJobDef job, const CQueueInfo& queue,
                                                  const CDeviceInfo* device, const SendToChoice* choice);

#include "dispatch/queue_copy.h"

#include "core/strings.h"
#include "dispatch/dispatch_info.h"
#include "jobs/job_paths.h"
#include "platform/text.h"
#include "queues/job_completion.h"
#include "queues/queue_dispatcher.h"
#include "queues/queue_info.h"

namespace {

constexpr int kTextQueueFailed = 170;

/// Where the drawings lie that go with the job when its queue has handed it on; empty: they stay.
std::string LeavingFolder(const CDispatchInfo& item) {
    CQueueInfo queue;
    const std::string& job = item.source.path.empty() ? item.jobPath : item.source.path;
    const bool goes = !job.empty() && GetQueueOfJob(job, queue) && (queue.options.deleteJob || queue.options.moveJob);
    return goes ? FolderOfFile(job) : std::string();
}

}  // namespace

Status CopyIntoQueue(const CDispatchInfo& item, Progress& progress) {
    CQueueDispatcher dispatcher({.queueFile = item.target.queueFile,
                                 .files = item.files,
                                 .header = item.header,
                                 .appInfo = item.appInfo,
                                 .address = item.address,
                                 .settings = item.settings,
                                 .passThrough = item.target.passthru,
                                 .leaveHighResolution = item.target.leaveHighResolution,
                                 .leavingFolder = LeavingFolder(item),
                                 .progress = &progress});
    if (dispatcher.Dispatch()) return {};
    return Error{Format(LoadResString(kTextQueueFailed).c_str(), dispatcher.GetMessage().c_str())};
}

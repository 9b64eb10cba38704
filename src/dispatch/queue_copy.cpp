#include "dispatch/queue_copy.h"

#include "core/strings.h"
#include "dispatch/dispatch_info.h"
#include "platform/text.h"
#include "queues/queue_dispatcher.h"

namespace {
constexpr int kTextQueueFailed = 170;
}

Status CopyIntoQueue(const CDispatchInfo& item, Progress& progress) {
    CQueueDispatcher dispatcher({.queueFile = item.target.queueFile,
                                 .files = item.files,
                                 .header = item.header,
                                 .appInfo = item.appInfo,
                                 .address = item.address,
                                 .settings = item.settings,
                                 .passThrough = item.target.passthru,
                                 .leaveHighResolution = item.target.leaveHighResolution,
                                 .progress = &progress});
    if (dispatcher.Dispatch()) return {};
    return Error{Format(LoadResString(kTextQueueFailed).c_str(), dispatcher.GetMessage().c_str())};
}

#include "queues/queue_info.h"

#include "platform/paths.h"

namespace {
std::string FileOf(const CQueueInfo& queue, const char* extension) {
    return JoinPath({QueueFolder(queue), queue.GetQueuName() + extension});
}
}  // namespace

std::string QueueFolder(const CQueueInfo& queue) { return JoinPath({queue.GetQueuePath(), queue.GetQueuName()}); }
std::string QueueFile(const CQueueInfo& queue) { return FileOf(queue, ".dvq"); }
std::string QueueSettingsFile(const CQueueInfo& queue) { return FileOf(queue, ".dvs"); }
std::string QueueCounterFile(const CQueueInfo& queue) { return FileOf(queue, ".counter"); }
std::string QueuePrinterFile(const CQueueInfo& queue) { return FileOf(queue, ".ini"); }

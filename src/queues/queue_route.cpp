#include "queues/queue_route.h"

#include <filesystem>
#include <set>
#include <vector>

#include "jobs/job_paths.h"
#include "platform/paths.h"
#include "queues/own_files.h"
#include "queues/queue_library.h"

namespace fs = std::filesystem;

namespace {

/// One spelling for each folder, there or not.
std::string PlainFolder(const std::string& folder) {
    std::error_code unknown;
    const fs::path plain = fs::weakly_canonical(JoinPath({ToNativePath(folder), "x"}), unknown).parent_path();
    return unknown ? folder : plain.string();
}

/// The folders in which the jobs turn up as jobs.
std::vector<std::string> NextFolders(const QueueOptions& options) {
    std::vector<std::string> next;
    if (options.destinationKind == kDispatchQueue) next.push_back(FolderOfFile(ToNativePath(options.queueFile)));
    if (options.destinationKind == kDispatchToFile && options.jobTicketWithOutput)
        next.insert(next.end(), {options.outputFolder, JoinPath({options.outputFolder, ".."})});
    if (options.moveJob) next.push_back(options.moveFolder);
    return next;
}

}  // namespace

Status CheckRoute(const CQueueInfo& queue, const QueueOptions& options) {
    const std::string own = PlainFolder(QueueFolder(queue));
    std::set<std::string> seen;
    std::vector<std::string> open = NextFolders(options);
    while (!open.empty()) {
        const std::string folder = PlainFolder(open.back());
        open.pop_back();
        if (folder == own) return Error{queue.GetQueuName() + ": the queue's jobs would come back to it without end."};
        CQueueInfo next;
        const std::string file = FindQueueFile(folder);
        if (!seen.insert(folder).second || file.empty() || !GetQueueInfo(file, next)) continue;
        const std::vector<std::string> further = NextFolders(next.options);
        open.insert(open.end(), further.begin(), further.end());
    }
    return {};
}

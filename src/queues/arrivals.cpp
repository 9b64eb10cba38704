#include "queues/arrivals.h"

#include <chrono>
#include <filesystem>

#include "jobs/job_ticket.h"
#include "kits/zip.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "queues/queue_job_reader.h"

using namespace std::chrono_literals;
namespace fs = std::filesystem;

namespace {

std::string FolderOf(const std::string& path) { return fs::path(path).parent_path().string(); }
bool IsInQueueItself(const std::string& queueFolder, const std::string& path) {
    return FolderOf(path) == fs::path(JoinPath({queueFolder, "x"})).parent_path();
}

}  // namespace

bool IsWholeJobFile(const std::string& queueFolder, const std::string& path) {
    const std::string extension = FoldCase(GetFilePart(path, FilePart::Extension));
    if (extension == "pjt") {
        CJobDef job;
        return bool(ReadTicket(path, job));
    }
    if (extension == "zip" && !ZipReader::Open(path)) return false;
    if (IsInQueueItself(queueFolder, path) || extension == "dwo") return true;
    // The drawings of a job that has a folder of its own come with it, in any order.
    constexpr auto kFilled = 2s;
    std::error_code failed;
    const auto changed = fs::last_write_time(FolderOf(path), failed);
    return failed || fs::file_time_type::clock::now() - changed > kFilled;
}

bool BelongsToTicket(const std::string& queueFolder, const std::string& path) {
    const std::string extension = FoldCase(GetFilePart(path, FilePart::Extension));
    if (extension == "pjt" || extension == "dwo" || IsInQueueItself(queueFolder, path)) return false;
    std::error_code failed;
    for (fs::directory_iterator at(FolderOf(path), failed), end; !failed && at != end; at.increment(failed))
        if (MatchesPattern(at->path().filename().string(), "*.pjt;*.pjs;*.dwo")) return true;
    return false;
}

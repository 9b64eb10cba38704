/*
 * Creates folders with shared rights and clears away half-filled ones that were left behind.
 * HalfFolder and RemoveHalfFolders have to agree on the prefix kHalf, by which such folders are
 * recognised.
 */
#include "queues/shared_folder.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <cerrno>
#include <chrono>
#include <cstring>
#include <filesystem>
#include <vector>

#include "platform/descriptor.h"
#include "platform/files.h"
#include "platform/paths.h"

namespace fs = std::filesystem;

namespace {

constexpr char kHalf[] = ".~";
/// Locks of other stations may not be seen.
constexpr auto kLeft = std::chrono::hours(1);

void Share(const std::string& path) {
    // A symbolic link isn't followed, and a named pipe doesn't block the opening. What can't be
    // opened is skipped without an error.
    const Descriptor opened(open(path.c_str(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC));
    if (opened.Get() >= 0) ShareWithGroup(opened.Get(), path);
}

}  // namespace

Status MakeSharedFolder(const std::string& folder) {
    // The login's umask cuts these rights down, so Share has to follow.
    if (mkdir(folder.c_str(), 0777) != 0) return Error{folder + ": " + std::strerror(errno)};
    Share(folder);
    return {};
}

void ShareAllBelow(const std::string& folder) {
    std::error_code failed;
    for (fs::recursive_directory_iterator at(folder, failed), end; !failed && at != end; at.increment(failed))
        Share(at->path());
}

std::string HalfFolder(const std::string& folder, const std::string& name) { return JoinPath({folder, kHalf + name}); }

void RemoveHalfFolders(const std::string& folder) {
    std::error_code failed;
    std::vector<std::string> left;
    // Names are gathered first and removed afterwards, so that the folder doesn't change while it
    // is being read.
    for (fs::directory_iterator at(folder, failed), end; !failed && at != end; at.increment(failed)) {
        std::error_code unknown;
        if (at->path().filename().string().starts_with(kHalf) && at->path().extension() != ".lock" &&
            fs::file_time_type::clock::now() - at->last_write_time(unknown) > kLeft)
            left.push_back(at->path());
    }
    for (const std::string& half : left)
        if (const FileLock lock(half, 0); lock) fs::remove_all(half, failed);
}

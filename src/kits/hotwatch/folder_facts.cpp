#include "kits/hotwatch/folder_facts.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <cerrno>
#include <csignal>

#include "platform/descriptor.h"

FileVersion VersionOf(const std::string& path) {
    struct stat facts;
    if (stat(path.c_str(), &facts) != 0 || !S_ISREG(facts.st_mode)) return {};
    const auto nanoseconds = [](const timespec& time) { return time.tv_sec * 1'000'000'000 + time.tv_nsec; };
    return {facts.st_size, nanoseconds(facts.st_mtim), nanoseconds(facts.st_ctim)};
}

Writer FindWriter(const std::string& path) {
    const Descriptor file(open(path.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC));
    if (file.Get() < 0) return Writer::Unknown;
    // A lease for reading is given only while nobody writes. Whoever opens the file for writing at this very moment
    // makes the system send a signal: one that is ignored by default.
    if (fcntl(file.Get(), F_SETSIG, SIGURG) != 0) return Writer::Unknown;
    if (fcntl(file.Get(), F_SETLEASE, F_RDLCK) == 0) {
        fcntl(file.Get(), F_SETLEASE, F_UNLCK);
        return Writer::None;
    }
    return errno == EAGAIN ? Writer::Busy : Writer::Unknown;
}

void ShareLikeFolder(int file, const std::string& folder) {
    struct stat facts;
    if (stat(folder.c_str(), &facts) == 0) fchmod(file, 0600 | (facts.st_mode & 0066));
}

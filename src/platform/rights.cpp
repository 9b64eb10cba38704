#include "platform/rights.h"

#include <grp.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <memory>

#include "platform/files.h"
#include "platform/paths.h"

std::string MissingRight(const std::string& path) {
    struct stat facts {};
    if (stat(path.c_str(), &facts) != 0 || access(path.c_str(), R_OK | W_OK) == 0) return {};
    group entry{}, *found = nullptr;
    char buffer[4096];
    const bool isNamed = getgrgid_r(facts.st_gid, &entry, buffer, sizeof buffer, &found) == 0 && found != nullptr;
    return "This login has no right to read and write " + path + ". The members of the group \"" +
           (isNamed ? found->gr_name : std::to_string(facts.st_gid)) + "\" have it.";
}

Status IsSafeToRun(const std::string& path) {
    const std::unique_ptr<char, decltype(&free)> real(realpath(path.c_str(), nullptr), free);
    if (!real) return Error{path + ": the file is missing."};
    for (const std::string& own : {ExecutableFolder(), ExecutableFolder() + "../lib/dravik/"})
        if (IsBelowFolder(own, real.get())) return {};  // who can write there need not wait for a setting
    struct stat program {};
    (void)stat(ExecutableFolder().c_str(), &program);
    // The file and every folder above it.
    for (std::string place = real.get(); !place.empty(); place.resize(place.rfind('/'))) {
        struct stat facts {};
        if (stat(place.c_str(), &facts) != 0) return Error{place + ": its rights can't be read."};
        const bool isOwn = facts.st_uid == 0 || facts.st_uid == geteuid() || facts.st_uid == program.st_uid;
        const bool isOwnGroup = (program.st_mode & S_IWGRP) != 0 && facts.st_gid == program.st_gid;
        const bool keepsEntries = S_ISDIR(facts.st_mode) && (facts.st_mode & S_ISVTX) != 0;  // as /tmp does
        const mode_t others = facts.st_mode & (isOwnGroup ? S_IWOTH : S_IWGRP | S_IWOTH);
        if (!isOwn || (others != 0 && !keepsEntries))
            return Error{path + " is not used: others than this login and the administrator can write to " + place +
                         "."};
    }
    return {};
}

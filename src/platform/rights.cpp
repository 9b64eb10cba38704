#include "platform/rights.h"

#include <grp.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <memory>
#include <string_view>

#include "platform/files.h"
#include "platform/paths.h"

namespace {

/// Many systems make a group for each login, and let it write what he makes.
bool IsAloneInGroup(uid_t user, gid_t id) {
    passwd person{}, *foundPerson = nullptr;
    group entry{}, *foundGroup = nullptr;
    char texts[4096], groupTexts[4096];
    if (getpwuid_r(user, &person, texts, sizeof texts, &foundPerson) != 0 || !foundPerson || person.pw_gid != id ||
        getgrgid_r(id, &entry, groupTexts, sizeof groupTexts, &foundGroup) != 0 || !foundGroup)
        return false;
    const std::string_view name = person.pw_name;
    return name == entry.gr_name && (!*entry.gr_mem || (name == entry.gr_mem[0] && !entry.gr_mem[1]));
}

}  // namespace

std::string MissingRight(const std::string& path) {
    struct stat facts {};
    if (stat(path.c_str(), &facts) != 0 || access(path.c_str(), R_OK | W_OK) == 0) return {};
    group entry{}, *found = nullptr;
    char buffer[4096];
    const bool isNamed = getgrgid_r(facts.st_gid, &entry, buffer, sizeof buffer, &found) == 0 && found != nullptr;
    return "This login has no right to read and write " + path + ". The members of the group \"" +
           (isNamed ? found->gr_name : std::to_string(facts.st_gid)) + "\" have it.";
}

bool MayWrite(const std::string& path) {
    struct stat facts {};
    if (stat(path.c_str(), &facts) == 0 && ((facts.st_mode & 0222) == 0 || access(path.c_str(), R_OK | W_OK) != 0))
        return false;
    const std::string folder = GetFilePart(path, FilePart::Folder);
    return access(folder.empty() ? "." : folder.c_str(), W_OK | X_OK) == 0 || errno == ENOENT || errno == ENOTDIR;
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
        const bool keepsEntries = S_ISDIR(facts.st_mode) && (facts.st_mode & S_ISVTX) != 0;  // as /tmp does
        const mode_t others =
            facts.st_mode & (IsAloneInGroup(facts.st_uid, facts.st_gid) ? S_IWOTH : S_IWGRP | S_IWOTH);
        if (!isOwn || (others != 0 && !keepsEntries))
            return Error{path + " is not used: others than this login and the administrator can write to " + place +
                         "."};
    }
    return {};
}

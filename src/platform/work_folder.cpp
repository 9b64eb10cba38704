#include "platform/work_folder.h"

#include <unistd.h>

#include <filesystem>
#include <vector>

#include "platform/identity.h"

namespace fs = std::filesystem;

WorkFolder::WorkFolder(const std::string& place, const std::string& prefix) : made(MakeTempFolder(place, prefix)) {
    if (made) m_lock.emplace(made.Value().substr(0, made.Value().size() - 1), 0);
}

WorkFolder::~WorkFolder() {
    if (!made) return;
    if (keep) rmdir(made.Value().c_str());  // only when it is empty
    else DeleteFolder(made.Value());
}

void RemoveLeftWorkFolders(const std::string& place, const std::string& prefix) {
    // As its lock says: "anna on DESK1 (process 4711)".
    const std::string here = " on " + GetComputerNameString() + " (process ";
    std::vector<std::string> left;
    std::error_code failed;
    for (fs::directory_iterator at(place, failed), end; !failed && at != end; at.increment(failed)) {
        if (at->path().extension() != ".lock" || !at->path().filename().string().starts_with(prefix)) continue;
        const auto holder = ReadWholeFile(at->path(), 1000);
        if (holder && holder.Value().find(here) != std::string::npos)
            left.push_back(at->path().parent_path() / at->path().stem());
    }
    for (const std::string& folder : left)
        if (const FileLock lock(folder, 0); lock) DeleteFolder(folder);
}

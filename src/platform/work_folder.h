#pragma once

#include <optional>
#include <string>

#include "platform/files.h"

/// A new private folder, removed with what is in it. Its lock tells it from those that a killed program left behind.
class WorkFolder {
public:
    explicit WorkFolder(const std::string& place, const std::string& prefix);
    ~WorkFolder();
    WorkFolder(const WorkFolder&) = delete;
    WorkFolder& operator=(const WorkFolder&) = delete;

    const Result<std::string> made;  // closed by a separator
    bool keep = false;               // what is in it stays

private:
    std::optional<FileLock> m_lock;
};

/// Removes those that programs of this machine, which run no more, made in the place. Other stations may use it too.
void RemoveLeftWorkFolders(const std::string& place, const std::string& prefix);

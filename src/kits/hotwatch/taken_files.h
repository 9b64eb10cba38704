#pragma once

#include <set>
#include <string>
#include <vector>

#include "platform/result.h"

/// The files of a hot folder that were taken, in a file beside them: it outlives the program and is shared by stations.
/// Names are relative to the folder. One object for one thread; several objects and processes may use the same file.
class TakenFiles {
public:
    explicit TakenFiles(std::string file) : m_file(std::move(file)) {}

    bool Exists() const;
    bool Contains(const std::string& name);
    /// True for the first who takes the name. It is on the disk before this returns; when that fails, the name still
    /// counts as taken for this object.
    bool Take(const std::string& name);
    /// All at once.
    Status TakeAll(const std::vector<std::string>& names);
    /// The file is gone: the next one of that name is another.
    void Forget(const std::string& name);
    /// The same for all whose files went while nobody watched.
    Status ForgetMissing(const std::string& folder);
    std::set<std::string> Names();

private:
    void Load();
    Status Change(char sign, const std::vector<std::string>& names);

    const std::string m_file;
    std::set<std::string> m_names;
    uint64_t m_loadedSize = 0, m_loadedNode = 0;
};

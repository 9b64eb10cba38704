#pragma once

#include <string>
#include <vector>

/// A list of recently used files, newest first, kept below the user's settings.
class CMRUList {
public:
    /// "JOBS", "PENSETS": the name of the list's own key.
    explicit CMRUList(const std::string& name);
    /// Takes the stored entries: at most ten.
    void Load();
    /// Puts a new path in front and stores the list; one that is listed already stays where it is.
    void Add(const std::string& path);
    const std::vector<std::string>& Entries() const { return m_entries; }

private:
    void Save() const;
    const std::string m_keyPath;
    std::vector<std::string> m_entries;
};

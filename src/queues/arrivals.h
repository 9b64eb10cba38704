#pragma once

#include <chrono>
#include <filesystem>
#include <map>
#include <string>

#include "kits/hotwatch/folder_facts.h"
#include "platform/result.h"

/// Tells when the jobs of one queue are there with all that they name in their folder, and nobody writes it any more.
/// For one thread.
class Arrivals {
public:
    explicit Arrivals(std::string queueFolder) : m_folder(std::move(queueFolder)) {}
    /// Or what the job waits for.
    Status IsWhole(const std::string& jobFile);

private:
    using Clock = std::chrono::steady_clock;
    struct Seen {
        FileVersion version;
        Clock::time_point since;
    };
    Status IsWritten(const std::string& path);
    bool IsFilled(const std::string& folder);

    const std::string m_folder;
    std::map<std::string, Seen> m_seen;                // files that somebody may still write
    std::map<std::string, Clock::time_point> m_lists;  // since when they wait
    /// The date of each folder, and since when it is the same.
    std::map<std::string, std::pair<std::filesystem::file_time_type, Clock::time_point>> m_folders;
};

/// A drawing or a text of another job in its folder, or a set of a work order: no job of its own.
bool BelongsToJob(const std::string& path);

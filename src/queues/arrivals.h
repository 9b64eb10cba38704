#pragma once

#include <chrono>
#include <cstdint>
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
    bool IsQuiet(const std::string& what, int64_t state);

    const std::string m_folder;
    std::map<std::string, Seen> m_seen;                                    // files that somebody may still write
    std::map<std::string, Clock::time_point> m_lists;                      // since when they wait
    std::map<std::string, std::pair<int64_t, Clock::time_point>> m_quiet;  // their state, and since when it is the same
};

/// A drawing or a text of another job in its folder, or a set of a work order: no job of its own.
bool BelongsToJob(const std::string& path);

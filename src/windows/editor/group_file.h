#pragma once

#include <string>
#include <vector>

#include "platform/result.h"

/// A named list of jobs, kept in a group file (".grp").
class CGroupManager {
public:
    struct Section {
        std::string name;
        std::vector<std::string> jobs;  // native paths, whether or not the jobs are there
    };

    /// False for a path that is too long for the file.
    static bool CanHold(const std::string& jobPath);
    /// A file that is cut off or damaged fails, and the sections stay as they were.
    Status ReadFile(const std::string& path);
    Status WriteFile(const std::string& path) const;

    std::vector<Section> sections;
};

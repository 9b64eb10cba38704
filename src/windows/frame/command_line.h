#pragma once

#include <optional>
#include <string>
#include <vector>

#include "windows/controls/frame_parts.h"

/// What the program was started with. Options are whole arguments, in any case.
struct CommandLine {
    std::vector<std::string> files;     // full paths
    bool allowSecondInstance = false;   // /m, and nothing after it counts
    bool createQueue = false;           // /c: plain arguments are no files any more
    std::string queueName, queuePath, queueValue;  // /q
    std::optional<ScanPreset> scan;     // /s

    /// The arguments without the program's own name.
    static CommandLine Parse(const std::vector<std::string>& arguments);
};

/// How a second start gives its files to the running program: any path, in order.
std::string JoinPaths(const std::vector<std::string>& paths);
std::vector<std::string> SplitPaths(std::string_view bytes);

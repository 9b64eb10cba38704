/*
 * Reads the start arguments from left to right into a CommandLine, and packs lists of paths into
 * one run of bytes and back. Paths are made full while parsing, so they stay right in a process
 * with another working folder. JoinPaths ends each path with a zero byte, which no path can
 * contain, and SplitPaths cuts there.
 */
#include "windows/frame/command_line.h"

#include <filesystem>

#include "platform/text.h"

namespace {
/// The receiver may work in another folder.
std::string FullPath(const std::string& path) {
    std::error_code error;
    const std::filesystem::path full = std::filesystem::absolute(path, error);
    // An empty path, or one that can't be resolved, comes back as it was; "/a/b/../c.pjt" becomes
    // "/a/c.pjt".
    return error || path.empty() ? path : full.lexically_normal().string();
}
}  // namespace

CommandLine CommandLine::Parse(const std::vector<std::string>& arguments) {
    CommandLine line;
    for (size_t i = 0; i < arguments.size(); ++i) {
        const std::string* next = &arguments[i] + 1;
        const size_t left = arguments.size() - i - 1;
        const auto is = [&](const char* option) { return SameNoCase(arguments[i], option); };
        if (is("/m")) {
            line.allowSecondInstance = true;
            break;
        } else if (is("/c")) {
            line.createQueue = true;
        } else if (is("/q")) {
            // With too few values only the option itself is skipped: after "/q A B" the loop goes
            // on with A and B as plain arguments.
            if (left < 3) continue;
            line.queueName = next[0], line.queuePath = next[1], line.queueValue = next[2];
            i += 3;
        } else if (is("/s")) {
            if (left < 5) continue;
            line.scan = ScanPreset{next[0], next[1], next[2], next[3], next[4]};
            i += 5;
        } else if (is("/f")) {
            if (left > 0) line.files.push_back(FullPath(next[0]));
            break;
        } else if (!line.createQueue && !arguments[i].empty()) {
            line.files.push_back(FullPath(arguments[i]));
        }
    }
    return line;
}

std::string JoinPaths(const std::vector<std::string>& paths) {
    std::string bytes;
    for (const std::string& path : paths) bytes.append(path).push_back('\0');
    return bytes;
}

std::vector<std::string> SplitPaths(std::string_view bytes) {
    std::vector<std::string> paths;
    while (!bytes.empty()) {
        const std::string_view path = bytes.substr(0, bytes.find('\0'));
        if (!path.empty()) paths.emplace_back(path);
        // The last path may lack its zero byte: for "ab" the minimum of 3 and 2 keeps the cut
        // within the view.
        bytes.remove_prefix(std::min(path.size() + 1, bytes.size()));
    }
    return paths;
}

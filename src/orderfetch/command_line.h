#pragma once

#include <string>
#include <vector>

/// What "orderfetch [options] [package]" was started with.
struct DownloadCommandLine {
    bool automatic = false;     // -a: asks nothing and ends when the queue is done
    bool subfolders = false;    // -c: by issue and discipline
    bool orderService = false;  // -p
    bool replace = false;       // -r: files that are there already
    bool keepPackage = false;   // -s
    std::string destination;    // -f folder
    std::string package;        // what follows it isn't read

    static DownloadCommandLine Parse(const std::vector<std::string>& arguments);
};

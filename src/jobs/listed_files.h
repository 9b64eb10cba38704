#pragma once

#include <string>
#include <vector>

#include "platform/result.h"

/// The files that a text file names, one a line. Empty lines don't count.
struct ListedFiles {
    std::vector<std::string> all;  // paths of this machine, in order; relative lines count from the listing's folder
    std::vector<std::string> found, missing;
};
Result<ListedFiles> ReadListedFiles(const std::string& listing);

#pragma once

#include <string>
#include <vector>

#include "platform/result.h"

// Files of single pages become one file. What the pages hold is copied as it is.

struct TitledFile {
    std::string path;
    std::string title = {};  // of its pages, in the list of bookmarks
};
/// With a title the viewer opens with the bookmarks: one for each part, below that title.
Status JoinPdfFiles(const std::vector<TitledFile>& parts, const std::string& title, const std::string& path);

/// The first page of each; TIFF files with strips.
Status JoinTiffFiles(const std::vector<std::string>& files, const std::string& path);

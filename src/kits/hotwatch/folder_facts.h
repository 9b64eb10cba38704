#pragma once

#include <cstdint>
#include <string>

/// Tells a file from what had its name before it was written again.
struct FileVersion {
    int64_t size = -1, changed = 0;  // nanoseconds; -1: there is no such file
    int64_t touched = 0;  // by anybody, also who put back an old date; no part of the version
    bool operator==(const FileVersion& other) const { return size == other.size && changed == other.changed; }
};
FileVersion VersionOf(const std::string& path);

/// Whether some program has the file open for writing.
enum class Writer { None, Busy, Unknown };
Writer FindWriter(const std::string& path);

/// A new file in a shared folder is for everybody who may write there.
void ShareLikeFolder(int file, const std::string& folder);

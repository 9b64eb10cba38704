#pragma once

#include <string>

/// A folder of another machine: the system tells nothing of what happens there, so it has to be looked at.
bool IsRemoteFolder(const std::string& folder);

/// Whether some program has the file open for writing.
enum class Writer { None, Busy, Unknown };
Writer FindWriter(const std::string& path);

/// A new file in a shared folder is for everybody who may write there.
void ShareLikeFolder(int file, const std::string& folder);

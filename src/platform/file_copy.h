#pragma once

#include <string>
#include <system_error>

/// Copies a file. The error of a full drive says so.
std::error_code CopyWholeFile(const std::string& from, const std::string& to, bool replace = false);

#pragma once

#include <cstdint>
#include <string>

/// "9.77 KB", "3.20 MB".
std::string FormatFileSize(uint64_t bytes);

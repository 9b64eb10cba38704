#pragma once

#include <string>
#include <system_error>

#include "platform/result.h"

/// Copies a file. The error of a full drive says so.
std::error_code CopyWholeFile(const std::string& from, const std::string& to, bool replace = false);

/// Both can be read and hold the same.
bool HaveSameBytes(const std::string& one, const std::string& other);

/// Two files or folders of one drive get each other's name.
Status ExchangeNames(const std::string& one, const std::string& other);

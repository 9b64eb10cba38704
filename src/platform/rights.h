#pragma once

#include <string>

#include "platform/result.h"

/// Why this login may not read and write the file; empty when it may, or when there is none.
std::string MissingRight(const std::string& path);

/// False when this login can't write the file, or a new one of that name, and for one that is read-only.
bool MayWrite(const std::string& path);

/// Before code is loaded or run from a place that a setting names: others than root and this login could replace it.
/// Who can replace the program itself counts as this login.
Status IsSafeToRun(const std::string& path);

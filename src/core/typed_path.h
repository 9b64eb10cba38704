#pragma once

#include <string>

#include "platform/result.h"

/// A folder as a person types it: whole, and on a drive or share that this machine has.
Result<std::string> ReadTypedFolder(const std::string& typed);

#pragma once

#include <string>

#include "platform/result.h"

/// Makes the folder with those around it. The failure names the first one that is in the way.
Status MakeLocalFolder(const std::string& path);

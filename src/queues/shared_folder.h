#pragma once

#include <string>

#include "platform/result.h"

// Queues belong to the site, whatever the login's own rights for new files say.

/// A new folder with the rights of the one around it; fails when it exists.
Status MakeSharedFolder(const std::string& folder);
/// The same rights for everything in it.
void ShareAllBelow(const std::string& folder);

/// Jobs are filled under a hidden name, with a lock of it. Takes away what ended programs left under such names.
std::string HalfFolder(const std::string& folder, const std::string& name);
void RemoveHalfFolders(const std::string& folder);

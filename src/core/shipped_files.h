#pragma once

#include <string>

/// Settings and jobs name files that came with the program, as its pen set, by their whole path. When the program has
/// moved since, or an update lies in another folder, they are found again in its present one.

/// To be called at the start: remembers for the user where the program lies.
void RememberProgramFolder();
/// The present place of a path that is gone with a former folder of the program; every other path as it is.
std::string FindShippedFile(const std::string& path);
/// The pen set that comes with the program. An update replaces it.
std::string ShippedPenSet();

#pragma once

#include <string>
#include <vector>

#include "platform/result.h"

/// Unpacks a package of a queue (".zip") into a new folder of its name there and gives its jobs. Then the package goes,
/// or becomes "<name>.zip.bak"; it never comes again, also when it can't be moved. One that can't be unpacked is left
/// alone. Drawings without a ticket get "Job.pjt". No file in it leads to anything but what lies in the package, what
/// the site gives to everybody, or a share that the site's path table names. Never asks anybody.
Result<std::vector<std::string>> TakePackage(const std::string& queueFolder, const std::string& package);

/// A file that was unpacked with the jobs of its folder, and is none of them.
bool IsLeftInPackage(const std::string& path);

/// It came out of a package that has still to be put aside: until then the same package may be unpacked once more.
bool WaitsForPackage(const std::string& path);

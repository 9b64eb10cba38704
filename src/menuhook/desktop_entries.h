#pragma once

#include <string>

#include "platform/result.h"

/// An argument of an Exec line of the desktop's files.
std::string DesktopArgument(const std::string& text);
/// Writes a file of the desktop unless it is there already. True when it had to be written.
Result<bool> KeepDesktopFile(const std::string& path, const std::string& bytes, bool executable = false);

/// Puts "Submit Job to Printer Queue" into the menus that the user's file managers show for files and folders. The
/// command is the program "menuhook".
Status RegisterMenuEntries(const std::string& dataFolder, const std::string& configFolder, const std::string& command);
/// Takes it away again.
void RemoveMenuEntries(const std::string& dataFolder, const std::string& configFolder);

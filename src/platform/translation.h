#pragma once

#include <map>
#include <string>

/// The texts of a second language by their numbers. Installed once at start, before any other thread; an empty map
/// takes them away again.
void InstallTranslation(std::map<int, std::string> texts);
/// Null when no translation is installed or it lacks the text.
const std::string* FindTranslation(int id);

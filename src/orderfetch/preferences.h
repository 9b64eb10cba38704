#pragma once

#include <optional>
#include <string>

/// The downloader's own settings, all of them texts: the user's value goes before the machine's.
class CRegPrefs {
public:
    static std::optional<std::string> Read(const std::string& name);
    static bool ReadFlag(const std::string& name, bool missing);
    static bool Write(const std::string& name, const std::string& text);
    static bool WriteFlag(const std::string& name, bool value) { return Write(name, value ? "1" : "0"); }
};

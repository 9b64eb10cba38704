#pragma once

#include <span>
#include <string>
#include <vector>

#include "platform/result.h"

/// One key of the settings file that the workstations of a site share.
struct ClientSetting {
    enum Kind { kChoice, kText, kSecret, kFile, kFolder };
    struct Choice {
        const char *shown, *stored;
    };

    const char *category, *section, *key;
    Kind kind;
    int description;  // of the string table
    std::span<const Choice> choices = {};
    const char* missing = "";  // counts when the file doesn't have the key
};

constexpr char kLeaveEmpty[] = "--Leave Empty--";

/// In the order of the editor.
std::span<const ClientSetting> ClientSettings();
/// Codes as their names, an empty value as kLeaveEmpty; what isn't known stays as it is.
std::string ShownClientValue(const ClientSetting& setting, const std::string& stored);
std::string StoredClientValue(const ClientSetting& setting, const std::string& shown);

/// The file that the site's setting names when it can be read, else the one of the installation.
std::string ClientSettingsPath();
/// The shown values, one for each setting. A missing file has none of the keys.
std::vector<std::string> LoadClientSettings(const std::string& path);
/// Writes the values that differ from the loaded ones, all at once; a new file gets all keys. Everything else in the
/// file stays as it was.
Status SaveClientSettings(const std::string& path, const std::vector<std::string>& loaded,
                          const std::vector<std::string>& shown);

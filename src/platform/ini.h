#pragma once

#include <string>
#include <string_view>
#include <vector>

// INI files by the old private-profile rules: sections and keys without regard to case, the first match wins, blanks
// and one pair of quotes around a value are dropped. Files in the stored code page and in UTF-8 are read. A write changes
// one key, keeps every other line, and replaces the file as a whole under a lock. A bare file name lies in the site folder.

std::string ReadIniString(const std::string& path, const std::string& section, const std::string& key,
                          const std::string& defaultText, size_t bufferLength = 1024);
/// The number at the start of the value; 0 when it holds none, the default when the key is missing.
int ReadIniInt(const std::string& path, const std::string& section, const std::string& key, int defaultValue);
std::vector<std::string> ReadIniSections(const std::string& path);
std::vector<std::string> ReadIniKeys(const std::string& path, const std::string& section);

enum class IniWrite { Done, AccessDenied, Failed };
/// A null value deletes the key, a null key the section. Line breaks in a value become blanks.
[[nodiscard]] IniWrite WriteIniString(const std::string& path, const std::string& section, const std::string* key,
                                      const std::string* value);
[[nodiscard]] inline IniWrite WriteIniString(const std::string& path, const std::string& section,
                                             const std::string& key, const std::string& value) {
    return WriteIniString(path, section, &key, &value);
}

/// An INI file in memory, for readers and writers of many keys. Same rules.
class IniText {
public:
    static IniText Parse(std::string_view bytes);
    /// Null when missing.
    const std::string* Find(std::string_view section, std::string_view key) const;
    std::string Get(std::string_view section, std::string_view key, std::string_view defaultText = {}) const;
    std::vector<std::string> Sections() const;
    std::vector<std::string> Keys(std::string_view section) const;
    void Set(std::string_view section, std::string_view key, std::string_view value);
    void RemoveKey(std::string_view section, std::string_view key);
    void RemoveSection(std::string_view section);
    /// With CR LF, unknown lines where they were, in the stored form of texts.
    std::string ToBytes() const;

private:
    struct Line {
        std::string section, key, value;  // a section's own line has an empty key
        std::string raw;                  // as it stood in the file; empty when it has to be written anew
        bool isSection = false;
    };
    std::vector<Line> m_lines;
};

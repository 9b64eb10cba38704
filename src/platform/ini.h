#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

// INI files by the old private-profile rules: sections and keys without regard to case, the first match wins, blanks
// and one pair of quotes around a value are dropped. Files in the stored code page and in UTF-8 are read. A write
// changes one key, keeps every other line, and replaces the file as a whole under a lock. A bare file name lies in the
// site folder. A file that differs from the name only in the case of its letters is taken too.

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
    enum class LineKind { Other, Section, Key };
    struct Line {
        LineKind kind = LineKind::Other;
        std::string name, value;  // as a reader gets them
        std::string raw;          // as stored, without its line end
    };
    /// From the section's own line to the one after its last; both the number of lines when it is missing.
    std::pair<size_t, size_t> SectionLines(std::string_view section) const;
    /// The number of lines when it is missing.
    size_t KeyLine(std::string_view section, std::string_view key) const;

    std::vector<Line> m_lines;
    /// The line of each section's first beginning, by its folded name; empty until it is asked for.
    mutable std::unordered_map<std::string, size_t> m_sections;
};

/// For many keys at once. A missing file has none.
IniText ReadIniText(const std::string& path);
[[nodiscard]] IniWrite ChangeIniText(const std::string& path, const std::function<void(IniText&)>& change);

#pragma once

#include <string>

/// One INI file. Nothing is kept between calls; the rules are those of platform/ini.h. A write that the system denies
/// is told to the operator, other failures are noticed.
class CiniFile {
public:
    explicit CiniFile(std::string path) : m_path(std::move(path)) {}
    virtual ~CiniFile() = default;

    /// At most bufferLength - 1 bytes of the value, cut at a character.
    std::string GetString(const std::string& section, const std::string& key, const std::string& defaultText,
                          size_t bufferLength = 1024) const;
    int GetInt(const std::string& section, const std::string& key, int defaultValue) const;
    /// A null value deletes the key, a null key the section.
    void WriteString(const std::string& section, const std::string* key, const std::string* value) const;
    void WriteString(const std::string& section, const std::string& key, const std::string& value) const {
        WriteString(section, &key, &value);
    }

private:
    std::string m_path;
};

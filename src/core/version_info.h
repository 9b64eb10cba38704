#pragma once

#include <cstdint>
#include <string>

/// The version record of a program file: "FileVersion", "CompanyName", "LegalCopyright". Only the running program has
/// one.
class CFileVersionInfo {
public:
    bool Load(const std::string& path);
    /// 0 stands for the record's own language and code page. Empty when nothing is loaded or the value is missing.
    std::string GetValue(const std::string& name, uint32_t languageAndCodePage = 0) const;
    void Free() { m_loaded = false; }

private:
    bool m_loaded = false;
};

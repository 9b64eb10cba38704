#include "core/version_info.h"

#include <QCoreApplication>

#include <filesystem>

#include "platform/text.h"
#include "version_record.h"

namespace {
constexpr uint32_t kEnglishUnicode = 0x040904B0;
}

bool CFileVersionInfo::Load(const std::string& path) {
    std::error_code error;
    m_loaded = std::filesystem::equivalent(path, QCoreApplication::applicationFilePath().toStdString(), error);
    return m_loaded;
}

std::string CFileVersionInfo::GetValue(const std::string& name, uint32_t languageAndCodePage) const {
    if (!m_loaded || (languageAndCodePage != 0 && languageAndCodePage != kEnglishUnicode)) return {};
    if (SameNoCase(name, "FileVersion")) return PROGRAM_FILE_VERSION;
    if (SameNoCase(name, "CompanyName")) return PROGRAM_COMPANY;
    if (SameNoCase(name, "LegalCopyright")) return PROGRAM_COPYRIGHT;
    return {};
}

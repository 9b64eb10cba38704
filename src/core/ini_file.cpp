#include "core/ini_file.h"

#include "core/operator.h"
#include "platform/ini.h"
#include "platform/notice.h"

std::string CiniFile::GetString(const std::string& section, const std::string& key, const std::string& defaultText,
                                size_t bufferLength) const {
    return ReadIniString(m_path, section, key, defaultText, bufferLength);
}

int CiniFile::GetInt(const std::string& section, const std::string& key, int defaultValue) const {
    return ReadIniInt(m_path, section, key, defaultValue);
}

void CiniFile::WriteString(const std::string& section, const std::string* key, const std::string* value) const {
    const IniWrite written = WriteIniString(m_path, section, key, value);
    if (written == IniWrite::AccessDenied) AskOperator(kBoxOk | kBoxWarning, "Access denied to INI file");
    if (written == IniWrite::Failed) Notice(m_path + " could not be written.");
}

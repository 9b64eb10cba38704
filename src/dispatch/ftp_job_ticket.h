#pragma once

#include <string>

#include "dispatch/dispatch_info.h"
#include "dispatch/packed_files.h"

/// Packs an item's files and job ticket into one zip file for an FTP location. The item's own files stay as they are.
class CFtpJobTicket {
public:
    explicit CFtpJobTicket(CDispatchInfo& item) : m_item(item) {}
    virtual ~CFtpJobTicket() = default;
    /// "Plans_FTP_742024_953": with the current date and time, as one safe path component.
    static std::string MakeJobName(const std::string& prefix);
    bool CreatePackage();

    std::string m_strZipPath, m_strError;

private:
    Status CollectFiles(CJobFileDef& file);
    Result<std::string> AddFile(const std::string& path);
    Status Pack();

    CDispatchInfo& m_item;
    PackedFiles m_files;
};

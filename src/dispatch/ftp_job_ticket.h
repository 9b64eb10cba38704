#pragma once

#include <string>

#include "dispatch/dispatch_info.h"

/// Packs an item's files and job ticket into one zip file for an FTP location.
class CFtpJobTicket {
public:
    explicit CFtpJobTicket(CDispatchInfo& item) : m_item(item) {}
    virtual ~CFtpJobTicket() = default;
    static std::string MakeJobName(const std::string& prefix);
    bool CreatePackage();

    std::string m_strZipPath, m_strError;

private:
    CDispatchInfo& m_item;
};

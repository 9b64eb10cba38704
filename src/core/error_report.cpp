#include "core/error_report.h"

#include <QUuid>
#include <algorithm>
#include <filesystem>
#include <system_error>

#include "core/archiver.h"
#include "core/ftp_upload.h"
#include "core/operator.h"
#include "core/settings.h"
#include "core/strings.h"
#include "kits/mail.h"
#include "platform/log_file.h"
#include "platform/notice.h"
#include "platform/paths.h"

namespace {

constexpr int kTextNotConnected = 261, kTextNotSent = 263, kTextSent = 264, kTextNotUploaded = 266;

std::string Or(const std::string& set, const char* usual) { return set.empty() ? usual : set; }

}  // namespace

bool CCustomerErrorReport::IsAvailable() { return !CSettingsManager().GetSupportAddress().empty(); }

std::string CCustomerErrorReport::Body() const {
    const auto& [title, code, description, remarks] = m_texts;
    const bool files = m_kind == kMailAndFiles;
    std::string body = "Error Title :  " + title + " \r\n\r\n" +
                       (files ? "Error Code :  " + code : "Error Code : " + code + " ") +
                       "\r\n\r\nDetailed description of the problem :  " + description +
                       "\r\n\r\nCustomer Remarks :  " + remarks + "\r\n";
    if (files) {
        body += "Attachment Details  \r\n  Upload directory : " + Or(m_reportId, "not uploaded") +
                "\r\n  File Name : " + (m_reportId.empty() ? "" : m_reportId + ".zip") + "\r\n";
        if (!m_missing.empty()) body += "  Not attached :" + m_missing + "\r\n";
    }
    return body + "\r\n";
}

bool CCustomerErrorReport::SendMail(std::string& status) {
    const CSettingsManager settings;
    const std::string support = settings.GetSupportAddress();
    m_progress.SetText("Sending the error report");
    const MailResult result =
        ::SendMail({settings.GetNotifyEmailServer(), settings.GetSmtpUser(), settings.GetSmtpPwd()},
                   {.from = Or(settings.GetDefaultEmailAddress(), support.c_str()),
                    .to = support,
                    .subject = "Dravik Error Report",
                    .body = Body()},
                   [this] { return !m_progress.Cancelled(); });
    status = LoadResString(result.code == 0 ? kTextSent : result.connected ? kTextNotSent : kTextNotConnected);
    if (result.code == 0) return true;
    if (!m_progress.Cancelled()) m_cause = result.connected ? result.text : status + " " + result.text;
    TraceLog("Error report: %s", result.text.c_str());
    return false;
}

bool CCustomerErrorReport::UploadAttachments(const std::vector<std::string>& files) {
    const CSettingsManager settings;
    const std::string id = QUuid::createUuid().toString(QUuid::WithoutBraces).toStdString(), name = id + ".zip",
                      archive = JoinPath({settings.GetTempPath(), name});
    m_progress.SetText("Packing the files");
    const Status packed = ZipFiles(archive, files, nullptr, &m_progress);
    if (!m_progress.Cancelled()) Notice(packed);
    const std::string reason = packed ? "" : packed.Failure().text;
    m_missing.clear();  // a line for each file
    for (size_t at = reason.find('\n'), end = 0; at < reason.size(); at = end) {
        end = std::min(reason.find('\n', at + 1), reason.size());
        m_missing += "\r\n    " + reason.substr(at + 1, end - at - 1);
    }
    const _tagFTPLocation support{.FtpAddress = settings.GetSupportFtpServer(),
                                  .FtpUserName = Or(settings.GetSupportFtpUser(), "dravik_customer"),
                                  .FtpPassword = Or(settings.GetSupportFtpPassword(), "quillon_brazeworks_fent"),
                                  .FtpFolder = id,
                                  .LocationName = {},
                                  .IsPassive = 1};
    const bool sent = SendFilesToFtp({archive}, {name}, support, m_progress) == 0;
    std::error_code ignored;
    std::filesystem::remove(archive, ignored);
    m_reportId = sent ? id : std::string();
    if (!sent && !m_progress.Cancelled()) AskOperator(kBoxOk | kBoxError, LoadResString(kTextNotUploaded));
    return sent;
}

bool CCustomerErrorReport::SendWithAttachments(const std::vector<std::string>& files, std::string& status) {
    status = LoadResString(kTextNotSent);
    return (UploadAttachments(files) || !m_progress.Cancelled()) && SendMail(status);
}

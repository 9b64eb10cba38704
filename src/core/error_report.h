#pragma once

#include <string>
#include <vector>

class Progress;

struct ErrorReportTexts {
    std::string title = "Dravik Error", code = "DVT-0000", description = "Standard Error", remarks = "None";
};

/// A report to the support: a mail and, when wanted, an archive of files on the support's FTP server. The addresses are
/// in the site's settings. Everything waits for servers: not for the UI thread.
class CCustomerErrorReport {
public:
    enum Kind { kMailOnly = 1, kMailAndFiles = 2 };

    CCustomerErrorReport(ErrorReportTexts texts, Kind kind, Progress& progress)
        : m_texts(std::move(texts)), m_kind(kind), m_progress(progress) {}
    virtual ~CCustomerErrorReport() = default;

    /// There is an address to which reports can go.
    static bool IsAvailable();

    /// The status tells on every path how it went.
    bool SendMail(std::string& status);
    /// Under a new report id each time. The operator is told of a failure.
    bool UploadAttachments(const std::vector<std::string>& files);
    /// The mail goes out whether or not the upload succeeded, and says so; not when the operator cancelled.
    bool SendWithAttachments(const std::vector<std::string>& files, std::string& status);
    /// Why the mail was not sent; empty when the operator cancelled.
    const std::string& Cause() const { return m_cause; }

private:
    std::string Body() const;

    const ErrorReportTexts m_texts;
    const Kind m_kind;
    Progress& m_progress;
    std::string m_reportId;  // of the files that were uploaded
    std::string m_missing;   // among them
    std::string m_cause;
};

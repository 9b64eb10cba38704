#pragma once

#include <QDialog>
#include <string>
#include <vector>

#include "core/error_report.h"

class QListWidget;
class QPlainTextEdit;

/// Sends a report to the support with the operator's notes and, when he wants, the listed files.
class CDVErrorReportDlg : public QDialog {
public:
    explicit CDVErrorReportDlg(QWidget* parent = nullptr);
    /// Replaces the list; an empty one changes nothing.
    void SetAttachments(const std::vector<std::string>& files);

    /// Not while a report is being sent.
    void reject() override;

private:
    void SendReport();
    void SendReportAndAttachments();
    /// True when the mail is on its way. A failure is told under the text; nothing is when the operator cancelled.
    bool Send(CCustomerErrorReport::Kind kind, int failureText);

    ErrorReportTexts m_texts;
    std::vector<std::string> m_attachments;
    QPlainTextEdit* m_notes;
    QListWidget* m_files;
};

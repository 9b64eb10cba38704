#include "windows/controls/error_report_dialog.h"

#include <QEventLoop>
#include <QGridLayout>
#include <QLabel>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QPointer>
#include <QPushButton>
#include <thread>

#include "core/operator.h"
#include "core/strings.h"
#include "core/text_ids.h"
#include "platform/messages.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/file_choosers.h"
#include "windows/controls/house_style.h"

namespace {

constexpr int kTextNotSent = 263, kTextSent = 264, kTextNotSubmitted = 325, kTextProblem = 885;
constexpr int kIconSize = 32, kShownFiles = 5;

}  // namespace

CDVErrorReportDlg::CDVErrorReportDlg(QWidget* parent) : QDialog(parent) {
    setWindowTitle("Dravik Error Report");
    auto* grid = new QGridLayout(this);
    auto* icon = new QLabel;
    icon->setPixmap(HouseIcon("error").pixmap(kIconSize, kIconSize));
    grid->addWidget(icon, 0, 0);
    auto* problem = new QLabel(ResText(kTextProblem) + " (" + QString::fromStdString(m_texts.code) + ")");
    QFont bold = problem->font();
    bold.setBold(true);
    problem->setFont(bold);
    grid->addWidget(problem, 0, 1);
    auto* explanation = new QLabel(
        "If you want to send an error report to Dravik support, click on Send Report or Send Report with attachments. "
        "Please provide your contact details for communication related to this issue.");
    explanation->setWordWrap(true);
    grid->addWidget(explanation, 1, 0, 1, 2);

    m_notes = new QPlainTextEdit;
    m_notes->setTabChangesFocus(true);
    m_files = new QListWidget;
    m_files->setMaximumHeight(m_files->fontMetrics().lineSpacing() * kShownFiles + 2 * m_files->frameWidth());
    grid->addWidget(FieldLabel("Details / User Notes:", m_notes), 2, 0, 1, 2);
    grid->addWidget(m_notes, 3, 0, 1, 2);
    grid->addWidget(FieldLabel("Attachments:", m_files), 4, 0, 1, 2);
    grid->addWidget(m_files, 5, 0, 1, 2);
    grid->setColumnStretch(1, 1);

    auto* buttons = new QHBoxLayout;
    buttons->addStretch();
    const auto add = [&](const char* text, auto run) {
        auto* button = new QPushButton(text);
        button->setAutoDefault(false);
        connect(button, &QPushButton::clicked, this, run);
        buttons->addWidget(button);
        return button;
    };
    add("Send Report", [this] { SendReport(); });
    add("Send Report && Attachments", [this] { SendReportAndAttachments(); });
    add("Close", [this] { reject(); })->setDefault(true);
    grid->addLayout(buttons, 6, 0, 1, 2);
    GiveMnemonics(*this);
    m_notes->setFocus();
}

void CDVErrorReportDlg::SetAttachments(const std::vector<std::string>& files) {
    if (files.empty()) return;
    m_attachments = files;
    m_files->clear();
    for (const std::string& file : files) m_files->addItem(QString::fromStdString(file));
}

void CDVErrorReportDlg::reject() {
    if (isEnabled()) QDialog::reject();
}

bool CDVErrorReportDlg::Send(CCustomerErrorReport::Kind kind, int failureText) {
    m_texts.remarks = m_notes->toPlainText().toStdString();
    setEnabled(false);
    bool sent = false;
    std::string cause;
    QEventLoop loop;
    std::jthread worker([&, quit = QPointer(&loop)] {
        {
            const auto progress = BeginProgress("Dravik Error Report", 100);
            CCustomerErrorReport report(m_texts, kind, *progress);
            std::string status;
            sent = kind == CCustomerErrorReport::kMailOnly ? report.SendMail(status)
                                                           : report.SendWithAttachments(m_attachments, status);
            cause = report.Cause();
        }
        PostToUi([quit] {
            if (quit) quit->quit();
        });
    });
    loop.exec();
    JoinServingMessages(worker);
    setEnabled(true);
    if (!sent && !cause.empty()) AskOperator(kBoxOk | kBoxError, LoadResString(failureText) + "\n\n" + cause);
    return sent;
}

void CDVErrorReportDlg::SendReport() {
    if (!Send(CCustomerErrorReport::kMailOnly, kTextNotSent)) return;
    AskOperator(kBoxOk | kBoxInformation, LoadResString(kTextSent) + " to  Dravik Support.");
    accept();
}

void CDVErrorReportDlg::SendReportAndAttachments() {
    if (m_attachments.empty()) {
        std::vector<std::string> chosen;
        ShowOpenFilesDialog("All Files (*.*)|*.*||", LoadResString(kTextSelectFiles), this, chosen, {}, true, true);
        SetAttachments(chosen);
    }
    if (!m_attachments.empty() && Send(CCustomerErrorReport::kMailAndFiles, kTextNotSubmitted)) accept();
}

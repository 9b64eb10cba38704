/*
 * Lets the user name the debug file of the downloads and puts the choice into effect. The
 * constructor fills the field from the stored preference, Browse replaces its text, and accept
 * stores it and passes it to LogDownloadsTo, which reopens the application's log there. Cancel
 * leaves preference and log as they are.
 */
#include "companions/orderfetch/trouble_dialog.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QVBoxLayout>

#include "companions/orderfetch/help.h"
#include "orderfetch/preferences.h"
#include "platform/log_file.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/file_choosers.h"

CTroubleDlg::CTroubleDlg(const CFolderPackage& package, QWidget* parent) : QDialog(parent), m_file(new QLineEdit) {
    setWindowTitle("Troubleshooting");
    m_file->setText(QString::fromStdString(CRegPrefs::Read("DebugFile").value_or("")));
    m_file->setMinimumWidth(360);
    auto* browse = new QPushButton("Browse...");
    // Push buttons in a dialog are auto-default, so Enter in the field could open the chooser
    // instead of pressing OK.
    browse->setAutoDefault(false);
    connect(browse, &QPushButton::clicked, this, [this] { Browse(); });
    auto* line = new QHBoxLayout;
    line->addWidget(m_file, 1);
    line->addWidget(browse);
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    auto* all = new QVBoxLayout(this);
    all->addWidget(FieldLabel("Debug File :", m_file));
    all->addLayout(line);
    all->addWidget(buttons);
    GiveMnemonics(*this);
    GiveHelp(*this, package, [] { return "DlgTrouble.html"; });
}

void CTroubleDlg::Browse() {
    CFileDialogEx dialog(false, "Troubleshooting File (*.txt)|*.txt||", "Open/Create troubleshooting file", this);
    dialog.setOption(QFileDialog::DontConfirmOverwrite);  // the log is added to what is there
    dialog.setDefaultSuffix("txt");
    dialog.ProposeFile(m_file->text());
    if (dialog.exec() == QDialog::Accepted) m_file->setText(dialog.selectedFiles().value(0));
}

void CTroubleDlg::accept() {
    const std::string path = m_file->text().toStdString();
    // A failed save is only reported: the log still goes to the chosen file, but the choice isn't
    // kept.
    if (!CRegPrefs::Write("DebugFile", path)) ShowMessage("The name of the file could not be saved.");
    LogDownloadsTo(path);
    QDialog::accept();
}

void LogDownloadsTo(const std::string& path) {
    CLogFile* const log = ApplicationLog();
    if (!log) return;
    // The old file is closed before state and path change. An empty path leaves the log closed and
    // switched off.
    log->Close();
    log->SetState(!path.empty());
    if (!path.empty()) log->Open(path);
}

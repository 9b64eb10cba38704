#include "windows/workorders/hub_job_dialog.h"

#include <QButtonGroup>
#include <QDialogButtonBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QVBoxLayout>

#include "core/settings.h"
#include "core/strings.h"
#include "platform/files.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/file_choosers.h"

namespace {

constexpr int kSelectFolder = 416, kNoAction = 586, kInvalidFolder = 587;

constexpr struct {
    HubJobAction action;
    const char* text;
} kActions[] = {{kHubDownloadOnly, "Just Download Files in the Job from Vexmoor Site"},
                {kHubDownloadAndOpen, "Download and Convert files to TIFF format and Open Job"},
                {kHubOpenOnly, "Already downloaded and converted files. Open Job Only"},
                {kHubConvertAndOpen, "Already downloaded files at this location, Convert and Open Job"}};

}  // namespace

CVXJobPromptActionDlg::CVXJobPromptActionDlg(const std::string& ticket, QWidget* parent)
    : QDialog(parent), m_actions(new QButtonGroup(this)), m_folder(new QLineEdit) {
    setWindowTitle("Vexmoor Job Ticket");
    auto* path = new QLabel(QString::fromStdString(ticket));
    path->setTextFormat(Qt::PlainText);
    path->setWordWrap(true);
    QFont bold = path->font();
    bold.setBold(true);
    path->setFont(bold);

    auto* all = new QVBoxLayout(this);
    all->addWidget(new QLabel("This file is a Vexmoor Job Ticket. \nWhat do you want to do ?"));
    all->addWidget(path);
    all->addSpacing(6);
    for (const auto& [action, text] : kActions) {
        auto* button = new QRadioButton(text);
        m_actions->addButton(button, action);
        all->addWidget(button);
    }
    m_actions->button(kHubDownloadAndOpen)->setChecked(true);

    m_folder->setText(QString::fromStdString(CSettingsManager().GetLastVXJob()));
    m_folder->setMinimumWidth(360);
    QPushButton* const browse = BrowseButton(ResText(kSelectFolder));
    connect(browse, &QPushButton::clicked, this, [this] {
        std::string folder;
        const std::string start = IsDirectory(Folder()) ? Folder() : "";
        if (BrowseForFolder(folder, LoadResString(kSelectFolder), this, start))
            m_folder->setText(QString::fromStdString(folder));
    });
    auto* line = new QHBoxLayout;
    line->addWidget(m_folder, 1);
    line->addWidget(browse);
    all->addSpacing(6);
    all->addWidget(FieldLabel("Select folder for Vexmoor files", m_folder));
    all->addLayout(line);

    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    all->addSpacing(6);
    all->addWidget(buttons);
    GiveMnemonics(*this);
}

HubJobAction CVXJobPromptActionDlg::Action() const { return static_cast<HubJobAction>(m_actions->checkedId()); }
std::string CVXJobPromptActionDlg::Folder() const { return m_folder->text().toStdString(); }

void CVXJobPromptActionDlg::accept() {
    if (m_actions->checkedId() < 0) {
        ShowMessage(LoadResString(kNoAction));
        return;
    }
    if (!IsDirectory(Folder())) {
        ShowMessage(LoadResString(kInvalidFolder));
        return m_folder->setFocus();
    }
    CSettingsManager().SetLastVXJob(Folder());
    QDialog::accept();
}

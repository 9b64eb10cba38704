#include "windows/sendto/kestrin_page.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>
#include <QRadioButton>

#include "core/settings.h"
#include "jobs/kestrin_job.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "queues/queue_job_files.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/file_choosers.h"
#include "windows/sendto/history_combo.h"

namespace {
constexpr int kMode3 = 3;  // also as the stored last choice
}

CKestrinQDlg::CKestrinQDlg(const SendToRequest& request) : SendToPage("Third Party Queue"), m_request(request) {
    m_queues = new CHistoryWideCombo("HistoryThirdQueue");
    auto* browse = BrowseButton("Select the queue");
    m_version425 = new QRadioButton("Kestrin 425");
    m_version421 = new QRadioButton("Kestrin 421");
    m_mode3 = new QRadioButton("PLP Mode-3");
    m_sets = new SetsBox;
    m_sets->setEnabled(!request.workOrder && !request.save);
    if (request.save) m_sets->setToolTip("Each job says how many sets are printed");
    m_collate = new QCheckBox("Collate sets");
    m_backToFront = new QCheckBox("Print back to front");
    m_pictures = new DestinationPictures;

    auto* grid = new QGridLayout(this);
    grid->addWidget(FieldLabel("Queue path", m_queues), 0, 0);
    grid->addWidget(m_queues, 0, 1);
    grid->addWidget(browse, 0, 2);
    grid->addWidget(m_pictures, 0, 3);
    int row = 1;
    for (QWidget* type : {m_version425, m_version421, m_mode3}) grid->addWidget(type, row++, 1);
    grid->addWidget(FieldLabel("Number of sets", m_sets), row, 0);
    grid->addWidget(m_sets, row++, 1, Qt::AlignLeft);
    grid->addWidget(m_collate, row++, 1);
    grid->addWidget(m_backToFront, row++, 1);
    grid->setColumnStretch(1, 1);
    grid->setRowStretch(row, 1);
    connect(browse, &QPushButton::clicked, this, [this] { Browse(); });
    connect(m_mode3, &QRadioButton::toggled, this, [this](bool on) { m_pictures->Show(259, 261, on ? 266 : 267); });
}

void CKestrinQDlg::OnInitDialog() {
    m_pictures->Show(259, 261, 267);
    const QueueOptions& preset = m_request.preset;
    m_sets->setValue(preset.sets);
    m_collate->setChecked(preset.collate);
    m_backToFront->setChecked(preset.backToFront);
    if (const Status takes = TakesPart(kCollation, kDispatchKestrinFolder, nullptr); !takes) {
        m_collate->setEnabled(false);
        m_collate->setToolTip(QString::fromStdString(takes.Failure().text));
    }
    const bool known = preset.destinationKind == kDispatchKestrinFolder;
    const int type = known ? preset.kestrinType : CSettingsManager().GetLastSelThirdPartyQueue();
    (type == kMode3 ? m_mode3 : known && type == 0 ? m_version421 : m_version425)->setChecked(true);
    if (!known) return m_queues->setCurrentIndex(m_queues->count() > 0 ? 0 : -1);
    // Only the folder of a queue file is stored: the history knows the file.
    std::string path = preset.kestrinFolder;
    for (int i = 0; i < m_queues->count() && type != kMode3; ++i)
        if (const std::string file = m_queues->itemText(i).toStdString(); GetFilePart(file, FilePart::Folder) == path)
            path = file;
    m_queues->Choose(path);
}

void CKestrinQDlg::Browse() {
    std::string path;
    std::vector<std::string> files;
    if (m_mode3->isChecked())
        BrowseForFolder(path, "Select queue job move folder", this, m_queues->Text());
    else if (ShowOpenFilesDialog("Kestrin Queue File (*.Q) |*.Q;||", "Open", this, files,
                                 GetFilePart(m_queues->Text(), FilePart::Folder), false, true) && !files.empty())
        path = files[0];
    if (!path.empty()) m_queues->Choose(path);
}

bool CKestrinQDlg::TakeJobNumber() {
    const std::string path = ToNativePath(m_queues->Text());
    m_jobNumber.clear();
    if (path.empty()) return false;
    if (m_mode3->isChecked()) {
        if (!IsDirectory(path)) return false;
        m_jobNumber = FormatTime(LocalTimeNow(), "%m%d%Y%I%M%S");
        return true;
    }
    const std::string folder = FolderOfKestrinQueue(path);
    if (folder.empty() || !IsDirectory(folder)) return false;
    m_jobNumber = GetNextJobNumber(JoinPath({folder, "LATEST.NUM"}), MissingCounter::Create);
    return !m_jobNumber.empty();
}

bool CKestrinQDlg::Check() {
    m_sets->interpretText();
    if (m_sets->isEnabled() && m_sets->value() > 999) return Refuse(m_sets, "Enter an integer between 1 and 999.");
    if (!TakeJobNumber())
        return Refuse(m_queues, m_mode3->isChecked() ? "Invalid PLP Queue, Please select a valid PLP Queue"
                                                     : "Invalid Kestrin Queue, Please select a valid Kestrin Queue");
    m_queues->Remember();
    CSettingsManager().SetLastSelThirdPartyQueue(m_mode3->isChecked() ? kMode3 : m_version425->isChecked() ? 1 : 0);
    return true;
}

void CKestrinQDlg::Take(SendToChoice& choice) const {
    QueueOptions& options = choice.options;
    options.kestrinType = m_mode3->isChecked() ? kMode3 : m_version425->isChecked() ? 1 : 0;
    options.kestrinFolder = ToNativePath(m_queues->Text());
    if (!m_mode3->isChecked()) options.kestrinFolder = FolderOfKestrinQueue(options.kestrinFolder);
    else if (!options.kestrinFolder.empty()) AddBackslash(options.kestrinFolder);
    options.kestrinJobNumber = m_jobNumber;
    if (choice.options.destinationKind != Kind()) return;
    options.sets = std::max(m_sets->value(), 1);
    options.collate = m_collate->isChecked();
    options.backToFront = m_backToFront->isChecked();
}

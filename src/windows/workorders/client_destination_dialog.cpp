/*
 * Builds a form for one client destination, checks and saves what is entered, and can pack the
 * saved file with a setup program. The group functions create the fields and note in m_texts and
 * m_uploadTexts which member belongs to which field; Show and Entered walk these lists to fill the
 * form and to read it back. OpenExisting loads a file into the form, and WriteDestination turns
 * the form into a file for both save buttons. The paths in m_openedFile, m_savedFile and m_madeZip
 * decide where a save goes and whether MayReplaceFile is consulted.
 */
#include "windows/workorders/client_destination_dialog.h"

#include <QCheckBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include "core/finished_files.h"
#include "core/operator.h"
#include "core/settings.h"
#include "core/strings.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/file_choosers.h"
#include "windows/controls/page_area.h"
#include "windows/controls/small_controls.h"

namespace {

constexpr int kLargestWidth = 100, kLargestHeight = 50;  // of a logo, in pixels
constexpr int kTextChooseFolder = 752, kTextSaved = 757, kTextNotSaved = 758, kTextNoSetupProgram = 759,
              kTextNoZip = 760, kTextZipMade = 761, kTextLogoTooLarge = 763, kTextChooseSetupProgram = 765,
              kTextChooseExisting = 766;

QString Shown(const std::string& text) { return QString::fromStdString(text); }
std::string Text(const QLineEdit* edit) { return edit->text().toStdString(); }

void Tell(unsigned kind, int text) { AskOperator(kBoxOk | kind, LoadResString(text)); }

/// Empty when the operator cancelled.
std::string ChooseFile(const std::string& filter, int title, QWidget* parent) {
    std::vector<std::string> files;
    const bool chosen = ShowOpenFilesDialog(filter, LoadResString(title), parent, files, {}, false, true);
    return chosen && !files.empty() ? files[0] : std::string();
}

}  // namespace

QSize DrawImageFile(const std::string& path, CDVStaticImageCtrl& preview) {
    preview.picture = path.empty() ? QPixmap() : QPixmap(Shown(path));
    preview.update();
    return preview.picture.size();
}

CClientDestCreateDlg::CClientDestCreateDlg(QWidget* parent) : QDialog(parent) {
    setWindowTitle("Create Client Destination");
    auto* right = new QVBoxLayout;
    auto* columns = new QHBoxLayout;
    auto* page = new QWidget;
    auto* groups = new QVBoxLayout(page);
    groups->setContentsMargins({});
    columns->addWidget(CompanyGroup(), 1);
    // A braced list is evaluated from left to right, so the groups are made and stacked in this
    // order.
    for (QWidget* group : {ServerGroup(), ImageGroup(), OptionsGroup()}) right->addWidget(group);
    columns->addLayout(right, 1);
    groups->addLayout(columns);
    groups->addWidget(FileGroup());
    auto* all = new QVBoxLayout(this);
    all->addWidget(new PageArea(page), 1);

    auto* buttons = new QHBoxLayout;
    buttons->addStretch();
    const auto add = [&](const char* text, auto run) {
        auto* button = new QPushButton(text);
        // Qt makes push buttons in a dialog auto-default, and Enter would then click whichever has
        // the focus. Here Enter goes to the one default button, the first.
        button->setAutoDefault(false);
        connect(button, &QPushButton::clicked, this, run);
        buttons->addWidget(button);
        return button;
    };
    add("Save Client Configuration", [this] { Save(); })->setDefault(true);
    add("Save && Make Client Zip File", [this] { SaveAndMakeZip(); });
    add("Open Existing", [this] { OpenExisting(); });
    add("Close", [this] { reject(); });
    all->addLayout(buttons);
    GiveMnemonics(*this);
    FitToScreen(*this);

    // A shop without images of its own has the site's.
    if (const std::string usual = FindSiteLogo(); !usual.empty()) {
        // The copies hold pointers to the real controls. setText doesn't emit editingFinished, so
        // the preview has to be drawn separately.
        for (const Logo& logo : {m_left, m_right}) {
            logo.path->setText(Shown(usual));
            DrawImageFile(usual, *logo.preview);
        }
    }
}

QWidget* CClientDestCreateDlg::CompanyGroup() {
    using Info = _tagClientDestInfo;
    auto* group = new QGroupBox("Company Information");
    auto* form = new QFormLayout(group);
    // A label and the member it stands for. Show and Entered go through m_texts, so a further text
    // needs just a row here.
    const std::pair<const char*, std::string Info::*> fields[] = {
        {"Company", &Info::Company},  {"Address", &Info::Address1},     {"Suite/Floor/etc.", &Info::Address2},
        {"City", &Info::City},        {"State", &Info::State},          {"Postal code", &Info::Zip},
        {"Contact", &Info::ContactPerson}, {"Phone", &Info::Phone},     {"Fax", &Info::Fax},
        {"Email", &Info::Email},      {"Destination Name", &Info::ConfigName}};
    for (const auto& [label, text] : fields) {
        auto* edit = new QLineEdit;
        edit->setMinimumWidth(200);
        form->addRow(label, edit);
        m_texts.emplace_back(edit, text);
    }
    return group;
}

QWidget* CClientDestCreateDlg::ServerGroup() {
    using Upload = _tagFTPLocation;
    auto* group = new QGroupBox("Server Location");
    auto* form = new QFormLayout(group);
    const std::pair<const char*, std::string Upload::*> fields[] = {{"Address", &Upload::FtpAddress},
                                                                    {"Folder", &Upload::FtpFolder},
                                                                    {"User", &Upload::FtpUserName},
                                                                    {"Password", &Upload::FtpPassword}};
    for (const auto& [label, text] : fields) {
        auto* edit = new QLineEdit;
        form->addRow(label, edit);
        m_uploadTexts.emplace_back(edit, text);
    }
    // The password must stay the last row of the table above, since back() picks the field to
    // mask.
    m_uploadTexts.back().first->setEchoMode(QLineEdit::Password);
    form->addRow(QString(), m_passive = new QCheckBox("Use Passive"));
    return group;
}

QLineEdit* CClientDestCreateDlg::AddChooser(QWidget* group, const QString& label, const QString& tip,
                                            void (CClientDestCreateDlg::*choose)()) {
    auto* edit = new QLineEdit;
    auto* button = BrowseButton(tip);
    connect(button, &QPushButton::clicked, this, choose);
    auto* row = new QHBoxLayout;
    row->addWidget(edit, 1);
    row->addWidget(button);
    // The cast isn't checked: group must already have a QFormLayout, so the callers create it
    // before they add a chooser.
    static_cast<QFormLayout*>(group->layout())->addRow(FieldLabel(label, edit), row);
    return edit;
}

QWidget* CClientDestCreateDlg::ImageGroup() {
    auto* group = new QGroupBox("Image Information");
    auto* form = new QFormLayout(group);
    const auto add = [&](Logo& logo, const char* label, const char* tip, void (CClientDestCreateDlg::*choose)()) {
        logo.path = AddChooser(group, label, tip, choose);
        logo.preview = new CDVStaticImageCtrl;
        logo.preview->borderWidth = 1;
        logo.preview->borderColor = Qt::lightGray;
        // One pixel of border on either side of the largest logo: 102 by 52.
        logo.preview->setFixedSize(kLargestWidth + 2, kLargestHeight + 2);
        form->addRow(QString(), logo.preview);
        // Emitted on Enter or when the field loses the focus, so a half-typed path isn't read at
        // each key. The function keeps a reference, which holds because logo is m_left or m_right
        // and lives as long as the dialog.
        connect(logo.path, &QLineEdit::editingFinished, this,
                [&logo] { DrawImageFile(Text(logo.path), *logo.preview); });
    };
    add(m_left, "Left logo", "Choose the left logo", &CClientDestCreateDlg::ChooseLeftLogo);
    add(m_right, "Right logo", "Choose the right logo", &CClientDestCreateDlg::ChooseRightLogo);
    return group;
}

QWidget* CClientDestCreateDlg::OptionsGroup() {
    auto* group = new QGroupBox("Work Order Options");
    auto* rows = new QVBoxLayout(group);
    rows->addWidget(m_projectRequired = new QCheckBox("Project Required Field"));
    rows->addWidget(m_orderNumberRequired = new QCheckBox("PO# Required Field"));
    return group;
}

QWidget* CClientDestCreateDlg::FileGroup() {
    auto* group = new QGroupBox("Save Destination Configuration file as");
    auto* form = new QFormLayout(group);
    m_folder = AddChooser(group, "Save ini to Folder", "Choose the folder", &CClientDestCreateDlg::ChooseFolder);
    m_setupProgram = AddChooser(group, "Dravik Client Setup Executable", "Choose the setup program",
                                &CClientDestCreateDlg::ChooseSetupProgram);
    auto* encrypt = new QCheckBox("Encrypt ftp information");
    encrypt->setEnabled(false);
    encrypt->setToolTip("The workstations read the file as plain text.");
    form->addRow(QString(), encrypt);
    return group;
}

void CClientDestCreateDlg::ChooseLogo(const Logo& logo, int title) {
    const std::string path = ChooseFile("All gif files (*.gif) |*.gif;||", title, this);
    if (path.empty()) return;
    const QSize size = DrawImageFile(path, *logo.preview);
    // Both limits are inclusive: 100 by 50 fits, 101 by 20 doesn't. A file that is no image has 0
    // by 0 and fits as well, so isEmpty is tested apart and just one of the two messages appears.
    const bool fits = size.width() <= kLargestWidth && size.height() <= kLargestHeight;
    // A refused choice empties the field, so an earlier logo isn't kept either.
    logo.path->setText(fits && !size.isEmpty() ? Shown(path) : QString());
    if (size.isEmpty()) AskOperator(kBoxOk | kBoxWarning, path + " is not an image.");
    if (!fits) {
        DrawImageFile({}, *logo.preview);
        AskOperator(kBoxOk | kBoxWarning,
                    Format(LoadResString(kTextLogoTooLarge).c_str(), size.width(), size.height()));
    }
}

void CClientDestCreateDlg::ChooseFolder() {
    std::string folder;
    if (BrowseForFolder(folder, LoadResString(kTextChooseFolder), this, Text(m_folder)))
        m_folder->setText(Shown(folder));
}

void CClientDestCreateDlg::ChooseSetupProgram() {
    const std::string path = ChooseFile("Dravik Client Setup File(*.exe) | *.exe; ||", kTextChooseSetupProgram, this);
    if (!path.empty()) m_setupProgram->setText(Shown(path));
}

void CClientDestCreateDlg::OpenExisting() {
    const std::string path = ChooseFile("All Ini files (*.ini;) |*.ini;||", kTextChooseExisting, this);
    if (path.empty()) return;
    // The bytes themselves aren't used. Reading them first finds a file that can't be read, and
    // the reason for it, before the form changes.
    if (const auto bytes = ReadWholeFile(path); !bytes) {
        AskOperator(kBoxOk | kBoxError, bytes.Failure().text);
        return;
    }
    _tagClientDestInfo destination;
    CClientDestManager::LoadDestination(path, destination);
    // From here on the logos are files again, so that they can be saved as such.
    const std::string temporary = CSettingsManager().GetTempPath();
    // The names are fixed, so each opening uses the same two paths. The first pair sets the type
    // for the second.
    for (const auto& [logo, name] :
         {std::pair(&destination.Logo1, "DVLeftLogo.gif"), {&destination.Logo2, "DVRightLogo.gif"}}) {
        const std::string file = JoinPath({temporary, name});
        if (!CClientDestManager::WriteLogoFile(*logo, file)) {
            AskOperator(kBoxOk | kBoxError, file + " can't be written.");
            // Nothing has been shown yet, so the form and m_openedFile stay as they were.
            return;
        }
        *logo = file;
    }
    // The folder shown is the one the file was opened from, whatever the loaded record says.
    destination.Folder = GetFilePart(path, FilePart::Folder);
    Show(destination);
    // Set last, after the steps that can fail. From here on WriteDestination saves to this path
    // without asking, even if the name or folder is edited.
    m_openedFile = path;
}

void CClientDestCreateDlg::Show(const _tagClientDestInfo& destination) {
    // The counterpart of Entered: a member added to one has to be added to the other, or opening
    // and saving a file would lose it.
    for (const auto& [edit, text] : m_texts) edit->setText(Shown(destination.*text));
    for (const auto& [edit, text] : m_uploadTexts) edit->setText(Shown(destination.Upload.*text));
    m_passive->setChecked(destination.Upload.IsPassive != 0);
    m_projectRequired->setChecked(destination.ProjectRequired);
    m_orderNumberRequired->setChecked(destination.PORequired);
    m_folder->setText(Shown(destination.Folder));
    for (const auto& [logo, path] : {std::pair(m_left, destination.Logo1), {m_right, destination.Logo2}}) {
        logo.path->setText(Shown(path));
        DrawImageFile(path, *logo.preview);
    }
}

_tagClientDestInfo CClientDestCreateDlg::Entered() const {
    _tagClientDestInfo destination;
    for (const auto& [edit, text] : m_texts) destination.*text = Text(edit);
    for (const auto& [edit, text] : m_uploadTexts) destination.Upload.*text = Text(edit);
    // The record keeps this as a number. Show takes whatever isn't 0 as checked, so a 2 that was
    // loaded comes back from here as 1.
    destination.Upload.IsPassive = m_passive->isChecked() ? 1 : 0;
    destination.ProjectRequired = m_projectRequired->isChecked();
    destination.PORequired = m_orderNumberRequired->isChecked();
    destination.Folder = Text(m_folder);
    destination.Logo1 = Text(m_left.path);
    destination.Logo2 = Text(m_right.path);
    return destination;
}

std::string CClientDestCreateDlg::WriteDestination() {
    // Read once, so that the check, the path and the file written go by the same values.
    const _tagClientDestInfo destination = Entered();
    if (const std::string missing = MissingDestinationField(destination, !m_openedFile.empty()); !missing.empty()) {
        AskOperator(kBoxOk | kBoxWarning, missing);
        return {};
    }
    const std::string path = m_openedFile.empty() ? NewDestinationPath(destination) : m_openedFile;
    // MayReplaceFile is passed over for the opened file and for the last one saved here. After a
    // save to A, a second one goes straight through; after one to B, A is tested again, since
    // m_savedFile holds a single path.
    if (path != m_openedFile && path != m_savedFile && !MayReplaceFile(path)) return {};
    // Stores the path and returns it. A failed save leaves m_savedFile as it was.
    if (CClientDestManager::SaveDestination(path, destination)) return m_savedFile = path;
    Tell(kBoxError, kTextNotSaved);
    return {};
}

void CClientDestCreateDlg::Save() {
    if (!WriteDestination().empty()) Tell(kBoxInformation, kTextSaved);
}

void CClientDestCreateDlg::SaveAndMakeZip() {
    // Saving comes first, so the configuration file is written even when the setup program turns
    // out to be missing or the archive isn't made.
    const std::string saved = WriteDestination(), setupProgram = Text(m_setupProgram);
    if (saved.empty()) return;
    if (!FileExists(setupProgram) || IsDirectory(setupProgram)) return Tell(kBoxWarning, kTextNoSetupProgram);
    const std::string zip = GetFilePart(saved, FilePart::BarePath) + ".zip";
    if (zip != m_madeZip && !MayReplaceFile(zip)) return;
    // Remembered before the archive is made, so a further try after a failure isn't held up by
    // MayReplaceFile.
    m_madeZip = zip;
    MakeClientZip(saved, setupProgram) ? Tell(kBoxInformation, kTextZipMade) : Tell(kBoxError, kTextNoZip);
}

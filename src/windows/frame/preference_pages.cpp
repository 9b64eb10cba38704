#include "windows/frame/preference_pages.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QDate>
#include <QFileInfo>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QVBoxLayout>
#include <type_traits>

#include "core/settings.h"
#include "core/strings.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/file_choosers.h"
#include "windows/controls/preferences_sheet.h"

struct FlagSetting {
    const char* label;
    bool marksChanged;  // a click enables Apply
    bool (*get)();
    bool (*set)(bool);
};

struct TextSetting {
    const char* label;
    bool marksChanged;
    std::string (*get)();
    bool (*set)(const std::string&);
};

namespace {

using Settings = CSettingsManager;

template <auto Get, auto Set>
constexpr FlagSetting Flag(const char* label, bool marksChanged = false) {
    // Some are stored as numbers, some as truth.
    using Stored = std::invoke_result_t<decltype(Get), Settings>;
    return {label, marksChanged, [] { return static_cast<bool>((Settings().*Get)()); },
            [](bool on) { return (Settings().*Set)(static_cast<Stored>(on)); }};
}

template <auto Get, auto Set>
constexpr TextSetting Text(const char* label, bool marksChanged = false) {
    return {label, marksChanged, [] { return (Settings().*Get)(); },
            [](const std::string& text) { return (Settings().*Set)(text); }};
}

constexpr FlagSetting kGeneralFlags[] = {
    Flag<&Settings::GetSortFiles, &Settings::SetSortFiles>("Add Files in Alphabetical Sort Order", true),
    Flag<&Settings::GetHideCmdLineWnd, &Settings::SetHideCmdLineWnd>("Hide Thirdparty Commandline Windows", true),
    Flag<&Settings::GetPromptQueueJobAcct, &Settings::SetPromptQueueJobAcct>("Prompt Accounting For Queue Jobs", true),
    Flag<&Settings::GetEnableTrackingPlugins, &Settings::SetEnableTrackingPlugins>("Enable External Tracking Plugins"),
    Flag<&Settings::GetEnableScanPreview, &Settings::SetEnableScanPreview>("Enable Preview when Scanning"),
    Flag<&Settings::GetBestPageSizeAuto, &Settings::SetBestPageSizeAuto>("Automatically choose best paper size in list",
                                                                         true),
    Flag<&Settings::GetSingleClkMode, &Settings::SetSingleClkMode>("One Click Control", true),
    Flag<&Settings::GetUnattendedMode, &Settings::SetUnattendedMode>("Unattended Mode"),
    Flag<&Settings::GetPrintTransmittals, &Settings::SetPrintTransmittals>("Print Transmittal for Work Orders"),
    Flag<&Settings::GetAutoDetectFileColor, &Settings::SetAutoDetectFileColor>(
        "Auto Detect File Color (HP Page Wide printing only)"),
};

/// For those whose name tells too little.
constexpr std::pair<std::string_view, const char*> kTips[] = {
    {"One Click Control", "A new zoom changes the paper with the drawing, as it does with the Ctrl key held"},
    {"Unattended Mode", "Questions answer themselves when their time is up, so that the work goes on"},
};

/// Without a control of their own; stored with the page, so that every value exists afterwards.
constexpr FlagSetting kUnseenFlags[] = {
    Flag<&Settings::GetAutoLogin, &Settings::SetAutoLogin>(""),
    Flag<&Settings::GetSheetRenamePrompt, &Settings::SetSheetRenamePrompt>(""),
    Flag<&Settings::GetRotate90WhenWGH, &Settings::SetRotate90WhenWGH>(""),
    Flag<&Settings::GetSheetRoundOff, &Settings::SetSheetRoundOff>(""),
    Flag<&Settings::GetPromptNewDevice, &Settings::SetPromptNewDevice>(""),
    Flag<&Settings::GetAddDefaultPenAuto, &Settings::SetAddDefaultPenAuto>(""),
    Flag<&Settings::GetPromptWOQJobs, &Settings::SetPromptWOQJobs>(""),
};

constexpr TextSetting kDefaultSettingsFile =
    Text<&Settings::GetDefaultSettingsFilePath, &Settings::SetDefaultSettingsFilePath>("");

constexpr TextSetting kMailTexts[] = {
    Text<&Settings::GetNotifyEmailServer, &Settings::SetNotifyEmailServer>("Notification Email Server/ Domain"),
    Text<&Settings::GetDefaultEmailAddress, &Settings::SetDefaultEmailAddress>("Default Email Address"),
    Text<&Settings::GetSmtpUser, &Settings::SetSmtpUser>("User Name"),
    Text<&Settings::GetSmtpPwd, &Settings::SetSmtpPwd>("Password"),
};

constexpr FlagSetting kDebugMode =
    Flag<&Settings::GetEnableDebugMode, &Settings::SetEnableDebugMode>("Enable Print Debug Mode");
constexpr FlagSetting kJobLogging[] = {
    Flag<&Settings::GetEnableJobLogging, &Settings::SetEnableJobLogging>("Log Print Info to file"),
    Flag<&Settings::GetLogFileLevel, &Settings::SetLogFileLevel>("Log each job file seperately"),
};

constexpr TextSetting kDefaultPenFile =
    Text<&Settings::GetDefaultPenFile, &Settings::SetDefaultPenFile>("Default Pen File");

constexpr TextSetting kDebugPath = Text<&Settings::GetDebugPath, &Settings::SetDebugPath>("Debug Path", true);
constexpr int kTextSelectPenPath = 524, kTextSelectPath = 525;
struct PathRow {
    TextSetting setting;
    int whichPath;  // the text in the title of the folder browser; 0: the title of the pen path
};
constexpr PathRow kPaths[] = {
    {Text<&Settings::GetDefaultPenPath, &Settings::SetDefaultPenPath>("Default Pen Path", true), 0},
    {Text<&Settings::GetDefaultQPath, &Settings::SetDefaultQPath>("Default Queue Path", true), 404},
    {Text<&Settings::GetJobPath, &Settings::SetJobPath>("Default Job Path", true), 120},
    {Text<&Settings::GetPdfOutputPath, &Settings::SetPdfOutputPath>("Default PDF Output Path", true), 526},
    {Text<&Settings::GetPrintToFile, &Settings::SetPrintToFile>("Print To File Path"), 527},
    {kDebugPath, 528},
    {Text<&Settings::GetScanPath, &Settings::SetScanPath>("Default Scan Directory", true), 529},
};

constexpr TextSetting kPsCommand =
    Text<&Settings::GetPsCmdLine, &Settings::SetPsCmdLine>("Postscript Executable / Directory");
constexpr FlagSetting kDwfPaper =
    Flag<&Settings::GetDWFUsePaperSettings, &Settings::SetDWFUsePaperSettings>("Process Paper && Bounds in DWF file");
constexpr FlagSetting kColorRender =
    Flag<&Settings::GetColorRender, &Settings::SetColorRender>("Render in Color before Dithering ");
constexpr FlagSetting kRetainColor =
    Flag<&Settings::GetRetainColorVectors, &Settings::SetRetainColorVectors>("Retain Color Vectors");
constexpr FlagSetting kBookmarks =
    Flag<&Settings::GetEnablePDFBookmarks, &Settings::SetEnablePDFBookmarks>("Enable Bookmarks when writing PDF files");

std::string FilledText(int formatId, int textId) {
    return ResText(formatId).replace("%s", ResText(textId)).toStdString();
}

QString FolderOf(const QLineEdit* edit) {
    const QString path = edit->text();
    return path.isEmpty() ? path : QFileInfo(path).absolutePath();
}

/// The chosen file goes into the field; false when none was chosen.
bool ChooseFile(QLineEdit* edit, const char* filter, const std::string& title) {
    std::vector<std::string> files;
    if (!ShowOpenFilesDialog(filter, title, edit->window(), files, FolderOf(edit).toStdString(), false, true) ||
        files.empty())
        return false;
    edit->setText(QString::fromStdString(files[0]));
    return true;
}

bool ChooseFolder(QLineEdit* edit, const std::string& title) {
    std::string folder;
    if (!BrowseForFolder(folder, title, edit->window(), edit->text().toStdString())) return false;
    edit->setText(QString::fromStdString(folder));
    return true;
}

QHBoxLayout* Row(QWidget* field, QWidget* button) {
    auto* row = new QHBoxLayout;
    row->addWidget(field, 1);
    row->addWidget(button);
    return row;
}

QBoxLayout* AddGroup(QLayout* page, const QString& title, QBoxLayout::Direction direction = QBoxLayout::TopToBottom) {
    auto* group = new QGroupBox(title);
    page->addWidget(group);
    return new QBoxLayout(direction, group);
}

/// Radio buttons; the id of each is its place.
QButtonGroup* AddChoice(QBoxLayout* box, CDVPropertyPage* page, const QStringList& texts, bool marksChanged) {
    auto* choice = new QButtonGroup(page);
    for (const QString& text : texts) {
        auto* button = new QRadioButton(text);
        choice->addButton(button, static_cast<int>(choice->buttons().size()));
        box->addWidget(button);
    }
    if (box->direction() == QBoxLayout::LeftToRight) {
        box->setSpacing(20);
        box->addStretch();
    }
    if (marksChanged) QObject::connect(choice, &QButtonGroup::idClicked, page, [page] { MarkSheetChanged(*page); });
    return choice;
}

}  // namespace

QCheckBox* SettingsPage::AddFlag(const FlagSetting& setting) {
    auto* box = new QCheckBox(setting.label);
    m_flags.push_back({box, &setting});
    if (setting.marksChanged) connect(box, &QCheckBox::clicked, this, [this] { MarkSheetChanged(*this); });
    return box;
}

QLineEdit* SettingsPage::AddText(const TextSetting& setting) {
    auto* edit = new QLineEdit;
    edit->setMinimumWidth(240);
    m_texts.push_back({edit, &setting});
    if (setting.marksChanged) connect(edit, &QLineEdit::textEdited, this, [this] { MarkSheetChanged(*this); });
    return edit;
}

void SettingsPage::OnInitDialog() {
    for (const auto& [box, setting] : m_flags) box->setChecked(setting->get());
    for (const auto& [edit, setting] : m_texts) {
        edit->setText(QString::fromStdString(setting->get()));
        edit->setCursorPosition(0);
    }
}

bool SettingsPage::ApplyPage() {
    bool stored = true;
    for (const auto& [box, setting] : m_flags) stored &= setting->set(box->isChecked());
    for (const auto& [edit, setting] : m_texts) stored &= setting->set(edit->text().toStdString());
    return stored;
}

CGeneralPreferencesDlg::CGeneralPreferencesDlg() : SettingsPage("Application::General") {
    auto* all = new QVBoxLayout(this);
    auto* file = AddGroup(all, "Default Settings ini file (settings common across multiple users)");
    QLineEdit* const path = AddText(kDefaultSettingsFile);
    path->setReadOnly(true);
    const std::string title = FilledText(531, 532);
    path->setAccessibleName(QString::fromStdString(title));
    QPushButton* const browse = BrowseButton(QString::fromStdString(title));
    file->addLayout(Row(path, browse));
    connect(browse, &QPushButton::clicked, this,
            [path, title] { ChooseFile(path, "Dravik Default Settings Ini File (*.ini) |*.ini;||", title); });

    auto* boxes = AddGroup(all, "Preferences");
    boxes->setSpacing(3);
    for (const FlagSetting& setting : kGeneralFlags) {
        QCheckBox* const box = AddFlag(setting);
        for (const auto& [label, tip] : kTips)
            if (setting.label == label) box->setToolTip(tip);
        boxes->addWidget(box);
    }

    auto* mail = new QFormLayout;
    AddGroup(all, "Email Notifications")->addLayout(mail);
    for (const TextSetting& setting : kMailTexts) {
        QLineEdit* const edit = AddText(setting);
        if (setting.get == kMailTexts[3].get) edit->setEchoMode(QLineEdit::Password);
        mail->addRow(setting.label, edit);
    }
    all->addStretch();
}

bool CGeneralPreferencesDlg::ApplyPage() {
    bool stored = SettingsPage::ApplyPage();
    for (const FlagSetting& setting : kUnseenFlags) stored &= setting.set(setting.get());
    return stored;
}

CLoggingPreferencesDlg::CLoggingPreferencesDlg() : SettingsPage("Application::Logging") {
    auto* all = new QVBoxLayout(this);
    auto* debug = AddGroup(all, "Logging - Changes may require an application restart");
    m_debug = AddFlag(kDebugMode);
    m_folder = new QLineEdit;
    m_folder->setAccessibleName("Debug Path");
    QPushButton* const browse = BrowseButton(ResText(533));
    browse->setText(">>");
    m_browse = browse;
    debug->addWidget(m_debug);
    debug->addLayout(Row(m_folder, browse));
    auto* jobs = AddGroup(all, "Job Logging");
    for (const FlagSetting& setting : kJobLogging) jobs->addWidget(AddFlag(setting));
    all->addStretch();
    connect(m_debug, &QCheckBox::clicked, this, [this] { ShowFolder(); });
    connect(browse, &QPushButton::clicked, this, [this] { ChooseFolder(m_folder, LoadResString(533)); });
}

void CLoggingPreferencesDlg::ShowFolder() {
    const bool on = m_debug->isChecked();
    m_folder->setEnabled(on);
    m_browse->setEnabled(on);
    m_folder->setText(on ? QString::fromStdString(kDebugPath.get()) : QString());
}

void CLoggingPreferencesDlg::OnInitDialog() {
    SettingsPage::OnInitDialog();
    ShowFolder();
}

bool CLoggingPreferencesDlg::ApplyPage() {
    const bool stored = SettingsPage::ApplyPage();
    const std::string folder = m_folder->text().toStdString();
    return (!m_debug->isChecked() || folder.empty() || kDebugPath.set(folder)) && stored;
}

CDefaultsJobPrefDlg::CDefaultsJobPrefDlg() : SettingsPage("Defaults::Job") {
    auto* all = new QVBoxLayout(this);
    m_units = AddChoice(AddGroup(all, "Measuring Units (requires application restart)", QBoxLayout::LeftToRight), this,
                        {"Inches", "mm"}, true);
    m_dateFormat = new QComboBox;
    m_dateFormat->addItems({"%m/%d/%y", "%d/%m/%y"});
    m_dateFormat->setAccessibleName("Date Format");
    const QDate today = QDate::currentDate();
    for (const auto& [row, format] : {std::pair{0, "MM/dd/yy"}, {1, "dd/MM/yy"}})
        m_dateFormat->setItemData(row, "Today: " + today.toString(format), Qt::ToolTipRole);
    const auto tell = [this] { m_dateFormat->setToolTip(m_dateFormat->currentData(Qt::ToolTipRole).toString()); };
    connect(m_dateFormat, &QComboBox::currentIndexChanged, this, tell);
    tell();
    AddGroup(all, "Date Format")->addWidget(m_dateFormat, 0, Qt::AlignLeft);
    m_media = AddChoice(AddGroup(all, "Media", QBoxLayout::LeftToRight), this, {"Bond", "Vellum", "Film"}, true);
    QLineEdit* const pen = AddText(kDefaultPenFile);
    QPushButton* const browse = BrowseButton(ResText(530));
    auto* form = new QHBoxLayout;
    form->addWidget(FieldLabel(kDefaultPenFile.label, pen));
    form->addLayout(Row(pen, browse), 1);
    all->addLayout(form);
    all->addStretch();
    connect(browse, &QPushButton::clicked, this, [this, pen] {
        if (ChooseFile(pen, kPenSetFilter, LoadResString(530)))
            MarkSheetChanged(*this);
    });
}

void CDefaultsJobPrefDlg::OnInitDialog() {
    SettingsPage::OnInitDialog();
    const Settings settings;
    m_units->button(settings.GetUnits() == 1 ? 1 : 0)->setChecked(true);
    const int media = settings.GetDefaultMedia();
    m_media->button(media == 0 || media == 1 ? media : 2)->setChecked(true);
    const QString stored = QString::fromStdString(settings.GetDateFormat());
    // A text that none begins with takes the first; so does an empty one.
    m_dateFormat->setCurrentIndex(
        stored.isEmpty() ? 0 : std::max(0, m_dateFormat->findText(stored, Qt::MatchStartsWith)));
}

bool CDefaultsJobPrefDlg::ApplyPage() {
    const Settings settings;
    bool stored = settings.SetDateFormat(m_dateFormat->currentText().toStdString());
    stored &= settings.SetUnits(m_units->checkedId() == 1 ? 1 : 2);
    stored &= settings.SetDefaultMedia(m_media->checkedId());
    return SettingsPage::ApplyPage() && stored;
}

CDefaultPathsPrefDlg::CDefaultPathsPrefDlg() : SettingsPage("Defaults::Paths") {
    auto* all = new QVBoxLayout(this);
    auto* grid = new QGridLayout;
    all->addLayout(grid);
    all->addStretch();
    int row = 0;
    for (const PathRow& path : kPaths) {
        QLineEdit* edit;
        if (path.setting.get == kDebugPath.get) {
            // Also on the Logging page: stored only when it was changed here.
            edit = m_debug = new QLineEdit;
            connect(edit, &QLineEdit::textEdited, this, [this] { MarkSheetChanged(*this); });
        } else {
            edit = AddText(path.setting);
        }
        const std::string title =
            path.whichPath == 0 ? LoadResString(kTextSelectPenPath) : FilledText(kTextSelectPath, path.whichPath);
        QPushButton* const browse = BrowseButton(QString::fromStdString(title));
        grid->addWidget(FieldLabel(path.setting.label, edit), row, 0);
        grid->addWidget(edit, row, 1);
        grid->addWidget(browse, row++, 2);
        connect(browse, &QPushButton::clicked, this, [this, edit, title] {
            if (!ChooseFolder(edit, title)) return;
            edit->setModified(true);
            MarkSheetChanged(*this);
        });
    }
}

void CDefaultPathsPrefDlg::OnInitDialog() {
    SettingsPage::OnInitDialog();
    m_debug->setText(QString::fromStdString(kDebugPath.get()));
}

bool CDefaultPathsPrefDlg::ApplyPage() {
    const bool stored = SettingsPage::ApplyPage();
    if (!m_debug->isModified()) return stored;
    if (!kDebugPath.set(m_debug->text().toStdString())) return false;
    m_debug->setModified(false);
    return stored;
}

CFileProcessingPreferencesDlg::CFileProcessingPreferencesDlg() : SettingsPage("File Processing...") {
    auto* all = new QVBoxLayout(this);
    auto* postscript = AddGroup(all, "Postscript/PDF Processing");
    m_engine = AddChoice(postscript, this,
                         {"Use Built-in PDF Engine", "Use Commandline application(third-party processing application)"},
                         false);
    QLineEdit* const command = AddText(kPsCommand);
    QPushButton* const browse = BrowseButton(kPsCommand.label);
    browse->setText(">>");
    postscript->addWidget(FieldLabel(kPsCommand.label, command));
    postscript->addLayout(Row(command, browse));
    connect(browse, &QPushButton::clicked, this, [command] { ChooseFile(command, "", kPsCommand.label); });

    AddGroup(all, "DWF Settings (auto identify page size when adding to list)")->addWidget(AddFlag(kDwfPaper));
    auto* files = AddGroup(all, "File Processing");
    files->addWidget(AddFlag(kColorRender));
    auto* note = new QLabel(
        "(Note:* this process may result in longer processing times and take considerable amount of memory)");
    note->setWordWrap(true);
    files->addWidget(note);
    m_scaling =
        AddChoice(AddGroup(all, "Default Raster Scaling(Reduction) Quality Optimized for ", QBoxLayout::LeftToRight),
                  this, {"Lines", "Photos && Screens"}, false);
    AddGroup(all, "Retain color information for DWF, PDF, PLT files when ripping")->addWidget(AddFlag(kRetainColor));
    AddGroup(all, "PDF")->addWidget(AddFlag(kBookmarks));
    all->addStretch();
}

void CFileProcessingPreferencesDlg::OnInitDialog() {
    SettingsPage::OnInitDialog();
    m_engine->button(Settings().GetPdfEngineOption() == 1 ? 1 : 0)->setChecked(true);
    m_scaling->button(Settings().GetRasterScalingOption() == 1 ? 1 : 0)->setChecked(true);
}

bool CFileProcessingPreferencesDlg::ApplyPage() {
    bool stored = SettingsPage::ApplyPage();
    stored &= Settings().SetRasterScalingOption(m_scaling->checkedId());
    stored &= Settings().SetPdfEngineOption(m_engine->checkedId());
    return stored;
}

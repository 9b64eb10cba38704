/*
 * Builds the five pages of the Preferences dialog and carries values between their controls and
 * the stored settings. Constant tables pair a caption with functions that read and write one
 * setting; the page constructors turn those rows into widgets and bind widget and row by pointer.
 * OnInitDialog fills the widgets and remembers what was shown, then ApplyPage compares the shown,
 * the entered and the currently stored value to decide what to write. Captions of refused settings
 * collect in m_refused, from which Failure makes its text. The folder field of the logging page
 * stays outside this scheme and is handled by that page.
 */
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
#include <algorithm>
#include <string_view>
#include <type_traits>

#include "core/operator.h"
#include "core/settings.h"
#include "core/strings.h"
#include "platform/paths.h"
#include "platform/rights.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/file_choosers.h"
#include "windows/controls/preferences_sheet.h"

// Plain function pointers let whole tables be constexpr. The pages keep pointers to these rows, so
// a row has to live as long as the program does.
struct FlagSetting {
    const char* label;
    bool marksChanged;  // a click enables Apply
    bool (*get)();
    bool (*set)(bool);
};

/// By the place of the choice.
struct ChoiceSetting {
    const char* label;
    // Gives the place, counted from 0, of the button or list row to select; set takes such a place
    // back. Translating it to the stored number or text happens inside these two functions.
    int (*get)();
    bool (*set)(int);
};

struct TextSetting {
    const char* label;
    // Covers typing only: text that a browse button puts into the field needs its own call of
    // MarkSheetChanged.
    bool marksChanged;
    std::string (*get)();
    bool (*set)(const std::string&);
};

namespace {

using Settings = CSettingsManager;

// Makes a row from a getter and a setter of the settings class. The lambdas capture nothing, so
// they convert to the function pointers of FlagSetting, and each call works on a fresh Settings
// object. The getter's return type decides what the setter is handed: with an int getter a ticked
// box is passed on as 1 and an empty one as 0, and any stored number but 0 reads as ticked.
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

// The captions double as keys: kTips finds its box by the exact text, so a caption changed here
// has to be changed there as well, or the box silently loses its tip.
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
constexpr struct {
    std::string_view label;
    const char* tip;
    // False greys the box out. It stays bound all the same, so its stored value is still written
    // back with the page.
    bool isChoice = true;
} kTips[] = {
    {"One Click Control", "A new zoom changes the paper with the drawing, as it does with the Ctrl key held"},
    {"Unattended Mode", "Questions answer themselves when their time is up, so that the work goes on"},
    {"Hide Thirdparty Commandline Windows", "They have no windows on this system", false},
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
    Text<&Settings::GetDefaultSettingsFilePath, &Settings::SetDefaultSettingsFilePath>("Default Settings ini file");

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

// Has a name of its own because three places share it: the row in kPaths, the logging page and the
// comparison in MayReplace.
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

// The places are not the stored numbers: Inches is place 0 and stored as 2, mm is place 1 and
// stored as 1. Any stored number other than 1 shows as Inches.
constexpr ChoiceSetting kUnits = {"Measuring Units", [] { return Settings().GetUnits() == 1 ? 1 : 0; },
                                  [](int place) { return Settings().SetUnits(place == 1 ? 1 : 2); }};
constexpr ChoiceSetting kMedia = {"Media",
                                  [] {
                                      // Numbers outside 0 and 1 all count as the third button, so
                                      // a stored 7 selects Film and is written back as 2.
                                      const int media = Settings().GetDefaultMedia();
                                      return media == 0 || media == 1 ? media : 2;
                                  },
                                  [](int place) { return Settings().SetDefaultMedia(place); }};
constexpr const char* kDateFormats[] = {"%m/%d/%y", "%d/%m/%y"};
constexpr ChoiceSetting kDateFormat = {
    "Date Format",
    [] {
        // A stored beginning of the second format is enough to select it: "%d/%m" gives place 1,
        // while "%m/%d/%y" gives 0. The test for empty is needed because every text starts with
        // the empty one, which would make a missing setting select the second format.
        const std::string stored = Settings().GetDateFormat();
        return !stored.empty() && std::string_view(kDateFormats[1]).starts_with(stored) ? 1 : 0;
    },
    [](int place) { return Settings().SetDateFormat(kDateFormats[place]); }};
// Here and for the scaling the place is itself the stored number. Anything but 1 reads as place 0,
// so a stored 5 selects the first button.
constexpr ChoiceSetting kPdfEngine = {"PDF Processing", [] { return Settings().GetPdfEngineOption() == 1 ? 1 : 0; },
                                      [](int place) { return Settings().SetPdfEngineOption(place); }};
constexpr ChoiceSetting kScaling = {"Raster Scaling", [] { return Settings().GetRasterScalingOption() == 1 ? 1 : 0; },
                                    [](int place) { return Settings().SetRasterScalingOption(place); }};

// The overloads of Show and Entered let ShowAll and StoreAll treat the four kinds of control
// alike. Setting a value from code emits neither clicked, textEdited nor idClicked, so filling a
// page does not mark the sheet as changed.
void Show(QCheckBox& box, bool on) { box.setChecked(on); }
void Show(QLineEdit& edit, const std::string& text) {
    edit.setText(QString::fromStdString(text));
    // Otherwise a path longer than the field would show its end instead of its beginning.
    edit.setCursorPosition(0);
}
// The place has to be an id given by AddChoice, since button() returns null for others. That is
// why the getters of the choices fold unexpected stored numbers into a valid place.
void Show(QButtonGroup& choice, int place) { choice.button(place)->setChecked(true); }
void Show(QComboBox& list, int place) { list.setCurrentIndex(place); }
bool Entered(const QCheckBox& box) { return box.isChecked(); }
std::string Entered(const QLineEdit& edit) { return edit.text().toStdString(); }
int Entered(const QButtonGroup& choice) { return choice.checkedId(); }
int Entered(const QComboBox& list) { return list.currentIndex(); }

// Asked when the operator and someone else both changed a setting. For the debug path the other
// change is normally that of the logging page a moment earlier, in the same run through the pages,
// so a question would puzzle the operator; the entry of the paths page then wins.
bool MayReplace(const std::string& label) {
    if (label == kDebugPath.label) return true;  // the page "Logging" has this path, too, and stores it first
    return AskOperator(kBoxYesNo | kBoxWarning | kBoxDefault2,
                       "\"" + label + "\" was changed elsewhere meanwhile.\nDo you want to replace it?") == kAnswerYes;
}

template <class Controls>
void ShowAll(Controls& controls) {
    // The assignment inside the call keeps the very value that is displayed, which StoreAll later
    // needs to tell an edit from an untouched control.
    for (auto& bound : controls) Show(*bound.control, bound.shown = bound.setting->get());
}

/// What the operator left as it was is written as it is stored now, so that every value exists afterwards and a
/// colleague's change stays. Who may not write it need not know. What else could not be written is named.
template <class Controls>
void StoreAll(Controls& controls, std::string& refused) {
    for (auto& bound : controls) {
        // Read again now, because the store may have changed since the page was filled.
        const auto stored = bound.setting->get();
        auto value = Entered(*bound.control);
        // With A shown: entering nothing new while B is stored keeps B. Entering C while A is
        // still stored writes C without a question. Entering C while B is stored asks, and a
        // refusal keeps B. Entering B while B is stored asks nothing, as both sides agree.
        // MayReplace stands last so that the question appears only in the one case that needs it.
        const bool isKept =
            value == bound.shown || (stored != bound.shown && stored != value && !MayReplace(bound.setting->label));
        if (isKept) value = stored;
        // Touches the control only when a kept value differs from what it displays, so that an
        // unchanged text field keeps its cursor position.
        if (value != Entered(*bound.control)) Show(*bound.control, value);
        // set has to stand first: with the operands swapped, a kept value would never be written.
        // After a refusal of a real change, shown keeps the old value, so the next Apply sees the
        // entry as an edit again and retries it.
        if (bound.setting->set(value) || isKept) bound.shown = value;
        else refused += std::string("\n") + bound.setting->label;
    }
}

std::string FilledText(int formatId, int textId) {
    // Puts the second text into the "%s" of the first, which is how the titles of the choosers are
    // composed.
    return ResText(formatId).replace("%s", ResText(textId)).toStdString();
}

QString FolderOf(const QLineEdit* edit) {
    const QString path = edit->text();
    // An empty field gives an empty folder instead of one derived from an empty path; a relative
    // path is completed with the current directory.
    return path.isEmpty() ? path : QFileInfo(path).absolutePath();
}

/// The chosen file goes into the field; false when none was chosen.
bool ChooseFile(QLineEdit* edit, const char* filter, const std::string& title) {
    std::vector<std::string> files;
    if (!ShowOpenFilesDialog(filter, title, edit->window(), files, FolderOf(edit).toStdString(), false, true) ||
        files.empty())
        return false;
    // setText does not emit textEdited, so the caller has to mark the sheet as changed where that
    // is wanted. The return value tells it whether there is anything to mark.
    edit->setText(QString::fromStdString(files[0]));
    return true;
}

bool ChooseFolder(QLineEdit* edit, const std::string& title) {
    std::string folder;
    // On cancel the field keeps its text. The current text is handed over as the folder to begin
    // with.
    if (!BrowseForFolder(folder, title, edit->window(), edit->text().toStdString())) return false;
    edit->setText(QString::fromStdString(folder));
    return true;
}

QHBoxLayout* Row(QWidget* field, QWidget* button) {
    auto* row = new QHBoxLayout;
    // The stretch of 1 gives all spare width to the field, so the button keeps its own size.
    row->addWidget(field, 1);
    row->addWidget(button);
    return row;
}

QBoxLayout* AddGroup(QLayout* page, const QString& title, QBoxLayout::Direction direction = QBoxLayout::TopToBottom) {
    auto* group = new QGroupBox(title);
    page->addWidget(group);
    // Giving the group as parent installs the layout on it, so widgets added to the result become
    // children of the group.
    return new QBoxLayout(direction, group);
}

}  // namespace

QCheckBox* SettingsPage::AddFlag(const FlagSetting& setting) {
    auto* box = new QCheckBox(setting.label);
    // Keeps the address of the setting, not a copy. Callers therefore pass constants of this file
    // and loop over the tables by reference; a row copied into a loop variable would leave a
    // dangling pointer here.
    m_flags.push_back({box, &setting});
    // clicked comes from the operator alone, whereas toggled would also fire when OnInitDialog
    // fills the box.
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

// The caller fills the list itself, with its rows in the order of the places that the setting
// uses.
void SettingsPage::AddList(QComboBox* list, const ChoiceSetting& setting) { m_lists.push_back({list, &setting}); }

void SettingsPage::AddChoice(QBoxLayout* box, const ChoiceSetting& setting, const QStringList& texts,
                             bool marksChanged) {
    auto* choice = new QButtonGroup(this);
    for (const QString& text : texts) {
        auto* button = new QRadioButton(text);
        // The number of buttons so far becomes the id, so ids follow the order of the texts: Bond
        // gets 0, Vellum 1 and Film 2. Show and Entered rely on the id being the place.
        choice->addButton(button, static_cast<int>(choice->buttons().size()));
        box->addWidget(button);
    }
    if (box->direction() == QBoxLayout::LeftToRight) {
        box->setSpacing(20);
        // The stretch at the end keeps the buttons together on the left.
        box->addStretch();
    }
    if (marksChanged) connect(choice, &QButtonGroup::idClicked, this, [this] { MarkSheetChanged(*this); });
    m_choices.push_back({choice, &setting});
}

void SettingsPage::OnInitDialog() {
    ShowAll(m_flags);
    ShowAll(m_texts);
    ShowAll(m_choices);
    ShowAll(m_lists);
}

bool SettingsPage::ApplyPage() {
    // Names from an earlier Apply must not be reported again. All four groups are then stored even
    // when one refuses something, so a single refusal does not hold back the other settings.
    m_refused.clear();
    StoreAll(m_flags, m_refused);
    StoreAll(m_texts, m_refused);
    StoreAll(m_choices, m_refused);
    StoreAll(m_lists, m_refused);
    return m_refused.empty();
}

QString SettingsPage::Failure() const {
    // The missing right is looked up only after a refusal. Each name in m_refused already begins
    // with a line break, so the explanation merely needs one of its own in front.
    const std::string right = m_refused.empty() ? "" : MissingRight(SiteFolder());
    return QString::fromStdString(m_refused + (right.empty() ? "" : "\n" + right));
}

CGeneralPreferencesDlg::CGeneralPreferencesDlg() : SettingsPage("Application::General") {
    auto* all = new QVBoxLayout(this);
    auto* file = AddGroup(all, "Default Settings ini file (settings common across multiple users)");
    QLineEdit* const path = AddText(kDefaultSettingsFile);
    // The path can be changed through the browse button only.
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
        // Compares the characters, not the pointers, because one side is a string_view.
        for (const auto& [label, tip, isChoice] : kTips)
            if (setting.label == label) box->setToolTip(tip), box->setEnabled(isChoice);
        boxes->addWidget(box);
    }

    auto* mail = new QFormLayout;
    AddGroup(all, "Email Notifications")->addLayout(mail);
    for (const TextSetting& setting : kMailTexts) {
        QLineEdit* const edit = AddText(setting);
        // Index 3 is the password row, recognised by its getter. If rows of kMailTexts are moved
        // or inserted before it, this index has to follow, or the password would be readable on
        // the screen.
        if (setting.get == kMailTexts[3].get) edit->setEchoMode(QLineEdit::Password);
        mail->addRow(setting.label, edit);
    }
    all->addStretch();
}

bool CGeneralPreferencesDlg::ApplyPage() {
    // Writing back what was just read changes no choice but makes the value exist. The results are
    // dropped, so these settings never appear among the refused ones.
    for (const FlagSetting& setting : kUnseenFlags) setting.set(setting.get());  // who may not write it need not know
    return SettingsPage::ApplyPage();
}

CLoggingPreferencesDlg::CLoggingPreferencesDlg() : SettingsPage("Application::Logging") {
    auto* all = new QVBoxLayout(this);
    auto* debug = AddGroup(all, "Logging - Changes may require an application restart");
    m_debug = AddFlag(kDebugMode);
    // Made directly and not with AddText, because its content depends on the box above: StoreAll
    // would take the field emptied by an unticked box for an edit and store an empty path.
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
    // Uses clicked, so only the operator triggers it; OnInitDialog and ApplyPage call ShowFolder
    // themselves after they may have changed the box.
    connect(m_debug, &QCheckBox::clicked, this, [this] { ShowFolder(); });
    connect(browse, &QPushButton::clicked, this, [this] { ChooseFolder(m_folder, LoadResString(533)); });
}

// Brings field and button in line with the box. Unticking empties the field but leaves the stored
// path alone; ticking again reads that path anew, so text typed before and not applied is lost.
void CLoggingPreferencesDlg::ShowFolder() {
    const bool on = m_debug->isChecked();
    m_folder->setEnabled(on);
    m_browse->setEnabled(on);
    m_shownFolder = on ? kDebugPath.get() : std::string();
    m_folder->setText(QString::fromStdString(m_shownFolder));
}

void CLoggingPreferencesDlg::OnInitDialog() {
    // Has to come first, since ShowFolder reads the box that this call fills.
    SettingsPage::OnInitDialog();
    ShowFolder();
}

bool CLoggingPreferencesDlg::ApplyPage() {
    bool stored = SettingsPage::ApplyPage();
    // Taken before ShowFolder below overwrites the field.
    const std::string folder = m_folder->text().toStdString();  // empty when the box isn't ticked
    // An emptied field is not stored; ShowFolder then brings the old path back. The &= keeps a
    // failure of the base class while the folder is still attempted.
    if (!folder.empty() && folder != m_shownFolder) stored &= kDebugPath.set(folder);
    ShowFolder();
    return stored;
}

CDefaultsJobPrefDlg::CDefaultsJobPrefDlg() : SettingsPage("Defaults::Job") {
    auto* all = new QVBoxLayout(this);
    AddChoice(AddGroup(all, "Measuring Units (requires application restart)", QBoxLayout::LeftToRight), kUnits,
              {"Inches", "mm"}, true);
    auto* dateFormat = new QComboBox;
    for (const char* format : kDateFormats) dateFormat->addItem(format);
    const QDate today = QDate::currentDate();
    // The rows follow kDateFormats, but in the notation of QDate. A format added there needs its
    // counterpart here, at the same row.
    for (const auto& [row, format] : {std::pair{0, "MM/dd/yy"}, {1, "dd/MM/yy"}})
        dateFormat->setItemData(row, "Today: " + today.toString(format), Qt::ToolTipRole);
    // The tips of the rows show only in the opened list, so the tip of the selected row is copied
    // to the closed control.
    const auto tell = [dateFormat] {
        dateFormat->setToolTip(dateFormat->currentData(Qt::ToolTipRole).toString());
    };
    connect(dateFormat, &QComboBox::currentIndexChanged, this, tell);
    // The first row became current while the list was filled, before the signal was connected.
    tell();
    dateFormat->setAccessibleName(kDateFormat.label);
    AddList(dateFormat, kDateFormat);
    AddGroup(all, kDateFormat.label)->addWidget(dateFormat, 0, Qt::AlignLeft);
    AddChoice(AddGroup(all, "Media", QBoxLayout::LeftToRight), kMedia, {"Bond", "Vellum", "Film"}, true);
    QLineEdit* const pen = AddText(kDefaultPenFile);
    QPushButton* const browse = BrowseButton(ResText(530));
    auto* form = new QHBoxLayout;
    form->addWidget(FieldLabel(kDefaultPenFile.label, pen));
    form->addLayout(Row(pen, browse), 1);
    all->addLayout(form);
    all->addStretch();
    // The dialog puts the text in from code, which emits no textEdited, so a chosen file is
    // reported to the sheet here.
    connect(browse, &QPushButton::clicked, this, [this, pen] {
        if (ChooseFile(pen, kPenSetFilter, LoadResString(530)))
            MarkSheetChanged(*this);
    });
}

CDefaultPathsPrefDlg::CDefaultPathsPrefDlg() : SettingsPage("Defaults::Paths") {
    auto* all = new QVBoxLayout(this);
    auto* grid = new QGridLayout;
    all->addLayout(grid);
    all->addStretch();
    int row = 0;
    for (const PathRow& path : kPaths) {
        QLineEdit* const edit = AddText(path.setting);
        // The pen path has a complete title of its own; the others fill the name of their path
        // into a shared text.
        const std::string title =
            path.whichPath == 0 ? LoadResString(kTextSelectPenPath) : FilledText(kTextSelectPath, path.whichPath);
        QPushButton* const browse = BrowseButton(QString::fromStdString(title));
        grid->addWidget(FieldLabel(path.setting.label, edit), row, 0);
        grid->addWidget(edit, row, 1);
        // The row number advances only with the last of the three cells, which keeps label, field
        // and button on one line.
        grid->addWidget(browse, row++, 2);
        connect(browse, &QPushButton::clicked, this, [this, edit, title] {
            if (ChooseFolder(edit, title)) MarkSheetChanged(*this);
        });
    }
}

CFileProcessingPreferencesDlg::CFileProcessingPreferencesDlg() : SettingsPage("File Processing...") {
    auto* all = new QVBoxLayout(this);
    auto* postscript = AddGroup(all, "Postscript/PDF Processing");
    // The order of the texts fixes the stored number: built-in is 0, the command line application
    // 1.
    AddChoice(postscript, kPdfEngine,
              {"Use Built-in PDF Engine", "Use Commandline application(third-party processing application)"}, false);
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
    AddChoice(AddGroup(all, "Default Raster Scaling(Reduction) Quality Optimized for ", QBoxLayout::LeftToRight),
              kScaling, {"Lines", "Photos && Screens"}, false);
    AddGroup(all, "Retain color information for DWF, PDF, PLT files when ripping")->addWidget(AddFlag(kRetainColor));
    AddGroup(all, "PDF")->addWidget(AddFlag(kBookmarks));
    all->addStretch();
}

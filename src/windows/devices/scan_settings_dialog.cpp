/*
 * Asks for the settings of a scan and turns them into a request. Fill proposes values from the
 * last scan, overridden by the preset from the program's start, and ReadCounter appends the next
 * folder number once a background thread has read it. ScanFolder takes that number off again, and
 * what it leaves tells MakeScanFolder whether to claim a numbered sub-folder. When accepted, the
 * dialog checks the fields, makes the folder, completes the request and stores the settings for
 * next time.
 */
#include "windows/devices/scan_settings_dialog.h"

#include <unistd.h>

#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPointer>
#include <QPushButton>
#include <QSpinBox>
#include <thread>

#include "core/name_patterns.h"
#include "core/settings.h"
#include "core/strings.h"
#include "devices/device_manager.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/file_choosers.h"
#include "windows/controls/frame_parts.h"
#include "windows/devices/device_list.h"
#include "windows/devices/scan_counter.h"

namespace {

constexpr int kTextBadFolder = 349, kTextBadPrefix = 350, kTextBadScanner = 351, kTextNoKind = 352, kTextNoPort = 353,
              kTextSelectFolder = 354;
constexpr int kECopyPort = 8040, kRowePort = 8889;
constexpr char kTwainName[] = "Twain";

// eCopy has no preset name, so the command line can't select it.
constexpr struct {
    const char* name;
    int kind;
    const char* preset;  // what the command line calls it
} kScanners[] = {{"Oce TDS Scanner", kScannerOce, "OCE"},      {"ROZ Scanner", kScannerRoz, "ROZ"},
                 {"Twain Scanner", kScannerTwain, "TWAIN"},    {"Xerox FTP Scanning", kScannerFtp, "XEROX"},
                 {"ROWE Scanner", kScannerRowe, "ROWE"},       {"eCopy Scanner", kScannerECopy, nullptr}};

// "Default" adds no extension to the file pattern; the preview of the first file shows a
// placeholder for it.
constexpr struct {
    const char *name, *extension;
} kFormats[] = {{"Default", ""}, {"TIF", ".tif"}, {"PDF", ".pdf"}, {"CALS", ".cal"}};

// Proposes a scanner kind for a device; printer types without a case of their own get Twain.
int KindOfFamily(int printerType) {
    switch (printerType) {
        case kPrinterOce: return kScannerOce;
        case kPrinterRoz: return kScannerRoz;
        case kPrinterXerox: return kScannerFtp;
        default: return kScannerTwain;
    }
}

QString Text(const std::string& text) { return QString::fromStdString(text); }
std::string Entered(const QLineEdit* edit) { return edit->text().trimmed().toStdString(); }

QSpinBox* Number(int most, int value) {
    auto* box = new QSpinBox;
    box->setRange(0, most);
    box->setValue(value);
    return box;
}

}  // namespace

CScanSettingsDlg::CScanSettingsDlg(ApplicationServices& services, QWidget* parent)
    : QDialog(parent), m_services(services) {
    setWindowTitle("Scan Settings");
    m_location = new QLineEdit;
    m_prefix = new QLineEdit("SCAN####");
    m_extension = new QComboBox;
    for (const auto& format : kFormats) m_extension->addItem(format.name);
    m_startIndex = Number(99999999, m_request.startIndex);
    m_firstFile = new QLineEdit;
    m_firstFile->setReadOnly(true);
    m_firstFile->setFrame(false);
    m_firstFile->setStyleSheet("background: transparent");
    // Leaves the field out of the Tab order, while a click still lets its text be selected and
    // copied.
    m_firstFile->setFocusPolicy(Qt::ClickFocus);
    auto* hint = new QLabel(
        "Use '#' for specifying scan sequence\nFor example, SCAN###.tif will produce images starting with SCAN001.tif");
    m_description = new QLineEdit;
    m_kind = new QComboBox;
    for (const auto& scanner : kScanners) m_kind->addItem(scanner.name, scanner.kind);
    m_scanner = new QLineEdit;
    m_port = Number(65535, m_request.port);
    m_force = new QCheckBox("Force Scan Session");
    m_delete = new QCheckBox("Delete files from controller after downloading");
    m_preview = new QCheckBox("Enable Preview");
    m_color = new QCheckBox("Scan in Color");
    auto* browse = BrowseButton("Select scan location folder");
    m_pickDevice = BrowseButton("Select a device");

    auto* files = new QGroupBox("Scan file settings");
    auto* first = new QGridLayout(files);
    first->addWidget(FieldLabel("Location", m_location), 0, 0);
    first->addWidget(m_location, 0, 1, 1, 3);
    first->addWidget(browse, 0, 4);
    first->addWidget(FieldLabel("File Prefix", m_prefix), 1, 0);
    first->addWidget(m_prefix, 1, 1);
    first->addWidget(FieldLabel("Extension", m_extension), 1, 2);
    first->addWidget(m_extension, 1, 3);
    first->addWidget(FieldLabel("Start Index", m_startIndex), 2, 0);
    first->addWidget(m_startIndex, 2, 1);
    first->addWidget(new QLabel("First File"), 3, 0);
    first->addWidget(m_firstFile, 3, 1, 1, 4);
    first->addWidget(hint, 4, 1, 1, 4);
    first->setColumnStretch(1, 1);
    auto* scanner = new QGroupBox("Scanner Settings");
    auto* second = new QGridLayout(scanner);
    second->addWidget(FieldLabel("Scan Using", m_kind), 0, 0);
    second->addWidget(m_kind, 0, 1, 1, 3);
    second->addWidget(FieldLabel("Scanner Name/IP", m_scanner), 1, 0);
    second->addWidget(m_scanner, 1, 1);
    second->addWidget(m_pickDevice, 1, 2);
    second->addWidget(FieldLabel("Port", m_port), 2, 0);
    second->addWidget(m_port, 2, 1, Qt::AlignLeft);
    second->addWidget(FieldLabel("Description", m_description), 3, 0);
    second->addWidget(m_description, 3, 1, 1, 3);
    int row = 4;
    for (QCheckBox* box : {m_color, m_preview, m_force, m_delete}) second->addWidget(box, row++, 1, 1, 3);
    second->setColumnStretch(1, 1);
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    m_scan = buttons->button(QDialogButtonBox::Ok);
    m_scan->setText("Scan");
    auto* all = new QVBoxLayout(this);
    all->addWidget(files);
    all->addWidget(scanner);
    all->addWidget(buttons);
    all->setSizeConstraint(QLayout::SetMinimumSize);
    m_location->setMinimumWidth(380);
    GiveMnemonics(*this);

    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(browse, &QPushButton::clicked, this, [this] { Browse(); });
    connect(m_pickDevice, &QPushButton::clicked, this, [this] { PickDevice(); });
    // textEdited fires for typing but not for setText. Someone who enters another folder while a
    // slow one is being read can thus scan at once, without waiting for the counter.
    connect(m_location, &QLineEdit::textEdited, m_scan, [this] { m_scan->setEnabled(true); });
    // Runs before the change signals below are connected, so half-filled fields trigger nothing.
    // OnKindChanged and ShowFirstFile are then called once by hand to bring the rest into line.
    Fill();
    for (QLineEdit* edit : {m_location, m_prefix})
        connect(edit, &QLineEdit::textChanged, this, [this] { ShowFirstFile(); });
    connect(m_startIndex, &QSpinBox::valueChanged, this, [this] { ShowFirstFile(); });
    connect(m_extension, &QComboBox::currentIndexChanged, this, [this] { ShowFirstFile(); });
    connect(m_kind, &QComboBox::currentIndexChanged, this, [this] { OnKindChanged(); });
    OnKindChanged();
    ShowFirstFile();
    m_scanner->setFocus();
}

void CScanSettingsDlg::Fill() {
    const CSettingsManager settings;
    std::string folder = settings.GetLastScanPath();
    if (folder.empty()) folder = settings.GetScanPath();
    const std::optional<ScanPreset>& preset = m_services.scanPreset;
    // The preset's folder wins over the last one used, which wins over the general scan path.
    if (preset && !preset->folder.empty()) folder = preset->folder;
    folder = ToNativePath(folder);
    m_location->setText(Text(folder));
    ReadCounter(folder);
    // The kind is set up to three times, and the later one wins: the last source here, then the
    // type of the named device, then the preset.
    if (const std::string kind = settings.GetLastScannerSource(); IsNumeric(kind)) ChooseKind(ToInt(kind));
    m_scanner->setText(Text(preset && !preset->device.empty() ? preset->device : settings.GetLastScannerAddress()));
    if (const std::string pattern = settings.GetLastScanFilePattern(); !pattern.empty())
        m_prefix->setText(Text(pattern));
    ChooseKindOf(Entered(m_scanner));
    m_preview->setChecked(settings.GetEnableScanPreview());
    m_color->setChecked(true);
    if (preset) TakePreset();
}

/// The folder may lie on a share that doesn't answer: the operator then enters another one.
void CScanSettingsDlg::ReadCounter(const std::string& folder) {
    if (folder.empty()) return;
    // Stays off until the counter is there, as a scan started earlier would go into the folder
    // itself and not a numbered one.
    m_scan->setEnabled(false);
    std::thread([dialog = QPointer(this), folder] {
        PostToUi([dialog, folder, counter = ReadScanCounter(folder)] {
            // A late answer is dropped if the dialog has closed or the location has changed since;
            // it would overwrite what the operator entered.
            if (!dialog || Entered(dialog->m_location) != folder) return;
            dialog->m_counter = counter;
            // "/scans" with counter "00000042" becomes "/scans/00000042". An empty counter means
            // that the folder can't keep count, and scanning is allowed there without a number.
            dialog->m_location->setText(Text(JoinPath({folder, counter})));
            dialog->m_scan->setEnabled(true);
        });
    }).detach();
}

// Needs a preset: the caller tests for one.
void CScanSettingsDlg::TakePreset() {
    const ScanPreset& preset = *m_services.scanPreset;
    if (preset.format != "Default") {
        const int format = m_extension->findText(Text(preset.format), Qt::MatchFixedString);
        // An unknown format leaves "Default" chosen.
        if (format >= 0) m_extension->setCurrentIndex(format);
    }
    // Some start the program with the kind as the first of the two texts, others as the second.
    for (const auto& scanner : kScanners)
        if (scanner.preset && (SameNoCase(preset.scanner, scanner.preset) || SameNoCase(preset.value, scanner.preset)))
            ChooseKind(scanner.kind);
}

void CScanSettingsDlg::ChooseKind(int kind) {
    // A kind that isn't in the box leaves the present choice, so an outdated stored value does no
    // more than that.
    if (const int place = m_kind->findData(kind); place >= 0) m_kind->setCurrentIndex(place);
}

void CScanSettingsDlg::ChooseKindOf(const std::string& deviceName) {
    if (const DevicePtr device = m_services.devices.FindDeviceByName(deviceName))
        ChooseKind(KindOfFamily(device->PrinterType));
}

// Brings port, tick boxes and scanner name into line with the kind. The ports are set at each
// change of kind, so one entered for ROWE is lost when the operator switches away and back.
void CScanSettingsDlg::OnKindChanged() {
    const int kind = m_kind->currentData().toInt();
    m_pickDevice->setEnabled(kind != kScannerTwain && kind != kScannerECopy);
    m_port->setEnabled(kind == kScannerRowe);
    m_force->setEnabled(kind == kScannerECopy || kind == kScannerFtp || kind == kScannerRowe);
    if (kind == kScannerECopy) m_port->setValue(kECopyPort);
    if (kind == kScannerRowe) m_port->setValue(kRowePort);
    if (kind == kScannerTwain) {
        // Twain needs no address, so the field shows a fixed word and the address waits in
        // m_address. "plotter1" turns into "Twain" and comes back when another kind is chosen. The
        // test keeps the fixed word itself from being saved as an address.
        if (m_scanner->text() != kTwainName) m_address = m_scanner->text().toStdString();
        m_scanner->setText(kTwainName);
    } else if (m_scanner->text() == kTwainName) {
        m_scanner->setText(Text(m_address));
    }
}

// With nothing chosen the index is -1, and the first entry is used.
std::string CScanSettingsDlg::Extension() const { return kFormats[std::max(m_extension->currentIndex(), 0)].extension; }

// "/scans", "SCAN####", start index 1 and TIF show "/scans/SCAN0001.tif".
void CScanSettingsDlg::ShowFirstFile() {
    const std::string extension = Extension();
    m_firstFile->setText(
        Text(JoinPath({Entered(m_location), ExpandHashCounter(Entered(m_prefix), m_startIndex->value()) +
                                                (extension.empty() ? ".<extension>" : extension)})));
}

void CScanSettingsDlg::Browse() {
    std::string folder;
    if (!BrowseForFolder(folder, LoadResString(kTextSelectFolder), this, ScanFolder())) return;
    m_location->setText(Text(folder));
    // Needed here because setText doesn't fire textEdited, and the button may still be off from
    // ReadCounter.
    m_scan->setEnabled(true);
}

void CScanSettingsDlg::PickDevice() {
    const std::string name = ChooseDevice(m_services, this);
    if (name.empty()) return;
    m_scanner->setText(Text(name));
    // Runs after the name is set; if this changes the kind to Twain, OnKindChanged can keep the
    // name as the address.
    ChooseKindOf(name);
}

std::string CScanSettingsDlg::ScanFolder() const {
    std::string location = ToNativePath(Entered(m_location));
    while (location.size() > 1 && location.ends_with('/')) location.pop_back();
    // Takes off the digits but leaves the slash as a mark: "/scans/00000042" becomes "/scans/".
    // Slashes that the operator typed at the end are gone by now, so a final slash on a path
    // longer than "/" means that the counter was there.
    if (!m_counter.empty() && location.ends_with("/" + m_counter)) location.resize(location.size() - m_counter.size());
    return location;
}

// Goes on only when prefix, scanner and kind are given. The port counts just for eCopy, where 0 is
// refused.
bool CScanSettingsDlg::Check() {
    if (Entered(m_prefix).empty()) return Refuse(m_prefix, LoadResString(kTextBadPrefix));
    if (Entered(m_scanner).empty()) return Refuse(m_scanner, LoadResString(kTextBadScanner));
    if (m_kind->currentIndex() < 0) return Refuse(m_kind, LoadResString(kTextNoKind));
    if (m_kind->currentData().toInt() == kScannerECopy && m_port->value() == 0)
        return Refuse(m_port, LoadResString(kTextNoPort));
    return true;
}

/// Makes the folder of this scan, which begins after those that lie there. The window lives meanwhile.
bool CScanSettingsDlg::MakeScanFolder() {
    const std::string folder = ScanFolder(), pattern = Entered(m_prefix);
    int first = m_startIndex->value();
    const bool isCounted = folder.size() > 1 && folder.ends_with('/');  // the counter's level was taken off
    // Empty stands for failure: the worker fills it only after its checks have passed.
    m_request.folder.clear();
    // Events are still handled during the wait, so the fields are locked against changes and a
    // second accept.
    setEnabled(false);
    std::jthread worker([&] {
        // The path must be absolute, and the folder must exist or be makeable and let this user
        // write into it.
        if (!folder.starts_with('/') || !MakeFolder(folder) || access(folder.c_str(), W_OK | X_OK) != 0) return;
        const std::string number = isCounted ? ClaimScanFolder(folder, m_counter) : std::string();
        // The claimed number may be higher than the one shown. If 42 was taken meanwhile and 43
        // was free, 43 is noted and the next station is offered 44.
        if (isCounted && (number.empty() || !WriteScanCounter(folder, number))) return;
        m_request.folder = JoinPath({folder, number});
        // Existing files aren't overwritten: with SCAN0007 there and start index 1, the scan
        // begins at 8. A start index above that stays.
        first = std::max(first, HighestScan(m_request.folder, pattern) + 1);
    });
    // The worker uses this method's locals by reference, so the method must not go on before it
    // has ended. After the loop its results can be read.
    while (!JoinServingWindow(worker, std::chrono::hours(1))) {}
    setEnabled(true);
    // The request takes its start index from this field, so the raised number has to be put there.
    m_startIndex->setValue(first);
    return !m_request.folder.empty() || Refuse(m_location, LoadResString(kTextBadFolder));
}

void CScanSettingsDlg::accept() {
    // Does nothing while the counter is still being read. The folder is made last, so that a
    // refused field doesn't use up a number.
    if (!m_scan->isEnabled() || !Check() || !MakeScanFolder()) return;
    // The location still shows the parent with its counter, so this gives the parent folder. That
    // is what gets stored, and the next dialog starts from there and not inside this scan's
    // folder.
    const std::string folder = ScanFolder(), prefix = Entered(m_prefix);
    m_request.filePattern = prefix + Extension();
    m_request.startIndex = m_startIndex->value();
    m_request.description = Entered(m_description);
    m_request.scannerName = Entered(m_scanner);
    m_request.port = m_port->value();
    m_request.kind = m_kind->currentData().toInt();
    // A tick left from another kind doesn't count when the box is disabled for this one.
    m_request.forceSession = m_force->isEnabled() && m_force->isChecked();
    m_request.deleteAfterDownload = m_delete->isChecked();
    // 24 bits per pixel for color, 1 for black and white.
    m_request.bitsPerPixel = m_color->isChecked() ? 24 : 1;
    // Name and password come from the device list; an address typed in that isn't a known device
    // goes without them.
    if (const DevicePtr device = m_services.devices.FindDeviceByName(m_request.scannerName)) {
        m_request.userName = device->UserName;
        m_request.password = device->Pasword;
    }
    const CSettingsManager settings;
    settings.SetLastScanPath(folder);
    settings.SetLastScannerSource(std::to_string(m_request.kind));
    settings.SetLastScannerAddress(m_request.scannerName);
    settings.SetEnableScanPreview(m_preview->isChecked());
    // Stored without the extension, which would otherwise appear in the prefix field next time and
    // be added twice.
    settings.SetLastScanFilePattern(prefix);
    QDialog::accept();
}

std::optional<_tagScanRequest> AskScanSettings(ApplicationServices& services, QWidget* owner) {
    CScanSettingsDlg dialog(services, owner);
    if (dialog.exec() != QDialog::Accepted) return std::nullopt;
    // The request is returned by value, as the dialog ends with this function.
    return dialog.Request();
}

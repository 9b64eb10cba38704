/*
 * Builds the wizard page for how a device is reached: network address, Windows driver, account,
 * spool folder and flags. AddFlag and AddField tie each control to a member of CDeviceInfo, and
 * Load and Store walk those lists in opposite directions. The printer list is the exception: it is
 * filled from the spooler's picture by Load and then again by a timer, while the operator may be
 * choosing. Going back stores without checks; going on checks first.
 */
#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QIntValidator>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTimer>

#include "core/strings.h"
#include "platform/print/spooler.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/file_choosers.h"
#include "windows/devices/device_wizard_pages.h"

namespace {
constexpr int kTextSpoolFolder = 245, kTextNoAddress = 248, kTextNoPrinter = 249;
constexpr int kAskPrintersEvery = 300;  // milliseconds
}  // namespace

// Keeps a pointer to the member, not to a value, so Load and Store can apply it to the device at
// hand. A box made here is loaded and stored without further code.
QCheckBox* CDeviceConnectInfoPage::AddFlag(const char* text, bool CDeviceInfo::*field) {
    auto* box = new QCheckBox(text);
    m_flags.push_back({box, field});
    return box;
}

// The same for text members. The box or field has no parent yet; the layout it is put into gives
// it one.
QLineEdit* CDeviceConnectInfoPage::AddField(std::string CDeviceInfo::*field) {
    auto* edit = new QLineEdit;
    m_fields.push_back({edit, field});
    return edit;
}

CDeviceConnectInfoPage::CDeviceConnectInfoPage(CDVDeviceWiz& wizard) : DeviceWizardPage(wizard) {
    m_network = new QGroupBox("IP Address Details");
    m_network->setCheckable(true);
    m_address = AddField(&CDeviceInfo::IPAddress);
    auto* port = AddField(&CDeviceInfo::Port);
    // Restrains typing only: an empty port is still possible and is stored as empty.
    port->setValidator(new QIntValidator(1, 65535, port));
    port->setMaximumWidth(80);
    auto* network = new QGridLayout(m_network);
    network->addWidget(FieldLabel("IP Address", m_address), 0, 0);
    network->addWidget(m_address, 0, 1);
    network->addWidget(FieldLabel("Port", port), 0, 2);
    network->addWidget(port, 0, 3);
    network->addWidget(AddFlag("Device has a controller", &CDeviceInfo::IsController), 1, 1);
    network->addWidget(AddFlag("Use LPR", &CDeviceInfo::UseLPR), 1, 2, 1, 2);
    network->addWidget(AddFlag("Use SNMP monitoring", &CDeviceInfo::UseSNMPMonitoring), 2, 1);
    network->setColumnStretch(1, 1);

    m_useDriver = AddFlag("Use Windows driver", &CDeviceInfo::UseWindowsDriver);
    m_printers = new QComboBox;
    m_printers->setAccessibleName("Windows driver");
    // Matches the unticked box above. The toggled signal comes only with a change, so for a device
    // without the driver nothing else would disable the list.
    m_printers->setEnabled(false);
    auto* user = AddField(&CDeviceInfo::UserName);
    auto* password = AddField(&CDeviceInfo::Pasword);
    password->setEchoMode(QLineEdit::Password);
    auto* domain = AddField(&CDeviceInfo::Domain);
    auto* folder = AddField(&CDeviceInfo::ProgrammedScannerLocation);
    auto* browse = new QPushButton(">>");
    // The button shows just ">>", so its purpose is given to screen readers and as a tip.
    browse->setAccessibleName(ResText(kTextSpoolFolder));
    browse->setToolTip(ResText(kTextSpoolFolder));
    // Keeps Return in a field from pressing this button.
    browse->setAutoDefault(false);

    auto* grid = new QGridLayout(this);
    grid->addWidget(m_network, 0, 0, 1, 4);
    grid->addWidget(m_useDriver, 1, 0);
    grid->addWidget(m_printers, 1, 1, 1, 3);
    grid->addWidget(FieldLabel("User Name", user), 2, 0);
    grid->addWidget(user, 2, 1);
    grid->addWidget(FieldLabel("Password", password), 2, 2);
    grid->addWidget(password, 2, 3);
    grid->addWidget(FieldLabel("Domain", domain), 3, 0);
    grid->addWidget(domain, 3, 1);
    grid->addWidget(FieldLabel("Spool Folder", folder), 4, 0);
    grid->addWidget(folder, 4, 1, 1, 2);
    grid->addWidget(browse, 4, 3, Qt::AlignLeft);
    grid->addWidget(AddFlag("Pass-through submission", &CDeviceInfo::PassThruSubmit), 5, 0, 1, 2);
    grid->addWidget(AddFlag("Front to Back printing", &CDeviceInfo::IsProgrammedScanner), 5, 2, 1, 2);
    grid->addWidget(AddFlag("Enable this device", &CDeviceInfo::Enabled), 6, 0, 1, 4);
    grid->addLayout(MakeFlags(), 7, 0, 1, 4);
    grid->setColumnStretch(1, 1);
    grid->setRowStretch(8, 1);

    // Listens to clicked, which only the operator causes. With toggled, Load would wipe the port
    // it has just filled in when it unticks the group.
    connect(m_network, &QGroupBox::clicked, this, [this, port](bool on) {
        if (!on) m_address->clear(), port->clear();
    });
    // Here toggled is right, as the list must also follow a tick set by Load.
    connect(m_useDriver, &QCheckBox::toggled, m_printers, &QWidget::setEnabled);
    connect(browse, &QPushButton::clicked, this, [this, folder] {
        std::string chosen;
        if (BrowseForFolder(chosen, LoadResString(kTextSpoolFolder), this, folder->text().toStdString()))
            folder->setText(QString::fromStdString(chosen));
    });
    auto* clock = new QTimer(this);  // the print server may answer late
    connect(clock, &QTimer::timeout, this, [this] { FillWindowsPrinters(); });
    clock->start(kAskPrintersEvery);
}

/// What the device is; rarely to be changed.
QLayout* CDeviceConnectInfoPage::MakeFlags() {
    auto* advanced = new QPushButton("Advanced");
    advanced->setAutoDefault(false);
    auto* grid = new QGridLayout;
    grid->addWidget(advanced, 0, 0);
    int place = 1;
    // What the device is can be seen but not changed until Advanced is pressed, which unlocks all
    // of these boxes together.
    for (const auto& [text, field] : {std::pair{"Printer", &CDeviceInfo::IsPrinterDevice},
                                      {"Scanner", &CDeviceInfo::IsScannerDevice},
                                      {"Color", &CDeviceInfo::IsColorDevice},
                                      {"Small format", &CDeviceInfo::IsSmallFormatDevice},
                                      {"Large format", &CDeviceInfo::IsLargeFormatDevice},
                                      {"Twain scan driver", &CDeviceInfo::UseTwainScanDriver}}) {
        QCheckBox* box = AddFlag(text, field);
        box->setEnabled(false);
        connect(advanced, &QPushButton::clicked, box, [box] { box->setEnabled(true); });
        // Three boxes to a row, beside the button in column 0: place 1 gives row 0, column 1, and
        // place 5 gives row 1, column 2.
        grid->addWidget(box, (place - 1) / 3, 1 + (place - 1) % 3);
        ++place;
    }
    grid->setColumnStretch(4, 1);
    return grid;
}

void CDeviceConnectInfoPage::Load() {
    for (const Flag& flag : m_flags) flag.box->setChecked(m_device.*flag.field);
    for (const Field& field : m_fields) field.edit->setText(QString::fromStdString(m_device.*field.field));
    // Ticked when there is an address, and also when there is neither an address nor a driver,
    // since the network is then the way left to reach the device.
    m_network->setChecked(!m_device.IPAddress.empty() || !m_device.UseWindowsDriver);
    m_printers->clear();
    FillWindowsPrinters();
    // One that isn't known just now stays chosen.
    const QString chosen = QString::fromStdString(m_device.WindowsSharedPrinter);
    if (!chosen.isEmpty() && m_printers->findText(chosen) < 0) m_printers->addItem(chosen);
    // Without a stored printer the search gives -1, so nothing is chosen and the placeholder
    // shows.
    m_printers->setCurrentIndex(m_printers->findText(chosen));
}

// Runs every 300 milliseconds as well as from Load, so it only adds: names already listed are
// passed over, and one that has left the server stays until the next Load.
void CDeviceConnectInfoPage::FillWindowsPrinters() {
    const PicturePtr picture = SystemSpooler().Printers();
    const QString failure = QString::fromStdString(picture->failure);
    // Seen only while nothing is chosen: the failure if there is one, the remark if the server has
    // no printers, otherwise nothing.
    m_printers->setPlaceholderText(failure.isEmpty() && picture->printers.empty() ? "The print server has no printers"
                                                                                  : failure);
    m_printers->setToolTip(failure);
    for (const PrinterQueue& printer : picture->printers) {
        if (printer.papers.empty()) continue;  // without a driver nothing can be drawn for it
        const QString name = QString::fromStdString(printer.name);
        if (m_printers->findText(name) >= 0) continue;
        // May be -1, which is put back too, so that Next still notices a missing choice.
        const int chosen = m_printers->currentIndex();
        m_printers->addItem(name);
        m_printers->setCurrentIndex(chosen);  // the first one would be chosen by itself
    }
}

void CDeviceConnectInfoPage::Store() {
    for (const Flag& flag : m_flags) m_device.*flag.field = flag.box->isChecked();
    for (const Field& field : m_fields) m_device.*field.field = field.edit->text().toStdString();
    // After the loop, which has stored the same address with its blanks.
    m_device.IPAddress = m_address->text().trimmed().toStdString();
    // Unticking the group greys its boxes but leaves their ticks, so these flags are cleared here.
    if (!m_network->isChecked()) m_device.IsController = m_device.UseLPR = m_device.UseSNMPMonitoring = false;
    // Without the driver the device keeps the printer name it had.
    if (m_useDriver->isChecked()) m_device.WindowsSharedPrinter = m_printers->currentText().toStdString();
}

bool CDeviceConnectInfoPage::OnWizardBack() {
    Store();
    return true;
}

// Both checks come before Store, so a refusal leaves the device as it was. An address of blanks
// counts as empty, and a placeholder in the printer list is no choice.
bool CDeviceConnectInfoPage::OnWizardNext() {
    if (m_network->isChecked() && m_address->text().trimmed().isEmpty())
        return Refuse(m_address, LoadResString(kTextNoAddress));
    if (m_useDriver->isChecked() && m_printers->currentIndex() < 0)
        return Refuse(m_printers, LoadResString(kTextNoPrinter));
    Store();
    return true;
}

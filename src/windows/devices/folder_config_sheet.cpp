/*
 * Builds the fold pattern wizard and its first page, where the operator picks the printer. That
 * page puts the choice into the sheet's device, which the later pages read, and Next branches on
 * it: Oce folders go to the pattern page, others to the copy page. Since the pages aren't visited
 * in a row, the Next and Back handlers set the active page themselves and return false. The base
 * class FolderConfigPage gives each page its heading and buttons.
 */
#include "windows/devices/folder_config_sheet.h"

#include <QComboBox>
#include <QGridLayout>
#include <QLabel>

#include "core/strings.h"
#include "devices/device_manager.h"
#include "platform/text.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/controls/printer_icon.h"
#include "windows/devices/folder_config_pages.h"

namespace {

constexpr int kTextTitle = 416, kTextSubtitle = 417, kTextNoPrinter = 418;
constexpr int kOceFolderType = 1;

struct FolderKind {
    const char *in, *name;  // a part of the unit's name in small letters; what the operator reads
};
// Searched in this order, and the first match wins.
constexpr FolderKind kFolders[] = {
    {"bay", "BAY"}, {"es-te", "ES-TE"}, {"rigoli", "Rigoli"}, {"oce", "Oce"}, {"gera", "Gera"}};

/// Empty: the device has none.
std::string FolderOf(const CDeviceInfo& device) {
    // The name is folded once so that it can be compared with the small letters of the table. A
    // unit "Rigoli 22" on an Oce printer gives "Rigoli", as that entry comes before "oce"; an Oce
    // printer whose unit matches no earlier entry gives "Oce" by its printer type alone.
    const std::string name = FoldCase(device.FolderName);
    for (const FolderKind& folder : kFolders) {
        const bool isOce = folder.in == std::string_view("oce");
        if (name.find(folder.in) != std::string::npos || (isOce && device.PrinterType == kPrinterOce))
            return folder.name;
    }
    // A folder that the table doesn't know goes by its own name, but only if the device says that
    // it has one.
    return device.HasFolder ? device.FolderName : std::string();
}

/// Which printer's folder.
class CFolderConfigDevicePage : public FolderConfigPage {
public:
    explicit CFolderConfigDevicePage(CFolderConfigSheet& sheet)
        : FolderConfigPage(sheet, {kTextTitle, kTextSubtitle, "fold"}),
          m_printers(new QComboBox),
          m_folder(new QLabel) {
        QFont font("Verdana", 16);
        font.setBold(true);
        m_folder->setFont(font);
        auto* grid = new QGridLayout(this);
        grid->addWidget(FieldLabel("Printer", m_printers), 0, 0);
        grid->addWidget(m_printers, 0, 1);
        grid->addWidget(new QLabel("Folder"), 1, 0);
        grid->addWidget(m_folder, 1, 1);
        grid->setColumnStretch(1, 1);
        grid->setColumnMinimumWidth(1, 320);
        grid->setRowStretch(2, 1);
    }
    void OnInitDialog() override {
        for (const DevicePtr& device : m_sheet.devices.GetDeviceList()) {
            if (device->PrinterType != kPrinterOce && device->PrinterType != kPrinterRoz) continue;
            m_printers->addItem(PrinterIcon(device->PrinterType), QString::fromStdString(device->DeviceName));
            // Added in step with the box, so that a row of the box is also the index into
            // m_devices.
            m_devices.push_back(device);
        }
        // Qt selects the first item added to an empty box; this takes that back, so the operator
        // has to choose. The signal is connected afterwards, and filling the box therefore doesn't
        // run OnPrinterChanged.
        m_printers->setCurrentIndex(-1);
        m_printers->setPlaceholderText(m_devices.empty() ? "There is no printer with a folder." : "");
        connect(m_printers, &QComboBox::currentIndexChanged, this, [this] { OnPrinterChanged(); });
    }
    void OnSetActive() override {
        FolderConfigPage::OnSetActive();
        // Must follow the base class, which enables Next; this disables it again while no printer
        // with a folder is chosen.
        OnPrinterChanged();
    }
    bool OnWizardNext() override {
        if (!m_sheet.device) return Refuse(m_printers, LoadResString(kTextNoPrinter));
        // Either sign is enough: a ROZ printer with folder type 1 goes to the pattern page too.
        const bool isOce = m_sheet.device->FolderType == kOceFolderType || m_sheet.device->PrinterType == kPrinterOce;
        m_sheet.SetActivePage(isOce ? CFolderConfigSheet::kPatternPage : CFolderConfigSheet::kCopyPage);
        return false;
    }

private:
    void OnPrinterChanged() {
        const int chosen = m_printers->currentIndex();
        // Row -1, nothing chosen, sets the device to null, which OnWizardNext refuses.
        m_sheet.device = chosen < 0 ? nullptr : m_devices.at(static_cast<size_t>(chosen));
        const std::string folder = m_sheet.device ? FolderOf(*m_sheet.device) : std::string();
        m_folder->setText(folder.empty() ? "None" : QString::fromStdString(folder));
        m_sheet.SetWizardButtons(false, !folder.empty(), false);
    }
    std::vector<DevicePtr> m_devices;
    QComboBox* m_printers;
    QLabel* m_folder;
};

}  // namespace

// The header is copied but its icon is just a pointer, so callers must pass text that outlives the
// page, such as a literal.
FolderConfigPage::FolderConfigPage(CFolderConfigSheet& sheet, const Header& header)
    : CDVPropertyPage({}), m_sheet(sheet), m_header(header) {}

void FolderConfigPage::OnSetActive() {
    const bool first = m_sheet.ActivePage() == CFolderConfigSheet::kDevicePage;
    m_sheet.SetWizardButtons(!first, true, !first);
    m_sheet.SetHeader(ResText(m_header.title), ResText(m_header.subtitle),
                      HouseIcon(m_header.icon).pixmap(QSize(32, 32), devicePixelRatioF()));
}

bool FolderConfigPage::OnWizardBack() {
    m_sheet.SetActivePage(CFolderConfigSheet::kDevicePage);
    return false;
}

CFolderConfigSheet::CFolderConfigSheet(CDeviceManager& devices, QWidget* parent)
    : CDVTPropertySheet(Kind::Wizard, "Fold Patterns", parent), devices(devices) {
    // The pages must be added in the order of PageNumber, since SetActivePage is called with those
    // values.
    AddPage(new CFolderConfigDevicePage(*this));
    AddPage(MakeFoldCopyPage(*this));
    AddPage(MakeFoldPatternPage(*this));
}

void AddFoldPatterns(FrameParts& parts) {
    // exec returns when the wizard is closed, so the temporary sheet lives that long; the chosen
    // device goes with it, and the next call starts without one.
    parts.commands[kCmdFoldPatterns] = {
        [] { CFolderConfigSheet(MainFrame()->Services().devices, MainFrame()->Window()).exec(); }, nullptr};
}

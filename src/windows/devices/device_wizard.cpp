#include "windows/devices/device_wizard.h"

#include "core/operator.h"
#include "core/strings.h"
#include "devices/device_table.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/house_style.h"
#include "windows/devices/device_wizard_pages.h"

namespace {

constexpr int kTextTitle = 246, kTextSubtitle = 247, kTextNameInUse = 254, kTextAddressInUse = 255,
              kTextBothInUse = 256, kTextNotAdded = 258, kTextNotUpdated = 259;

int TextOf(int conflict) {
    return conflict == kDeviceNameInUse      ? kTextNameInUse
           : conflict == kDeviceAddressInUse ? kTextAddressInUse
                                             : kTextBothInUse;
}

}  // namespace

CDVDeviceWiz::CDVDeviceWiz(ApplicationDatabase& database, const CDeviceInfo* edited, QWidget* owner)
    : CDVTPropertySheet(Kind::Wizard, ResText(kTextTitle), owner, edited ? 1 : 0),
      device(edited ? *edited : CDeviceInfo()),
      isNew(!edited),
      m_database(database),
      m_before(device) {
    AddPage(new CDeviceStartPage(*this));
    AddPage(new CDeviceConnectInfoPage(*this));
    AddPage(new CDeviceDefaultsPage(*this));
}

bool CDVDeviceWiz::SaveDevice() {
    const int conflict = isNew ? CheckDeviceRecord(m_database, device) : int{kDeviceIsNew};
    std::string failure;
    if (conflict != kDeviceIsNew) {
        failure = LoadResString(TextOf(conflict));
    } else if (const Status stored =
                   isNew ? InsertDeviceRecord(m_database, device) : UpdateDeviceRecord(m_database, device, &m_before);
               !stored) {
        failure = LoadResString(isNew ? kTextNotAdded : kTextNotUpdated) + "\n" + stored.Failure().text;
    }
    if (!failure.empty()) AskOperator(kBoxOk | kBoxError, failure);
    return failure.empty();
}

DeviceWizardPage::DeviceWizardPage(CDVDeviceWiz& wizard)
    : CDVPropertyPage({}), m_wizard(wizard), m_device(wizard.device) {}

void DeviceWizardPage::OnSetActive() {
    const int page = m_wizard.ActivePage();
    m_wizard.SetWizardButtons(page > 0, true, page == 2);
    m_wizard.SetHeader(ResText(kTextTitle), ResText(kTextSubtitle),
                       HouseIcon("printer-add").pixmap(QSize(32, 32), devicePixelRatioF()));
    Load();
}

std::optional<CDeviceInfo> RunDeviceWizard(ApplicationDatabase& database, const CDeviceInfo* device, QWidget* owner) {
    CDVDeviceWiz wizard(database, device, owner);
    if (wizard.exec() != QDialog::Accepted) return std::nullopt;
    return wizard.device;
}

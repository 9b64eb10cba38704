#include "windows/devices/device_list.h"

#include "devices/device_manager.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/devices/device_list_dialog.h"
#include "windows/devices/device_wizard.h"

void ShowDeviceList(ApplicationServices& services, QWidget* owner) {
    CDeviceList(services, CDeviceList::kManage, owner).exec();
}

std::string ChooseDevice(ApplicationServices& services, QWidget* owner) {
    CDeviceList list(services, CDeviceList::kSelect, owner);
    return list.exec() == QDialog::Accepted ? list.ChosenName() : std::string();
}

std::string AddNewDevice(ApplicationServices& services, QWidget* owner) {
    const auto device = RunDeviceWizard(services.database, nullptr, owner);
    if (!device || !services.devices.AddDevice(*device)) return {};
    services.devices.Reconnect(device->DeviceName, device->Enabled);
    return device->DeviceName;
}

void AddDeviceList(FrameParts& parts) {
    const auto add = [] { AddNewDevice(MainFrame()->Services(), MainFrame()->Window()); };
    const auto show = [] { ShowDeviceList(MainFrame()->Services(), MainFrame()->Window()); };
    for (const int command : {kCmdFileNewDevice, kCmdAddDevice}) parts.commands[command] = {add, nullptr};
    for (const int command : {kCmdRemoveDevice, kCmdShowDevices, kCmdDevicesButton})
        parts.commands[command] = {show, nullptr};
}

#include "devices/ui/device_list.h"

#include "app/core/operator.h"

std::string ChooseDevice(ApplicationServices&, QWidget*) {
    AskOperator(kBoxOk | kBoxWarning, "The device list is not available.");
    return {};
}

void ShowDeviceList(ApplicationServices& services, QWidget* owner) { ChooseDevice(services, owner); }

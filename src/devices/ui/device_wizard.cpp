#include "devices/ui/device_wizard.h"

#include "app/core/operator.h"

std::optional<CDeviceInfo> RunDeviceWizard(ApplicationDatabase&, const CDeviceInfo*, QWidget*) {
    AskOperator(kBoxOk | kBoxWarning, "The device wizard is not available.");
    return {};
}

#include "windows/workorders/work_order_services.h"

#include <QApplication>

#include "devices/device_manager.h"
#include "dispatch/dispatch_manager.h"
#include "windows/controls/frame_parts.h"
#include "windows/sendto/send_to.h"

WorkOrderServices MakeWorkOrderServices(ApplicationServices& services, const CClientDestManager& clientDestinations,
                                        int printer) {
    const auto post = [&services](std::vector<std::unique_ptr<CDispatchInfo>> items) {
        if (services.dispatcher) services.dispatcher->PostBatch(std::move(items));
    };
    // The target refers to the device: it lives as long as the services.
    const auto device = std::make_shared<DevicePtr>();
    const auto ask = [&services, device, printer](WorkOrderTarget& target) {
        std::optional<SendToChoice> choice;
        CallOnUi([&] {
            QWidget* front = QApplication::activeModalWidget();
            QueueOptions preset;
            if (const DevicePtr first = printer ? services.devices.FindDeviceById(printer) : nullptr)
                preset.printerName = first->DeviceName;
            choice = AskSendTo(services, {.kind = kDispatchPrint, .preset = preset},
                               front ? front : QApplication::activeWindow());
        });
        if (!choice) return false;
        *device = choice->device;
        target = {.options = choice->options,
                  .device = device->get(),
                  .rollWidth = choice->rollWidth,
                  .rollUnit = choice->rollUnit};
        return true;
    };
    return {.postBatch = post,
            .ftpLocations = services.ftpLocations,
            .clientDestinations = clientDestinations,
            .askTarget = ask};
}

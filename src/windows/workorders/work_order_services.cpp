/*
 * Lends a work-order dispatcher what it needs from the program: a callback that posts a batch of
 * jobs, a callback that asks for a destination, and two lists. The callbacks can run on a worker
 * thread, so the question is moved to the UI thread. Both keep a reference to the services, which
 * have to outlive the returned struct.
 */
#include "windows/workorders/work_order_services.h"

#include <QApplication>

#include "devices/device_manager.h"
#include "dispatch/dispatch_manager.h"
#include "platform/text.h"
#include "windows/controls/frame_parts.h"
#include "windows/sendto/send_to.h"

WorkOrderServices MakeWorkOrderServices(ApplicationServices& services, const CClientDestManager& clientDestinations,
                                        int printer) {
    const auto post = [&services](std::vector<std::unique_ptr<CDispatchInfo>> items) {
        if (!services.dispatcher) return;
        for (const auto& item : items) item->note = std::make_unique<SendNote>(ReadField(item->settings.jobName));
        services.dispatcher->PostBatch(std::move(items));
    };
    const auto ask = [&services, printer](SendToChoice& target) {
        std::optional<SendToChoice> choice;
        // The lambda writes to a local of this call, so choice may be read only after CallOnUi has
        // run it.
        CallOnUi([&] {
            QWidget* front = QApplication::activeModalWidget();
            QueueOptions preset;
            if (const DevicePtr first = printer ? services.devices.FindDeviceById(printer) : nullptr)
                preset.printerName = first->DeviceName;
            // An open modal window becomes the parent, since it would otherwise block the sheet.
            choice = AskSendTo(services, {.kind = kDispatchPrint, .workOrder = true, .preset = preset},
                               front ? front : QApplication::activeWindow());
        });
        if (!choice) return false;
        target = *choice;
        return true;
    };
    return {.postBatch = post,
            .ftpLocations = services.ftpLocations,
            .clientDestinations = clientDestinations,
            .askTarget = ask};
}

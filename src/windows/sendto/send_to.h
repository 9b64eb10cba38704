#pragma once

#include <optional>
#include <string>

#include "dispatch/dispatch_info.h"
#include "dispatch/print_order.h"

class QWidget;
struct ApplicationServices;

struct SendToRequest {
    int kind = kDispatchPrint;           // shown first
    std::string caption = {};            // empty: "Send Job to"
    bool save = false;                   // the button says "Save" instead of "Send"
    bool workOrder = false;              // its recipients say how many sets; it goes to no queue and no FTP location
    bool pageWide = false;               // a job for HP PageWide printers: only they are offered
    std::string fixedPrinter = {};       // the operator can't choose another one
    /// The choice builds on it. With a destination it is shown as it is; else job, printer or queue say how the job is
    /// delivered (DeliveryOf), and the last choices where.
    QueueOptions preset = {};
    const _tagJobSettings* job = nullptr;  // outlives the sheet
    std::vector<DevicePtr> ticked = {};  // printers that are to share the sets
    bool HasPreset() const {
        return preset.destinationKind >= kDispatchPrint && preset.destinationKind <= kDispatchFtp;
    }
};

/// Shows the sheet. Nothing when the operator cancelled.
std::optional<SendToChoice> AskSendTo(ApplicationServices& services, const SendToRequest& request, QWidget* owner);

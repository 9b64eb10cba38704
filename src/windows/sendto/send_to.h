#pragma once

#include <optional>
#include <string>
#include <vector>

#include "devices/device_record.h"
#include "dispatch/dispatch_info.h"
#include "queues/queue_options.h"

class QWidget;
struct ApplicationServices;

/// Where a job goes, as the operator chose it in the "Send Job to" sheet.
struct SendToChoice {
    QueueOptions options;  // destinationKind is the kind; what belongs to other kinds is as the operator left it

    DevicePtr device;                    // printer; may be set for other kinds too
    std::vector<DevicePtr>
        moreDevices;  // the printers that share the sets, the chosen one included; empty: only that one
    float rollWidth = -1;                // of the chosen roll; -1: not known
    int rollUnit = 2;                    // 1 millimetres, 2 inches
    DriverPaper paper;
    DriverTray tray;
    std::string quality;                 // "Fast", "Normal", "Best"; empty: not asked for

    bool leaveHighResolution = false;    // "Do not copy Hi-Res files"
    bool grayOutput = false;
    std::string sourceRoot;              // "Path Prefix to discard from source files"
};

struct SendToRequest {
    int kind = kDispatchPrint;           // shown first
    std::string caption = {};            // empty: "Send Job to"
    bool save = false;                   // the button says "Save" instead of "Send"
    bool pageWide = false;               // a job for HP PageWide printers: only they are offered
    std::string fixedPrinter = {};       // the operator can't choose another one
    QueueOptions preset =
        {};  // the choice builds on it; with a destination it is shown at first, else the last choices
    bool HasPreset() const {
        return preset.destinationKind >= kDispatchPrint && preset.destinationKind <= kDispatchFtp;
    }
};

/// Shows the sheet. Nothing when the operator cancelled.
std::optional<SendToChoice> AskSendTo(ApplicationServices& services, const SendToRequest& request, QWidget* owner);

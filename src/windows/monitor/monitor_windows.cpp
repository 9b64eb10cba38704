/*
 * Registers how the main window makes a print monitor; the string passed to the factory isn't
 * used.
 */
#include "windows/monitor/monitor_windows.h"

#include "windows/controls/main_frame_interface.h"
#include "windows/monitor/print_monitor_view.h"

void AddQueuesMonitor(FrameParts& parts) {
    parts.documents[DocumentKind::PrintMonitor] = [](IMainFrame& frame, const std::string&) {
        return std::make_unique<CPrintMonitorView>(frame);
    };
}

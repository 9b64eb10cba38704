#include "queues/monitor/monitor_windows.h"

#include "app/controls/main_frame_interface.h"
#include "queues/monitor/print_monitor_view.h"
#include "queues/monitor/queue_monitor_view.h"

void AddQueuesMonitor(FrameParts& parts) {
    parts.documents[DocumentKind::PrintMonitor] = [](IMainFrame& frame, const std::string&) {
        return std::make_unique<CPrintMonitorView>(frame);
    };
    parts.documents[DocumentKind::QueueMonitor] = [](IMainFrame&, const std::string&) {
        return std::make_unique<CQueueMonitorView>();
    };
}

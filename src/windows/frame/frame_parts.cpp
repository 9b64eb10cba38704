#include "app/controls/main_frame_interface.h"
#include "app/frame/application.h"
#include "devices/ui/device_list.h"
#include "devices/ui/folder_config_sheet.h"
#include "workorders/ui/work_order_windows.h"
#ifdef WITH_VIEWERS
#include "viewers/frame_documents.h"
#endif
#ifdef WITH_JOBS_SETTINGS
#include "jobs/settings/frame_commands.h"
#endif
#ifdef WITH_JOBS_EDITOR
#include "jobs/editor/job_groups_pane.h"
#include "jobs/editor/plot_list_view.h"
#endif
#ifdef WITH_QUEUES_SENDTO
#include "queues/sendto/queue_commands.h"
#endif
#ifdef WITH_QUEUES_MONITOR
#include "queues/monitor/monitor_windows.h"
#endif

FrameParts MakeFrameParts() {
    FrameParts parts;
#ifdef WITH_JOBS_EDITOR
    parts.documents[DocumentKind::Job] = [](IMainFrame& frame, const std::string& path) {
        return std::make_unique<CPlotListView>(frame, path);
    };
    parts.panes[Pane::Groups] = [](IMainFrame& frame) { return std::make_unique<CJobGroupsPane>(frame); };
#endif
    AddDeviceList(parts);
    AddFoldPatterns(parts);
    AddWorkOrderWindows(parts);
#ifdef WITH_VIEWERS
    AddViewers(parts);
#endif
#ifdef WITH_JOBS_SETTINGS
    AddJobSettings(parts);
#endif
#ifdef WITH_QUEUES_SENDTO
    AddQueuesSendto(parts);
#endif
#ifdef WITH_QUEUES_MONITOR
    AddQueuesMonitor(parts);
#endif
    return parts;
}

#include "windows/controls/main_frame_interface.h"
#include "windows/devices/device_list.h"
#include "windows/devices/folder_config_sheet.h"
#include "windows/editor/job_groups_pane.h"
#include "windows/editor/plot_list_view.h"
#include "windows/frame/application.h"
#include "windows/jobsettings/frame_commands.h"
#include "windows/monitor/monitor_windows.h"
#include "windows/sendto/queue_commands.h"
#include "windows/viewers/frame_documents.h"
#include "windows/workorders/work_order_windows.h"

FrameParts MakeFrameParts() {
    FrameParts parts;
    parts.documents[DocumentKind::Job] = [](IMainFrame& frame, const std::string& path) {
        return std::make_unique<CPlotListView>(frame, path);
    };
    parts.panes[Pane::Groups] = [](IMainFrame& frame) { return std::make_unique<CJobGroupsPane>(frame); };
    AddDeviceList(parts);
    AddFoldPatterns(parts);
    AddWorkOrderWindows(parts);
    AddViewers(parts);
    AddJobSettings(parts);
    AddQueuesSendto(parts);
    AddQueuesMonitor(parts);
    return parts;
}

#include "workorders/ui/work_order_windows.h"

#include <QApplication>

#include "app/controls/frame_parts.h"
#include "workorders/ui/client_destination_dialog.h"
#include "workorders/ui/client_settings_editor.h"
#include "workorders/ui/online_jobs.h"
#include "workorders/ui/work_order_pane.h"

void AddWorkOrderWindows(FrameParts& parts) {
    parts.panes[Pane::WorkOrder] = [](IMainFrame& frame) { return std::make_unique<CWorkOrderPane>(frame); };
    parts.commands[kCmdClientConfiguration] = {[] { CClientDestCreateDlg(QApplication::activeWindow()).exec(); }, {}};
    parts.commands[kCmdClientSettings] = {[] { CClientSettingsEditor(QApplication::activeWindow()).exec(); }, {}};
    parts.commands[kCmdRaveloSettings] = {EditOrderDatabase, {}};
}

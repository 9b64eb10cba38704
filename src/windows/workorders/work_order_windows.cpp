/*
 * Enters the work-order pane and three commands in the main window's tables. No window is created
 * here: the pane is made when its factory is called, and the two dialogs are built anew for each
 * run of their command.
 */
#include "windows/workorders/work_order_windows.h"

#include <QApplication>

#include "windows/controls/frame_parts.h"
#include "windows/workorders/client_destination_dialog.h"
#include "windows/workorders/client_settings_editor.h"
#include "windows/workorders/online_jobs.h"
#include "windows/workorders/work_order_pane.h"

void AddWorkOrderWindows(FrameParts& parts) {
    parts.panes[Pane::WorkOrder] = [](IMainFrame& frame) { return std::make_unique<CWorkOrderPane>(frame); };
    parts.commands[kCmdClientConfiguration] = {[] { CClientDestCreateDlg(QApplication::activeWindow()).exec(); }, {}};
    parts.commands[kCmdClientSettings] = {[] { CClientSettingsEditor(QApplication::activeWindow()).exec(); }, {}};
    parts.commands[kCmdRaveloSettings] = {EditOrderDatabase, {}};
}

#include "windows/jobsettings/frame_commands.h"

#include <QApplication>

#include "core/settings.h"
#include "core/window_messages.h"
#include "jobs/job_defaults.h"
#include "windows/controls/command_ids.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/frame_parts.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/jobsettings/color_pane.h"
#include "windows/jobsettings/property_pane.h"
#include "windows/jobsettings/settings_manager.h"
#include "windows/jobsettings/stamp_sheet.h"

namespace {

void EditJobDefaults() {
    CDVSettingsManager manager(QApplication::activeWindow(), kAllJobPages, ResText(139),
                               CSettingsManager().GetUnits() == 1);
    manager.EditDefaultSettings(DefaultJobSettingsPath());
}

}  // namespace

void AddJobSettings(FrameParts& parts) {
    parts.panes[Pane::Properties] = [](IMainFrame& frame) { return std::make_unique<CPanePropertyGrid>(frame); };
    parts.panes[Pane::Color] = [](IMainFrame& frame) { return std::make_unique<CColorPropertiesPane>(frame); };
    parts.commands[kCmdJobDefaults] = {EditJobDefaults, {}};
    parts.commands[kCmdCreateStamp] = {
        [] {
            CStampPropertySheet sheet(ResText(137), {48, 36}, {}, QApplication::activeWindow());
            sheet.exec();
            IMainFrame* const frame = MainFrame();
            // An alignment viewer puts it on its drawing; other views don't know the message.
            if (sheet.GetResult() == CStampPropertySheet::kStampChosen && frame &&
                frame->Documents().ActiveKind() == DocumentKind::AlignmentViewer)
                PostMessage(frame->Documents().ActiveView()->Messages(),
                            WindowMessage::With(WM_VIEWER_ADDSTAMP, sheet.GetStampPath()));
        },
        {}};
}

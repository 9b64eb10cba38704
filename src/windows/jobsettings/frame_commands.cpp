#include "jobs/settings/frame_commands.h"

#include <QApplication>

#include "app/controls/command_ids.h"
#include "app/controls/dialog_parts.h"
#include "app/controls/frame_parts.h"
#include "app/controls/main_frame_interface.h"
#include "app/core/settings.h"
#include "app/core/window_messages.h"
#include "jobs/files/job_defaults.h"
#include "jobs/settings/color_pane.h"
#include "jobs/settings/property_pane.h"
#include "jobs/settings/settings_manager.h"
#include "jobs/settings/stamp_sheet.h"

namespace {

void EditJobDefaults() {
    CDVSettingsManager manager(QApplication::activeWindow(), kAllJobPages, ResText(139), CSettingsManager().GetUnits() == 1);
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

#include "jobs/settings/frame_commands.h"

#include <QApplication>

#include "app/controls/command_ids.h"
#include "app/controls/dialog_parts.h"
#include "app/controls/frame_parts.h"
#include "jobs/settings/property_pane.h"
#include "jobs/settings/stamp_sheet.h"

void AddJobSettings(FrameParts& parts) {
    parts.panes[Pane::Properties] = [](IMainFrame& frame) { return std::make_unique<CPanePropertyGrid>(frame); };
    parts.commands[kCmdCreateStamp] = {
        [] { CStampPropertySheet(ResText(137), {48, 36}, {}, QApplication::activeWindow()).exec(); }, {}};
}

#include "jobs/settings/frame_commands.h"

#include <QApplication>

#include "app/controls/command_ids.h"
#include "app/controls/dialog_parts.h"
#include "app/controls/frame_parts.h"
#include "jobs/settings/stamp_sheet.h"

void AddJobSettings(FrameParts& parts) {
    parts.commands[kCmdCreateStamp] = {
        [] { CStampPropertySheet(ResText(137), {48, 36}, {}, QApplication::activeWindow()).exec(); }, {}};
}

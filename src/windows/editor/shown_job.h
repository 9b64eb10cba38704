#pragma once

#include <optional>
#include <string>

#include "dispatch/dispatch_info.h"
#include "dispatch/print_order.h"
#include "jobs/job_defaults.h"
#include "platform/messages.h"
#include "windows/editor/changed_drawings.h"
#include "windows/editor/renaming.h"
#include "workorders/set_folder.h"

/// What an editor knows of the job that it shows, beside the job itself. Nobody has to reset these members for the next
/// job: ShowJob in job_file_commands.cpp, through which every job comes, begins with a new record. Two members can end
/// before their job does: `scanner` with the scan, and `sent` with the job's last row.
struct ShownJob {
    ShownJob(CPlotListView& view, MessageReceiver::Handler handler) : messages(std::move(handler)), renaming(view) {}

    MessageReceiver messages;  // receives answers for this job; one that comes late doesn't reach the next job
    KnownDrawings drawings;    // to notice files that have changed on the disk
    OutsideFiles outside;      // files outside the job's folder that the job named when it was opened
    SheetRenaming renaming;
    JobDefaults defaults;      // for files that are added
    std::string scanner;       // name of the scanner whose files are added to this job; empty without a scan
    _tagJobSettings ordered;   // the job's settings as they were when it was opened
    std::optional<SendToChoice> sent;  // how the job was sent last; "Send Job to" begins with that the next time
    std::shared_ptr<const CDispatchInfo> printed;  // the sheets of the last File > Print or preview
    JobSource source;          // the queue that the job came from; stays when the job is saved under another name
};

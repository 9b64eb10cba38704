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

/// What an editor knows of the job that it shows, beside the job itself. Nobody resets it for the next job: ShowJob
/// in job_file_commands.cpp, through which every job comes, begins with a new one.
struct ShownJob {
    ShownJob(CPlotListView& view, MessageReceiver::Handler handler) : messages(std::move(handler)), renaming(view) {}

    MessageReceiver messages;  // for answers that may come when another job is shown: they don't reach that one
    KnownDrawings drawings;
    OutsideFiles outside;      // what the job named outside its folder when it was opened
    SheetRenaming renaming;
    JobDefaults defaults;      // for files that are added
    std::string scanner;       // its files come to this job; empty without a scan
    _tagJobSettings ordered;   // as it was opened
    std::optional<SendToChoice> sent;  // how it was sent last: the next time begins so, until the list is emptied
    JobSource source;          // also when it was saved under another name
};

/*
 * Builds the dispatch item for one queue job out of the job's settings, the queue's options and,
 * if there is one, the operator's choice. The choice replaces the queue's options as a whole;
 * without it they are merged with the job's own. BuildQueueDispatch then adjusts job and order for
 * the destination and hands both to MakeDispatchItem, so changes to either belong before that
 * call.
 */
#include "windows/monitor/dispatch_item.h"

#include <algorithm>
#include <filesystem>

#include "core/settings.h"
#include "dispatch/print_order.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "queues/job_completion.h"
#include "queues/job_file_kinds.h"
#include "queues/queue_info.h"
#include "queues/queue_job_files.h"
#include "queues/queued_job.h"

namespace {

/// The folder for the output of one job.
std::string OutputFolder(const std::string& name, const QueueOptions& options, const _tagJobSettings& settings) {
    if (!options.jobNameSubfolder) return options.outputFolder;
    std::string job = TrimBlanks(ReadField(settings.jobName));
    if (job.empty()) job = TrimBlanks(ReadField(settings.jobNumber));
    // Job name "Plan" and delivery name "A12" ask for the subfolder "Plan_A12". The job number
    // steps in when the name is blank.
    const std::string folder = JoinPath({options.outputFolder, SafeComponent(job + "_" + name)});
    // If the subfolder can't be made, the output goes to the queue's folder itself.
    return MakeFolder(folder) ? folder : options.outputFolder;
}

}  // namespace

bool GoesToPrinter(const QueueOptions& options) {
    // Rests on the order of the destination constants: those after kDispatchPrint up to
    // kDispatchFtp are the ones that don't print.
    return options.destinationKind <= kDispatchPrint || options.destinationKind > kDispatchFtp;
}

QueueOptions OptionsForJob(const CQueueInfo& queue, const CJobDef& job) {
    QueueOptions options = OptionsForJob(queue.options, *job.settings);
    // Folds the other printing values into one, so that later code can compare with kDispatchPrint
    // alone.
    if (GoesToPrinter(options)) options.destinationKind = kDispatchPrint;
    return options;
}

std::unique_ptr<CDispatchInfo> BuildQueueDispatch(const std::string& path, CJobDef job, const CQueueInfo& queue,
                                                  const CDeviceInfo* device, const SendToChoice* choice) {
    SendToChoice order = choice ? *choice : SendToChoice{.options = OptionsForJob(queue, job)};
    // The order gets its own copy of the device, and a device that the operator chose takes
    // precedence.
    if (!order.device && device) order.device = std::make_shared<CDeviceInfo>(*device);
    QueueOptions& options = order.options;
    if (KindOfJobFile(path).form == JobForm::Ticket) {
        WriteField(job.settings->noticeEmail, CSettingsManager().GetDefaultEmailAddress());
        if (options.destinationKind == kDispatchPrint && queue.descriptor.type == kQueueDirect && options.directFlag)
            job.settings->rotation = kJobRotateProductive;
    } else if (!choice) {
        options.backToFront = false;  // jobs of other programs come out as they are listed
    }
    if (options.destinationKind == kDispatchKestrinFolder && !choice) {
        // The folder is settled first, because the number is drawn from the LATEST.NUM inside it.
        // With a choice, folder and number stay as the choice has them.
        options.kestrinFolder = FolderOfKestrinQueue(options.kestrinFolder);
        options.kestrinJobNumber = GetNextJobNumber(JoinPath({options.kestrinFolder, "LATEST.NUM"}));
    }
    if (options.destinationKind == kDispatchToFile)
        options.outputFolder = OutputFolder(NameForDelivery(path, QueueFolder(queue)), options, *job.settings);

    auto item = MakeDispatchItem(job, order);
    TellOfLeftOutFiles(path, job.files, item->notices);
    item->jobPath = path;
    item->unattended = choice == nullptr;
    return item;
}

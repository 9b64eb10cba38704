/*
 * Reads a work-order file and sends it on by the kind of destination. For a printer each set with
 * copies becomes a dispatch item, and all items are posted together; the other kinds look up a
 * location and send the package there. Failures go through one helper that stores the message and
 * returns false. The status window is told of the end exactly once: by the destructor, or by the
 * posted sets after they have taken over the status.
 */
#include "workorders/work_order_dispatcher.h"

#include <algorithm>

#include "core/operator.h"
#include "core/settings.h"
#include "devices/device_record.h"
#include "jobs/file_record.h"
#include "jobs/job_paths.h"
#include "jobs/job_ticket.h"
#include "platform/files.h"
#include "platform/identity.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "queues/queue_job_files.h"
#include "workorders/client_destinations.h"
#include "workorders/set_folder.h"
#include "workorders/work_order_generator.h"

namespace {

constexpr int kBoxMilliseconds = 10000;
constexpr int kKestrinMode3 = 3;  // "PLP Mode-3"

/// How often a set is printed: once for every set that its recipients get. 0: not at all.
int CopiesOf(const _tagWorkOrderData& order, const _tagMOSectionInfo& set) {
    const auto companion = order.SectionExtInfo.find(set.Name);
    const bool hasRecipients = companion != order.SectionExtInfo.end() && !companion->second->Distributions.empty();
    // Without recipients a lone set is still printed once, but among several sets it is left out.
    if (!hasRecipients) return order.Sections.size() == 1 ? 1 : 0;
    int copies = 0;
    // A negative number counts as 0 and can't lessen the copies of others: 2 and 3 give 5, 2 and
    // -1 give 2.
    for (const auto& recipient : companion->second->Distributions) copies += std::max<int>(recipient->sets, 0);
    return std::min(copies, 32767);
}

/// Where the files of one set go: a folder of their own below the chosen one, named after sender, order and job.
std::string OutputFolder(const std::string& base, const _tagJobSettings& settings, const std::string& jobPath) {
    std::string sender = TrimBlanks(ReadField(settings.userName));
    if (sender.empty()) sender = TrimBlanks(ReadField(settings.userNumber));
    // The job lies in a folder of its own inside the package, so the package's name is two levels
    // up: "Order [1]/Job/" with sender Bob gives "Bob_Order [1]_Job".
    const std::string package = GetFilePart(FolderOfFile(FolderOfFile(jobPath)), FilePart::Name),
                      job = GetFilePart(jobPath, FilePart::BareName);
    const std::string folder =
        JoinPath({base, SafeComponent(sender + "_" + (package.empty() ? "" : package + "_") + job)});
    // If the folder can't be made, the files go straight into the chosen one.
    return MakeFolder(folder) ? folder : base;
}

/// Two sets under one number would take each other's place.
std::string KestrinNumber(const QueueOptions& options, const std::string& folder, bool isNumbered, size_t position) {
    // In this mode the position is appended as text: "00000017" stays for the first set and the
    // second gets "000000171".
    if (options.kestrinType == kKestrinMode3)
        return options.kestrinJobNumber + (position > 0 ? std::to_string(position) : "");
    // A number chosen by the operator serves the first set only. Later sets, and all sets that
    // come through a queue, take the next one from the counter file.
    return isNumbered && position == 0 ? options.kestrinJobNumber : GetNextJobNumber(JoinPath({folder, "LATEST.NUM"}));
}

}  // namespace

// The services are kept by reference and the queue and device as plain pointers, so all three must
// outlive the dispatcher.
CWorkOrderDispatcher::CWorkOrderDispatcher(const WorkOrderServices& services, std::string workOrderFile,
                                           DispatchStatus status, const QueueOptions* queue, const CDeviceInfo* device,
                                           WindowHandle owner)
    : m_services(services),
      m_workOrderFile(std::move(workOrderFile)),
      m_status(std::move(status)),
      m_queue(queue),
      m_device(device),
      m_owner(owner),
      m_cancel(WaitEvent::Named(kWorkOrderCancelEvent, false)) {}

// Covers every way out, also the early failures. Nothing is sent once the status has been handed
// to the sets.
CWorkOrderDispatcher::~CWorkOrderDispatcher() { ReportFinished({}); }

void CWorkOrderDispatcher::ReportStatus(const std::string& text) const {
    SendMessage(m_status.window, WindowMessage::With(WM_DISPATCH_STATUS, text));
}

void CWorkOrderDispatcher::ReportFinished(const std::string& text) {
    // Emptied before sending, so a second call finds no window and the end can't be reported
    // twice.
    const DispatchStatus status = std::exchange(m_status, {});
    if (status.window.IsWindow()) SendMessage(status.window, WindowMessage::With(WM_DISPATCH_FINISHED, text, 1));
}

// Either source is enough: the named event or the caller's flag, which may be missing.
bool CWorkOrderDispatcher::Cancelled() const { return m_cancel->Test() || (m_status.cancelled && *m_status.cancelled); }

bool CWorkOrderDispatcher::Fail(const std::string& message) {
    m_message = message;
    return false;
}

bool CWorkOrderDispatcher::DispatchWorkOrder(int kind, int index, bool useQueueSettings) {
    // Starts afresh, so a repeated call doesn't mix in sets of the earlier reading.
    m_order = {};
    CDvWorkOrderGenerator generator;
    if (!generator.GenerateSummaryFromFile(m_workOrderFile, m_order, false))
        return Fail("Failed to read work order file: " + generator.GetErrorText());
    switch (kind) {
        case kWorkOrderToPrinter: return SendToPrinter(useQueueSettings);
        case kWorkOrderToFtpLocation: {
            // Held in a variable for the whole call, since SendRemote gets only a plain pointer to
            // it.
            const FtpLocationPtr location = m_services.ftpLocations.FindById(index);
            return SendRemote(location.get());
        }
        case kWorkOrderToClientDestination:
            if (const auto* shop = m_services.clientDestinations.GetDestination(index))
                return SendRemote(&shop->Upload);
            break;
        default: break;
    }
    return Fail("Unexpected error");
}

bool CWorkOrderDispatcher::SendToPrinter(bool useQueueSettings) {
    SendToChoice target;
    if (useQueueSettings) {
        if (!m_queue) return Fail("Invalid Print Destination");
        // The device is copied because the posted items live on after this call, while the
        // caller's device may not.
        target = {.options = *m_queue, .device = m_device ? std::make_shared<CDeviceInfo>(*m_device) : nullptr};
    } else {
        if (!m_services.askTarget) return Fail("Choosing a printer is not available.");
        if (!m_services.askTarget(target)) return Fail({});
    }
    const int kind = target.options.destinationKind;
    if (kind != kDispatchPrint && kind != kDispatchKestrinFolder && kind != kDispatchToFile) {
        Fail("Work Order Jobs can only be sent to printer and 3rd party queues");
        TimedMessageBox(kBoxOk | kBoxWarning, m_message, "Dravik", kBoxMilliseconds);
        return false;
    }
    // Only printing needs a device; the two folder kinds go on without one.
    if (kind == kDispatchPrint && !target.device) return Fail("Invalid Print Destination");

    // Collected first and posted at the end, so a set that can't be read keeps the whole order
    // from being printed in part.
    std::vector<std::unique_ptr<CDispatchInfo>> items;
    for (const auto& set : m_order.Sections) {
        const int copies = CopiesOf(m_order, *set);
        if (copies == 0) continue;
        auto item = MakeItem(*set, copies, target, useQueueSettings);
        if (!item) return false;
        // The size before the push is this set's position among those printed; skipped sets use up
        // no number.
        if (kind == kDispatchKestrinFolder)
            item->target.kestrinJobNumber =
                KestrinNumber(target.options, item->target.kestrinFolder, !useQueueSettings, items.size());
        items.push_back(std::move(item));
    }
    // Made only now, as the number of sets that really go out is known after the loop.
    const auto open = std::make_shared<OpenSets>(static_cast<int>(items.size()));
    for (const auto& item : items) item->openSets = open;
    m_services.postBatch(std::move(items));
    m_status = {};  // the sets report to it from now on
    return true;
}

// The target comes by value, because the options are changed for this set and the next one must
// start from the original.
std::unique_ptr<CDispatchInfo> CWorkOrderDispatcher::MakeItem(const _tagMOSectionInfo& set, int copies,
                                                              SendToChoice target, bool fromQueue) {
    const auto fail = [&](const char* what, const std::string& cause) {
        Fail(what + (" " + set.JobPath) + ": " + cause);
        return nullptr;
    };
    CJobTicketArchiveRead ticket(set.JobPath, 0);
    CJobDef job;
    if (!ticket.ReadJob(job) || !ticket.ReadJobSettings(job.settings))
        return fail("Failed to read section", ticket.LastError());
    for (const auto& file : job.files) {
        // Paths are set anew from where the job lies now, since a package may have been moved
        // after it was written.
        if (!RebaseJobFile(*file, FolderOfFile(set.JobPath)))
            return fail("Failed to read section Job", "a path is too long");
    }

    _tagJobSettings& settings = *job.settings;
    // The set fills gaps only: its name and media are used where the job has none, and the media
    // is at least bond.
    if (settings.jobName[0] == '\0') WriteField(settings.jobName, set.Name);
    if (settings.media == kJobMediaNone) settings.media = std::max<int>(set.LargeMedia, kJobMediaBond);
    WriteField(settings.machineName, GetComputerNameString());

    QueueOptions& options = target.options;
    // Kept aside because OptionsForJob may replace it with the job's setting, while for an order
    // the target's choice counts.
    const bool collate = options.collate;
    if (fromQueue) options = OptionsForJob(options, settings);
    options.sets = copies;  // the job's own copies don't count here
    options.collate = collate;
    if (options.destinationKind == kDispatchKestrinFolder && options.kestrinType != kKestrinMode3)
        options.kestrinFolder = FolderOfKestrinQueue(options.kestrinFolder);
    // An operator's choice always gets a folder for each set; a queue only if it is set up so.
    if (options.destinationKind == kDispatchToFile && (!fromQueue || options.jobNameSubfolder))
        options.outputFolder = OutputFolder(options.outputFolder, settings, set.JobPath);

    // All changes to the options have to be made before this call, which builds the item from
    // them.
    auto item = MakeDispatchItem(job, target);
    item->status = m_status;
    item->owner = m_owner;
    item->jobPath = m_workOrderFile;
    item->setName = set.Name;
    // A transmittal that isn't there is left out without an error, but one that can't be loaded
    // fails the set.
    if (!TransmittalPath.empty() && FileExists(TransmittalPath)) {
        auto transmittal = CreateJobFileDef("1.0");
        if (!InitJobFileFromPath(TransmittalPath, *transmittal) || !HasPath(*transmittal->record, TransmittalPath))
            return fail("Failed to read section Job", TransmittalPath);
        // Read before the record is moved into the list. The id marks which file is the cover
        // sheet.
        item->coverSheet = ReadField(transmittal->record->fileId);
        // It is printed first in either order.
        item->files.insert(item->settings.backToFront != 0 ? item->files.end() : item->files.begin(),
                           std::move(transmittal));
    }
    return item;
}

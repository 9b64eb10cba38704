#include "windows/monitor/dispatch_item.h"

#include <algorithm>
#include <filesystem>

#include "core/settings.h"
#include "dispatch/print_order.h"
#include "jobs/device_orientation.h"
#include "jobs/file_record.h"
#include "jobs/job_paths.h"
#include "jobs/job_ticket.h"
#include "jobs/kestrin_job.h"
#include "jobs/listed_files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "queues/job_completion.h"
#include "queues/queue_info.h"
#include "queues/queue_job_files.h"
#include "queues/queue_job_reader.h"

namespace {

constexpr uint8_t kTurnForDevice = 2;  // _tagJobSettings::orientationMode

Status ReadTicketJob(const std::string& path, CJobDef& job) {
    if (const Status read = ReadTicket(path, job); !read) return read;
    CJobTicketArchiveRead ticket(path, 0);  // finds files that lie beside it
    if (!ticket.ReadJob(job) || !ticket.ReadJobSettings(job.settings)) return Error{ticket.LastError()};
    if (job.IsIncomplete()) return Error{"The job has no files."};
    _tagJobSettings& settings = *job.settings;
    if (settings.orientationMode != kTurnForDevice) return {};
    if (const Status turned = OrientFilesForDevice(job.files, kShortSideAcross); !turned) return turned;
    if (!settings.collate) return {};
    if (settings.copies <= 1) settings.copies = job.files.front()->record->copies;
    for (const auto& file : job.files) file->record->copies = 1;
    return {};
}

Status ReadOtherJob(const std::string& path, CJobDef& job) {
    const std::string extension = FoldCase(GetFilePart(path, FilePart::Extension));
    bool read = false;
    if (extension == "job") {
        const CKSJobTicketReader reader(path);
        read = reader.GetJobSettings(*job.settings) && reader.GetJobFiles(job.files);
        if (read)
            if (const Status turned = OrientFilesForDevice(job.files, kKestrinStation); !turned) return turned;
    } else if (extension == "txt") {
        read = ReadListJob(path, job.files);
    } else if (extension == "ini") {
        read = ReadIniJob(path, job.files, *job.settings);
    }
    if (!read) return Error{"The job can't be read."};
    if (job.files.empty()) return Error{"None of the job's files exists."};
    if (job.settings->jobName[0] == '\0') WriteField(job.settings->jobName, GetFilePart(path, FilePart::BareName));
    return {};
}

int16_t Count(const JobFileList& files) { return static_cast<int16_t>(std::min<size_t>(files.size(), INT16_MAX)); }

/// The folder for the output of one job.
std::string OutputFolder(const std::string& name, const QueueOptions& options, const _tagJobSettings& settings) {
    if (!options.jobNameSubfolder) return options.outputFolder;
    std::string job = TrimBlanks(ReadField(settings.jobName));
    if (job.empty()) job = TrimBlanks(ReadField(settings.jobNumber));
    const std::string folder = JoinPath({options.outputFolder, SafeComponent(job + "_" + name)});
    return MakeFolder(folder) ? folder : options.outputFolder;
}

/// A ticket with such files fails; lists and options that other programs write are taken as far as they go.
void TellOfMissingFiles(const std::string& path, const JobFileList& files, Notices& notices) {
    const auto tell = [&](const std::string& file) { notices.Add("Not printed: " + file + " (missing or damaged)"); };
    if (const auto listed = ReadListedFiles(path); listed && FoldCase(GetFilePart(path, FilePart::Extension)) == "txt")
        for (const std::string& missing : listed.Value().missing) tell(missing);
    for (const auto& file : files)
        if (!file->record->enabled) tell(GetFilePath(*file->record));
}

}  // namespace

Result<CJobDef> ReadQueuedJob(const std::string& path) {
    CJobDef job;
    job.header = std::make_unique<_tagJobArchiveHeader>();
    job.settings = std::make_unique<_tagJobSettings>();
    job.address = std::make_unique<_tagAddressInfo>();
    job.appInfo = std::make_unique<_tagJobAppInfo>();
    const std::string extension = FoldCase(GetFilePart(path, FilePart::Extension));
    const bool isTicket = extension == "pjt" || extension == "pjs";
    if (const Status read = isTicket ? ReadTicketJob(path, job) : ReadOtherJob(path, job); !read) return read.Failure();
    job.header->fileCount = job.settings->fileCount = Count(job.files);
    return job;
}

bool GoesToPrinter(const QueueOptions& options) {
    return options.destinationKind <= kDispatchPrint || options.destinationKind > kDispatchFtp;
}

QueueOptions OptionsForJob(const CQueueInfo& queue, const CJobDef& job) {
    QueueOptions options = OptionsForJob(queue.options, *job.settings);
    if (GoesToPrinter(options)) options.destinationKind = kDispatchPrint;
    return options;
}

std::unique_ptr<CDispatchInfo> BuildQueueDispatch(const std::string& path, CJobDef job, const CQueueInfo& queue,
                                                  const CDeviceInfo* device, const SendToChoice* choice) {
    SendToChoice order = choice ? *choice : SendToChoice{.options = OptionsForJob(queue, job)};
    if (!order.device && device) order.device = std::make_shared<CDeviceInfo>(*device);
    QueueOptions& options = order.options;
    const std::string extension = FoldCase(GetFilePart(path, FilePart::Extension));
    if (extension == "pjt" || extension == "pjs") {
        WriteField(job.settings->noticeEmail, CSettingsManager().GetDefaultEmailAddress());
        if (options.destinationKind == kDispatchPrint && queue.descriptor.type == kQueueDirect && options.directFlag)
            job.settings->rotation = kJobRotateProductive;
    } else if (!choice) {
        options.backToFront = false;  // jobs of other programs come out as they are listed
    }
    if (options.destinationKind == kDispatchKestrinFolder && !choice) {
        options.kestrinFolder = FolderOfKestrinQueue(options.kestrinFolder);
        options.kestrinJobNumber = GetNextJobNumber(JoinPath({options.kestrinFolder, "LATEST.NUM"}));
    }
    if (options.destinationKind == kDispatchToFile)
        options.outputFolder = OutputFolder(NameForDelivery(path, QueueFolder(queue)), options, *job.settings);

    auto item = MakeDispatchItem(job, order);
    if (extension == "txt" || extension == "ini") TellOfMissingFiles(path, job.files, item->notices);
    item->jobPath = path;
    item->unattended = choice == nullptr;
    return item;
}

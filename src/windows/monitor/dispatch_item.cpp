#include "windows/monitor/dispatch_item.h"

#include <algorithm>
#include <filesystem>

#include "core/settings.h"
#include "dispatch/program_settings.h"
#include "jobs/device_orientation.h"
#include "jobs/job_paths.h"
#include "jobs/job_ticket.h"
#include "jobs/kestrin_job.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "queues/job_completion.h"
#include "queues/queue_info.h"
#include "queues/queue_job_files.h"
#include "queues/queue_job_reader.h"
#include "records/job_values.h"
#include "windows/sendto/send_to.h"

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

/// What a ticket leaves open its queue decides; what the operator chose holds before both.
void TakePrintOptions(_tagJobSettings& settings, const QueueOptions& options, bool isChosen) {
    TakeFinishing(settings, options);
    settings.folderKind = static_cast<uint8_t>(options.folderKind);
    settings.foldPattern = options.foldPatternCopy;
    WriteField(settings.foldPatternName, options.foldPatternName);
    if (isChosen || settings.outputTray == 0)
        settings.outputTray = static_cast<uint8_t>(std::max(options.outputTray, 0));
    if (isChosen || settings.sizePolicy == kJobSizeNotSet) settings.sizePolicy = options.sizePolicy;
    if (isChosen || settings.backToFront == 0) settings.backToFront = options.backToFront;
    if (!isChosen) return;
    settings.copies = static_cast<int16_t>(options.sets);
    settings.collate = options.collate;
    settings.roll = static_cast<int16_t>(options.roll);
}

std::string OutputFolder(const std::string& name, const QueueOptions& options, const _tagJobSettings& settings) {
    if (!options.jobNameSubfolder) return options.outputFolder;
    std::string job = TrimBlanks(ReadField(settings.jobName));
    if (job.empty()) job = TrimBlanks(ReadField(settings.jobNumber));
    const std::string folder =
        JoinPath({options.outputFolder, SafeComponent(job + "_" + name)});
    return MakeFolder(folder) ? folder : options.outputFolder;
}

void TakeDestination(CDispatchInfo& item, const std::string& name, const QueueOptions& options, bool isChosen) {
    switch (item.kind) {
        case kDispatchKestrinFolder:
            item.kestrinFolder = GetFilePart(options.kestrinFolder, FilePart::Folder);
            item.kestrinJobNumber = isChosen ? options.kestrinJobNumber
                                             : GetNextJobNumber(JoinPath({item.kestrinFolder, "LATEST.NUM"}));
            item.kestrinType = options.kestrinType;
            break;
        case kDispatchToFile: item.outputFolder = OutputFolder(name, options, item.settings); break;
        case kDispatchQueue: item.destination = options.queueFile; break;
        case kDispatchFtp:
            item.ftp = {options.ftpAddress, options.ftpUserName, options.ftpPassword, options.ftpFolder,
                        options.ftpPassive};
            break;
        default: break;
    }
}

void TakePaper(CDispatchInfo& item, const QueueOptions& options, const SendToChoice* choice) {
    if (!choice) {
        item.driverPaper = {.valid = !options.paperSizeName.empty(),
                            .id = static_cast<int16_t>(options.paperSizeId),
                            .width = options.paperWidth,
                            .length = options.paperLength};
        WriteField(item.driverPaper.name, options.paperSizeName);
        return;
    }
    item.printQuality = choice->quality;
    item.driverPaper = choice->paper;
    item.driverTray = choice->tray;
    for (const DevicePtr& device : choice->moreDevices) item.AddDevice(*device);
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
    QueueOptions options = queue.options;
    const _tagJobSettings& settings = *job.settings;
    if (GoesToPrinter(options)) options.destinationKind = kDispatchPrint;
    options.sets = std::clamp<int>(settings.copies, 1, 999);
    options.collate = settings.collate != 0;
    if (settings.roll != kJobRollNone) options.roll = settings.roll;
    if (settings.sizePolicy != kJobSizeNotSet) options.sizePolicy = settings.sizePolicy;
    if (settings.backToFront != 0) options.backToFront = true;
    if (settings.outputTray != 0) options.outputTray = settings.outputTray;
    options.passthru = options.passthru || settings.passthrough != 0;
    return options;
}

std::unique_ptr<CDispatchInfo> BuildQueueDispatch(const std::string& path, CJobDef job, const CQueueInfo& queue,
                                                  const CDeviceInfo* device, const SendToChoice* choice) {
    const QueueOptions options = choice ? choice->options : OptionsForJob(queue, job);
    const bool isPrinted = options.destinationKind == kDispatchPrint;
    _tagJobSettings& settings = *job.settings;
    const std::string extension = FoldCase(GetFilePart(path, FilePart::Extension));
    if (extension == "pjt" || extension == "pjs") {
        WriteField(settings.noticeEmail, CSettingsManager().GetDefaultEmailAddress());
        TakePrintOptions(settings, options, choice != nullptr);
        if (isPrinted && queue.descriptor.type == kQueueDirect && options.directFlag)
            settings.rotation = kJobRotateProductive;
    } else if (choice) {
        TakePrintOptions(settings, options, true);
    }

    auto item = std::make_unique<CDispatchInfo>(static_cast<DispatchKind>(options.destinationKind), device, settings,
                                                job.files);
    TakeProgramSettings(*item);
    item->header = *job.header;
    item->address = *job.address;
    item->appInfo = *job.appInfo;
    item->jobPath = path;
    item->unattended = choice == nullptr;
    item->resolution = options.resolution;
    item->outputType = options.fileType;
    item->combine = options.multipage;
    item->passThrough = options.passthru;
    item->namePattern = item->fileMask = options.fileMask;
    item->writeJobFile = options.jobTicketWithOutput;
    if (choice) {
        item->leaveHighResolution = choice->leaveHighResolution;
        item->grayOutput = choice->grayOutput;
        item->sourceRoot = choice->sourceRoot;
    }
    float width = -1, height = 0;
    std::string unit;
    if (!ParseSizeText(ReadField(settings.paperSize), width, height, unit)) width = -1;
    item->mediaWidth = choice && choice->rollWidth > 0 ? choice->rollWidth : width;
    item->mediaUnit = choice && choice->rollWidth > 0 ? choice->rollUnit : unit.find("mm") != std::string::npos ? 1 : 2;
    TakeDestination(*item, NameForDelivery(path, QueueFolder(queue)), options, choice != nullptr);
    if (device && isPrinted) TakePaper(*item, options, choice);
    return item;
}

/*
 * Turns a job file of a queue into a CJobDef that can be sent. ReadQueuedJob creates the records,
 * ReadAnyJob picks a reader by the kind of file, and the reader fills in files and settings or
 * returns the reason why it can't. Tickets and Kestrin jobs also get their drawings turned for the
 * device. CheckMeant and TellOfLeftOutFiles stand beside this path: one compares drawings that a
 * ticket could mean in two folders, the other collects notices about files that won't be printed.
 */
#include "queues/queued_job.h"

#include <algorithm>

#include "jobs/device_orientation.h"
#include "jobs/file_checker.h"
#include "jobs/file_record.h"
#include "jobs/job_paths.h"
#include "jobs/job_ticket.h"
#include "jobs/kestrin_job.h"
#include "kits/hotwatch/folder_facts.h"
#include "platform/file_copy.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "queues/job_file_kinds.h"
#include "queues/own_files.h"
#include "queues/queue_job_files.h"
#include "queues/queue_job_reader.h"

namespace {

constexpr uint8_t kTurnForDevice = 2;  // _tagJobSettings::orientationMode

/// Copies mostly keep the date, if not its nanoseconds: large drawings need not be read for that.
bool IsCopy(const std::string& one, const std::string& other) {
    const FileVersion first = VersionOf(one), second = VersionOf(other);
    constexpr int64_t kMicrosecond = 1000;
    // Different sizes settle it without reading anything. Dates count in whole microseconds:
    // 1,000,999 and 1,000,001 both give 1000 and are equal, while 999 and 1,000 give 0 and 1, so
    // that the bytes have to decide.
    return first.size == second.size &&
           (first.changed / kMicrosecond == second.changed / kMicrosecond || HaveSameBytes(one, other));
}

// Stops at the first drawing that exists both here and at its place below savedIn with different
// contents. Files that are disabled, lie outside here or exist in just one of the two places pass.
Status CompareFiles(const JobFileList& files, const std::string& savedIn, const std::string& here) {
    for (const auto& file : files) {
        const std::string found = GetFilePath(*file->record), other = PlaceAfterMove(found, here, savedIn);
        if (file->record->enabled && IsBelowFolder(here, found) && FileExists(found) && FileExists(other) &&
            !IsCopy(found, other))
            return Error{"The job may mean " + other + " or " + found + ", and they differ. Nothing was printed."};
        // Overlays are compared even when the file that carries them is disabled or has passed.
        if (Status meant = CompareFiles(file->overlays, savedIn, here); !meant) return meant;
    }
    return {};
}

Status ReadTicketJob(const std::string& path, CJobDef& job) {
    if (const Status read = ReadTicket(path, job); !read) return read;
    CJobTicketArchiveRead ticket(path, 0);  // finds files that lie beside it
    if (IsQueueFolder(FolderOfFile(path))) ticket.LiesAmongOthers();
    if (!ticket.ReadJob(job) || !ticket.ReadJobSettings(job.settings)) return Error{ticket.LastError()};
    if (job.IsIncomplete()) return Error{"The job has no files."};
    _tagJobSettings& settings = *job.settings;
    // The rest is for jobs that are to be turned; others keep their files and copies as the ticket
    // has them.
    if (settings.orientationMode != kTurnForDevice) return {};
    if (const Status turned = OrientFilesForDevice(job.files, kShortSideAcross); !turned) return turned;
    if (!settings.collate) return {};
    // For collated sets the count moves from the files to the job. With job copies 1 and a first
    // file of 3, the job gets 3 and its files 1 each; a job that already says 2 or more keeps its
    // number. The first file has to be asked before the loop overwrites its count.
    if (settings.copies <= 1) settings.copies = job.files.front()->record->copies;
    for (const auto& file : job.files) file->record->copies = 1;
    return {};
}

Status ReadKestrinJob(const std::string& path, CJobDef& job) {
    const CKSJobTicketReader reader(path);
    if (!reader.GetJobSettings(*job.settings) || !reader.GetJobFiles(job.files)) return Error{"The job can't be read."};
    // No setting is asked here, unlike for tickets: the files are turned for the station in any
    // case.
    return OrientFilesForDevice(job.files, kKestrinStation);
}

Status ReadAnyJob(const std::string& path, CJobDef& job) {
    const JobFileKind& kind = KindOfJobFile(path);
    // Starts as a failure, so that kinds which leave the switch without reading anything, such as
    // work orders and packages, are refused. Tickets return from within the switch and skip the
    // checks after it.
    Status read = Error{"The job can't be read."};
    switch (kind.form) {
        case JobForm::Ticket: return ReadTicketJob(path, job);
        case JobForm::Kestrin:
            if (kind.arrives) read = ReadKestrinJob(path, job);
            break;
        case JobForm::List:
            if (kind.isOptions ? ReadIniJob(path, job.files, *job.settings) : ReadListJob(path, job.files)) read = {};
            break;
        case JobForm::WorkOrder:
        case JobForm::Package:
        case JobForm::None: break;
    }
    if (!read) return read;
    if (job.files.empty()) return Error{"None of the job's files exists."};
    // A name that the job brought along stays; an empty one is replaced by the bare name of the
    // job file.
    if (job.settings->jobName[0] == '\0') WriteField(job.settings->jobName, GetFilePart(path, FilePart::BareName));
    return {};
}

}  // namespace

Result<CJobDef> ReadQueuedJob(const std::string& path) {
    CJobDef job;
    // The readers write through these pointers, so the records have to exist before ReadAnyJob is
    // called.
    job.header = std::make_unique<_tagJobArchiveHeader>();
    job.settings = std::make_unique<_tagJobSettings>();
    job.address = std::make_unique<_tagAddressInfo>();
    job.appInfo = std::make_unique<_tagJobAppInfo>();
    if (const Status read = ReadAnyJob(path, job); !read) return read.Failure();
    // The count has 16 bits: 40,000 files are recorded as 32,767 instead of turning negative,
    // while job.files keeps them all.
    job.header->fileCount = job.settings->fileCount =
        static_cast<int16_t>(std::min<size_t>(job.files.size(), INT16_MAX));
    return job;
}

Status CheckMeant(const std::string& path) {
    const std::string folder = FolderOfFile(path);
    if (KindOfJobFile(path).form != JobForm::Ticket || !IsQueueFolder(folder)) return {};
    CJobTicketArchiveRead ticket(path, 0);
    ticket.LiesAmongOthers();
    const std::string savedIn = ticket.FindOldFolder();
    CJobDef job;
    // No old folder, or a ticket that can't be read, counts as success here: there is nothing to
    // compare, and ReadQueuedJob returns its own error for an unreadable ticket.
    return savedIn.empty() || !ticket.ReadJob(job) ? Status() : CompareFiles(job.files, savedIn, folder);
}

void TellOfLeftOutFiles(const std::string& path, const JobFileList& files, Notices& notices) {
    const auto tell = [&](const std::string& file) {
        tagFileCheckInfo info;
        // The text that the checker supplies goes first. Without one, -1 is told as missing and
        // any other result as damaged.
        const bool isMissing = CFileChecker().CheckFile(file, info) == -1;
        notices.Add("Not printed: " + (!info.problem.empty() ? info.problem
                                                             : file + (isMissing ? ": it is missing."
                                                                                 : ": it is damaged, or no drawing.")));
    };
    const JobFileKind& kind = KindOfJobFile(path);
    // Names whose drawings are missing are taken from the list itself; the loop at the end goes
    // through the files that were read.
    if (kind.form == JobForm::List)
        if (const auto listed = kind.drawings(path))
            for (const std::string& missing : listed.Value().missing) tell(missing);
    if (kind.form == JobForm::Kestrin) return;
    // The operator's own choice is to leave out what can be printed.
    for (const auto& file : files)
        if (!file->record->enabled && file->record->fileType == kFileUnknown) tell(GetFilePath(*file->record));
}

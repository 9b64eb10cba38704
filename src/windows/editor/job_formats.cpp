#include "windows/editor/job_formats.h"

#include <algorithm>
#include <filesystem>

#include "core/operator.h"
#include "core/utilities.h"
#include "jobs/device_orientation.h"
#include "jobs/job_paths.h"
#include "jobs/job_ticket.h"
#include "jobs/kestrin_job_writer.h"
#include "jobs/late_progress.h"
#include "jobs/pfs_job.h"
#include "jobs/text_listing.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "queues/own_files.h"
#include "queues/queued_job.h"
#include "windows/editor/file_adding.h"
#include "windows/workorders/hub_jobs.h"

namespace {

constexpr uint8_t kOrientWhenLoaded = 2;

/// A ticket that was copied with its drawings may still name the old ones.
void FollowMove(const JobFileList& files, const std::string& oldFolder, const std::string& newFolder) {
    const auto copies = FindCopies(files, oldFolder, newFolder);
    std::vector<std::string> named;
    for (const auto& [path, copy] : copies) named.push_back(path);
    if (!named.empty() &&
        AskOperator(kBoxYesNo | kBoxWarning,
                    "This job was copied here and names files of the old folder:" + ListForMessage(named) +
                        "\nFiles of these names came along with it. Do you want to use those that came along?") ==
            kAnswerYes)
        UseCopies(files, copies);
    MoveSources(files, oldFolder, newFolder);
}

/// Colours lie beside a saved job; until then in the temporary folder. Those that were set there later belong to the
/// job from which this one was copied, or were not to be kept: this one gets a set of its own.
void LeaveOtherColors(_tagJobSettings& settings, const std::string& path) {
    const std::string colors = ColorSetOfJob(settings, path);
    std::error_code unknown;
    if (FolderOfFile(colors) + "/" == PrivateTempFolder() && FileExists(colors) &&
        std::filesystem::last_write_time(colors, unknown) > std::filesystem::last_write_time(path, unknown))
        std::ranges::copy(_tagJobSettings().colorSet, settings.colorSet);
}

/// A job that its queue refuses for a namesake of a drawing can still be opened, to be put right.
bool MayTakeNamesakes(const std::string& path) {
    const Status meant = CheckMeant(path);
    return meant || AskOperator(kBoxYesNo | kBoxWarning | kBoxDefault2,
                                meant.Failure().text +
                                    "\nDo you want to open the job with the drawings that lie in the queue?") ==
                        kAnswerYes;
}

Status ReadTicket(const std::string& path, JobFromFile& read) {
    CJobTicketArchiveRead reader(path, 0);
    if (IsQueueFolder(FolderOfFile(path))) reader.LiesAmongOthers();
    if (!reader.ReadJob(read.job) || !reader.ReadJobSettings(read.job.settings)) {
        const std::string& cause = reader.LastError();  // of the records: nothing that an operator knows
        return Error{cause.starts_with("Failed to")
                         ? GetFilePart(path, FilePart::Name) + " is damaged or no job file.\n(" + cause + ")"
                         : cause};
    }
    if (const std::string oldFolder = reader.FindOldFolder(); !oldFolder.empty()) {
        if (!MayTakeNamesakes(reader.Path())) return CancelledByOperator();
        read.isCopy = true;
        FollowMove(read.job.files, oldFolder, FolderOfFile(path));
    }
    // An older ticket that was to stay as it is has been read from a copy, which is no place for a job.
    if (reader.Path() != path || path == LastSentJobPath()) read.path.clear();
    else LeaveOtherColors(*read.job.settings, path);
    if (read.job.settings->orientationMode != kOrientWhenLoaded) return {};
    return OrientFilesForDevice(read.job.files, kShortSideAcross);
}

Status WriteTicket(const std::string& path, CJobDef& job) {
    // What lies there is named by its place beside the ticket, so that all can move together.
    if (const std::string colorSet = ReadField(job.settings->colorSet); FolderOfFile(colorSet) == FolderOfFile(path))
        WriteField(job.settings->colorSet, GetFilePart(colorSet, FilePart::Name));
    for (const auto& file : job.files) MakeRelative(*file, FolderOfFile(path));
    // For a ticket that is moved alone.
    if (const std::string folder = ToStoredPath(FolderOfFile(path)); folder.size() < sizeof(job.appInfo->ticketFolder))
        WriteField(job.appInfo->ticketFolder, folder);
    CJobTicketArchiveSave writer(path);
    return writer.WriteJob(job) ? Status() : Error{writer.LastError()};
}

Status ReadKestrin(const std::string& path, JobFromFile& read) {
    const CKSJobTicketReader reader(path);
    if (!reader.GetJobSettings(*read.job.settings) || !reader.GetJobFiles(read.job.files))
        return Error{GetFilePart(path, FilePart::Name) + " is no Kestrin job, or it is damaged."};
    read.kind = reader.version == kKestrin421 ? kJobKindKestrin421 : kJobKindKestrin425;
    return OrientFilesForDevice(read.job.files, kKestrinStation);
}

template <KestrinVersion version>
Status WriteKestrin(const std::string& path, CJobDef& job) {
    return WriteKestrinJob(path, job, version);
}

Status ReadHubTicket(const std::string& path, JobFromFile& read) {
    CVXJobManager manager(path);
    if (const Status asked = manager.PromptJobAction(); !asked) return asked;
    const HubJobAction action = manager.Action();
    if (action == kHubDownloadOnly || action == kHubDownloadAndOpen)
        if (const Status downloaded = manager.RunDownloader(); !downloaded) return downloaded;
    if (action == kHubDownloadOnly) return CancelledByOperator();  // there is no job to show
    CJobDef& job = read.job;
    if (const Status ticket = manager.ReadJobTicket(*job.settings, job.files, action == kHubOpenOnly); !ticket)
        return ticket;
    return action == kHubOpenOnly ? Status() : manager.ConvertDownloadedFiles(job.files);
}

Status ReadListing(const std::string& path, JobFromFile& read) {
    // The desktop's file manager names its chosen files so: they are a new job.
    if (path.find("shell_list.txt") != path.npos) read.path.clear();
    return ReadTextListing(path, read.job.files);
}

constexpr JobFormat kFormats[] = {
    {kJobKindTicket, ReadTicket, WriteTicket, true},
    {kJobKindSet, ReadTicket, WriteTicket, true},
    {kJobKindKestrin421, ReadKestrin, WriteKestrin<kKestrin421>},
    {kJobKindKestrin425, ReadKestrin, WriteKestrin<kKestrin425>},
    {kJobKindPfs, [](const std::string& path, JobFromFile& read) { return ReadPfsJob(path, read.job); },
     [](const std::string& path, CJobDef& job) { return WritePfsJob(path, job); }},
    {kJobKindVexmoor, ReadHubTicket, nullptr},
    {kJobKindListing, ReadListing,
     [](const std::string& path, CJobDef& job) { return WriteTextListing(path, job.files); }},
};

}  // namespace

size_t HashJobFile(const std::string& path) {
    const auto bytes = ReadWholeFile(path);
    return bytes ? std::hash<std::string>{}(bytes.Value()) : 0;
}

const JobFormat* FindJobFormat(int kind) {
    const auto* found = std::ranges::find(kFormats, kind, &JobFormat::kind);
    return found == std::end(kFormats) ? nullptr : found;
}

/*
 * Records how a queue job ended and then files it away. CompleteQueueJob writes the result into
 * the job's tickets, or renames a Kestrin job, and after a success moves or deletes the files as
 * the queue's options say. What belongs to a job depends on HasOwnFolder: a job alone in a folder
 * below the queue's takes the whole folder along, another one just its own files. The steps work
 * on the file system directly and report failure through their return values, so their order
 * decides what is left behind when one fails.
 */
#include "windows/monitor/job_completion.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>

#include "jobs/job_paths.h"
#include "jobs/job_ticket.h"
#include "jobs/work_order_file.h"
#include "platform/files.h"
#include "platform/log_file.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "queues/queue_info.h"
#include "queues/queue_job_files.h"

namespace fs = std::filesystem;

namespace {

enum class JobFile { Ticket, WorkOrder, Kestrin, List };

// The extension decides, whatever its case. An unknown or missing one counts as a ticket.
JobFile KindOf(const std::string& path) {
    const std::string extension = FoldCase(GetFilePart(path, FilePart::Extension));
    if (extension == "dwo") return JobFile::WorkOrder;
    if (extension == "job" || extension == "joberr" || extension == "jobbak") return JobFile::Kestrin;
    return extension == "txt" || extension == "ini" ? JobFile::List : JobFile::Ticket;
}

/// The job's tickets: one, those of a work order's sets, or none.
std::vector<std::string> TicketsOf(const std::string& path) {
    const JobFile kind = KindOf(path);
    if (kind == JobFile::Ticket) return {path};
    std::vector<std::string> tickets;
    _tagWorkOrderData order;
    if (kind != JobFile::WorkOrder || !CDVWorkOrder(path).Read(order)) return tickets;
    // Sets whose tickets lie outside the work order's folder are passed over, so their files stay
    // unchanged.
    for (const auto& set : order.Sections)
        if (IsBelowFolder(FolderOfFile(path), set->JobPath)) tickets.push_back(set->JobPath);
    return tickets;
}

/// True when at least one ticket took the change.
template <class Change>
bool ChangeTickets(const std::string& path, Change change) {
    bool changed = false;
    for (const std::string& ticket : TicketsOf(path)) {
        // A ticket that fails is logged and the loop goes on, so a work order can end up with some
        // of its sets changed.
        const Status done = ChangeJobSettings(ticket, change);
        if (done) changed = true;
        else TraceLog("%s", done.Failure().text.c_str());
    }
    return changed;
}

/// False also when nobody can tell, as on a share that is away.
bool HasOwnFolder(const std::string& path, const std::string& queueFolder) {
    const fs::path file(path), folder = file.parent_path();
    std::error_code failed;
    // The file system compares the folders, so two spellings of the queue's folder are still
    // recognised as one. A folder outside the queue's is never taken for the job's own.
    if (fs::equivalent(folder, queueFolder, failed) || failed || !IsBelowFolder(queueFolder, folder)) return false;
    // Another job file beside this one makes the folder a shared one. Subfolders aren't searched.
    for (fs::directory_iterator at(folder, failed), end; !failed && at != end; at.increment(failed))
        if (at->path() != file && MatchesPattern(at->path().filename().string(), "*.pjt;*.dwo;*.job")) return false;
    // A listing that broke off may have missed another job, so it counts as shared and the callers
    // leave the folder alone.
    return !failed;
}

std::vector<std::string> OwnFiles(const std::string& path) {
    std::vector<std::string> files{path};
    // "Plan.pjt" takes "Plan.pje" along if that exists.
    const std::string companion = GetPathWithoutExtension(path) + ".pje";
    if (FileExists(companion)) files.push_back(companion);
    return files;
}

bool MoveFile(const fs::path& from, const fs::path& to) {
    std::error_code failed;
    fs::rename(from, to, failed);
    if (!failed) return true;
    // Another disk.
    failed.clear();
    fs::copy(from, to, fs::copy_options::overwrite_existing | fs::copy_options::copy_symlinks, failed);
    // The source is removed only after a successful copy. If the removal fails, the result is
    // false and both files exist.
    return !failed && fs::remove(from, failed);
}

// With "Plan" and "Plan_1" taken, the result is "Plan_2". The name isn't reserved; the caller
// makes the folder afterwards.
std::string FreeName(const std::string& wanted) {
    std::string name = wanted;
    for (int i = 1; FileExists(name); ++i) name = wanted + "_" + std::to_string(i);
    return name;
}

bool MoveJob(const std::string& path, const std::string& queueFolder, const std::string& moveFolder) {
    if (moveFolder.empty()) return false;
    const std::string to = FreeName(JoinPath({moveFolder, NameForDelivery(path, queueFolder)}));
    if (HasOwnFolder(path, queueFolder)) return CopyOrMoveFolder(FolderOfFile(path), to, true, false);
    if (!MakeFolder(to)) return false;
    // Stops at the first file that fails; those moved before it stay in the new place.
    return std::ranges::all_of(OwnFiles(path), [&](const std::string& file) {
        return MoveFile(file, JoinPath({to, GetFilePart(file, FilePart::Name)}));
    });
}

}  // namespace

bool WriteJobStatus(const std::string& path, int status) {
    // An empty path has no extension and would otherwise pass for a ticket.
    return !path.empty() &&
           ChangeTickets(path, [status](_tagJobSettings& settings) { settings.status = static_cast<int16_t>(status); });
}

EndedJob CompleteQueueJob(const std::string& path, bool success, const CQueueInfo& queue) {
    TraceLog("Job Completed(%d): %s", success, path.c_str());
    EndedJob job;
    job.path = path;
    const JobFile kind = KindOf(path);
    if (kind == JobFile::Kestrin && success) {
        // Renamed before the filing below, which has to work with the new name. If the renaming
        // fails, the job goes on under its old one.
        const std::string done = GetPathWithoutExtension(path) + ".jobbak";
        if (std::rename(path.c_str(), done.c_str()) == 0) job.path = done;
    }
    if (kind == JobFile::Ticket || kind == JobFile::WorkOrder) {
        const int status = success ? kJobPrinted : kJobError;
        job.readable = ChangeTickets(path, [&](_tagJobSettings& settings) {
            // The lambda runs once for each ticket; the first address that isn't empty is kept for
            // the whole job.
            if (job.noticeEmail.empty()) job.noticeEmail = ReadField(settings.noticeEmail);
            settings.status = static_cast<int16_t>(status);
            // Stops at the largest 16-bit value instead of overflowing.
            if (success && settings.printedCount < INT16_MAX) ++settings.printedCount;
            WriteField(settings.printedDate, FormatTime(LocalTimeNow(), DateTimeFormat()));
        });
        // When no ticket took the result, the job is neither moved nor deleted, even after a
        // success.
        if (!job.readable) return job;
        TraceLog("Job Status Updated (%d)", status);
    }
    if (!success) return job;
    const std::string queueFolder = QueueFolder(queue);
    // Moving wins when the queue asks for both.
    if (queue.options.moveJob)
        job.filed = MoveJob(job.path, queueFolder, ToNativePath(queue.options.moveFolder));
    else if (queue.options.deleteJob)
        job.filed = RemoveJobFiles(job.path, queueFolder);
    TraceLog("Job moved (%d): %s", job.filed, GetFilePart(path, FilePart::Folder).c_str());
    return job;
}

std::string NameForDelivery(const std::string& path, const std::string& queueFolder) {
    const std::string name = GetFilePart(path, FilePart::BareName), folder = FolderOfFile(path);
    // "Q/P1/Job.pjt" in the queue folder "Q" is called "P1", while "Q/Job.pjt" remains "Job".
    return name == "Job" && folder != queueFolder ? GetFilePart(folder, FilePart::Name) : name;
}

bool MarkInterrupted(const std::string& path) {
    if (KindOf(path) != JobFile::Kestrin) return WriteJobStatus(path, kJobError);
    // Kestrin jobs have no ticket to write into, so the extension carries the state.
    return std::rename(path.c_str(), (GetPathWithoutExtension(path) + ".joberr").c_str()) == 0;
}

bool RemoveJobFiles(const std::string& path, const std::string& queueFolder) {
    // A path without a folder is refused before anything is deleted.
    if (GetFilePart(path, FilePart::Folder).empty()) return false;
    if (HasOwnFolder(path, queueFolder)) return DeleteFolder(FolderOfFile(path));
    return std::ranges::all_of(OwnFiles(path), [](const std::string& file) { return std::remove(file.c_str()) == 0; });
}

bool CopyOrMoveFolder(const std::string& from, const std::string& to, bool move, bool failIfExists) {
    // A target inside the source would be copied into itself.
    if (IsBelowFolder(from, to) || !IsDirectory(from)) return false;
    if ((failIfExists && FileExists(to)) || !MakeFolder(to)) return false;
    std::error_code failed;
    // The entries are collected first, since moving them changes the folder that the iterator is
    // walking through.
    std::vector<fs::directory_entry> entries;
    for (fs::directory_iterator at(from, failed), end; !failed && at != end; at.increment(failed))
        entries.push_back(*at);
    bool all = !failed;
    for (const fs::directory_entry& entry : entries) {
        const fs::path& source = entry.path();
        const fs::path target = fs::path(to) / source.filename();
        // A link to a folder is handled as an entry of its own, not followed, so what it points to
        // stays untouched.
        if (entry.is_directory(failed) && !entry.is_symlink(failed)) {
            // The result is gathered with &=, so one failure doesn't keep the remaining entries
            // from being tried. Existing subfolders are accepted, as the test for an existing
            // target concerns the top folder.
            all &= CopyOrMoveFolder(source, target, move, false);
        } else if (move) {
            all &= MoveFile(source, target);
        } else {
            failed.clear();
            const auto existing = failIfExists ? fs::copy_options::none : fs::copy_options::overwrite_existing;
            fs::copy(source, target, existing | fs::copy_options::copy_symlinks, failed);
            all &= !failed;
        }
    }
    if (move && all) fs::remove(from, failed);  // only when it is empty
    return all;
}

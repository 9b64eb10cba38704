/*
 * Sends a job into another queue by filling a folder under a half-made name and renaming it to the
 * job number once the ticket is written. A source file that several records name is copied once,
 * and the copied records are pointed at the new places before the ticket is saved. Failures come
 * back as false with the reason kept in the message, and a folder whose filling failed is deleted.
 * A drawing that the operator ignores has its record disabled instead of ending the send.
 */
#include "queues/queue_dispatcher.h"

#include <algorithm>
#include <filesystem>

#include "core/operator.h"
#include "jobs/chosen_pens.h"
#include "jobs/file_record.h"
#include "jobs/job_paths.h"
#include "jobs/job_ticket.h"
#include "platform/file_copy.h"
#include "platform/files.h"
#include "platform/log_file.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "queues/queue_job_files.h"
#include "queues/queue_library.h"
#include "queues/shared_folder.h"
#include "records/job_values.h"

namespace fs = std::filesystem;

namespace {

// Bounds the search in NextJobNumber, which gives back the last number drawn when each one before
// it was in use.
constexpr int kMostNumbers = 10000;

/// The text as it is when it is a date, else now.
void MakeDate(std::span<char> field) {
    std::tm time{};
    if (!ParseTime(ReadField(field), DateTimeFormat(), time)) time = LocalTimeNow();
    WriteField(field, FormatTime(time, DateTimeFormat()));
}

}  // namespace

bool CQueueDispatcher::Fail(const std::string& text) {
    m_message = text;
    return false;
}

std::string CQueueDispatcher::NextJobNumber(const CQueueInfo& queue) {
    // A counter that was lost begins anew, among the folders of old jobs.
    std::string number;
    // Each round draws another number: if the counter gives 5, 6 and 7 and folders 5 and 6 exist,
    // 7 is taken. An empty number ends the loop as well and tells Dispatch that the counter
    // failed.
    for (int i = 0; i < kMostNumbers; ++i) {
        number = GetNextJobNumber(QueueCounterFile(queue), MissingCounter::Create);
        if (number.empty() || !FileExists(JoinPath({QueueFolder(queue), number}))) break;
    }
    return number;
}

bool CQueueDispatcher::Dispatch() {
    CQueueInfo queue;
    if (!GetQueueInfo(m_job.queueFile, queue)) return Fail("Invalid Queue Error = (" + GetLastQueueError() + ")");
    const std::string number = NextJobNumber(queue);
    const std::string jobFolder = JoinPath({QueueFolder(queue), number});
    const auto failed = [&](const std::string& reason) {
        return Fail("Failed to create job directory (" + reason + ")\n" + jobFolder);
    };
    if (number.empty()) return failed("the queue's job counter can't be used");

    // Stations that watch the queue see the job when it is complete.
    m_hidden = HalfFolder(QueueFolder(queue), number);
    // Taken before the folder is made and kept until the function returns, so it also covers the
    // rename or the deletion.
    const FileLock lock(m_hidden, 0);
    if (!lock) return failed("it can't be locked");
    if (const Status made = MakeSharedFolder(m_hidden); !made) return failed(made.Failure().text);
    bool done = CopyIntoQueue(number);
    // Has to come before the rename, which makes the job visible.
    ShareAllBelow(m_hidden);
    if (done)
        if (const Status shown = RenameNoReplace(m_hidden, jobFolder); !shown) done = failed(shown.Failure().text);
    // Reached after a failed rename too, since that sets done to false.
    if (!done) DeleteFolder(m_hidden);
    return done;
}

bool CQueueDispatcher::CopyIntoQueue(const std::string& number) {
    const auto step = [&] {
        if (m_job.progress) m_job.progress->Step();
    };
    step();
    // The ticket is built from copies because folders, dates and status are rewritten below, while
    // m_job only refers to the caller's records.
    CJobDef job;
    job.header = std::make_unique<_tagJobArchiveHeader>(m_job.header);
    job.appInfo = std::make_unique<_tagJobAppInfo>(m_job.appInfo);
    job.address = std::make_unique<_tagAddressInfo>(m_job.address);
    job.settings = std::make_unique<_tagJobSettings>(m_job.settings);
    for (const auto& file : m_job.files) {
        if (file && file->record && file->record->enabled) {
            job.files.push_back(std::make_unique<CJobFileDef>(*file));
            if (!CopyFileDefinition(*job.files.back())) return false;
        }
        // Disabled files count as well: three files give five steps, with the one before the loop
        // and the one after the ticket.
        step();
    }

    // An ignored file stays in the list with its record disabled, so a list that isn't empty may
    // still have nothing to print.
    if (std::ranges::none_of(job.files, [](const auto& file) { return file->record->enabled; }))
        return Fail(m_ignored.empty() ? "The job has no file that can be printed."
                                      : "None of the job's files could be copied.");

    _tagJobSettings& settings = *job.settings;
    const std::string colors = GetColorSetPath(&settings, nullptr);
    if (!colors.empty() && FileExists(colors)) {
        const std::string name = GetFilePart(colors, FilePart::Name);
        // Another station may not find them where they are.
        if (const std::error_code error = CopyWholeFile(colors, JoinPath({m_hidden, name}), true))
            return Fail("Failed to Copy Job files\n" + colors + ": " + error.message());
        // Only the name is stored, as the copy lies beside the ticket and the folder is still to
        // be renamed.
        WriteField(settings.colorSet, name);
    } else {
        std::ranges::copy(_tagJobSettings().colorSet, settings.colorSet);  // the editor's may get colours meanwhile
    }
    WriteField(settings.jobNumber, number);
    MakeDate(settings.submitDate);
    MakeDate(settings.dueDate);
    // Here it begins anew.
    settings.status = kJobPending;
    settings.printedCount = 0;
    WriteField(settings.printedDate, "");
    settings.passthrough = m_job.passThrough;
    // The field has 16 bits: 40000 files would be stored as 32767. Ignored files are counted,
    // since they are still in the list.
    job.header->fileCount = static_cast<int16_t>(std::min<size_t>(job.files.size(), INT16_MAX));
    CJobTicketArchiveSave ticket(JoinPath({m_hidden, number + ".pjt"}));
    if (!ticket.WriteJob(job)) return Fail(ticket.LastError());
    step();
    return true;
}

/// The file's place below the job's folder; files of the same name from other folders go into "_1" and so on, and the
/// pages of one file share one copy. Empty after a failure.
std::string CQueueDispatcher::CopyOnce(const std::string& source) {
    if (m_ignored.contains(source)) return {};
    // The reference stays valid while the map grows. After a failure the entry stays empty, which
    // counts as not copied.
    std::string& place = m_copies[source];
    if (!place.empty()) return place;
    const std::string name = GetFilePart(source, FilePart::Name);
    std::string relative = name;
    // The job's own ticket and its companions come later, under the name of the folder.
    const std::string own = GetFilePart(m_hidden, FilePart::Name).substr(2) + ".";
    // With job number 12, a drawing "12.pjt" goes to "_1/12.pjt". The ticket isn't there yet for
    // FileExists to find, so the name has to be kept free here.
    const bool taken = name.starts_with(own);
    for (int i = 1; (taken && relative == name) || FileExists(FindPathNoCase(JoinPath({m_hidden, relative}))); ++i)
        relative = JoinPath({"_" + std::to_string(i), name});
    const std::string target = JoinPath({m_hidden, relative});
    MadeFolder(GetFilePart(target, FilePart::Folder));
    while (const std::error_code error = CopyWholeFile(source, target, true)) {
        // Whatever was written goes before the operator is asked, so neither ignoring nor giving
        // up leaves part of a file behind.
        std::remove(target.c_str());
        const int answer =
            AskOperator(kBoxAbortRetryIgnore | kBoxError, "Unable to copy file " + source + "\n" + error.message());
        if (answer == kAnswerIgnore) {
            m_ignored.insert(source);
            return {};
        }
        if (answer == kAnswerRetry) continue;
        TraceLog("Error: %d Unable to copy %s to %s", error.value(), source.c_str(), target.c_str());
        Fail(Format("Failed to Copy Job files (%d)", error.value()) + "\n" + source + ": " + error.message());
        return {};
    }
    ClearFileAttributes(target, kFileReadOnly);
    // Fills the map entry through the reference, so the next page with this source gets the same
    // place.
    return place = relative;
}

/// The next queue prints it from where it is.
bool CQueueDispatcher::Stays(const std::string& path) const {
    // Without a leaving folder everything stays; with one, only what lies outside it does.
    return m_job.leaveHighResolution && (m_job.leavingFolder.empty() || !IsBelowFolder(m_job.leavingFolder, path));
}

bool CQueueDispatcher::CopyFileDefinition(CJobFileDef& file) {
    if (!file.record || !file.record->enabled) return true;
    _tagJobFileInfo& record = *file.record;
    if (!record.folder[0]) return Fail(ReadField(record.name) + ": the file's folder is not known.");
    if (!Stays(GetFilePath(record))) {
        const std::string copy = CopyOnce(GetFilePath(record));
        if (copy.empty()) {
            // The job is printed without it.
            if (m_ignored.contains(GetFilePath(record))) record.enabled = 0;
            // True for an ignored file, whose overlays are then not looked at; false when the
            // operator gave up, which ends the send.
            return !record.enabled;
        }
        // Relative to the job's folder, such as "_1", so it still holds after the rename.
        WriteField(record.folder, GetFilePart(copy, FilePart::Folder));
    }

    const auto take = [&](std::span<char> field) {
        const std::string path = ReadField(field);
        // Such a field keeps its text and doesn't stop the send. An ignored file below is treated
        // the same way.
        if (IsNoFile(path) || Stays(path) || !FileExists(path) || IsDirectory(path)) return true;
        const std::string taken = CopyOnce(path);
        if (!taken.empty()) WriteField(field, taken);
        return !taken.empty() || m_ignored.contains(path);
    };
    // Another station would print with other pens.
    if (!m_job.leaveHighResolution) LeaveDefaultPens(record);
    if (!take(record.penSet) || !take(record.foldPreset)) return false;
    // Overlays go through the same steps, however deep. Ignoring one disables only that overlay,
    // not the drawing that carries it.
    return std::ranges::all_of(file.overlays,
                               [&](const auto& overlay) { return !overlay || CopyFileDefinition(*overlay); });
}

#include <algorithm>
#include <filesystem>

#include "dispatch/family_dispatchers.h"
#include "jobs/file_record.h"
#include "jobs/job_paths.h"
#include "jobs/kestrin_job_writer.h"
#include "jobs/late_progress.h"
#include "platform/file_copy.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

constexpr int kPlpMode3 = 3;

/// The sheets go into a folder named by the job's number, then the job file appears beside it, whole.
Status DropJob(const CDispatchInfo& item, const std::string& folder) {
    CJobDef job;
    job.settings = std::make_unique<_tagJobSettings>(item.settings);
    job.files = CopyFiles(item.files);
    for (const auto& file : job.files) {
        if (item.Cancelled()) return CancelledByOperator();
        const std::string source = GetFilePath(*file->record);
        if (const std::error_code error = CopyWholeFile(source, JoinPath({folder, ReadField(file->record->name)})))
            return Error{source + ": " + error.message()};
        if (!WritePathField(file->record->folder, folder)) return Error{folder + ": the path is too long"};
    }
    const KestrinVersion version = item.target.kestrinType == 0 ? kKestrin421 : kKestrin425;
    if (version == kKestrin421)  // it knows no sets
        for (const auto& file : job.files)
            file->record->copies = static_cast<int16_t>(
                std::min(std::max<int>(file->record->copies, 1) * std::max<int>(item.settings.copies, 1), 32767));
    return WriteKestrinJob(folder + ".job", job, version);
}

}  // namespace

Status CKestrinJobDispatcher::Check() {
    if (m_item.target.kestrinType == kPlpMode3) return Error{"Sending to PLP Mode-3 folders is not available."};
    if (!IsDirectory(m_item.target.kestrinFolder))
        return Error{m_item.target.kestrinFolder + ": the Kestrin queue can't be reached"};
    return {};
}

bool CKestrinJobDispatcher::Dispatch() {
    if (const Status ready = Check(); !ready) return Finish(ready);
    ReportStatus("Sending the job to " + m_item.target.kestrinFolder);
    const std::string folder = JoinPath({m_item.target.kestrinFolder, SafeComponent(m_item.target.kestrinJobNumber)});
    std::error_code error;
    // Whoever prints the queue may have taken the folder away and left the job file.
    if (FileExists(folder + ".job") || !std::filesystem::create_directory(folder, error))
        return Finish(Error{folder + ": " + (error ? error.message() : "there is a job of this number already")});
    const Status dropped = DropJob(m_item, folder);
    if (!dropped) DeleteFolder(folder);
    return Finish(dropped);
}

#include "queues/own_files.h"

#include <algorithm>
#include <filesystem>
#include <set>

#include "jobs/file_record.h"
#include "jobs/file_types.h"
#include "jobs/job_paths.h"
#include "jobs/job_ticket.h"
#include "jobs/kestrin_job.h"
#include "jobs/work_order_file.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "queues/job_file_kinds.h"
#include "queues/queue_job_reader.h"

namespace fs = std::filesystem;

namespace {

bool IsBelow(const std::string& folder, const std::string& path) {
    return path.starts_with(folder + "/") && path.find("/../") == path.npos;
}

class Gathering {
public:
    explicit Gathering(const std::string& jobFile) : m_folder(FolderOfFile(jobFile)), m_finder(m_folder) {}

    void Add(const std::string& path) {
        if (!IsBelow(m_folder, path)) {
            if (FileExists(path) && !IsDirectory(path)) m_files.elsewhere.push_back(path);
        } else if (m_known.insert(path).second) {
            m_files.drawings.push_back(path);
        }
    }
    void AddIfThere(const std::string& path) {
        if (!path.empty() && FileExists(path) && !IsDirectory(path)) Add(path);
    }
    /// Jobs are moved: a drawing that isn't where it was may lie beside the job file.
    void AddFiles(const JobFileList& files) {
        for (const auto& file : files) {
            const _tagJobFileInfo& record = *file->record;
            std::string folder = fs::path(GetFilePath(record)).parent_path(), name = ReadField(record.name);
            const bool isThere = m_finder.Find(folder, name);
            const std::string path = JoinPath({folder, name});
            if (isThere || (record.enabled && IsBelow(m_folder, path))) Add(path);
            else if (record.enabled) m_files.hasOthers = true;
            AddIfThere(ReadField(record.penSet));
            if (!IsNoFile(ReadField(record.foldPreset))) AddIfThere(ReadField(record.foldPreset));
            AddFiles(file->overlays);
        }
    }
    Status AddTicket(const std::string& path) {
        CJobDef job;
        if (const Status read = ReadTicket(path, job); !read) return read;
        AddFiles(job.files);
        AddIfThere(ColorSetOfJob(*job.settings, path));
        const std::string companion = ReadField(job.header->companionName);
        if (!companion.empty()) AddIfThere(JoinPath({FolderOfFile(path), FileNameFromJob(companion)}));
        if (m_files.elsewhere.empty()) return {};
        if (const auto start = ReadTicketStart(path); start && IsAbsolutePath(start.Value().savedIn))
            for (const std::string& file : m_files.elsewhere)
                if (IsBelow(start.Value().savedIn, file))
                    m_files.mayCome.push_back(PlaceAfterMove(file, start.Value().savedIn, m_folder));
        return {};
    }
    Status AddOrder(const std::string& path) {
        _tagWorkOrderData order;
        if (!CDVWorkOrder(path).Read(order)) return Error{path + ": the work order can't be read."};
        for (const auto& set : order.Sections) {
            if (set->JobFileName.empty() || set->JobFileName == "ERROR") continue;
            Add(set->JobPath);
            if (!IsBelow(m_folder, set->JobPath)) continue;
            if (!FileExists(set->JobPath)) return Error{set->JobPath + " isn't there yet."};
            if (Status added = AddTicket(set->JobPath); !added) return added;
            if (!set->WOInfo.empty() && set->WOInfo != "ERROR")
                Add(JoinPath({FolderOfFile(set->JobPath), FileNameFromJob(set->WOInfo)}));
        }
        return {};
    }
    OwnFiles Take() { return std::move(m_files); }

private:
    const std::string m_folder;
    JobFileFinder m_finder;
    std::set<std::string> m_known;
    OwnFiles m_files;
};

}  // namespace

std::string FindQueueFile(const std::string& folder) {
    const fs::path plain = fs::path(JoinPath({folder, "x"})).parent_path();
    const std::string file = (plain / plain.filename()).string() + ".dvq";
    return FileExists(file) ? file : "";
}

bool IsQueueFolder(const std::string& folder) { return !FindQueueFile(folder).empty(); }

std::vector<std::string> DrawingsOfIni(const std::string& path) {
    const std::string folder = FolderOfFile(path);
    std::vector<std::string> drawings;
    if (!IsQueueFolder(folder)) {
        FindFiles(folder, "*.*", kFileArchive | kFileNormal, drawings, nullptr, &kDrawingPatterns);
        return drawings;
    }
    std::error_code failed;
    for (fs::directory_iterator at(folder, failed), end; !failed && at != end; at.increment(failed)) {
        std::error_code unknown;
        const std::string name = at->path().filename().string();
        if (at->is_regular_file(unknown) && !name.starts_with('.') && MatchesPattern(name, kDrawingPatterns))
            drawings.push_back(at->path().string());
    }
    std::ranges::sort(drawings);
    const std::string own = GetFilePart(path, FilePart::BareName);
    const auto isNamedAlike = [&](const std::string& drawing) {
        return SameNoCase(GetFilePart(drawing, FilePart::BareName), own);
    };
    if (std::ranges::any_of(drawings, isNamedAlike)) std::erase_if(drawings, std::not_fn(isNamedAlike));
    return drawings;
}

Result<OwnFiles> FindOwnFiles(const std::string& jobFile) {
    const JobFileKind& kind = KindOfJobFile(jobFile);
    Gathering files(jobFile);
    Status found;
    switch (kind.form) {
        case JobForm::Ticket: found = files.AddTicket(jobFile); break;
        case JobForm::WorkOrder: found = files.AddOrder(jobFile); break;
        case JobForm::Kestrin: {
            JobFileList drawings;
            if (!CKSJobTicketReader(jobFile).GetJobFiles(drawings))
                found = Error{jobFile + ": the job file can't be read."};
            files.AddFiles(drawings);
            break;
        }
        case JobForm::List: {
            const auto listed = kind.drawings(jobFile);
            if (!listed) return listed.Failure();
            for (const std::string& drawing : listed.Value().all) files.Add(drawing);
            break;
        }
        case JobForm::Package:
        case JobForm::None: break;
    }
    if (!found) return found.Failure();
    return files.Take();
}

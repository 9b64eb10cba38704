#include "queues/queue_job_reader.h"

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <map>

#include "core/utilities.h"
#include "jobs/job_paths.h"
#include "jobs/job_ticket.h"
#include "jobs/kestrin_job.h"
#include "jobs/work_order_file.h"
#include "platform/files.h"
#include "platform/operator.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "queues/arrivals.h"
#include "queues/package.h"
#include "queues/queue_library.h"

namespace {

std::string ExtensionOf(const std::string& path) { return FoldCase(GetFilePart(path, FilePart::Extension)); }

uint32_t ColorOf(int status) {
    switch (status) {
        case kJobHold: return 0xE64A00;
        case kJobPrinted: return 0x808080;
        case kJobError: return 0xFF0000;
        default: return 0x00FF00;
    }
}

void SetStatus(QueueJobRow& row, int status) {
    row.status = status;
    row.cells[kQueueStatus] = GetJobStatusName(status);
}

/// The columns that all kinds of jobs take from the job's settings.
void FillFromSettings(QueueJobRow& row, const _tagJobSettings& job, size_t sheets) {
    SetStatus(row, job.status);
    row.cells[kQueueDueDate] = ReadField(job.dueDate);
    row.cells[kQueueSets] = std::to_string(job.copies);
    row.cells[kQueueSheets] = std::to_string(sheets);
    const std::string company = ReadField(job.account), second = ReadField(job.accountShort);
    // Editors store the same text in both.
    row.cells[kQueueCompany] = company.empty() || company.starts_with(second) ? (company.empty() ? second : company)
                                                                             : company + '-' + second;
    row.cells[kQueueJobName] = ReadField(job.jobName);
    row.cells[kQueueJobNumber] = job.jobNumber[0] ? ReadField(job.jobNumber) : ReadField(job.jobName);
    row.cells[kQueueSender] = ReadField(job.userName);
    row.cells[kQueueReceivedDate] = ReadField(job.submitDate);
    row.cells[kQueueLastPrinted] = job.printedDate[0] ? ReadField(job.printedDate) : "never";
    row.cells[kQueuePrinted] = std::to_string(job.printedCount);
    row.cells[kQueueReason] = ReadField(job.reason);
}

QueueJobRow FailedRow(const std::string& path, QueueJobKind kind, const std::string& reason) {
    QueueJobRow row{path, kJobError, kind, {}, true, ColorOf(kJobError)};
    SetStatus(row, kJobError);
    row.cells[kQueueJobNumber] = row.cells[kQueueJobName] = GetFilePart(path, FilePart::Name);
    row.cells[kQueueFullPath] = GetFilePart(path, FilePart::Folder);
    row.cells[kQueueReason] = reason;
    return row;
}

QueueJobRow TicketRow(const std::string& path) {
    CJobDef job;
    if (const Status read = ReadTicket(path, job); !read) return FailedRow(path, kQueueJobTicket, read.Failure().text);
    QueueJobRow row{path, kJobPending, kQueueJobTicket, {}, false, ColorOf(job.settings->status)};
    FillFromSettings(row, *job.settings, job.files.size());
    row.cells[kQueueProject] = ReadField(job.settings->projectName);
    row.cells[kQueueFullPath] = GetFilePart(path, FilePart::Folder);
    return row;
}

QueueJobRow KestrinRow(const std::string& path) {
    const CKSJobTicketReader reader(path);
    _tagJobSettings job;
    if (!reader.GetJobSettings(job)) return FailedRow(path, kQueueKestrinJob, "The job file can't be read.");
    QueueJobRow row{path, kJobPending, kQueueKestrinJob, {}, false, std::nullopt};
    FillFromSettings(row, job, static_cast<size_t>(std::max(reader.GetFileCount(), 0)));
    if (row.cells[kQueueJobName].empty()) row.cells[kQueueJobName] = GetFilePart(path, FilePart::BareName);
    const std::string extension = ExtensionOf(path);
    if (extension.ends_with("err")) SetStatus(row, kJobError);
    if (extension.ends_with("bak")) SetStatus(row, kJobPrinted);
    return row;
}

std::optional<QueueJobRow> WorkOrderRow(const std::string& path) {
    _tagWorkOrderData order;
    if (!CDVWorkOrder(path).Read(order)) return FailedRow(path, kQueueWorkOrder, "The work order can't be read.");
    if (order.Sections.empty() || order.Sections[0]->JobFileName.empty() || order.Sections[0]->JobFileName == "ERROR")
        return std::nullopt;
    QueueJobRow row = TicketRow(order.Sections[0]->JobPath);
    row.path = path;
    row.kind = kQueueWorkOrder;
    row.cells[kQueueJobNumber] = row.cells[kQueueJobName] = order.Fields.Name;
    row.cells[kQueueProject] = order.Fields.Project;
    row.cells[kQueueSender] = order.Fields.UserName;
    row.cells[kQueueFullPath] = GetFilePart(path, FilePart::Folder);
    return row;
}

bool ChangedLately(const std::string& path) {
    std::error_code failed;
    const auto changed = std::filesystem::last_write_time(path, failed);
    return !failed && std::filesystem::file_time_type::clock::now() - changed < std::chrono::minutes(1);
}

/// The job files and packages of the queue's folder and its direct sub-folders, by name.
std::vector<std::string> FindCandidates(const std::string& folder) {
    namespace fs = std::filesystem;
    std::vector<std::string> found;
    const auto list = [&](const fs::path& where, const auto& enter) {
        std::error_code failed;
        std::vector<fs::directory_entry> entries;
        for (fs::directory_iterator at(where, failed), end; !failed && at != end; at.increment(failed))
            entries.push_back(*at);
        std::ranges::sort(entries);
        for (const fs::directory_entry& entry : entries) {
            const std::string name = entry.path().filename().string();
            if (name.starts_with('.')) continue;
            if (entry.is_directory(failed))
                enter(entry);
            else if (MatchesPattern(name, "*.pjt;*.zip;*.dwo;*.job;*.jobbak;*.joberr"))
                found.push_back(entry.path().string());
        }
    };
    list(folder, [&](const fs::directory_entry& entry) {
        if (!entry.is_symlink()) list(entry.path(), [](const fs::directory_entry&) {});
    });
    return found;
}

}  // namespace

Status ReadTicket(const std::string& path, CJobDef& job) {
    std::ifstream file(path, std::ios::binary);
    std::string start(6, '\0');
    file.read(start.data(), static_cast<std::streamsize>(start.size()));
    if (SameNoCase(start, "DVTXML"))
        return Error{"This is a job ticket of an older version. Open it in a job window to convert it."};
    CJobTicketArchiveRead reader(path, 1);
    if (!reader.ReadJob(job)) return Error{reader.LastError()};
    return {};
}

std::optional<QueueJobRow> ReadQueueJob(const std::string& path) {
    const UnattendedWork quiet;  // a list asks nothing
    const std::string extension = ExtensionOf(path);
    if (extension == "pjt") return TicketRow(path);
    if (extension == "job" || extension == "jobbak" || extension == "joberr") return KestrinRow(path);
    if (extension == "dwo") return WorkOrderRow(path);
    if (extension == "zip")
        if (const Status usable = CheckPackage(GetFilePart(path, FilePart::Folder), path); !usable)
            return FailedRow(path, kQueueJobTicket, usable.Failure().text);
    return std::nullopt;
}

CQueueJobReader::CQueueJobReader(const std::string& queueFile, IQueueJobList& list)
    : m_folder(GetFilePart(ToNativePath(queueFile), FilePart::Folder)), m_list(list) {}

bool CQueueJobReader::Refresh() {
    m_list.Clear();
    if (m_folder.empty()) return false;
    std::vector<std::string> candidates = FindCandidates(m_folder);
    std::map<std::string, std::string> failures;
    bool unpacked = false;
    for (const std::string& path : candidates) {
        if (ExtensionOf(path) != "zip" || BelongsToTicket(m_folder, path)) continue;
        if (const auto kind = UnpackPackage(m_folder, path); !kind) {
            // One that is still being copied arrives later.
            if (!ChangedLately(path)) failures[path] = kind.Failure().text;
        } else if (RetirePackage(m_folder, path, PackageEnd::Keep)) {
            unpacked = true;
        }
    }
    if (unpacked) candidates = FindCandidates(m_folder);
    for (const std::string& path : candidates) {
        const auto failure = failures.find(path);
        if (failure != failures.end())
            m_list.AddRow(FailedRow(path, kQueueJobTicket, failure->second));
        else if (ExtensionOf(path) != "zip")
            if (auto row = ReadQueueJob(path)) m_list.AddRow(std::move(*row));
    }
    return true;
}

bool CQueueJobReader::AddJob(const std::string& path, int row, bool sortAgain) {
    if (row < 0) {
        for (int i = m_list.GetRowCount() - 1; i >= 0 && row < 0; --i)
            if (m_list.GetRow(i).path == path) row = i;
    }
    auto content = ReadQueueJob(row < 0 ? path : m_list.GetRow(row).path);
    if (!content) return false;
    if (row < 0)
        row = m_list.AddRow(std::move(*content));
    else
        m_list.SetRow(row, std::move(*content));
    m_list.ShowRow(row);
    if (sortAgain) m_list.SortAgain();
    return true;
}

void CQueueJobReader::CollectByStatus(std::vector<std::string>& paths, int status) const {
    for (int i = 0; i < m_list.GetRowCount(); ++i) {
        const QueueJobRow& row = m_list.GetRow(i);
        if (row.status != status) continue;
        TakeQueueJob(row.path);
        paths.push_back(row.path);
    }
}

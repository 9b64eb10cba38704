#include "queues/queue_job_reader.h"

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "core/utilities.h"
#include "jobs/job_paths.h"
#include "jobs/job_ticket.h"
#include "jobs/kestrin_job.h"
#include "jobs/work_order_file.h"
#include "platform/files.h"
#include "platform/operator.h"
#include "platform/parallel.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "queues/arrivals.h"
#include "queues/job_file_kinds.h"
#include "queues/own_files.h"
#include "queues/package.h"
#include "queues/queue_journal.h"

namespace fs = std::filesystem;

namespace {

uint32_t ColorOf(int status) {
    switch (status) {
        case kJobHold: return 0xE64A00;
        case kJobPrinted: return 0x808080;
        case kJobError: return 0xFF0000;
        default: return 0x00FF00;
    }
}

/// The columns that all kinds of jobs take from the job's settings.
void FillFromSettings(QueueJobRow& row, const _tagJobSettings& job, size_t sheets) {
    SetRowStatus(row, job.status);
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
    SetRowStatus(row, kJobError);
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
    if (const auto result = KindOfJobFile(path).result) SetRowStatus(row, *result);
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

bool IsPackage(const std::string& path) { return KindOfJobFile(path).form == JobForm::Package; }

/// Unpacks what waits; gives the rows of those that can't be unpacked.
std::vector<QueueJobRow> UnpackAll(const std::string& folder, const std::vector<std::string>& candidates) {
    std::vector<QueueJobRow> failures;
    TakenFiles taken(QueueJournal::FileOf(fs::path(JoinPath({folder, "x"})).parent_path()));
    for (const std::string& path : candidates) {
        if (!IsPackage(path) || BelongsToJob(path) ||
            QueueJournal::IsTaken(taken, folder, fs::path(path).lexically_relative(folder).string()))
            continue;
        if (const auto unpacked = TakePackage(folder, path); !unpacked)
            failures.push_back(FailedRow(path, kQueueJobTicket, unpacked.Failure().text));
    }
    return failures;
}

/// The job files and packages of the queue's folder and its direct sub-folders, by name.
std::vector<std::string> FindCandidates(const std::string& folder) {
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
            if (entry.is_directory(failed)) enter(entry);
            else if (KindOfJobFile(name).IsShown()) found.push_back(entry.path().string());
        }
    };
    list(folder, [&](const fs::directory_entry& entry) {
        if (!entry.is_symlink()) list(entry.path(), [](const fs::directory_entry&) {});
    });
    return found;
}

}  // namespace

void SetRowStatus(QueueJobRow& row, int status) {
    row.status = status;
    row.cells[kQueueStatus] = GetJobStatusName(status);
    if (row.textColor) row.textColor = ColorOf(status);
}

QueueJobRow FailedRow(const std::string& path, const std::string& reason) {
    return FailedRow(path, kQueueJobTicket, reason);
}

Status ReadTicket(const std::string& path, CJobDef& job) {
    std::ifstream file(path, std::ios::binary);
    std::string start(6, '\0');
    file.read(start.data(), static_cast<std::streamsize>(start.size()));
    if (SameNoCase(start, "DVTXML"))
        return Error{"This is a job ticket of an older version. Open it in a job window to convert it."};
    CJobTicketArchiveRead reader(path, 1);
    if (IsQueueFolder(FolderOfFile(path))) reader.LiesAmongOthers();
    if (!reader.ReadJob(job)) return Error{reader.LastError()};
    return {};
}

std::optional<QueueJobRow> ReadQueueJob(const std::string& path) {
    const UnattendedWork quiet;  // a list asks nothing
    const JobFileKind& kind = KindOfJobFile(path);
    if (!kind.IsShown()) return std::nullopt;
    switch (kind.form) {
        case JobForm::Ticket: return TicketRow(path);
        case JobForm::Kestrin: return KestrinRow(path);
        case JobForm::WorkOrder: return WorkOrderRow(path);
        case JobForm::List:
        case JobForm::Package:
        case JobForm::None: break;
    }
    return std::nullopt;
}

CQueueJobReader::CQueueJobReader(const std::string& queueFile, IQueueJobList& list)
    : m_folder(GetFilePart(ToNativePath(queueFile), FilePart::Folder)), m_list(list) {}

Status CQueueJobReader::Refresh(Packages packages) {
    m_list.Clear();
    if (!IsDirectory(m_folder)) return Error{m_folder + ": the queue's folder can't be read."};
    std::vector<std::string> candidates = FindCandidates(m_folder);
    std::vector<QueueJobRow> failures;
    if (packages == Packages::Unpack && std::ranges::any_of(candidates, IsPackage)) {
        failures = UnpackAll(m_folder, candidates);
        candidates = FindCandidates(m_folder);
    }
    // A year's jobs, perhaps.
    std::vector<std::optional<QueueJobRow>> rows(candidates.size());
    ForEachOnThreads(static_cast<int>(rows.size()), [&](int i) {
        const auto at = static_cast<size_t>(i);
        if (!IsLeftInPackage(candidates[at])) rows[at] = ReadQueueJob(candidates[at]);
    });
    for (auto& row : rows)
        if (row) m_list.AddRow(std::move(*row));
    for (QueueJobRow& row : failures) m_list.AddRow(std::move(row));
    return {};
}

bool CQueueJobReader::AddJob(const std::string& path, int row, bool sortAgain) {
    auto content = ReadQueueJob(row < 0 ? path : m_list.GetRow(row).path);
    if (!content) return false;
    ShowJob(std::move(*content));
    if (sortAgain) m_list.SortAgain();
    return true;
}

void CQueueJobReader::ShowJob(QueueJobRow content) {
    int row = m_list.FindRow(content.path);
    if (row < 0) row = m_list.AddRow(std::move(content));
    else m_list.SetRow(row, std::move(content));
    m_list.ShowRow(row);
}

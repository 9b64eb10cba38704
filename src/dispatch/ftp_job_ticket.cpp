#include "dispatch/ftp_job_ticket.h"

#include <cstdio>

#include "jobs/chosen_pens.h"
#include "jobs/file_record.h"
#include "jobs/job_paths.h"
#include "jobs/job_ticket.h"
#include "jobs/late_progress.h"
#include "kits/zip.h"
#include "platform/files.h"
#include "platform/identity.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "records/job_values.h"

namespace {

constexpr size_t kLongestPrefix = 150;  // what follows tells jobs apart

std::string FolderOf(const std::string& name) {
    const size_t end = name.rfind('/');
    return end == name.npos ? "" : name.substr(0, end);
}

}  // namespace

std::string CFtpJobTicket::MakeJobName(const std::string& prefix) {
    const std::tm now = LocalTimeNow();
    // Jobs of one second, from whatever station, don't take each other's place.
    return SafeComponent((prefix.empty() ? "" : CutText(prefix, kLongestPrefix) + "_") +
                         Format("FTP_%d%d%d_%d%d%d_%s", now.tm_mon + 1, now.tm_mday, now.tm_year + 1900, now.tm_hour,
                                now.tm_min, now.tm_sec, NewUuid().substr(0, 8).c_str()));
}

/// The name under which the file lies in the package.
Result<std::string> CFtpJobTicket::AddFile(const std::string& path) {
    if (!FileExists(path) || IsDirectory(path)) return Error{path + ": the file is missing"};
    return m_files.Add(path, SafeComponent(GetFilePart(path, FilePart::Name)));
}

/// Adds a file with all that belongs to it; its record then names them as they lie in the package.
Status CFtpJobTicket::CollectFiles(CJobFileDef& file) {
    _tagJobFileInfo& record = *file.record;
    if (record.folder[0] == 0) return Error{ReadField(record.name) + ": the file's folder is missing"};
    const auto name = AddFile(GetFilePath(record));
    if (!name) return name.Failure();
    WriteField(record.folder, FolderOf(name.Value()));
    WriteField(record.name, GetFilePart(name.Value(), FilePart::Name));
    LeaveDefaultPens(record);
    for (const std::span<char> field : {std::span<char>(record.penSet), std::span<char>(record.foldPreset)}) {
        const std::string path = ReadField(field);
        if (IsNoFile(path)) continue;
        const auto stored = AddFile(path);
        if (!stored) return stored.Failure();
        WriteField(field, stored.Value());
    }
    for (const auto& overlay : file.overlays)
        if (Status added = CollectFiles(*overlay); !added) return added;
    return {};
}

Status CFtpJobTicket::Pack() {
    const auto folder = m_item.WorkFolder();
    if (!folder) return folder.Failure();
    const std::string number = ReadField(m_item.settings.jobNumber), name = ReadField(m_item.settings.jobName);
    const std::string jobName = MakeJobName(name.empty() ? number : name);
    const std::string ticketPath = JoinPath({folder.Value(), jobName + ".pjt"});

    CJobDef job;
    job.header = std::make_unique<_tagJobArchiveHeader>(m_item.header);
    job.appInfo = std::make_unique<_tagJobAppInfo>(m_item.appInfo);
    job.address = std::make_unique<_tagAddressInfo>(m_item.address);
    job.settings = std::make_unique<_tagJobSettings>(m_item.settings);
    job.settings->backToFront = m_item.printsBackToFront;
    job.files = CopyFiles(m_item.files);
    m_files.Reserve(jobName + ".pjt");
    for (const auto& file : job.files)
        if (Status added = CollectFiles(*file); !added) return added;
    if (const std::string colors = GetColorSetPath(&m_item.settings, nullptr); FileExists(colors)) {
        const auto stored = AddFile(colors);
        if (!stored) return stored.Failure();
        WriteField(job.settings->colorSet, stored.Value());
    }
    job.header->fileCount = job.settings->fileCount = static_cast<int16_t>(job.files.size());
    CJobTicketArchiveSave ticket(ticketPath);
    if (!ticket.WriteJob(job)) return Error{"Failed to create job: " + ticket.LastError()};

    const std::string zipPath = JoinPath({folder.Value(), jobName + ".zip"});
    ZipWriter zip(zipPath);
    for (const auto& [path, stored] : m_files.Places())
        if (Status added = zip.AddFile(path, stored); !added) return added;
    if (Status added = zip.AddFile(ticketPath, jobName + ".pjt"); !added) return added;
    const Status saved = zip.Save([this](double) { return !m_item.Cancelled(); });
    std::remove(ticketPath.c_str());
    if (m_item.Cancelled()) return CancelledByOperator();
    if (saved) m_strZipPath = zipPath;
    return saved;
}

bool CFtpJobTicket::CreatePackage() {
    const Status packed = Pack();
    if (!packed) m_strError = packed.Failure().text;
    return bool(packed);
}

#include "queues/package.h"

#include <sys/stat.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <functional>
#include <optional>
#include <span>
#include <thread>

#include "core/settings.h"
#include "jobs/file_record.h"
#include "jobs/job_paths.h"
#include "jobs/job_ticket.h"
#include "kits/zip.h"
#include "platform/files.h"
#include "platform/notice.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "queues/queue_job_files.h"
#include "queues/queue_job_reader.h"
#include "queues/queue_journal.h"
#include "queues/shared_folder.h"
#include "records/job_values.h"

using namespace std::chrono_literals;
namespace fs = std::filesystem;

namespace {

/// In an unpacked folder as long as its package lies in the queue: says which one it was.
constexpr char kOrigin[] = ".package";
constexpr int kLockWait = 60000;
constexpr int kMostFolders = 10000;
constexpr int kMostTries = 100;
constexpr size_t kLongName = 200;

std::string IdentityOf(const std::string& package) {
    struct stat facts;
    if (stat(package.c_str(), &facts) != 0) return {};
    return std::to_string(facts.st_size) + ' ' + std::to_string(facts.st_mtim.tv_sec) + '.' +
           std::to_string(facts.st_mtim.tv_nsec);
}

/// Of one package, with room for an ending.
std::string HiddenName(const std::string& package) {
    const std::string name = GetFilePart(package, FilePart::Name);
    return name.size() <= kLongName ? name : name.substr(0, kLongName) + std::to_string(std::hash<std::string>()(name));
}

struct Place {
    std::string folder;
    bool unpacked = false;  // from this very package
};

/// An older package of the same name may be on its way to the printer from its folder: the new one gets "<name>_1".
std::optional<Place> FindPlace(const std::string& queueFolder, const std::string& package) {
    const std::string name = GetFilePart(package, FilePart::BareName);
    const std::string identity = IdentityOf(package);
    for (int i = 0; i < kMostFolders; ++i) {
        const std::string folder = JoinPath({queueFolder, i == 0 ? name : name + '_' + std::to_string(i)});
        if (!FileExists(folder)) return Place{folder, false};
        const auto origin = ReadWholeFile(JoinPath({folder, kOrigin}), 1000);
        if (origin && origin.Value() == identity) return Place{folder, true};
    }
    return std::nullopt;
}

PackageKind KindOf(const ZipReader& zip) {
    PackageKind kind = PackageKind::Loose;
    for (const ZipEntry& entry : zip.Entries()) {
        const std::string extension = GetFilePart(entry.name, FilePart::Extension);
        if (SameNoCase(extension, "dwo")) return PackageKind::WorkOrder;
        if (SameNoCase(extension, "pjt")) kind = PackageKind::Ticket;
    }
    return kind;
}

Status CreateRemoteJobTicket(const std::vector<std::string>& names, const std::string& folder) {
    CJobDef job;
    job.header = std::make_unique<_tagJobArchiveHeader>();
    job.appInfo = std::make_unique<_tagJobAppInfo>();
    job.address = std::make_unique<_tagAddressInfo>();
    job.settings = std::make_unique<_tagJobSettings>();
    for (const std::string& name : names) {
        const std::string path = JoinPath({folder, name});
        auto file = std::make_unique<CJobFileDef>();
        file->record = std::make_unique<_tagJobFileInfo>();
        if (!InitJobFileFromPath(path, *file) || !HasPath(*file->record, path))
            return Error{name + ": the name is too long."};
        // Found from the ticket's folder.
        WriteField(file->record->folder, GetFilePart(name, FilePart::Folder));
        job.files.push_back(std::move(file));
    }
    job.header->fileCount = job.settings->fileCount = static_cast<int16_t>(std::min<size_t>(names.size(), INT16_MAX));
    WriteField(job.settings->jobName, "RemoteJob");
    const std::string now = FormatTime(LocalTimeNow(), DateTimeFormat());
    WriteField(job.settings->submitDate, now);
    WriteField(job.settings->dueDate, now);
    CJobTicketArchiveSave ticket(JoinPath({folder, "Job.pjt"}));
    return ticket.WriteJob(job) ? Status() : Status(Error{ticket.LastError()});
}

/// What a package says of its files may name those of others. Gives the place where it is to be taken from.
Result<std::string> FindInPackage(const std::string& path, const std::string& folder, const std::string& ticketFolder) {
    if (IsBelowFolder(folder, path)) return path;
    const std::string name = GetFilePart(path, FilePart::Name);
    // The second file of a name lies in a folder of its own.
    const std::string apart = JoinPath({ticketFolder, fs::path(path).parent_path().filename().string(), name});
    if (FileExists(apart)) return apart;
    if (FileExists(FindPathNoCase(JoinPath({ticketFolder, name})))) return JoinPath({ticketFolder, name});
    if (ToStoredPath(path) == path) return Error{"The package names " + path + ", which it doesn't hold."};
    Notice(path + ": this file isn't in the package; it is taken from the share.");
    return path;
}

/// A pen set or the like. Those that the site gives to everybody may be named, and one that is missing here does no
/// harm.
Result<std::string> FindSettingInPackage(const std::string& path, const std::string& folder,
                                         const std::string& ticketFolder) {
    const std::string pens = CSettingsManager().GetDefaultPenPath();
    const bool isOurs = IsBelowFolder(ProgramFolder(), path) || (!pens.empty() && IsBelowFolder(pens, path));
    auto found = FindInPackage(path, folder, ticketFolder);
    return found || (!isOurs && FileExists(path)) ? found : path;
}

Status KeepInPackage(CJobFileDef& file, const std::string& folder, const std::string& ticketFolder, bool& changed) {
    _tagJobFileInfo& record = *file.record;
    const std::string path = GetFilePath(record);
    const auto drawing = FindInPackage(path, folder, ticketFolder);
    if (!drawing) return drawing.Failure();
    if (drawing.Value() != path) {
        WriteField(record.folder, FolderOfFile(drawing.Value()));
        changed = true;
    }
    for (const std::span<char> field : {std::span<char>(record.penSet), std::span<char>(record.foldPreset)}) {
        const std::string named = ReadField(field);
        if (IsNoFile(named)) continue;
        const auto setting = FindSettingInPackage(named, folder, ticketFolder);
        if (!setting) return setting.Failure();
        if (setting.Value() == named) continue;
        if (const Status written = WritePathField(field, setting.Value()); !written) return written;
        changed = true;
    }
    for (const auto& overlay : file.overlays)
        if (Status kept = KeepInPackage(*overlay, folder, ticketFolder, changed); !kept) return kept;
    return {};
}

Status CheckTicket(const std::string& ticket, const std::string& folder) {
    CJobDef job;
    if (const Status read = ReadTicket(ticket, job); !read) return read;
    const std::string ticketFolder = FolderOfFile(ticket);
    bool changed = false;
    for (const auto& file : job.files)
        if (Status kept = KeepInPackage(*file, folder, ticketFolder, changed); !kept) return kept;
    if (const std::string colors = ReadField(job.settings->colorSet); IsAbsolutePath(colors)) {
        const auto found = FindSettingInPackage(ToNativePath(colors), folder, ticketFolder);
        if (!found) return found.Failure();
        if (found.Value().starts_with(ticketFolder + "/")) {
            WriteField(job.settings->colorSet, found.Value().substr(ticketFolder.size() + 1));
            changed = true;
        }
    }
    if (!changed) return {};
    for (const auto& file : job.files) MakeRelative(*file, ticketFolder);
    CJobTicketArchiveSave saved(ticket);
    return saved.WriteJob(job) ? Status() : Status(Error{saved.LastError()});
}

Status Check(ZipReader& zip, const std::string& folder) {
    if (!zip.PasswordFits()) return Error{"The package is locked with a password."};
    return zip.MayExtractTo(folder);
}

Status Unpack(ZipReader& zip, PackageKind kind, const std::string& folder) {
    std::vector<std::string> names;
    for (size_t i = 0; i < zip.Entries().size(); ++i) {
        auto name = zip.Extract(i, folder);
        if (!name) return name.Failure();
        if (!zip.Entries()[i].folder) names.push_back(name.Value());
    }
    if (names.empty()) return Error{"The package is empty."};
    if (kind == PackageKind::Loose) return CreateRemoteJobTicket(names, folder);
    if (kind == PackageKind::Ticket)
        for (const std::string& name : names)
            if (SameNoCase(GetFilePart(name, FilePart::Extension), "pjt"))
                if (Status checked = CheckTicket(JoinPath({folder, name}), folder); !checked) return checked;
    return {};
}

}  // namespace

Result<PackageKind> UnpackPackage(const std::string& queueFolder, const std::string& package) {
    const auto failed = [&](const std::string& reason) {
        return Error{reason.find(package) == reason.npos ? package + ": " + reason : reason};
    };
    // The job list unpacks as well. The lock's name is longer than the file's, which may be as long as can be.
    const FileLock lock(HalfFolder(queueFolder, HiddenName(package)), kLockWait);
    if (!lock)
        return failed(lock.Holder().empty() ? "it can't be locked." : "it is being unpacked by " + lock.Holder());
    auto opened = ZipReader::Open(package);
    if (!opened) return opened.Failure();
    ZipReader& zip = *opened.Value();
    const PackageKind kind = KindOf(zip);
    const auto place = FindPlace(queueFolder, package);
    if (!place) return failed("there are too many folders of its name.");
    if (place->unpacked) return kind;
    if (const Status allowed = Check(zip, queueFolder); !allowed) return failed(allowed.Failure().text);

    // Hidden from the watch until it is complete. One that was left behind by a killed program goes first.
    const std::string hidden = HalfFolder(queueFolder, HiddenName(package));
    DeleteFolder(hidden);
    Status done = MakeSharedFolder(hidden);
    if (done) done = Unpack(zip, kind, hidden);
    if (done) done = SaveWholeFile(JoinPath({hidden, kOrigin}), IdentityOf(package));
    ShareAllBelow(hidden);
    if (done) done = RenameNoReplace(hidden, place->folder);
    if (done) return kind;
    DeleteFolder(hidden);
    return failed(done.Failure().text);
}

Status RetirePackage(const std::string& queueFolder, const std::string& package, PackageEnd end) {
    const auto place = FindPlace(queueFolder, package);
    for (int i = 0;; ++i) {
        if ((end == PackageEnd::Delete ? std::remove(package.c_str())
                                       : std::rename(package.c_str(), (package + ".bak").c_str())) == 0)
            break;
        if (errno != EBUSY || i == kMostTries) return Error{package + ": can't be put aside: " + std::strerror(errno)};
        std::this_thread::sleep_for(100ms);
    }
    if (place && place->unpacked) std::remove(JoinPath({place->folder, kOrigin}).c_str());
    return {};
}

Result<std::vector<std::string>> TakePackage(const std::string& queueFolder, const std::string& package) {
    const auto kind = UnpackPackage(queueFolder, package);
    if (!kind) return kind.Failure();
    std::vector<std::string> jobs;
    std::error_code failed;
    if (const auto place = FindPlace(queueFolder, package); place && place->unpacked)
        for (fs::directory_iterator at(place->folder, failed), end; !failed && at != end; at.increment(failed))
            if (MatchesPattern(at->path().filename().string(),
                               kind.Value() == PackageKind::WorkOrder ? "*.dwo" : "*.pjt"))
                jobs.push_back(at->path().string());
    const PackageEnd end = kind.Value() == PackageKind::Ticket ? PackageEnd::Delete : PackageEnd::Keep;
    const Status retired = RetirePackage(queueFolder, package, end);
    if (retired) return jobs;
    // Its job's folder may be filed before anybody looks at the package again.
    Notice(retired.Failure().text + " It is unpacked only once all the same.");
    const auto noted = QueueJournal(queueFolder).Claim({package}, JobStage::Taken);
    if (!noted) return noted.Failure();
    return jobs;
}

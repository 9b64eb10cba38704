#include "queues/package.h"

#include <sys/stat.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <optional>
#include <thread>

#include "jobs/file_record.h"
#include "jobs/job_ticket.h"
#include "kits/zip.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "queues/queue_job_files.h"

using namespace std::chrono_literals;

namespace {

/// In an unpacked folder as long as its package lies in the queue: says which one it was.
constexpr char kOrigin[] = ".package";
constexpr int kLockWait = 60000;
constexpr int kMostFolders = 10000;

std::string IdentityOf(const std::string& package) {
    struct stat facts;
    if (stat(package.c_str(), &facts) != 0) return {};
    return std::to_string(facts.st_size) + ' ' + std::to_string(facts.st_mtim.tv_sec) + '.' +
           std::to_string(facts.st_mtim.tv_nsec);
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
    return kind == PackageKind::Loose ? CreateRemoteJobTicket(names, folder) : Status();
}

}  // namespace

Status CheckPackage(const std::string& queueFolder, const std::string& package) {
    const auto zip = ZipReader::Open(package);
    return zip ? Check(*zip.Value(), queueFolder) : Status(zip.Failure());
}

Result<PackageKind> UnpackPackage(const std::string& queueFolder, const std::string& package) {
    const FileLock lock(package, kLockWait);  // the job list unpacks as well
    const auto failed = [&](const std::string& reason) { return Error{package + ": " + reason}; };
    if (!lock) return failed("it is being unpacked by another program.");
    auto opened = ZipReader::Open(package);
    if (!opened) return opened.Failure();
    ZipReader& zip = *opened.Value();
    const PackageKind kind = KindOf(zip);
    const auto place = FindPlace(queueFolder, package);
    if (!place) return failed("there are too many folders of its name.");
    if (place->unpacked) return kind;
    if (const Status allowed = Check(zip, queueFolder); !allowed) return failed(allowed.Failure().text);

    // Hidden from the watch until it is complete. One that was left behind by a killed program goes first.
    const std::string hidden = JoinPath({queueFolder, ".~" + GetFilePart(package, FilePart::Name)});
    DeleteFolder(hidden);
    std::error_code error;
    std::filesystem::create_directory(hidden, queueFolder, error);  // with the rights of the queue's folder
    if (error) return failed(error.message());
    Status done = Unpack(zip, kind, hidden);
    if (done) done = SaveWholeFile(JoinPath({hidden, kOrigin}), IdentityOf(package));
    if (done) done = RenameNoReplace(hidden, place->folder);
    if (done) return kind;
    DeleteFolder(hidden);
    return failed(done.Failure().text);
}

bool RetirePackage(const std::string& queueFolder, const std::string& package, PackageEnd end) {
    const auto place = FindPlace(queueFolder, package);
    bool gone = false;
    for (int i = 0; i < 100 && !gone; ++i) {
        gone = (end == PackageEnd::Delete ? std::remove(package.c_str())
                                          : std::rename(package.c_str(), (package + ".bak").c_str())) == 0;
        if (gone || errno != EBUSY) break;
        std::this_thread::sleep_for(100ms);
    }
    if (gone && place && place->unpacked) std::remove(JoinPath({place->folder, kOrigin}).c_str());
    return gone;
}

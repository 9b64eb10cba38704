#include "queues/job_filing.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <filesystem>

#include "jobs/job_paths.h"
#include "platform/descriptor.h"
#include "platform/file_copy.h"
#include "platform/files.h"
#include "platform/notice.h"
#include "platform/paths.h"
#include "queues/arrivals.h"
#include "queues/job_file_kinds.h"
#include "queues/own_files.h"
#include "queues/queued_job.h"
#include "queues/shared_folder.h"

namespace fs = std::filesystem;

namespace {

Status Failed(const std::string& path, const std::error_code& error) { return Error{path + ": " + error.message()}; }

Status CopyTree(const fs::path& from, const fs::path& to) {
    std::error_code failed;
    fs::create_directory(to, failed);
    std::vector<fs::directory_entry> entries;
    for (fs::directory_iterator at(from, failed), end; !failed && at != end; at.increment(failed))
        entries.push_back(*at);
    if (failed) return Failed(from, failed);
    for (const fs::directory_entry& entry : entries) {
        const fs::path target = to / entry.path().filename();
        std::error_code unknown;
        if (entry.is_symlink(unknown)) {
            fs::copy_symlink(entry.path(), target, failed);
        } else if (entry.is_directory(unknown)) {
            if (Status copied = CopyTree(entry.path(), target); !copied) return copied;
        } else {
            failed = CopyWholeFile(entry.path(), target);
        }
        if (failed) return Failed(entry.path(), failed);
    }
    return {};
}

/// The disk has all of it: the original may go.
Status ReachDisk(const std::string& folder) {
    const Descriptor opened(open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (opened.Get() >= 0 && syncfs(opened.Get()) == 0) return {};
    return Error{folder + ": " + std::strerror(errno)};
}

/// Beside the new name, where nobody looks, until it is complete.
template <class Fill>
Status AppearWhole(const std::string& to, Fill fill) {
    const std::string hidden = HalfFolder(FolderOfFile(to), GetFilePart(to, FilePart::Name));
    const FileLock lock(hidden, 0);
    if (!lock) return Error{to + ": it can't be locked."};
    DeleteFolder(hidden);  // of a program that was ended
    Status done = MakeSharedFolder(hidden);
    if (done) done = fill(hidden);
    if (done) done = ReachDisk(hidden);
    if (done) done = RenameNoReplace(hidden, to);
    if (done) return {};
    DeleteFolder(hidden);
    return Error{to + ": " + done.Failure().text};
}

std::string FreeName(const std::string& folder, const std::string& name) {
    std::string path = JoinPath({folder, name});
    for (int i = 1; FileExists(path); ++i) path = JoinPath({folder, name + "_" + std::to_string(i)});
    return path;
}

/// Lists beside a ticket, and the sets of a work order, would be printed as jobs of their own without it.
bool HasOtherJobFiles(const std::string& jobFile) {
    std::error_code failed;
    for (fs::directory_iterator at(FolderOfFile(jobFile), failed), end; !failed && at != end; at.increment(failed))
        if (at->path() != jobFile && KindOfJobFile(at->path()).arrives) return true;
    return bool(failed);
}

/// The path that a job's file gets in another folder, where its subfolder is made.
std::string PlaceIn(const std::string& to, const std::string& file, const std::string& from) {
    const std::string path = JoinPath({to, file.substr(from.size() + 1)});
    MadeFolder(GetFilePart(path, FilePart::Folder));
    return path;
}

}  // namespace

Status CopyOrMoveFolder(const std::string& from, const std::string& to, bool move) {
    if (!IsDirectory(from)) return Error{from + ": there is no such folder."};
    if (from == to || IsBelowFolder(from, to)) return Error{to + ": a folder can't be moved into itself."};
    if (FileExists(to)) return Error{to + ": it exists already."};
    if (move) {
        const Status renamed = RenameNoReplace(from, to);
        if (const int reason = errno; renamed || reason != EXDEV) return renamed;
    }
    if (Status copied = AppearWhole(to, [&](const std::string& hidden) { return CopyTree(from, hidden); }); !copied)
        return copied;
    if (!move || DeleteFolder(from)) return {};
    return Error{from + ": it is in " + to + " now, but can't be deleted here."};
}

/// False also when nobody can tell, as on a share that is away.
bool JobFiling::HasOwnFolder(const std::string& jobFile) const {
    const fs::path folder = fs::path(jobFile).parent_path();
    if (!m_stays.empty() || folder.filename() == kReplacedFolder) return false;
    std::error_code failed;
    if (fs::equivalent(folder, m_folder, failed) || failed || !IsBelowFolder(m_folder, folder)) return false;
    for (fs::directory_iterator at(folder, failed), end; !failed && at != end; at.increment(failed))
        if (at->path() != jobFile && KindOfJobFile(at->path()).form != JobForm::None && !BelongsToJob(at->path()))
            return false;
    return !failed;
}

Result<std::set<std::string>> JobFiling::NamedByOthers(const std::string& jobFile) {
    std::map<std::string, Named> named;
    std::set<std::string> all;
    std::error_code failed;
    for (fs::directory_iterator at(FolderOfFile(jobFile), failed), end; !failed && at != end; at.increment(failed)) {
        const std::string other = at->path().string();
        // Options files take what lies there; nothing is kept for them, nor for what has ended.
        const JobFileKind& kind = KindOfJobFile(other);
        if (other == jobFile || !kind.arrives || kind.isOptions || kind.form == JobForm::Package) continue;
        Named entry{VersionOf(other), {}};
        if (const auto known = m_named.find(other); known != m_named.end() && known->second.version == entry.version)
            entry = std::move(known->second);
        else if (auto files = FindOwnFiles(other)) {
            entry.files = std::move(files.Value().drawings);
            std::ranges::copy(files.Value().mayCome, std::back_inserter(entry.files));
        } else if (FileExists(other) && !ReadWholeFile(other))
            return Error{other + ": this job can't be read, and may need the same drawings."};
        all.insert(entry.files.begin(), entry.files.end());
        named[other] = std::move(entry);
    }
    m_named = std::move(named);
    return all;
}

/// The job file comes last.
Result<std::vector<std::string>> JobFiling::FilesOf(const std::string& jobFile, std::vector<std::string> drawings) {
    std::erase_if(drawings, [&](const std::string& file) { return file == jobFile || !FileExists(file); });
    if (!drawings.empty()) {
        const auto needed = NamedByOthers(jobFile);
        if (!needed) return needed.Failure();
        std::erase_if(drawings, [&](const std::string& file) { return needed.Value().contains(file); });
    }
    drawings.push_back(jobFile);
    std::erase_if(drawings, [&](const std::string& file) { return m_stays.contains(file); });
    return drawings;
}

Status JobFiling::Remove(const std::string& jobFile) {
    if (HasOwnFolder(jobFile)) {
        if (DeleteFolder(FolderOfFile(jobFile))) return {};
        return Error{FolderOfFile(jobFile) + ": the job's folder can't be deleted."};
    }
    const auto own = FindOwnFiles(jobFile);  // a damaged job can be removed as well
    const bool areKnown = own && CheckMeant(jobFile);  // else they may be those of another one
    const auto files = FilesOf(jobFile, areKnown ? own.Value().drawings : std::vector<std::string>());
    if (!files) return files.Failure();
    for (const std::string& file : files.Value())
        if (std::remove(file.c_str()) != 0 && errno != ENOENT) return Error{file + ": " + std::strerror(errno)};
    return {};
}

Status JobFiling::MoveTo(const std::string& jobFile, const std::string& folder, const std::string& name,
                         std::string* moved) {
    if (folder.empty()) return Error{"The queue names no folder for delivered jobs."};
    if (folder == JoinPath({m_folder, kReplacedFolder})) return SetAside(jobFile, name);
    if (const Status made = MakeFolder(folder); !made) return made;
    const std::string from = FolderOfFile(jobFile), to = FreeName(folder, name);
    if (moved) *moved = JoinPath({to, GetFilePart(jobFile, FilePart::Name)});
    if (HasOwnFolder(jobFile)) return CopyOrMoveFolder(from, to, true);
    const auto own = FindOwnFiles(jobFile);
    if (!own) return own.Failure();
    const auto files = FilesOf(jobFile, own.Value().drawings);
    if (!files) return files.Failure();
    // What others need stays here as well.
    std::set<std::string> whole(files.Value().begin(), files.Value().end());
    for (const std::string& drawing : own.Value().drawings)
        if (FileExists(drawing) && !m_stays.contains(drawing)) whole.insert(drawing);
    const Status copied = AppearWhole(to, [&](const std::string& hidden) -> Status {
        for (const std::string& file : whole)
            if (const std::error_code failed = CopyWholeFile(file, PlaceIn(hidden, file, from)))
                return Failed(file, failed);
        return {};
    });
    if (!copied) return copied;
    for (const std::string& file : files.Value())
        if (std::remove(file.c_str()) != 0 && errno != ENOENT)
            return Error{file + ": it is in " + to + " now, but can't be deleted here: " + std::strerror(errno)};
    return {};
}

/// The next job of that name may be coming, and the disk may be full: the job file, which would hold that one up, goes
/// first, and only what others need is copied.
Status JobFiling::SetAside(const std::string& jobFile, const std::string& name) {
    const std::string folder = JoinPath({m_folder, kReplacedFolder}), from = FolderOfFile(jobFile);
    std::error_code failed;
    if (MakeSharedFolder(folder))  // for all who may work off the queue
        fs::permissions(folder, fs::status(m_folder, failed).permissions(), failed);
    const std::string to = FreeName(folder, name);
    if (HasOwnFolder(jobFile)) {
        const Status moved = RenameNoReplace(from, to);
        if (!moved && errno == EXDEV) return CopyOrMoveFolder(from, to, true);
        // A folder on a Windows share stays while a program has a file open there: the job goes without it.
        if (moved || HasOtherJobFiles(jobFile)) return moved;
    }
    const auto own = FindOwnFiles(jobFile);
    if (!own) return own.Failure();
    const bool areKnown = static_cast<bool>(CheckMeant(jobFile));  // as in Remove
    const auto files = FilesOf(jobFile, areKnown ? own.Value().drawings : std::vector<std::string>());
    if (!files) return files.Failure();
    if (Status made = MakeSharedFolder(to); !made) return made;
    if (Status moved = RenameNoReplace(jobFile, PlaceIn(to, jobFile, from)); !moved) return moved;
    // A list may name folders and pipes.
    for (const std::string& file : files.Value())
        if (file != jobFile && fs::is_regular_file(file, failed))
            Notice(RenameNoReplace(file, PlaceIn(to, file, from)));
    for (const std::string& file : own.Value().drawings) {
        if (!fs::is_regular_file(file, failed) || m_stays.contains(file)) continue;
        const std::string target = PlaceIn(to, file, from);
        if (FileExists(target)) continue;  // this one is the next job's
        if (failed = CopyWholeFile(file, target); failed) Notice(Failed(file, failed));
    }
    return {};
}

#include "workorders/set_folder.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <ranges>

#include "jobs/chosen_pens.h"
#include "jobs/file_record.h"
#include "jobs/job_paths.h"
#include "platform/file_copy.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "queues/job_completion.h"
#include "queues/job_file_kinds.h"
#include "records/job_values.h"

namespace {

Status CopyTo(const std::string& from, const std::string& to) {
    MadeFolder(GetFilePart(to, FilePart::Folder));
    if (const std::error_code error = CopyWholeFile(from, to))
        return Error{Format("Failed to Copy Job files (%d): ", error.value()) + from + ": " + error.message()};
    ClearFileAttributes(to, kFileReadOnly);
    return {};
}

/// The folder of the set; the second file of a name lies in a folder of its own there.
std::string FolderInSet(const _tagJobFileInfo& record, const std::string& name, const std::string& folder) {
    std::string last = ReadField(record.folder);
    while (last.ends_with('/')) last.pop_back();
    last = GetFilePart(last, FilePart::Name);
    const bool isCopyFolder =
        last.starts_with('_') && IsNumeric(last.substr(1)) && FileExists(JoinPath({folder, last, name}));
    return isCopyFolder ? JoinPath({folder, last}) : folder;
}

void AddOutsideFiles(const JobFileList& files, const std::string& folder, OutsideFiles& outside) {
    for (const auto& file : files) {
        const _tagJobFileInfo& record = *file->record;
        if (const std::string path = GetFilePath(record);
            FolderOfFile(path) != FolderInSet(record, ReadField(record.name), folder))
            outside[path] = std::max(outside[path], record.enabled ? FileUse::Drawing : FileUse::DisabledDrawing);
        for (const std::string& path : {ReadField(record.penSet), ReadField(record.foldPreset)})
            if (!IsNoFile(path) && FolderOfFile(path) != folder) outside.try_emplace(path, FileUse::Setting);
        AddOutsideFiles(file->overlays, folder, outside);
    }
}

}  // namespace

bool FolderNames::TakeExactly(const std::string& name) { return m_taken.insert(FoldCase(name)).second; }

std::string FolderNames::Take(const std::string& name) {
    const std::string extension = GetFilePart(name, FilePart::Extension);
    std::string free = name;
    for (int i = 1; !TakeExactly(free); ++i) {
        free = GetFilePart(name, FilePart::BareName) + "_" + std::to_string(i) +
               (extension.empty() ? "" : "." + extension);
    }
    return free;
}

SetFolder::SetFolder(std::string folder, const std::string& jobName) : m_folder(std::move(folder)) {
    m_names.TakeExactly(jobName + ".pjs");
    m_names.TakeExactly(jobName + ".pje");
}

Status SetFolder::CopyDrawing(_tagJobFileInfo& record) {
    const std::string source = GetFilePath(record), name = FileNameFromJob(ReadField(record.name));
    if (record.enabled == 0 && !FileExists(source)) return {};
    std::string subFolder;
    const auto shared = m_shared.find(source);
    if (shared != m_shared.end()) {
        subFolder = shared->second;
    } else {
        for (int i = 1; !m_names.TakeExactly(subFolder + name); ++i) subFolder = "_" + std::to_string(i) + "/";
        const Status copied = CopyTo(source, JoinPath({m_folder, subFolder, name}));
        if (!copied) return copied;
        if (record.pageCount > 1) m_shared[source] = subFolder;
    }
    WriteField(record.name, name);
    WriteField(record.folder, subFolder);
    return {};
}

Status SetFolder::CopySetting(std::span<char> field, const std::string& path) {
    if (!FileExists(path) || IsDirectory(path)) return {};
    auto [known, isNew] = m_settings.try_emplace(path);
    if (isNew) {
        known->second = m_names.Take(GetFilePart(path, FilePart::Name));
        const Status copied = CopyTo(path, JoinPath({m_folder, known->second}));
        if (!copied) return copied;
    }
    WriteField(field, known->second);
    return {};
}

Status SetFolder::CopyJobFile(CJobFileDef& file) {
    if (!file.record) return {};
    _tagJobFileInfo& record = *file.record;
    Status copied = CopyDrawing(record);
    LeaveDefaultPens(record);
    if (copied) copied = CopySetting(record.penSet, ReadField(record.penSet));
    const std::string preset = ReadField(record.foldPreset);
    if (copied && !IsNoFile(preset)) copied = CopySetting(record.foldPreset, preset);
    for (size_t i = 0; copied && i < file.overlays.size(); ++i) copied = CopyJobFile(*file.overlays[i]);
    return copied;
}

Status SetFolder::CopyColorSet(_tagJobSettings& settings, const std::string& jobFolder) {
    return CopySetting(settings.colorSet, GetColorSetPath(&settings, &jobFolder));
}

bool RebaseJobFile(CJobFileDef& file, const std::string& folder) {
    if (folder.empty() || !file.record) return false;
    _tagJobFileInfo& record = *file.record;
    const std::string stored = ReadField(record.name);
    const std::string name = FileNameFromJob(stored.empty() ? ReadField(record.sourceName) : stored);
    const std::string own = FolderInSet(record, name, folder);

    bool fits = WriteField(record.name, name) && WritePathField(record.folder, own) &&
                (IsAbsolutePath(ReadField(record.sourceFolder)) || WritePathField(record.sourceFolder, own));
    for (const std::span<char> field : {std::span<char>(record.penSet), std::span<char>(record.foldPreset)}) {
        const std::string setting = ReadField(field);
        if (!IsNoFile(setting))
            fits = fits &&
                   WritePathField(field, JoinPath({folder, FileNameFromJob(GetFilePart(setting, FilePart::Name))}));
    }
    for (const auto& overlay : file.overlays) fits = fits && RebaseJobFile(*overlay, folder);
    return fits;
}

bool LiesInPackage(const std::string& jobPath) {
    namespace fs = std::filesystem;
    std::error_code unknown;
    const auto isJob = [&](const std::string& set) { return fs::equivalent(set, jobPath, unknown); };
    for (const std::string& folder : {FolderOfFile(jobPath), FolderOfFile(FolderOfFile(jobPath))}) {
        std::error_code failed;
        for (fs::directory_iterator at(folder, failed), end; !failed && at != end; at.increment(failed))
            if (KindOfJobFile(at->path()).form == JobForm::WorkOrder &&
                std::ranges::any_of(TicketsOf(at->path()), isJob))
                return true;
    }
    return false;
}

OutsideFiles FindOutsideFiles(const JobFileList& files, const std::string& folder) {
    OutsideFiles outside;
    AddOutsideFiles(files, folder, outside);
    return outside;
}

SetAdditions::~SetAdditions() {
    for (const std::string& path : m_made | std::views::reverse) (void)std::remove(path.c_str());
}

std::string SetAdditions::PlaceFor(const std::string& path, FileUse use) const {
    const std::string name = GetFilePart(path, FilePart::Name);
    FolderNames tried;
    for (int i = 0;; ++i) {
        std::string place = use == FileUse::Setting ? JoinPath({m_folder, tried.Take(name)})
                                                    : JoinPath({m_folder, i > 0 ? Format("_%d", i) : "", name});
        if (!FileExists(FindPathNoCase(place)) || HaveSameBytes(path, place)) return place;
    }
}

Status SetAdditions::Copy(const OutsideFiles& files) {
    for (const auto& [path, use] : files) {
        if (use != FileUse::Drawing && (!FileExists(path) || IsDirectory(path))) continue;
        const std::string place = PlaceFor(path, use), folder = FolderOfFile(place);
        if (!IsBelowFolder(m_folder, place)) return Error{place + " leads out of the work order."};  // by a link
        _tagJobFileInfo trial;
        if (Status fits = WritePathField(trial.folder, use == FileUse::Setting ? place : folder); !fits) return fits;
        if (!FileExists(place)) {
            if (!FileExists(folder)) m_made.push_back(folder);
            m_made.push_back(place);
            if (Status copied = CopyTo(path, place); !copied) return copied;
        }
        m_copies[path] = place;
    }
    return {};
}

void SetAdditions::Use(_tagJobFileInfo& record) const {
    if (const auto copy = m_copies.find(GetFilePath(record)); copy != m_copies.end())
        WriteField(record.folder, FolderOfFile(copy->second));
    for (const std::span<char> field : {std::span<char>(record.penSet), std::span<char>(record.foldPreset)})
        if (const auto copy = m_copies.find(ReadField(field)); copy != m_copies.end()) WriteField(field, copy->second);
}

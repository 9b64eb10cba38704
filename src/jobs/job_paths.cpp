#include "jobs/job_paths.h"

#include <algorithm>
#include <filesystem>
#include <functional>

#include "core/shipped_files.h"
#include "jobs/file_record.h"
#include "platform/files.h"
#include "platform/notice.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "records/job_values.h"

namespace {

/// Drawings, pen sets and fold presets; each path becomes what the function answers, where that fits.
void ForEachPath(const JobFileList& files, const std::function<std::string(const std::string&)>& change) {
    for (const auto& file : files) {
        _tagJobFileInfo& record = *file->record;
        const std::string drawing = JoinPath({ReadField(record.folder), ReadField(record.name)});
        if (const std::string now = change(drawing); now != drawing)
            Notice(WritePathField(record.folder, FolderOfFile(now)));
        for (const std::span<char> field : {std::span<char>(record.penSet), std::span<char>(record.foldPreset)}) {
            const std::string path = ReadField(field);
            if (IsNoFile(path)) continue;
            if (const std::string now = change(path); now != path) Notice(WritePathField(field, now));
        }
        ForEachPath(file->overlays, change);
    }
}

}  // namespace

std::string FolderOfFile(const std::string& path) {
    const size_t separator = path.find_last_of("/\\");
    if (separator == 0) return path.substr(0, 1);
    if (separator != std::string::npos) return path.substr(0, separator);
    std::error_code ignored;
    return std::filesystem::current_path(ignored).string();
}

bool IsNoFile(const std::string& setting) {
    return setting.empty() || SameNoCase(setting, "None") || SameNoCase(setting, "Automatic");
}

std::string ColorSetOfJob(const _tagJobSettings& settings, const std::string& jobPath) {
    const std::string folder = FolderOfFile(jobPath);
    return GetColorSetPath(&settings, jobPath.empty() ? nullptr : &folder);
}

Status WritePathField(std::span<char> field, const std::string& path) {
    const std::string before(field.data(), field.size());
    if (WriteField(field, path)) return {};
    std::copy(before.begin(), before.end(), field.begin());
    return Error{path + ": the path is too long for a job."};
}

void ResolvePathField(std::span<char> field, const std::string& jobFolder) {
    const std::string stored = ReadField(field);
    std::string native = ToNativePath(stored);
    if (!IsAbsolutePath(native)) native = native.empty() ? jobFolder : JoinPath({jobFolder, native});
    native = FindShippedFile(native);
    if (native != stored) Notice(WritePathField(field, native));
}

Status StorePathField(std::span<char> field) {
    const std::string native = ReadField(field);
    const std::string stored = ToStoredPath(native);
    return stored == native ? Status() : WritePathField(field, stored);
}

void MakeRelative(CJobFileDef& file, const std::string& jobFolder) {
    _tagJobFileInfo& record = *file.record;
    for (const std::span<char> field :
         {std::span<char>(record.folder), std::span<char>(record.penSet), std::span<char>(record.foldPreset)}) {
        std::string path = ReadField(field);
        while (path.size() > 1 && path.ends_with('/')) path.pop_back();
        if (path == jobFolder || path.starts_with(jobFolder + "/"))
            WriteField(field, path.substr(std::min(path.size(), jobFolder.size() + 1)));
    }
    for (const auto& overlay : file.overlays) MakeRelative(*overlay, jobFolder);
}

std::string PlaceAfterMove(const std::string& path, const std::string& oldFolder, const std::string& newFolder) {
    const auto asPath = [](std::string text) {  // of a share that this station doesn't know, too
        if (!text.starts_with("/")) std::ranges::replace(text, '\\', '/');
        return std::filesystem::path(text);
    };
    const std::filesystem::path place = asPath(path).lexically_relative(asPath(oldFolder));
    return place.empty() ? path : (std::filesystem::path(newFolder) / place).lexically_normal().string();
}

std::map<std::string, std::string> FindCopies(const JobFileList& files, const std::string& oldFolder,
                                              const std::string& newFolder) {
    std::map<std::string, std::string> copies;
    ForEachPath(files, [&](const std::string& path) {
        std::string copy = PlaceAfterMove(path, oldFolder, newFolder);
        std::error_code missing;
        if (FileExists(copy) && !std::filesystem::equivalent(path, copy, missing)) copies[path] = std::move(copy);
        return path;
    });
    return copies;
}

void UseCopies(const JobFileList& files, const std::map<std::string, std::string>& copies) {
    ForEachPath(files, [&copies](const std::string& path) {
        const auto copy = copies.find(path);
        return copy == copies.end() ? path : copy->second;
    });
}

void MoveSources(const JobFileList& files, const std::string& oldFolder, const std::string& newFolder) {
    for (const auto& file : files) {
        _tagJobFileInfo& record = *file->record;
        if (PlaceAfterMove(GetSourcePath(record), oldFolder, newFolder) == GetFilePath(record))
            std::ranges::copy(record.folder, record.sourceFolder);
        MoveSources(file->overlays, oldFolder, newFolder);
    }
}

void JobFileFinder::Expect(const std::string& folder, const std::string& name) {
    const std::string path = FoldCase(JoinPath({folder, name}));
    const auto [known, isNew] = m_expected.try_emplace(FoldCase(name), path);
    if (!isNew && known->second != path) known->second.clear();
}

bool JobFileFinder::FindIn(const std::string& folder, std::string& name) {
    if (FileExists(JoinPath({folder, name}))) return true;
    auto [entry, isNew] = m_names.try_emplace(folder);
    if (isNew) {
        std::error_code failed;
        for (std::filesystem::directory_iterator at(folder, failed), end; !failed && at != end; at.increment(failed)) {
            const std::string found = at->path().filename().string();
            entry->second.emplace(FoldCase(found), found);
        }
    }
    const auto found = entry->second.find(FoldCase(name));
    if (found == entry->second.end()) return false;
    name = found->second;
    return true;
}

bool JobFileFinder::Find(std::string& folder, std::string& name) {
    if (name.empty()) return false;
    if (FindIn(folder, name)) return true;
    const auto [other, isNew] = m_folders.try_emplace(folder);
    if (isNew) other->second = FindPathNoCase(folder);
    if (other->second != folder && FindIn(other->second, name)) {
        folder = other->second;
        return true;
    }
    // Another file of this name may be meant, and the job's own folders are as they should be.
    const auto expected = m_expected.find(FoldCase(name));
    if ((expected != m_expected.end() && expected->second.empty()) ||
        (folder.starts_with(m_jobFolder + "/") && IsDirectory(folder)) || !FindIn(m_jobFolder, name))
        return false;
    folder = m_jobFolder;
    return true;
}

std::string FileNameFromJob(const std::string& stored) {
    if (stored.empty()) return {};
    if (stored.find_first_of("/\\") == std::string::npos && stored != "." && stored != "..") return stored;
    return SafeComponent(GetPathPart(stored, PathPart::Name));
}

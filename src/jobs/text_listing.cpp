#include "jobs/text_listing.h"

#include <algorithm>

#include "core/strings.h"
#include "core/text_ids.h"
#include "jobs/file_record.h"
#include "jobs/file_types.h"
#include "jobs/job_paths.h"
#include "jobs/late_progress.h"
#include "jobs/single_pages.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

constexpr uint64_t kLargestListing = 64 << 20;
constexpr uint32_t kAnyFile = kFileArchive | kFileNormal;

/// The text without the characters at its ends.
std::string_view Strip(std::string_view text, char c) {
    const size_t first = text.find_first_not_of(c);
    return first == text.npos ? std::string_view() : text.substr(first, text.find_last_not_of(c) - first + 1);
}

/// For a line behind the first empty one, where notes may stand, but also further drawings, there or not yet.
bool MayBeNote(const std::string& path) {
    const std::string name = GetFilePart(path, FilePart::Name);
    return name.size() >= sizeof(_tagJobFileInfo::name) || !MatchesPattern(name, kDrawingPatterns);
}

/// The files that the list names; none when its first line is empty.
std::vector<std::string> PathsOfListing(std::string_view bytes, const std::string& folder) {
    std::vector<std::string> paths;
    bool hasEmptyLine = false;
    if (bytes.starts_with("\xEF\xBB\xBF")) bytes.remove_prefix(3);
    while (!bytes.empty()) {
        const size_t end = std::min(bytes.find('\n'), bytes.size());
        std::string_view line = Strip(Strip(bytes.substr(0, end), '\r'), ' ');
        bytes.remove_prefix(std::min(end + 1, bytes.size()));
        if (line.empty()) {
            if (paths.empty()) break;
            hasEmptyLine = true;
            continue;
        }
        if (hasEmptyLine) line = line.substr(0, line.find('\0'));  // some programs fill up the file with zeros
        // Such characters alone are a line that somebody drew. As a path they could name the whole disk.
        if (hasEmptyLine && line.find_first_not_of("./\\") == line.npos) continue;
        std::string path = ToNativePath(FromStored(line));
        if (!IsAbsolutePath(path)) path = JoinPath({folder, path});
        const bool mayBeNote = hasEmptyLine && MayBeNote(path);
        // FindPathNoCase reads whole folders: too slow for every sentence of a note.
        if (!mayBeNote || line.find_first_of("/\\") != line.npos) path = FindPathNoCase(path);
        if (mayBeNote && !FileExists(path)) continue;
        if (!IsDirectory(path)) {
            paths.push_back(std::move(path));
            continue;
        }
        AddBackslash(path);
        const auto liesThere = [&](const std::string& listed) { return listed.starts_with(path); };
        // Behind an empty line the folder of listed drawings is a note, too: it tells where they lie.
        if (!hasEmptyLine || std::ranges::none_of(paths, liesThere)) FindFiles(path, "*.*", kAnyFile, paths);
    }
    return paths;
}

/// The rows at the start that are one file's pages, all enabled and in order.
int CountPages(std::span<const std::unique_ptr<CJobFileDef>> rows) {
    const std::string path = GetFilePath(*rows[0]->record);
    int pages = 0;
    for (const auto& row : rows) {
        const _tagJobFileInfo& record = *row->record;
        if (record.enabled == 0 || record.page != pages || !IsSinglePage(record) || GetFilePath(record) != path) break;
        ++pages;
    }
    return pages;
}

}  // namespace

Status ReadTextListing(const std::string& path, JobFileList& files) {
    const auto bytes = ReadWholeFile(path, kLargestListing);
    if (!bytes) return bytes.Failure();
    const std::vector<std::string> paths = PathsOfListing(bytes.Value(), FolderOfFile(path));
    if (paths.empty()) return Error{GetFilePart(path, FilePart::Name) + " names no files."};
    JobFileList read;
    LateProgress progress(LoadResString(kTextAddingFiles), paths.size());
    for (const std::string& each : paths) {
        if (!progress.Next()) return CancelledByOperator();
        read.push_back(CreateJobFileDef("1.0"));
        InitJobFileFromPath(each, *read.back());
        if (!HasPath(*read.back()->record, each)) return Error{each + ": the path is too long for a job."};
    }
    std::ranges::move(read, std::back_inserter(files));
    return {};
}

Status WriteTextListing(const std::string& path, const JobFileList& files) {
    std::string text;
    for (size_t i = 0; i < files.size(); ++i) {
        const _tagJobFileInfo& record = *files[i]->record;
        if (record.enabled == 0) continue;
        const std::string each = GetFilePath(record);
        if (IsSinglePage(record)) {
            const int pages = CountPages(std::span(files).subspan(i));
            if (pages == 0 || pages != record.pageCount) return CantHoldSinglePage(record);
            i += static_cast<size_t>(pages) - 1;
        }
        const std::string line = ToStored(ToStoredPath(each));
        if (line.find_first_of("\r\n") != line.npos || Strip(line, ' ') != line)
            return Error{each + ": this name can't stand in a text listing."};
        text += line + "\r\n";
    }
    return SaveWholeFile(path, text);
}

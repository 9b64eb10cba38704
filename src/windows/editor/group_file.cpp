/*
 * Reads and writes a job group as a header followed by its sections, each with its own job records
 * right behind it. The structs are copied byte for byte, so they are the layout of the file.
 * Reading gathers everything in local lists and replaces the sections at the very end. Writing
 * builds the whole file in memory first, so a path that doesn't fit fails before anything is
 * saved.
 */
#include "windows/editor/group_file.h"

#include <cstddef>
#include <cstring>
#include <string_view>

#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

// The records of the file, little endian.

struct _tagGroupHeader {
    int32_t sectionCount = 0, sectionSize = 80;
    int32_t reserved[2] = {};
};
struct _tagSection {
    char name[64] = {};
    int32_t kind = 0;  // 0: a list of jobs
    int32_t jobCount = 0;
    int32_t reserved[2] = {};
};
struct _tagJobSection {
    char name[128] = {};
    char path[264] = {};
    int32_t section = 0;
    char reserved[32] = {};
};
// The sizes are part of the file format: 64 + 4 + 4 + 8 = 80 bytes for a section, 128 + 264 + 4 +
// 32 = 428 for a job. A changed field would shift all that follows it in the file.
static_assert(sizeof(_tagGroupHeader) == 16 && sizeof(_tagSection) == 80 && sizeof(_tagJobSection) == 428);
static_assert(offsetof(_tagSection, kind) == 64 && offsetof(_tagJobSection, section) == 392);

constexpr uint64_t kLargestFile = 64 << 20;

template <class Record>
bool Take(std::string_view& rest, Record& record) {
    if (rest.size() < sizeof(record)) return false;
    std::memcpy(static_cast<void*>(&record), rest.data(), sizeof(record));
    rest.remove_prefix(sizeof(record));
    return true;
}

template <class Record>
void Append(std::string& bytes, const Record& record) {
    bytes.append(reinterpret_cast<const char*>(&record), sizeof(record));
}

}  // namespace

bool CGroupManager::CanHold(const std::string& jobPath) {
    // Tries the same write as WriteFile, so a path that is accepted here fits there too.
    _tagJobSection job;
    return WriteField(job.path, ToStoredPath(jobPath));
}

Status CGroupManager::ReadFile(const std::string& path) {
    const auto bytes = ::ReadWholeFile(path, kLargestFile);
    if (!bytes) return bytes.Failure();
    std::string_view rest = bytes.Value();
    const Error damaged{path + ": this is no job group, or a damaged one."};
    _tagGroupHeader header;
    if (!Take(rest, header) || header.sectionCount < 0) return damaged;

    std::vector<Section> found;
    // A job record names its section by index, which may be one that comes later in the file, so
    // the jobs wait here until all sections are known.
    std::vector<std::pair<size_t, std::string>> jobs;
    for (int32_t i = 0; i < header.sectionCount; ++i) {
        _tagSection section;
        // A count larger than the file can hold ends here as well: Take fails once the bytes run
        // out, and no memory is set aside by the count.
        if (!Take(rest, section) || section.jobCount < 0 || (section.kind != 0 && section.jobCount > 0)) return damaged;
        found.push_back({ReadField(section.name), {}});
        for (int32_t j = 0; j < section.jobCount; ++j) {
            _tagJobSection job;
            // The index is used on the found sections below without another check, so it must lie
            // under the header's count.
            if (!Take(rest, job) || job.section < 0 || job.section >= header.sectionCount) return damaged;
            jobs.emplace_back(job.section, FindPathNoCase(ToNativePath(ReadField(job.path))));
        }
    }
    for (auto& [section, job] : jobs) found[section].jobs.push_back(std::move(job));
    sections = std::move(found);
    return {};
}

Status CGroupManager::WriteFile(const std::string& path) const {
    std::string bytes;
    _tagGroupHeader header;
    header.sectionCount = static_cast<int32_t>(sections.size());
    Append(bytes, header);
    for (size_t i = 0; i < sections.size(); ++i) {
        _tagSection section;
        WriteField(section.name, sections[i].name);
        section.jobCount = static_cast<int32_t>(sections[i].jobs.size());
        Append(bytes, section);
        for (const std::string& jobPath : sections[i].jobs) {
            _tagJobSection job;
            if (!WriteField(job.path, ToStoredPath(jobPath)))
                return Error{jobPath + ": the path is too long for a job group."};
            WriteField(job.name, GetFilePart(jobPath, FilePart::Name));
            job.section = static_cast<int32_t>(i);
            Append(bytes, job);
        }
    }
    return SaveWholeFile(path, bytes);
}

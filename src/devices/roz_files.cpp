/*
 * Reads a ROZ printer's job list and its fold presets from local files. ReadRozJobList tells by
 * the first bytes whether the list is made of lines or of fixed records, and both readers take
 * each job's number and state from NextJob. ReadRozFoldPresets recognises the kind of folder by
 * the first line, then adds the preset names to the device. A file that can't be read or
 * recognised gives an empty list or leaves the device as it was.
 */
#include "devices/roz_files.h"

#include <algorithm>
#include <span>

#include "platform/files.h"
#include "platform/ini.h"
#include "platform/text.h"

namespace {

constexpr uint64_t kLongestFile = 4 << 20;
constexpr int kActive = 255, kProcessed = 253, kRunning = 301, kInterrupted = 303;

// Only a single digit from 0 to 2 is a known type. Anything else becomes type 0 with its text
// kept: "7" gives jobType 0 and text5 "7", so text5 is what tells it from a real 0.
void SetJobType(_tagJobInfo& job, const std::string& type) {
    static constexpr const char* kTypes[] = {"Request Job", "Vector Job", "Raster Job"};
    const bool known = type.size() == 1 && type[0] >= '0' && type[0] <= '2';
    job.jobType = known ? type[0] - '0' : 0;
    job.text5 = known ? kTypes[job.jobType] : type;
}

// Numbers follow the place in the list, from 1, and only the first job is active. It has to be
// called before the new job is appended.
_tagJobInfo NextJob(const std::vector<_tagJobInfo>& before) {
    _tagJobInfo job;
    job.jobNumber = static_cast<int>(before.size()) + 1;
    job.jobState = before.empty() ? kActive : kProcessed;
    return job;
}

std::vector<_tagJobInfo> JobsOfLines(const std::string& text) {
    using Take = void (*)(_tagJobInfo& job, const std::string& line);
    // The order is that of a job's nine lines in the file; moving an entry would shift the meaning
    // of the lines.
    static constexpr Take kLines[] = {[](_tagJobInfo& job, const std::string& line) { job.jobName = line; },
                                      [](_tagJobInfo& job, const std::string& line) { job.sender = line; },
                                      [](_tagJobInfo& job, const std::string& line) { job.text3 = line; },
                                      [](_tagJobInfo& job, const std::string& line) { job.text4 = line; },
                                      SetJobType,
                                      [](_tagJobInfo& job, const std::string& line) { job.text6 = line; },
                                      [](_tagJobInfo& job, const std::string& line) { job.sheets = ToInt(line); },
                                      [](_tagJobInfo& job, const std::string& line) { job.sets = ToInt(line); },
                                      [](_tagJobInfo& job, const std::string& line) {
                                          // Every number but 3 counts as running.
                                          job.scheduleState = ToInt(line) == 3 ? kInterrupted : kRunning;
                                      }};
    std::vector<_tagJobInfo> jobs;
    size_t start = 0, line = 0;
    for (size_t end; (end = text.find("\r\n", start)) != text.npos; start = end + 2, ++line) {
        if (line % std::size(kLines) == 0) jobs.push_back(NextJob(jobs));
        std::string value = text.substr(start, end - start);
        // Zeros go first, so that blanks next to them are trimmed as well.
        std::erase(value, '\0');
        kLines[line % std::size(kLines)](jobs.back(), FromStored(TrimBlanks(value)));
    }
    return jobs;
}

// The size of the bytes must be a multiple of the record's, or the last subspan would reach past
// the end; the caller checks this.
std::vector<_tagJobInfo> JobsOfRecords(const std::string& bytes, size_t recordSize) {
    std::vector<_tagJobInfo> jobs;
    for (size_t at = 0; at < bytes.size(); at += recordSize) {
        const auto field = [record = std::span(bytes).subspan(at, recordSize)](size_t offset, size_t length) {
            return TrimBlanks(ReadField(record.subspan(offset, length)));
        };
        _tagJobInfo job = NextJob(jobs);
        job.jobName = field(0, 8);
        job.sender = field(8, 30);
        job.text3 = field(38, 30);
        job.text4 = field(68, 30);
        SetJobType(job, field(98, 2));
        job.text6 = field(100, 6);
        job.sheets = job.copies = ToInt(field(106, 3));
        // The last field ends at byte 112, so the extra byte of a longer record isn't read.
        job.sets = ToInt(field(109, 3));
        jobs.push_back(std::move(job));
    }
    return jobs;
}

void AddPreset(CDeviceInfo& device, int number, const std::string& name) {
    static constexpr size_t kLongestName = 255;
    device.FoldPresets.push_back({number, CutText(FromStored(name), kLongestName)});
}

void SetFolder(CDeviceInfo& device, int16_t type, const std::string& name) {
    device.HasFolder = true;
    device.FolderType = type;
    device.FolderName = name;
}

}  // namespace

std::vector<_tagJobInfo> ReadRozJobList(const std::string& path) {
    static constexpr size_t kRecordSizes[] = {112, 113};
    const auto file = ReadWholeFile(path, kLongestFile);
    if (!file) return {};
    const std::string& bytes = file.Value();
    // Text is recognised by a line end within the length of the shorter record.
    if (bytes.substr(0, kRecordSizes[0]).find("\r\n") != bytes.npos) return JobsOfLines(bytes);
    // 224 bytes are two records of 112, and 226 are two of 113. The shorter size is tried first
    // and wins where both fit, as with 12656 bytes. An empty file passes as no records.
    for (const size_t size : kRecordSizes)
        if (bytes.size() % size == 0) return JobsOfRecords(bytes, size);
    return {};
}

void ReadRozFoldPresets(const std::string& path, CDeviceInfo& device) {
    const auto file = ReadWholeFile(path, kLongestFile);
    // A file that begins with a line break is passed over, since its first line couldn't tell the
    // folder.
    if (!file || file.Value().find_first_of("\r\n") == 0) return;
    std::vector<std::string> lines;
    if (SplitString(file.Value(), "\r\n", lines) == 0) return;
    const std::string first = lines.front();
    const auto add = [&](const std::string& name) {
        // Counts on from the presets the device already has: after three of them the next is
        // number 4.
        AddPreset(device, static_cast<int>(device.FoldPresets.size()) + 1, name);
    };
    if (const size_t phrase = first.find("folder found!"); phrase != first.npos) {
        // The name is what stands before the phrase, less the blank between them: "Abc folder
        // found!" gives "Abc". A phrase at the very start gives an empty name; without that check,
        // 0 - 1 would wrap round and take the whole line.
        const std::string name = FromStored(first.substr(0, phrase == 0 ? 0 : phrase - 1)), folded = FoldCase(name);
        const auto holds = [&](const char* maker) { return folded.find(maker) != folded.npos; };
        SetFolder(device, holds("rigoli") ? 4 : holds("es-te") ? 3 : -1, name + " Folder");
        for (size_t i = 1; i < lines.size(); ++i) add(lines[i]);
    } else if (first.starts_with('\'')) {
        SetFolder(device, 5, "ROZ Folder");
        bool listed = false;
        for (const std::string& line : std::span(lines).subspan(1)) {
            // Presets begin with this line itself, as the flag is raised before it is tested. What
            // comes earlier is skipped.
            listed = listed || line.find("Eject or Use for Rotate Only") != line.npos;
            // Only lines that begin with a quote count, and the quotes are cut off: "'Half" gives
            // "Half". For a line of nothing but quotes, min turns npos into the size, which substr
            // accepts.
            const size_t name = std::min(line.find_first_not_of('\''), line.size());
            if (listed && name > 0) add(TrimBlanks(line.substr(name)));
        }
    } else if (first.find("[FOLDPROFILE") != first.npos) {
        static constexpr int kProfiles = 24;
        SetFolder(device, 2, "Bay Folder");
        const IniText profiles = IniText::Parse(file.Value());
        for (int number = 1; number <= kProfiles; ++number) {
            // Keeps the profile's own number, so gaps remain: if only 1 and 3 have names, the
            // presets are numbered 1 and 3.
            const std::string name = profiles.Get("FOLDPROFILE" + std::to_string(number), "Name");
            if (!name.empty()) AddPreset(device, number, name);
        }
    }
}

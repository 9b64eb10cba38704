#include <cstring>

#include "jobs/job_ticket.h"

Status ChangeJobSettings(const std::string& path, const std::function<void(_tagJobSettings&)>& change) {
    const auto read = ReadWholeFile(path);
    if (!read) return read.Failure();
    std::string bytes = read.Value();
    const Error damaged{path + ": this is no job ticket, or a damaged one."};
    _tagJobArchiveHeader header;
    if (bytes.size() < sizeof(header) || bytes.starts_with("DVTXML")) return damaged;
    std::memcpy(&header, bytes.data(), sizeof(header));
    const size_t at = sizeof(header) + header.appSize + header.addressSize;
    if (header.settingsSize > sizeof(_tagJobSettings) || at + header.settingsSize > bytes.size()) return damaged;

    _tagJobSettings settings;
    std::memcpy(static_cast<void*>(&settings), bytes.data() + at, header.settingsSize);
    change(settings);
    std::memcpy(bytes.data() + at, &settings, header.settingsSize);
    return SaveWholeFile(path, bytes);
}

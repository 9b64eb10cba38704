/*
 * Keeps the number of the next scan in a file that several stations may share, makes numbered scan
 * folders and finds the highest file number in a folder. A caller reads the counter, claims a
 * folder with it and then writes back the number it really got, which may be higher. Failures come
 * back as empty text, false or 0.
 */
#include "windows/devices/scan_counter.h"

#include <unistd.h>

#include <algorithm>
#include <filesystem>

#include "core/name_patterns.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

constexpr size_t kFileSize = 12;  // eight digits, then zeros
constexpr int kHighest = 99999999;  // a damaged file may say more
constexpr int kMostTries = 100000;

std::string CounterFile(const std::string& folder) { return FindPathNoCase(JoinPath({folder, "SCAN.NUM"})); }

// A file that is missing, unreadable or empty counts as 0.
int Stored(const std::string& path) {
    const auto bytes = ReadWholeFile(path);
    return bytes ? std::clamp(ToInt(bytes.Value().substr(0, kFileSize).c_str()), 0, kHighest) : 0;
}

}  // namespace

std::string ReadScanCounter(const std::string& folder) {
    if (folder.empty() || !IsDirectory(folder)) return {};
    const std::string path = CounterFile(folder);
    // A folder used for the first time gets an empty file, which reads as "00000000".
    if (!FileExists(path) && !SaveWholeFile(path, {})) return {};
    return access(path.c_str(), R_OK | W_OK) == 0 ? Format("%.8d", Stored(path)) : std::string();
}

bool WriteScanCounter(const std::string& folder, const std::string& counter) {
    const std::string path = CounterFile(folder);
    if (!FileExists(path)) return false;
    const FileLock lock(path, 2000);
    // Read again under the lock, so that another station's newer number isn't overwritten. With
    // counter "00000041" a stored 41 becomes 42, but a stored 50 stays 50.
    std::string bytes = Format("%.8d", std::max(ToInt(counter) + 1, Stored(path)));
    bytes.resize(kFileSize);
    return bool(SaveWholeFile(path, bytes));
}

std::string ClaimScanFolder(const std::string& folder, const std::string& counter) {
    const int first = ToInt(counter);
    for (int number = first; number < first + kMostTries; ++number) {
        const std::string name = Format("%.8d", number);
        std::error_code error;
        // Creating the folder is itself the claim: of two stations trying the same number, one
        // gets true. An existing folder gives false without an error, and the next number is
        // tried; a real error ends the search.
        if (std::filesystem::create_directory(JoinPath({folder, name}), error)) return name;
        if (error) return {};
    }
    return {};
}

int HighestScan(const std::string& folder, const std::string& pattern) {
    const size_t number = pattern.find('#');
    if (number == pattern.npos) return 0;
    int highest = 0;
    std::error_code failed;
    for (std::filesystem::directory_iterator at(folder, failed), end; !failed && at != end; at.increment(failed)) {
        const std::string name = at->path().filename().string();
        if (name.size() <= number) continue;
        const int found = ToInt(name.substr(number));
        // The number is read where the first "#" stands and expanded again to prove that the name
        // fits. With "SCAN####", "SCAN0012.tif" gives 12 and matches "SCAN0012"; "SCAN12.tif" also
        // gives 12 but doesn't match, and is passed over.
        const std::string scan = ExpandHashCounter(pattern, found);
        if (SameNoCase(name, scan) || SameNoCase(GetFilePart(name, FilePart::BareName), scan))
            highest = std::max(highest, found);
    }
    return highest;
}

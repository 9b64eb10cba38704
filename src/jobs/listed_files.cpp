/*
 * Turns a text listing into paths of this machine and sorts them by whether the file exists,
 * keeping the listing's order in each list.
 */
#include "jobs/listed_files.h"

#include "jobs/job_paths.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

Result<ListedFiles> ReadListedFiles(const std::string& listing) {
    constexpr uint64_t kLargestListing = 64 << 20;
    const auto bytes = ReadWholeFile(listing, kLargestListing);
    if (!bytes) return bytes.Failure();
    std::string text = bytes.Value();
    // With the UTF-8 mark left in, the first path would begin with three stray bytes.
    if (text.starts_with("\xEF\xBB\xBF")) text.erase(0, 3);

    ListedFiles files;
    std::vector<std::string> lines;
    SplitString(text, "\r\n", lines);
    const std::string folder = FolderOfFile(listing);
    for (const std::string& line : lines) {
        std::string path = ToNativePath(FromStored(line));
        // A name with "://" isn't a path in the folder, so it isn't joined to it.
        if (!IsAbsolutePath(path) && path.find("://") == path.npos) path = JoinPath({folder, path});
        files.all.push_back(FindPathNoCase(path));
        (FileExists(files.all.back()) ? files.found : files.missing).push_back(files.all.back());
    }
    return files;
}

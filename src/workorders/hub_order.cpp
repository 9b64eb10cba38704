#include "workorders/hub_order.h"

#include <algorithm>
#include <atomic>
#include <filesystem>
#include <iterator>
#include <set>

#include "jobs/file_record.h"
#include "jobs/late_progress.h"
#include "kits/djvu.h"
#include "orderfetch/package.h"
#include "platform/files.h"
#include "platform/parallel.h"
#include "platform/paths.h"
#include "workorders/order_conversion.h"

namespace {

std::unique_ptr<CJobFileDef> Recognise(const std::string& path) {
    auto file = CreateJobFileDef("1.0");
    InitJobFileFromPath(path, *file);
    return HasPath(*file->record, path) ? std::move(file) : nullptr;
}

/// The pages that were made from a document; none when one of them is a document of the order itself.
JobFileList ConvertedPages(const std::string& path, const std::set<std::string>& documents) {
    int pages = 1 << 15;  // of a document that is no longer there
    if (FileExists(path)) {
        const auto counted = CountDjVuPages(path);
        pages = counted ? counted.Value() : 1;
    }
    JobFileList files;
    for (int page = 1; page <= pages && FileExists(PathOfPage(path, page)); ++page) {
        if (documents.contains(PathOfPage(path, page))) return {};
        if (auto file = Recognise(PathOfPage(path, page))) files.push_back(std::move(file));
    }
    return files;
}

JobFileList FilesOf(const std::string& path, bool converted, const std::set<std::string>& documents) {
    JobFileList files;
    if (FileExists(path))
        if (auto file = Recognise(path)) files.push_back(std::move(file));
    if (converted && (files.empty() || NeedsConversion(*files[0]->record)))
        if (JobFileList pages = ConvertedPages(path, documents); !pages.empty()) return pages;
    return files;
}

}  // namespace

Result<HubOrderFiles> ReadHubOrder(const std::string& path, const std::string& folder, bool converted, WorkWatch& watch,
                                   const DownloadedFiles* downloaded) {
    const auto package = ReadOrderPackage(path);
    if (!package) return package.Failure();
    std::vector<std::string> paths;
    std::vector<int64_t> sizes;
    std::vector<bool> failed;
    DownloadedFiles came = downloaded ? *downloaded : DownloadedFiles();
    HubOrderFiles order;
    for (const auto& document : package.Value().documents) {
        if (!document->include) continue;
        if (order.projectName.empty()) order.projectName = document->projectName;
        document->localFolder = FolderOfSheet(folder, true, *document);
        paths.push_back(document->GetLocalPath());
        sizes.push_back(document->size);
        const auto file = came.lower_bound(paths.back());
        const bool hasCome = file != came.end() && file->first == paths.back();
        failed.push_back(downloaded && !hasCome);
        if (!hasCome) continue;
        paths.back() = file->second;
        came.erase(file);
    }
    std::set<std::string> documents(paths.begin(), paths.end());
    std::vector<JobFileList> found(paths.size());
    std::atomic<int> done = 0;
    ForEachOnThreads(static_cast<int>(paths.size()), [&](int i) {
        if (watch.Cancelled() || failed[i]) return;
        found[i] = FilesOf(paths[i], converted, documents);
        watch.Show(paths[i], ++done);
    });
    if (watch.Cancelled()) return CancelledByOperator();
    for (size_t i = 0; i < paths.size(); ++i) {
        // Of two sheets with the same name only one has the file that is there.
        const bool other = documents.erase(paths[i]) == 0;
        if (other || found[i].empty()) {
            order.missing.push_back(paths[i] + (other ? ": another sheet has the same name" : ""));
            continue;
        }
        std::error_code gone;  // after its conversion
        const auto size = static_cast<int64_t>(std::filesystem::file_size(paths[i], gone));
        if (!downloaded && sizes[i] > 0 && !gone && size != sizes[i]) {
            order.foreign.push_back(paths[i]);
            for (const auto& file : found[i]) file->record->enabled = 0;
        }
        std::ranges::move(found[i], std::back_inserter(order.files));
    }
    return order;
}

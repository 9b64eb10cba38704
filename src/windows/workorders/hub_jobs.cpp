#include "windows/workorders/hub_jobs.h"

#include <algorithm>
#include <filesystem>
#include <map>

#include "core/finished_files.h"
#include "core/operator.h"
#include "core/strings.h"
#include "jobs/late_progress.h"
#include "orderfetch/package.h"
#include "platform/notice.h"
#include "platform/paths.h"
#include "platform/process.h"
#include "platform/text.h"
#include "windows/controls/operator_windows.h"
#include "windows/workorders/watched_work.h"
#include "workorders/order_conversion.h"

namespace {

constexpr int kPleaseWait = 582, kSomeFailed = 585;
constexpr std::string_view kComplete = "Download Complete";

void Tell(const std::string& text, const std::vector<std::string>& causes) {
    constexpr size_t kShown = 15;
    std::string all = text;
    for (size_t i = 0; i < std::min(causes.size(), kShown); ++i) all += "\n" + causes[i];
    if (causes.size() > kShown) all += Format("\n(and %zu more)", causes.size() - kShown);
    AskOperator(kBoxOk | kBoxWarning, all);
}

/// What the downloader says of each document: its path, a tab and how it ended. A later line goes before an earlier
/// one, as after another try; but several documents may have one path.
class DownloadLines {
public:
    DownloadLines(WorkWatch& watch, const std::multiset<std::string>& documents)
        : m_watch(watch), m_documents(documents) {}
    void Add(std::string_view output) {
        m_rest += output;
        for (size_t end; (end = m_rest.find('\n')) != m_rest.npos; m_rest.erase(0, end + 1)) {
            const size_t tab = m_rest.find('\t');
            if (tab >= end) continue;
            const std::string path = m_rest.substr(0, tab), result = m_rest.substr(tab + 1, end - tab - 1);
            if (result == kComplete) {
                m_files.emplace(path, path);
            } else if (!result.starts_with(kNumberedFile)) {
                m_failures[path] = result;
            } else {
                m_files.emplace(path,
                                JoinPath({GetFilePart(path, FilePart::Folder), result.substr(kNumberedFile.size())}));
                Notice(path + ": " + result);
            }
            const size_t done = std::min(m_files.size() + m_failures.size(), m_documents.size());
            m_watch.Show(Format("%zu of %zu", done, m_documents.size()), static_cast<int>(done));
        }
    }
    const DownloadedFiles& Files() const { return m_files; }
    std::vector<std::string> Failures() const {
        std::multiset<std::string> missing = m_documents;
        for (const auto& [path, file] : m_files)
            if (const auto come = missing.find(path); come != missing.end()) missing.erase(come);
        std::vector<std::string> failures;
        for (const std::string& path : missing)
            if (const auto failure = m_failures.find(path); failure != m_failures.end())
                failures.push_back(path + ": " + failure->second);
        return failures;
    }

private:
    WorkWatch& m_watch;
    const std::multiset<std::string>& m_documents;
    std::string m_rest;
    std::map<std::string, std::string> m_failures;
    DownloadedFiles m_files;
};

}  // namespace

Status CVXJobManager::PromptJobAction() {
    const auto package = ReadOrderPackage(m_ticket);
    if (!package) return package.Failure();
    if (std::ranges::none_of(package.Value().documents, [](const auto& each) { return each->include; }))
        return Error{m_ticket + ": this order names no documents."};
    CVXJobPromptActionDlg dialog(m_ticket, OwnerWindow());
    do {  // files that are to stay need another folder
        if (dialog.exec() != QDialog::Accepted) return CancelledByOperator();
        m_action = dialog.Action();
        m_folder = dialog.Folder();
    } while ((m_action == kHubDownloadOnly || m_action == kHubDownloadAndOpen) &&
             !MayReplaceFiles(m_folder, FilesOfSheets(package.Value().documents, true)));
    m_documents.clear();
    for (const auto& document : package.Value().documents) {
        if (!document->include) continue;
        document->localFolder = FolderOfSheet(m_folder, true, *document);
        m_documents.insert(document->GetLocalPath());
    }
    return {};
}

Status CVXJobManager::RunDownloader() {
    WorkWatch watch;
    DownloadLines lines(watch, m_documents);
    ProcessRequest request;
    request.arguments = {ExecutableFolder() + "orderfetch",           "-s", "-a", "-c", "-r", "-f", m_folder,
                         std::filesystem::absolute(m_ticket).string()};
    request.environment = {{"ORDERFETCH_MINIMIZED", "1"}};  // this window shows how far it is
    request.endsWithCaller = true;
    request.cancel = watch.cancel;
    request.onOutput = [&](std::string_view output) { lines.Add(output); };
    bool isComplete = false;
    const Status ran = RunWatched("Downloading the documents of the order...", DocumentCount(), watch, [&]() -> Status {
        const auto code = RunToEnd(request);
        if (!code) return code.Failure();
        isComplete = code.Value() == 0;
        return {};
    });
    if (watch.Cancelled()) return CancelledByOperator();
    if (!ran) return ran;
    m_downloaded = lines.Files();
    const std::vector<std::string> failures = lines.Failures();
    if (failures.empty()) return isComplete ? Status() : Error{"The download broke off."};
    Tell(Format("%zu of %d documents could not be downloaded:", failures.size(), DocumentCount()), failures);
    m_toldMissing = failures.size();
    return {};
}

Status CVXJobManager::ReadJobTicket(_tagJobSettings& settings, JobFileList& files, bool alreadyConverted) {
    WorkWatch watch;
    Result<HubOrderFiles> order = Error{};
    const Status read = RunWatched(LoadResString(kPleaseWait), DocumentCount(), watch, [&]() -> Status {
        order = ReadHubOrder(m_ticket, m_folder, alreadyConverted, watch, m_downloaded ? &*m_downloaded : nullptr);
        return order ? Status() : order.Failure();
    });
    if (!read) return read;
    const HubOrderFiles& found = order.Value();
    if (found.files.empty()) return Error{"None of the order's documents is in " + m_folder + "."};
    if (found.missing.size() > m_toldMissing)
        Tell(Format("%zu of %d documents are missing:", found.missing.size(), DocumentCount()), found.missing);
    if (!found.foreign.empty())
        Tell("These files have another size than in the order and may belong to another one. They are not ticked:",
             found.foreign);
    WriteField(settings.projectName, found.projectName);
    files = std::move(order.Value().files);
    return {};
}

Status CVXJobManager::ConvertDownloadedFiles(JobFileList& files) {
    std::set<std::string> older;
    if (const auto there = FilesInTheWay(files); MayReplaceFiles({}, there)) older.insert(there.begin(), there.end());
    WorkWatch watch;
    std::vector<std::string> failures;
    const Status converted =
        RunWatched(LoadResString(kPleaseWait), static_cast<int>(files.size()), watch, [&]() -> Status {
            return ConvertOrderFiles(files, watch, failures, older) ? Status() : CancelledByOperator();
        });
    if (!converted) return converted;
    if (!failures.empty()) Tell(LoadResString(kSomeFailed), failures);
    return {};
}

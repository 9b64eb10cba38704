#include "queues/arrivals.h"

#include <algorithm>
#include <filesystem>

#include "jobs/job_paths.h"
#include "jobs/work_order_file.h"
#include "kits/zip.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "queues/job_file_kinds.h"
#include "queues/own_files.h"
#include "queues/package.h"

using namespace std::chrono_literals;
namespace fs = std::filesystem;

namespace {

/// Where no writer can be seen, as on a share.
constexpr auto kSettled = 5s;
/// Such an old file is not being copied, whatever the clocks of the stations say.
constexpr auto kOld = 10min;
/// So long nothing has to come or go: drawings that are looked for in vain may still come.
constexpr auto kFilled = 2s;
/// A list may name drawings that never come.
constexpr auto kPatience = 60s;

bool ChangedWithin(const std::string& path, std::chrono::milliseconds time) {
    std::error_code failed;
    const auto changed = fs::last_write_time(path, failed);
    return !failed && fs::file_time_type::clock::now() - changed < time;
}

template <class Holds>
bool AnyFile(const std::string& folder, Holds holds) {
    std::error_code failed;
    for (fs::directory_iterator at(folder, failed), end; !failed && at != end; at.increment(failed))
        if (holds(KindOfJobFile(at->path()), at->path().string())) return true;
    return false;
}

bool NamesSet(const std::string& order, const std::string& path) {
    _tagWorkOrderData data;
    if (!CDVWorkOrder(order).Read(data)) return false;
    return std::ranges::any_of(data.Sections, [&](const auto& set) { return set->JobPath == path; });
}

}  // namespace

Status Arrivals::IsWritten(const std::string& path) {
    const FileVersion version = VersionOf(path);
    if (version.size < 0) return Error{"It waits for " + path + "."};
    const Writer writer = FindWriter(path);
    if (writer == Writer::None) return {};
    const Error busy{path + " is still being written."};
    if (writer == Writer::Busy) return busy;
    if (!ChangedWithin(path, kOld)) return {};
    const auto now = Clock::now();
    auto [seen, isNew] = m_seen.try_emplace(path, Seen{version, now});
    if (seen->second.version != version) seen->second = {version, now};
    return now - seen->second.since >= kSettled ? Status() : Status(busy);
}

bool Arrivals::IsFilled(const std::string& folder) {
    std::error_code failed;
    return IsQuiet(folder, fs::last_write_time(folder, failed).time_since_epoch().count());
}

/// By the clock of this station: that of the share may be another.
bool Arrivals::IsQuiet(const std::string& what, int64_t state) {
    const auto now = Clock::now();
    auto [seen, isNew] = m_quiet.try_emplace(what, state, now);
    if (seen->second.first != state) seen->second = {state, now};
    return now - seen->second.second >= kFilled;
}

Status Arrivals::IsWhole(const std::string& jobFile) {
    const JobFileKind& kind = KindOfJobFile(jobFile);
    const std::string folder = FolderOfFile(jobFile);
    const auto isFilled = [&] { return folder == m_folder || IsFilled(folder); };
    const Error filling{"Its folder is still being filled."};
    if (kind.form == JobForm::Package) {
        if (const auto zip = ZipReader::Open(jobFile); !zip) return zip.Failure();
        // It may be a drawing of a job whose ticket is still to come.
        return isFilled() ? Status() : Status(filling);
    }
    if (WaitsForPackage(jobFile)) return Error{"Its package has still to be put aside."};
    const auto own = FindOwnFiles(jobFile);
    if (!own) return own.Failure();
    if ((!kind.HoldsStatus() || own.Value().hasOthers) && !isFilled()) return filling;
    Status all;  // each is asked: they have to settle at the same time
    uint64_t came = 0;
    for (const std::string& drawing : own.Value().mayCome)
        if (const FileVersion version = VersionOf(drawing); version.size >= 0) {
            came += static_cast<uint64_t>(version.size + version.changed);
            if (Status written = IsWritten(drawing); !written) all = written;
        }
    if (!own.Value().mayCome.empty() && !IsQuiet(jobFile, came)) all = filling;
    for (const std::string& drawing : own.Value().drawings) {
        Status written = IsWritten(drawing);
        if (written || !all) continue;
        const bool mayMiss = kind.form == JobForm::List && !FileExists(drawing);
        if (!mayMiss || Clock::now() - m_lists.try_emplace(jobFile, Clock::now()).first->second < kPatience)
            all = written;
    }
    if (!all) return all;
    for (const std::string& drawing : own.Value().drawings) m_seen.erase(drawing);
    m_lists.erase(jobFile);
    m_quiet.erase(jobFile);
    return {};
}

bool BelongsToJob(const std::string& path) {
    const JobFileKind& kind = KindOfJobFile(path);
    const std::string folder = FolderOfFile(path);
    if (IsLeftInPackage(path)) return true;
    if (kind.form == JobForm::WorkOrder) return false;
    const bool isTicket = kind.form == JobForm::Ticket && kind.arrives;
    if (IsQueueFolder(folder))
        return isTicket && AnyFile(folder, [&](const JobFileKind& other, const std::string& order) {
                   return other.form == JobForm::WorkOrder && NamesSet(order, path);
               });
    return AnyFile(folder, [&](const JobFileKind& other, const std::string&) {
        return isTicket ? other.form == JobForm::WorkOrder : other.HoldsStatus();
    });
}

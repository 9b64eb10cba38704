#include "devices/plottercomm/plottercomm.h"

#include <algorithm>
#include <map>
#include <mutex>

#include "devices/plottercomm/roz_monitor.h"

using namespace std::chrono_literals;

namespace {

constexpr size_t kMostWatched = 256;
constexpr int kAttempts = 5;
constexpr auto kPollPeriod = 1s;

struct Watch {
    explicit Watch(const std::string& address) : monitor(address) {}
    CRozMonitor monitor;
    std::mutex turn;   // of those who wait for this printer
    int untold = 0;    // flags of changes
};

std::mutex g_mutex;
std::map<std::string, std::shared_ptr<Watch>> g_watched;
std::multimap<std::string, RozCancel> g_requests;

std::shared_ptr<Watch> FindWatch(const std::string& address) {
    const std::lock_guard lock(g_mutex);
    const auto found = g_watched.find(address);
    return found == g_watched.end() ? nullptr : found->second;
}

std::shared_ptr<Watch> AddWatch(const std::string& address) {
    const std::lock_guard lock(g_mutex);
    if (!g_watched.contains(address) && g_watched.size() >= kMostWatched) return nullptr;
    auto& watch = g_watched[address];
    if (!watch) watch = std::make_shared<Watch>(address);
    return watch;
}

/// A call under way, which a disconnect ends.
class Request {
public:
    explicit Request(const char* address) : address(address ? address : "") {
        const std::lock_guard lock(g_mutex);
        m_place = g_requests.emplace(this->address, cancel);
    }
    ~Request() {
        const std::lock_guard lock(g_mutex);
        g_requests.erase(m_place);
    }
    Request(const Request&) = delete;
    Request& operator=(const Request&) = delete;

    const std::string address;
    const RozCancel cancel = std::make_shared<WaitEvent>(true);

private:
    std::multimap<std::string, RozCancel>::iterator m_place;
};

/// From the watch, which is a second old at most, or else from the printer.
template <class Get>
int Ask(const char* address, Get get) {
    const Request request(address);
    if (const auto watch = FindWatch(request.address); watch && get(watch->monitor) == 0) return 0;
    CRozMonitor monitor(request.address, request.cancel);
    monitor.Poll();
    return get(monitor);
}

}  // namespace

int VerifyROZPrinter(const char* address) {
    const Request request(address);
    return FetchRozFile(request.address, "\\LogDir\\IPSStat.st", kRozUnits, request.cancel);
}

int ConnectROZPrinter(const char* address) {
    static constexpr struct {
        int flag, change;
    } kChanges[] = {
        {kRozStateFlag, kRozStateChanged}, {kRozMediaFlag, kRozMediaChanged}, {kRozJobsFlag, kRozJobsChanged}};
    const auto watch = AddWatch(address ? address : "");
    if (!watch) return kRozNotWatched;
    const std::lock_guard turn(watch->turn);
    _tagRozPrinterStatus status;
    for (int failures = 0; !watch->monitor.IsStopped(); watch->monitor.Pause(kPollPeriod)) {
        if (watch->untold == 0) watch->untold = watch->monitor.Poll();
        for (const auto& [flag, change] : kChanges) {
            if ((watch->untold & flag) == 0) continue;
            watch->untold &= ~flag;
            return change;
        }
        failures = watch->monitor.GetPrinterStatus(status) == 0 ? 0 : failures + 1;
        if (failures == kAttempts) return kRozNotWatched;
    }
    return kRozWatchEnded;
}

int DisconnectROZPrinter(const char* address) {
    const std::lock_guard lock(g_mutex);
    const std::string name = address ? address : "";
    const auto [first, last] = g_requests.equal_range(name);
    std::for_each(first, last, [](const auto& request) { request.second->Set(); });
    const auto found = g_watched.find(name);
    if (found == g_watched.end()) return 1;
    found->second->monitor.Stop();
    g_watched.erase(found);
    return 0;
}

int GetROZPrinterStatus(const char* address, _tagRozPrinterStatus* status) {
    return status ? Ask(address, [&](const CRozMonitor& monitor) { return monitor.GetPrinterStatus(*status); }) : -1;
}

int GetROZRollInfo(const char* address, _tagRozRollInfo* rolls) {
    return rolls ? Ask(address, [&](const CRozMonitor& monitor) { return monitor.GetRollInfo(*rolls); }) : -1;
}

int DeleteROZJob(const char* address, const char* jobName) {
    const Request request(address);
    return !jobName || !RunRozTool(request.address, {"-d", jobName}, request.cancel);
}

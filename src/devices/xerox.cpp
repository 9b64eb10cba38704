#include "devices/xerox.h"

#include <algorithm>
#include <charconv>

#include "platform/tcp.h"
#include "platform/text.h"

namespace {

/// The inches of "ROLL_36" or "ROLL_8_5"; 24 for sizes that have no such name.
float GetRollWidth(std::string name) {
    static constexpr float kWidths[] = {8.5, 9,  11, 12, 14, 15, 17, 18, 21, 22, 24,
                                        30,  34, 36, 38, 42, 44, 48, 50, 53, 54, 60};
    static constexpr size_t kPrefix = 5;
    if (SameNoCase(name, "ARCH_30")) return 30;
    if (SameNoCase(name.substr(0, kPrefix), "ROLL_")) {
        std::ranges::replace(name, '_', '.');
        float width = 0;
        const char* end = name.data() + name.size();
        const auto read = std::from_chars(name.data() + kPrefix, end, width);
        if (read.ptr == end && std::ranges::count(kWidths, width) > 0) return width;
    }
    return 24;
}

int Remaining(const std::string& status) {
    return status == "FULL" ? 100 : status == "LOW" ? 25 : status == "EMPTY" ? 0 : -1;
}

}  // namespace

CXEROXInterface::CXEROXInterface(const std::string& address, const std::string& deviceName, int port) {
    m_address = address;
    m_deviceName = deviceName;
    m_port = port;
    m_deviceType = kPrinterXerox;
}

XeroxController CXEROXInterface::Controller() const {
    const std::lock_guard lock(m_mutex);
    return {m_address, m_port, m_deviceName};
}

std::optional<XESStatusSnapshot> CXEROXInterface::GetSnapshotCopy() const {
    const auto monitor = CopyOf(m_monitor);
    return monitor ? monitor->GetSnapshotCopy() : std::nullopt;
}

void CXEROXInterface::StartMonitoring(CNotificationManager& sink, int) {
    StopMonitoring();
    const auto monitor = std::make_shared<CXeroxMonitorThread>(Controller(), sink, m_end.get_token());
    Put(m_monitor, monitor);
    if (monitor->WaitForFirstPoll(std::chrono::seconds(3))) RefreshMediaInfo();
    Put(m_monitoring, true);
}

int CXEROXInterface::StopMonitoring() {
    std::shared_ptr<CXeroxMonitorThread> monitor;
    {
        const std::lock_guard lock(m_mutex);
        monitor.swap(m_monitor);
        m_monitoring = false;
    }
    if (monitor) monitor->Stop();
    return 0;
}

int CXEROXInterface::SignalMonitorStop() {
    m_end.request_stop();
    return 0;
}

int CXEROXInterface::RefreshMediaInfo() {
    const auto snapshot = GetSnapshotCopy();
    if (!snapshot || !snapshot->rolls) return 0;
    std::vector<_tagMediaInfo> media;
    for (const CRollInfo& roll : snapshot->rolls->rolls) {
        if (roll.status.empty() || roll.type.empty() || SameNoCase(roll.status, "NONE")) continue;
        _tagMediaInfo& entry = media.emplace_back();
        entry.mediaKind = roll.type;
        entry.width = GetRollWidth(roll.size);
        entry.size = Format("%d in", static_cast<int>(entry.width));
        entry.state = roll.status;
        entry.remaining = Remaining(roll.status);
    }
    Put(m_media, std::move(media));
    return 0;
}

std::optional<std::vector<_tagJobInfo>> CXEROXInterface::GetJobList() {
    static constexpr int kCancelling = 258, kActive = 255;
    const auto snapshot = GetSnapshotCopy();
    if (!snapshot || !snapshot->jobs) return std::nullopt;
    std::vector<_tagJobInfo> jobs;
    for (const XeroxJob& job : *snapshot->jobs) {
        _tagJobInfo& entry = jobs.emplace_back();
        entry.jobName = job.NAME;
        entry.sender = job.OWNER;
        entry.text4 = job.STATE;
        entry.text7 = job.USERJOBID;
        entry.jobState = SameNoCase(job.STATE, "CANCELLING") ? kCancelling : kActive;
        entry.jobNumber = static_cast<int>(jobs.size());
    }
    return jobs;
}

int CXEROXInterface::GetReadyState() {
    const auto snapshot = GetSnapshotCopy();
    return snapshot && snapshot->rolls ? snapshot->rolls->ready : kStateUnknown;
}

int CXEROXInterface::IsConnected() {
    const XeroxController controller = Controller();
    if (controller.address.empty()) return 0;
    TcpSocket socket;
    socket.SetStopTest([this] { return m_end.stop_requested(); });
    if (socket.Connect(controller.address, controller.port)) return 1;
    const std::lock_guard lock(m_mutex);
    m_lastErrorCode = socket.LastError();
    m_lastErrorText = Format("Error Connecting to Controller : (%d)", m_lastErrorCode);
    return 0;
}

int CXEROXInterface::DeleteJob(const std::string& jobName, int) {
    if (jobName.empty()) return 0;
    const XeroxController controller = Controller();
    TcpSocket socket;
    socket.SetStopTest([this] { return m_end.stop_requested(); });
    if (!socket.Connect(controller.address, controller.port) || !socket.Send(CPJLParser::BuildCancelRequest(jobName)) ||
        !socket.Finish())
        return 0;
    if (const auto monitor = CopyOf(m_monitor)) monitor->Refresh();
    return 1;
}

#include "devices/xerox_monitor.h"

#include <algorithm>
#include <array>

#include "platform/log_file.h"
#include "platform/tcp.h"

using namespace std::chrono_literals;

namespace {

constexpr auto kPollPeriod = 5s;
constexpr auto kReplyLimit = 30s;  // for all of it
constexpr size_t kLongestReply = 4 << 20;

}  // namespace

std::optional<std::string> AskXeroxController(const XeroxController& controller, const std::string& request,
                                              const std::string& endMarker, std::stop_token stop) {
    TcpSocket socket;
    const auto end = std::chrono::steady_clock::now() + kReplyLimit;
    socket.SetStopTest([&] { return stop.stop_requested() || std::chrono::steady_clock::now() > end; });
    if (!socket.Connect(controller.address, controller.port) || !socket.Send(request)) return std::nullopt;
    std::string reply;
    std::array<char, 4096> buffer;
    for (bool complete = false; !complete || socket.IsDataAvailable();) {
        const int64_t count = socket.Receive(buffer);
        if (count <= 0 || reply.size() > kLongestReply) return std::nullopt;
        const size_t seen = reply.size() - std::min(reply.size(), endMarker.size());
        reply.append(buffer.data(), static_cast<size_t>(count));
        complete = complete || reply.find(endMarker, seen) != reply.npos;
    }
    return reply;
}

CDataManager::Changes CDataManager::Update(XESStatusSnapshot snapshot) {
    const auto take = [](auto& current, auto& told) {
        if (!told || current == told) return false;
        current = std::move(told);
        return true;
    };
    return {take(m_current.jobs, snapshot.jobs), take(m_current.systemStatus, snapshot.systemStatus),
            take(m_current.rolls, snapshot.rolls)};
}

CXeroxMonitorThread::CXeroxMonitorThread(XeroxController controller, CNotificationManager& sink, std::stop_token stop)
    : m_controller(std::move(controller)), m_sink(sink), m_stop(std::move(stop)),
      m_thread([this](std::stop_token ended) { Run(std::move(ended)); }) {}

void CXeroxMonitorThread::Stop() {
    m_thread.request_stop();
    m_thread.join();
}

bool CXeroxMonitorThread::WaitForFirstPoll(std::chrono::milliseconds time) { return m_firstPoll.WaitFor(time, m_stop); }

std::optional<XESStatusSnapshot> CXeroxMonitorThread::GetSnapshotCopy() const {
    const std::lock_guard lock(m_mutex);
    return m_rollsKnown ? std::optional(m_data.GetSnapshot()) : std::nullopt;
}

void CXeroxMonitorThread::Run(std::stop_token ended) {
    std::stop_source any;
    const auto stopAll = [&any] { any.request_stop(); };
    const std::stop_callback byOwner(ended, stopAll), byDevice(m_stop, stopAll);
    const std::stop_token stop = any.get_token();
    while (!stop.stop_requested()) {
        try {
            // Before that nobody could see what a poll brings, and its news would be lost.
            if (QueryRollCount(stop)) Poll(stop);
        } catch (const std::exception& error) {
            TraceLog("%s: %s", m_controller.deviceName.c_str(), error.what());
        }
        m_firstPoll.Set();
        m_refresh.WaitFor(kPollPeriod, stop);
    }
}

bool CXeroxMonitorThread::QueryRollCount(std::stop_token stop) {
    if (m_rollsKnown) return true;
    const auto reply = AskXeroxController(m_controller, CPJLParser::BuildVariablesRequest(), CPJLParser::kVariablesEnd,
                                          std::move(stop));
    if (!reply) return false;
    m_parser.ParseVariablesReply(*reply);
    const std::lock_guard lock(m_mutex);
    return m_rollsKnown = true;
}

void CXeroxMonitorThread::Poll(std::stop_token stop) {
    const auto reply =
        AskXeroxController(m_controller, m_parser.BuildStatusRequest(), CPJLParser::kStatusEnd, std::move(stop));
    if (!reply) return;
    XESStatusSnapshot snapshot;
    m_parser.ParseStatusReply(*reply, snapshot);
    CDataManager::Changes changes;
    {
        const std::lock_guard lock(m_mutex);
        changes = m_data.Update(std::move(snapshot));
    }
    const auto post = [&](int code) { m_sink.Post({.deviceName = m_controller.deviceName, .code = code}); };
    if (changes.jobs || changes.systemStatus) post(kJobListChanged);
    if (changes.rolls) post(kStatusChanged);
}

#pragma once

#include <chrono>
#include <memory>
#include <mutex>
#include <optional>
#include <stop_token>
#include <string>
#include <thread>

#include "devices/notification.h"
#include "devices/pjl_parser.h"
#include "platform/threads.h"

/// Where and for whom a Xerox controller is asked.
struct XeroxController {
    std::string address;
    int port = 0;
    std::string deviceName;
};

/// Sends the request over a connection of its own and gives the reply, which ends where the marker was received and
/// nothing more waits. Nothing when it didn't come whole.
std::optional<std::string> AskXeroxController(const XeroxController& controller, const std::string& request,
                                              const std::string& endMarker, std::stop_token stop);

/// The latest that a controller told, and what was new in it.
class CDataManager {
public:
    struct Changes {
        bool jobs = false, systemStatus = false, rolls = false;
    };
    /// A part that is missing stays as it was and isn't new.
    Changes Update(XESStatusSnapshot snapshot);
    const XESStatusSnapshot& GetSnapshot() const { return m_current; }

private:
    XESStatusSnapshot m_current;
};

/// Asks a controller for its status time and again, and reports changes.
class CXeroxMonitorThread {
public:
    /// The stop ends it too, without waiting.
    CXeroxMonitorThread(XeroxController controller, CNotificationManager& sink, std::stop_token stop);
    /// Returns when the thread has ended; called once, before the object goes.
    void Stop();
    /// False when the first answer, or the failure to get one, takes longer or the stop came first.
    bool WaitForFirstPoll(std::chrono::milliseconds time);
    /// Asks at once.
    void Refresh() { m_refresh.Set(); }
    /// Nothing until the controller has told its number of rolls.
    std::optional<XESStatusSnapshot> GetSnapshotCopy() const;

private:
    void Run(std::stop_token stop);
    bool QueryRollCount(std::stop_token stop);
    void Poll(std::stop_token stop);

    const XeroxController m_controller;
    CNotificationManager& m_sink;
    const std::stop_token m_stop;
    CPJLParser m_parser;
    WaitEvent m_refresh{false}, m_firstPoll{true};
    mutable std::mutex m_mutex;
    CDataManager m_data;
    bool m_rollsKnown = false;
    std::jthread m_thread;
};

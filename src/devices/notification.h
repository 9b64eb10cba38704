#pragma once

#include <condition_variable>
#include <functional>
#include <map>
#include <mutex>
#include <span>
#include <string>
#include <thread>
#include <vector>

#include "platform/threads.h"

/// Codes of device events. Oce controllers send further ones of their own.
enum DeviceEventCode {
    kControllerShutDown = 100, kControllerRestarted = 101,  // these two reach no subscriber: the device is stopped
    kJobListChanged = 103, kJobChanged = 104, kMediaChanged = 109, kStatusChanged = 113, kEventWithoutCode = -1
};

struct _tagDeviceEvent {
    std::string deviceName;
    int32_t first = 0;  // the values differ from family to family
    int32_t code = 0;
    int32_t third = 0;
    int32_t fourth = 0;
};

class INotificationCallback {
public:
    virtual ~INotificationCallback() = default;
    /// On the notification thread, with an event of its own. Hand it on by PostMessage; never wait for the UI thread
    /// here.
    virtual void OnNotification(_tagDeviceEvent event) = 0;
};

/// Brings the events of all device monitors to those who subscribed to them, on one thread. Lives as long as its device
/// manager, so monitors may always post. Any thread may call.
class CNotificationManager {
public:
    /// Told, on the notification thread, of a device whose controller went away.
    explicit CNotificationManager(std::function<void(const std::string& deviceName)> controllerGone);
    ~CNotificationManager();

    void Start();  // ends a running thread first
    void Stop();   // waits for a callback under way
    void Post(_tagDeviceEvent event) { m_events.Post(std::move(event)); }

    /// Who registers twice is called twice.
    void Register(const std::string& deviceName, INotificationCallback* callback, std::span<const int> codes);
    /// Takes back one registration for each code. No call of this callback runs any more when it returns.
    void Unregister(const std::string& deviceName, INotificationCallback* callback, std::span<const int> codes);

private:
    using Key = std::pair<std::string, int32_t>;  // device name and event code
    void Deliver(const _tagDeviceEvent& event);

    const std::function<void(const std::string&)> m_controllerGone;
    std::mutex m_mutex;
    std::condition_variable m_done;
    std::map<Key, std::vector<INotificationCallback*>> m_callbacks;
    INotificationCallback* m_running = nullptr;
    std::thread::id m_runner;
    Mailbox<_tagDeviceEvent> m_events;
    std::jthread m_thread;
};

#include "devices/notification.h"

#include <algorithm>

#include "platform/log_file.h"
#include "platform/messages.h"

CNotificationManager::CNotificationManager(std::function<void(const std::string&)> controllerGone)
    : m_controllerGone(std::move(controllerGone)) {}

CNotificationManager::~CNotificationManager() { Stop(); }

void CNotificationManager::Start() {
    Stop();
    while (m_events.TakeNow()) {}  // of the time before
    m_thread = std::jthread([this](std::stop_token stop) {
        while (auto event = m_events.Take(stop)) Deliver(*event);
    });
}

void CNotificationManager::Stop() {
    m_thread.request_stop();
    if (m_thread.joinable()) JoinServingMessages(m_thread);
}

void CNotificationManager::Deliver(const _tagDeviceEvent& event) {
    if (event.code == kControllerShutDown || event.code == kControllerRestarted)
        return m_controllerGone(event.deviceName);
    const Key key{event.deviceName, event.code};
    std::unique_lock lock(m_mutex);
    const auto found = m_callbacks.find(key);
    if (found == m_callbacks.end()) return;
    for (INotificationCallback* callback : std::vector(found->second)) {
        const auto now = m_callbacks.find(key);  // one may have left while another was called
        if (now == m_callbacks.end() || std::ranges::count(now->second, callback) == 0) continue;
        m_running = callback;
        m_runner = std::this_thread::get_id();
        lock.unlock();
        try {
            callback->OnNotification(event);
        } catch (const std::exception& error) {
            TraceLog("%s: event %d: %s", event.deviceName.c_str(), event.code, error.what());
        }
        lock.lock();
        m_running = nullptr;
        m_done.notify_all();
    }
}

void CNotificationManager::Register(const std::string& deviceName, INotificationCallback* callback,
                                    std::span<const int> codes) {
    const std::lock_guard lock(m_mutex);
    for (const int code : codes) m_callbacks[{deviceName, code}].push_back(callback);
}

void CNotificationManager::Unregister(const std::string& deviceName, INotificationCallback* callback,
                                      std::span<const int> codes) {
    std::unique_lock lock(m_mutex);
    for (const int code : codes) {
        const auto found = m_callbacks.find({deviceName, code});
        if (found == m_callbacks.end()) continue;
        auto& list = found->second;
        if (const auto place = std::ranges::find(list, callback); place != list.end()) list.erase(place);
        if (list.empty()) m_callbacks.erase(found);
    }
    m_done.wait(lock, [&] { return m_running != callback || m_runner == std::this_thread::get_id(); });
}

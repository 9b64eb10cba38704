/*
 * Keeps one device in a CDeviceManager of its own and collects the codes of its events.
 * OnNotification stores each code under the mutex and wakes Hears, which waits in the test for a
 * given code and takes it out.
 */
#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <set>

#include "devices/device_manager.h"

/// One device, started in a device manager as the program does it, with a listener to its events.
class MonitoredDevice : INotificationCallback {
public:
    MonitoredDevice(int type, const std::string& address, const std::string& model = "",
                    CDeviceManager::FindFamily findFamily = FindDeviceFamily)
        : devices(std::move(findFamily)) {
        devices.StartNotificationThread();
        CDeviceInfo record;
        record.DeviceName = "device";
        record.DeviceModel = model;
        record.IPAddress = address;
        record.PrinterType = type;
        devices.AddDevice(record);
        // Registered before monitoring starts, so that events from the start itself are heard too.
        devices.Notifications().Register("device", this, kCodes);
        started = devices.StartMonitoring("device");
        device = devices.GetDeviceInterface("device");
    }
    ~MonitoredDevice() override {
        // Monitoring ends and the listener is taken off while the mutex and the codes still exist.
        devices.StopAllMonitoring();
        devices.Notifications().Unregister("device", this, kCodes);
    }

    /// Waits for an event of this code that wasn't heard before.
    bool Hears(int code) {
        std::unique_lock lock(m_mutex);
        // The condition is tested before waiting, so an event that came earlier counts as well.
        if (!m_arrived.wait_for(lock, std::chrono::seconds(20), [&] { return m_codes.contains(code); })) return false;
        // Erasing by iterator removes one event; erasing by value would remove all with this code.
        m_codes.erase(m_codes.find(code));
        return true;
    }
    std::chrono::steady_clock::duration TimeToStop() {
        const auto start = std::chrono::steady_clock::now();
        devices.StopMonitoring("device");
        return std::chrono::steady_clock::now() - start;
    }
    size_t Unheard() {
        const std::lock_guard lock(m_mutex);
        return m_codes.size();
    }

private:
    static constexpr int kCodes[] = {kEventWithoutCode, kJobListChanged, kMediaChanged, kStatusChanged};
    void OnNotification(_tagDeviceEvent event) override {
        const std::lock_guard lock(m_mutex);
        m_codes.insert(event.code);
        m_arrived.notify_all();
    }
    std::mutex m_mutex;
    std::condition_variable m_arrived;
    std::multiset<int> m_codes;

public:
    // Declared after the mutex and the codes, hence destroyed before them.
    CDeviceManager devices;
    bool started = false;
    std::shared_ptr<IDeviceInterface> device;
};

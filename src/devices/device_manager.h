#pragma once

#include <atomic>
#include <condition_variable>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <stop_token>
#include <string>
#include <thread>
#include <vector>

#include "devices/device_families.h"
#include "devices/notification.h"
#include "platform/result.h"

/// All devices of the program and the connections to their controllers. One object lives as long as the program; any
/// thread may call. Names are compared exactly where not said otherwise.
class CDeviceManager {
public:
    using FindFamily = std::function<DeviceFamily(int printerType)>;
    explicit CDeviceManager(FindFamily findFamily = FindDeviceFamily);
    /// Stops everything.
    ~CDeviceManager();

    bool StartNotificationThread();
    void StopNotificationThread();
    /// For Register and Unregister.
    CNotificationManager& Notifications();

    /// Runs before the devices are looked up, to bring them up to date; until all are stopped.
    void SetRefresh(std::function<void()> refresh);

    /// False when there is one of this name.
    bool AddDevice(const CDeviceInfo& device);
    /// Replaces the record of this name. Its connection stays as it is until the device is stopped and started.
    bool UpdateDevice(const CDeviceInfo& device);
    /// The connection stays: stop it first.
    bool RemoveDevice(const std::string& name);
    bool HasDevice(const std::string& name) const;
    /// Without regard to case. Null when there is none.
    DevicePtr FindDeviceByName(const std::string& name) const;
    DevicePtr FindDeviceById(int32_t id) const;
    /// The record becomes that of today. A device that was deleted is taken by its name, since it may have been added
    /// anew; fails when there is none.
    Status Renew(CDeviceInfo& device) const;
    /// In the order in which they were added.
    std::vector<DevicePtr> GetDeviceList() const;

    /// Null when the device isn't started, is just connecting or has no family. At once, on any thread.
    std::shared_ptr<IDeviceInterface> GetDeviceInterface(const std::string& name) const;
    /// Connects the device and starts its monitor; this may take seconds, so it has no place on the UI thread. False
    /// when it is monitored already, there is no such device or its controller did not answer; the operator is told of
    /// the last.
    bool StartMonitoring(const std::string& name);
    /// Ends the connection, also one that is just being made.
    bool StopMonitoring(const std::string& name);
    /// Ends the connection and, when told so, makes it anew, on a thread of the manager's own: this returns at once.
    /// The last call for a device holds.
    void Reconnect(const std::string& name, bool start);
    bool IsConnecting(const std::string& name) const;
    /// Why the last attempt to connect failed; empty otherwise.
    std::string GetConnectionFailure(const std::string& name) const;
    /// All beside each other; returns when the last has answered or timed out, soon after a stop.
    bool StartAllMonitoring(std::stop_token stop = {});
    /// All beside each other, too.
    void StopAllMonitoring();

    /// The site's setting "RozMonitorDirect": ROZ printers are watched without their controller's service.
    static int IsRozMonitorDirect();

private:
    /// A device that is being started; who stops it waits until it has gone from the map.
    struct Start {
        std::shared_ptr<IDeviceInterface> device;
        bool broken = false;
    };
    struct Refresher {
        explicit Refresher(std::function<void()> work) : run(std::move(work)) {}
        const std::function<void()> run;
        std::atomic<bool> busy = false;  // it looks devices up itself
    };
    void Refresh() const;
    /// The failure is empty when the operator need not be told.
    bool StartDevice(const std::string& name, std::stop_token stop, std::string& failure);
    bool StartMonitor(IDeviceInterface& device);
    bool Connect(IDeviceInterface& device, const DeviceFamily& family, CDeviceInfo record, std::string& failure);
    void KeepFolder(const CDeviceInfo& told);
    static void Break(Start& start);
    void ControllerGone(const std::string& name);
    std::vector<DevicePtr>::iterator Find(const std::string& name);

    const FindFamily m_findFamily;
    mutable std::mutex m_mutex;
    std::condition_variable m_started;
    std::shared_ptr<Refresher> m_refresh;
    std::vector<DevicePtr> m_devices;
    std::map<std::string, std::shared_ptr<IDeviceInterface>> m_interfaces;
    std::map<std::string, Start> m_starts;
    std::map<std::string, std::string> m_failures;
    std::map<std::string, std::jthread> m_reconnects;
    CNotificationManager m_notifications;
};

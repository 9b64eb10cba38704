#pragma once

#include "devices/device_interface.h"
#include "devices/xerox_monitor.h"

inline constexpr int kXeroxCommandPort = 2000;

/// Wide-format controllers of Xerox. What they tell comes from the monitor's latest poll, so only IsConnected and
/// DeleteJob wait for the controller.
class CXEROXInterface : public IDeviceInterface {
public:
    CXEROXInterface(const std::string& address, const std::string& deviceName, int port);
    int Open(const std::string&, const std::string&) override { return 1; }
    int IsMonitoring() override { return CopyOf(m_monitoring); }
    int Login() override { return 0; }
    int SubscribeNotifications(std::span<const int>) override { return 0; }
    int UnsubscribeNotifications(std::span<const int>) override { return 0; }
    /// Asks every 5 seconds, whatever the interval.
    void StartMonitoring(CNotificationManager& sink, int interval) override;
    int StopMonitoring() override;
    int RefreshMediaInfo() override;
    int SignalMonitorStop() override;
    std::optional<std::vector<_tagJobInfo>> GetJobList() override;
    int GetReadyState() override;
    int GetBusyState() override { return kStateUnknown; }
    int IsConnected() override;
    int DeleteJob(const std::string& jobName, int jobNumber) override;
    int HoldJob(const std::string&, int) override { return 0; }
    int ReleaseJob(const std::string&, int) override { return 0; }

private:
    XeroxController Controller() const;
    std::optional<XESStatusSnapshot> GetSnapshotCopy() const;

    std::stop_source m_end;
    std::shared_ptr<CXeroxMonitorThread> m_monitor;
};

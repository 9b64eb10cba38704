#pragma once

#include <stop_token>
#include <thread>

#include "devices/device_interface.h"
#include "devices/plottercomm/roz_monitor.h"

/// ROZ printers: watched by their client library or, in direct mode, by a monitor of the device's own, which knows the
/// toner and the names of media too.
class CKIPInterface : public IDeviceInterface {
public:
    CKIPInterface(const std::string& address, const std::string& deviceName, int port, bool direct);
    int Open(const std::string& user, const std::string& password) override;
    int IsMonitoring() override { return CopyOf(m_monitoring); }
    int Login() override { return 0; }
    int SubscribeNotifications(std::span<const int>) override { return 0; }
    int UnsubscribeNotifications(std::span<const int>) override { return 0; }
    void StartMonitoring(CNotificationManager& sink, int interval) override;
    int StopMonitoring() override;
    /// Reads the rolls anew only where they may have changed.
    std::vector<_tagMediaInfo> GetMediaList() override;
    int RefreshMediaInfo() override;
    int RefreshInkInfo() override;
    int SignalMonitorStop() override;
    std::optional<std::vector<_tagJobInfo>> GetJobList() override;
    int GetReadyState() override;
    int GetBusyState() override { return kStateUnknown; }
    int IsConnected() override;
    int DeleteJob(const std::string& jobName, int jobNumber) override;
    int HoldJob(const std::string&, int) override { return 0; }
    int ReleaseJob(const std::string&, int) override { return 0; }
    /// Always 0, also when it found some.
    int LoadFoldPresets(CDeviceInfo& device) override;
    int LoadMediaTypes() override;
    std::vector<_tagMediaInfo> GetMediaTypes() override;

private:
    void Watch(std::stop_token stop, CNotificationManager& sink);
    /// Waits for a change and gives the event codes that tell of it.
    std::vector<int> NextEvents(std::stop_token stop);
    int SetLastResult(int result);

    const bool m_direct;
    bool m_mediaChanged = false;
    const RozCancel m_cancel = std::make_shared<WaitEvent>(true);
    CRozMonitor m_roz;
    WaitEvent m_ended{true};  // the thread
    std::jthread m_thread;
};

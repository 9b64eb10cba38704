#pragma once

#include <stop_token>
#include <thread>

#include "devices/device_interface.h"

/// Controllers of Oce, by way of their client library.
class CRCLInterface : public IDeviceInterface {
public:
    CRCLInterface(const std::string& address, const std::string& deviceName, int port);
    ~CRCLInterface() override;
    int Open(const std::string& user, const std::string& password) override;
    int IsMonitoring() override { return CopyOf(m_monitoring); }
    int Login() override;
    int SubscribeNotifications(std::span<const int> codes) override;
    int UnsubscribeNotifications(std::span<const int> codes) override;
    void StartMonitoring(CNotificationManager& sink, int interval) override;
    /// Disconnects too.
    int StopMonitoring() override;
    int RefreshMediaInfo() override;
    int SignalMonitorStop() override;
    std::optional<std::vector<_tagJobInfo>> GetJobList() override;
    int GetReadyState() override;
    int GetBusyState() override;
    int IsConnected() override { return CopyOf(m_link).session != 0; }
    int DeleteJob(const std::string& jobName, int jobNumber) override;
    int HoldJob(const std::string& jobName, int jobNumber) override;
    int ReleaseJob(const std::string& jobName, int jobNumber) override;
    int LoadFoldPresets(CDeviceInfo& device) override;
    int LoadMediaTypes() override;

    /// Connects and logs in with the user of Open; 1 when both were done.
    int Connect();
    int Disconnect();

private:
    /// Handles of the client library; 0: none.
    struct Link {
        int32_t connection = 0, session = 0;
        explicit operator bool() const { return connection != 0 && session != 0; }
    };
    struct DeviceStatus {
        int state = 0;
        std::string description;
    };
    int SetLastResult(int result);
    /// Nothing when the controller has no device of this type.
    std::optional<DeviceStatus> ReadDeviceStatus(int type);
    int ChangeJob(int jobNumber, int scheduleState);

    Link m_link;
    std::stop_source m_end;
    std::jthread m_monitor;
};

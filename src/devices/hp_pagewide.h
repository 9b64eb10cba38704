#pragma once

#include "devices/device_interface.h"
#include "devices/unilib.h"

/// HP PageWide XL printers. They report nothing by themselves, so there is no monitor thread.
class CHPPageWideDeviceInterface : public CGenericDeviceInterface {
public:
    CHPPageWideDeviceInterface(const std::string& address, const std::string& deviceName,
                               std::string library = Unilib::kLibrary);
    int Open(const std::string& user, const std::string& password) override;
    int IsMonitoring() override { return CopyOf(m_monitoring); }
    /// Reads the media, once.
    void StartMonitoring(CNotificationManager& sink, int interval) override;
    int StopMonitoring() override;
    /// 0 only without HP's status library.
    int IsConnected() override;
    /// What could be read last stays while the printer doesn't answer.
    int RefreshMediaInfo() override;
    /// Reads it anew.
    std::vector<_tagMediaInfo> GetMediaList() override { return IDeviceInterface::GetMediaList(); }
    std::optional<std::vector<_tagJobInfo>> GetJobList() override;
    int GetReadyState() override;
    /// The printer knows its jobs by name.
    int DeleteJob(const std::string& jobName, int jobNumber) override;

private:
    /// The printer's answer, read; nothing after a failure, which is kept and logged.
    template <class Reader>
    std::optional<Reader> Ask(Result<std::string> (*question)(Unilib& printer));
    bool Succeeded(const Status& status);

    const std::string m_library;
};

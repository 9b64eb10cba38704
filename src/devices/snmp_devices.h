#pragma once

#include <stop_token>

#include "devices/device_interface.h"

class CGenericSnmpPrinterManager;

/// Printers that are reached over SNMP only. They report nothing by themselves: who shows them asks.
class SnmpDevice : public CGenericDeviceInterface {
public:
    /// The address may end in ":port".
    SnmpDevice(const std::string& address, const std::string& deviceName);
    /// User and password don't count: the site's setting "SnmpCommunity" is the key, "public" without it. Before this
    /// the printer isn't asked.
    int Open(const std::string& user, const std::string& password) override;
    int IsMonitoring() override { return CopyOf(m_monitoring); }
    int Login() override { return Open({}, {}); }
    int SignalMonitorStop() override;
    std::vector<_tagMediaInfo> GetMediaList() override { return IDeviceInterface::GetMediaList(); }
    int RefreshMediaInfo() override;
    int GetReadyState() override;

protected:
    static constexpr int kOtherState = 2;  // neither ready nor not

    /// A session for one question, so threads don't wait for each other. None before Open and when the address isn't
    /// known.
    std::unique_ptr<CGenericSnmpPrinterManager> Ask();

private:
    std::unique_ptr<CGenericSnmpPrinterManager> Connect();
    std::stop_source m_end;
    bool m_opened = false;
};

/// SNMP-monitored printers, Ricoh and Xerox Fuji.
class CRatioInterface : public SnmpDevice {
public:
    using SnmpDevice::SnmpDevice;
    std::optional<std::vector<_tagJobInfo>> GetJobList() override;
    int GetBusyState() override { return kOtherState; }
};

/// HP DesignJet and Seiko.
class CHPInterface : public SnmpDevice {
public:
    using SnmpDevice::SnmpDevice;
    int LoadMediaTypes() override;
    std::vector<_tagMediaInfo> GetMediaTypes() override;
};

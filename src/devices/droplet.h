#pragma once

#include "devices/device_interface.h"
#include "platform/threads.h"

/// Droplet printers. The vendor's utility beside the program tells whether they are ready.
class CCADGDropletDeviceInterface : public CGenericDeviceInterface {
public:
    CCADGDropletDeviceInterface(const std::string& address, const std::string& deviceName, const std::string& model,
                                int port);
    int GetReadyState() override;
    int SignalMonitorStop() override;

private:
    const std::string m_utility;
    const bool m_isAgc;
    const std::shared_ptr<WaitEvent> m_stop = std::make_shared<WaitEvent>(true);
};

#include "devices/droplet.h"

#include "platform/log_file.h"
#include "platform/paths.h"
#include "platform/process.h"

CCADGDropletDeviceInterface::CCADGDropletDeviceInterface(const std::string& address, const std::string& deviceName,
                                                         const std::string& model, int port)
    : m_utility(ExecutableFolder() + "CADGUtil"), m_isAgc(model.find("AGC") != std::string::npos) {
    SetAddress(address, port);
    SetDeviceName(deviceName);
}

int CCADGDropletDeviceInterface::GetReadyState() {
    ProcessRequest request;
    request.arguments = {m_utility, "/t", "/m", m_isAgc ? "agc" : "byhx", "/p", CopyOf(m_address), "/c", "ready"};
    request.cancel = m_stop;
    request.timeLimit = std::chrono::seconds(30);
    const auto code = RunToEnd(request);
    if (!code) {
        TraceLog("%s: %s", GetDeviceName().c_str(), code.Failure().text.c_str());
        return kNotReady;
    }
    if (code.Value() > 128 && code.Value() < 160) return kStateUnknown;  // ended by a signal
    const auto answer = static_cast<int8_t>(code.Value());               // negative codes arrive as 128 and above
    return (answer & 1) != 0 ? kReady : answer < 0 ? kStateUnknown : kNotReady;
}

int CCADGDropletDeviceInterface::SignalMonitorStop() {
    m_stop->Set();
    return 0;
}

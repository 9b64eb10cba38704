#include "devices/device_families.h"

#include "devices/canon_ipf.h"
#include "devices/device_manager.h"
#include "devices/droplet.h"
#include "devices/oce.h"
#include "devices/roz.h"
#include "devices/xerox.h"
#include "platform/text.h"

namespace {

/// Stands in for a family that can't be reached yet.
class UnavailableDevice : public CGenericDeviceInterface {
public:
    explicit UnavailableDevice(const char* family) {
        m_lastErrorText = std::string("The connection to ") + family + " is not available.";
        m_lastErrorCode = -1;
    }
    int Open(const std::string&, const std::string&) override { return 0; }
    int IsMonitoring() override { return 0; }
    int Login() override { return 0; }
    int IsConnected() override { return 0; }
};

DeviceFamily Unavailable(const char* family) {
    return {[family](const CDeviceInfo&) { return std::make_shared<UnavailableDevice>(family); }, nullptr};
}

}  // namespace

DeviceFamily FindDeviceFamily(int printerType) {
    switch (printerType) {
        case kPrinterGeneric:
        case kPrinterHp: return {[](const CDeviceInfo&) { return std::make_shared<CGenericDeviceInterface>(); }, nullptr};
        case kPrinterOce:
            return {[](const CDeviceInfo& device) {
                        return std::make_shared<CRCLInterface>(device.IPAddress, device.DeviceName, 0);
                    },
                    [](IDeviceInterface& device, CDeviceInfo& record) {
                        record.HasFolder = true;
                        if (!record.IsController || !record.Enabled) return;
                        device.Open("anonymous", "");
                        static_cast<CRCLInterface&>(device).Connect();
                    }};
        case kPrinterRoz:
            return {[](const CDeviceInfo& device) {
                        const bool direct = SameNoCase(device.DeviceModel, "KC80") || CDeviceManager::IsRozMonitorDirect() == 1;
                        return std::make_shared<CKIPInterface>(device.IPAddress, device.DeviceName, 0, direct);
                    },
                    nullptr};
        case kPrinterXerox:
            return {[](const CDeviceInfo& device) {
                        return std::make_shared<CXEROXInterface>(device.IPAddress, device.DeviceName, kXeroxCommandPort);
                    },
                    nullptr};
        case kPrinterSnmp:
        case kPrinterRicoh:
        case kPrinterXeroxFuji:
        case kPrinterHpDesignJet:
        case kPrinterSeiko: return Unavailable("SNMP printers");
        case kPrinterCanonIpf: return {[](const CDeviceInfo&) { return std::make_shared<CCanonIPFInterface>(); }, nullptr};
        case kPrinterDroplet:
            return {[](const CDeviceInfo& device) {
                        return std::make_shared<CCADGDropletDeviceInterface>(device.IPAddress, device.DeviceName,
                                                                             device.DeviceModel, 0);
                    },
                    nullptr};
        case kPrinterHpPageWide: return Unavailable("HP PageWide printers");
        default: return {};
    }
}

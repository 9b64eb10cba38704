#include "devices/device_families.h"

#include "devices/canon_ipf.h"
#include "devices/device_manager.h"
#include "devices/droplet.h"
#include "devices/hp_pagewide.h"
#include "devices/oce.h"
#include "devices/roz.h"
#include "devices/snmp_devices.h"
#include "devices/xerox.h"
#include "platform/text.h"

namespace {

template <class Device>
DeviceFamily SnmpFamily() {
    return {[](const CDeviceInfo& device) { return std::make_shared<Device>(device.IPAddress, device.DeviceName); },
            [](IDeviceInterface& device, CDeviceInfo& record) {
                if (record.IsController && record.Enabled && record.UseSNMPMonitoring) device.Open({}, {});
            },
            0, true};
}

}  // namespace

DeviceFamily FindDeviceFamily(int printerType) {
    switch (printerType) {
        case kPrinterGeneric:
        case kPrinterHp:
            return {[](const CDeviceInfo&) { return std::make_shared<CGenericDeviceInterface>(); }, nullptr};
        case kPrinterOce:
            return {[](const CDeviceInfo& device) {
                        return std::make_shared<CRCLInterface>(device.IPAddress, device.DeviceName, 0);
                    },
                    [](IDeviceInterface& device, CDeviceInfo& record) {
                        record.HasFolder = true;
                        if (!record.IsController || !record.Enabled) return;
                        device.Open("anonymous", "");
                        static_cast<CRCLInterface&>(device).Connect();
                    },
                    3};
        case kPrinterRoz:
            return {[](const CDeviceInfo& device) {
                        const bool direct =
                            SameNoCase(device.DeviceModel, "KC80") || CDeviceManager::IsRozMonitorDirect() == 1;
                        return std::make_shared<CKIPInterface>(device.IPAddress, device.DeviceName, 0, direct);
                    },
                    nullptr, 1};
        case kPrinterXerox:
            return {[](const CDeviceInfo& device) {
                        return std::make_shared<CXEROXInterface>(device.IPAddress, device.DeviceName,
                                                                 kXeroxCommandPort);
                    },
                    nullptr, 1};
        case kPrinterSnmp:
        case kPrinterRicoh:
        case kPrinterXeroxFuji: return SnmpFamily<CRatioInterface>();
        case kPrinterHpDesignJet:
        case kPrinterSeiko: return SnmpFamily<CHPInterface>();
        case kPrinterCanonIpf:
            return {[](const CDeviceInfo&) { return std::make_shared<CCanonIPFInterface>(); }, nullptr};
        case kPrinterDroplet:
            return {[](const CDeviceInfo& device) {
                        return std::make_shared<CCADGDropletDeviceInterface>(device.IPAddress, device.DeviceName,
                                                                             device.DeviceModel, 0);
                    },
                    nullptr, 3};
        case kPrinterHpPageWide:
            return {[](const CDeviceInfo& device) {
                        return std::make_shared<CHPPageWideDeviceInterface>(device.IPAddress, device.DeviceName);
                    },
                    nullptr, 3, true};
        default: return {};
    }
}

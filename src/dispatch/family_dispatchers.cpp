#include "dispatch/family_dispatchers.h"

#include "devices/sending.h"

namespace {

template <class Dispatcher>
std::unique_ptr<IDispatcher> Make(CDispatchInfo& item) {
    return std::make_unique<Dispatcher>(item);
}

constexpr struct {
    int printerType;
    std::unique_ptr<IDispatcher> (*make)(CDispatchInfo&);
} kFamilies[] = {
    {kPrinterGeneric, Make<CGenericDispatcher>},   {kPrinterOce, Make<COCEDispatcher>},
    {kPrinterRoz, Make<CKIPDispatcher>},           {kPrinterXerox, Make<CXEROXDispatcher>},
    {kPrinterHp, Make<CHPDispatcher>},             {kPrinterSnmp, Make<CSSLDispatcher>},
    {kPrinterRicoh, Make<CSSLDispatcher>},         {kPrinterXeroxFuji, Make<CXEROXFujiDispatcher>},
    {kPrinterCanonIpf, Make<CCanonIPFDispatcher>}, {kPrinterHpDesignJet, Make<CHPDJDispatcher>},
    {kPrinterSeiko, Make<CHPDispatcher>},          {kPrinterDroplet, Make<CCADGDispatcher>},
    {kPrinterHpPageWide, Make<CHPPageWideDispatcher>},
};

}  // namespace

std::unique_ptr<IDispatcher> CreateDispatcher(CDispatchInfo& item) {
    if (item.kind == kDispatchKestrinFolder) return Make<CKestrinJobDispatcher>(item);
    if (item.kind == kDispatchFtp) return Make<CFTPJobDispatcher>(item);
    for (const auto& family : kFamilies)
        if (item.device && family.printerType == item.device->PrinterType) return family.make(item);
    return nullptr;
}

#define NOT_AVAILABLE(name)                                                         \
    Status name::Check() { return FamilyTakesJobs(GetItem().device->PrinterType); } \
    bool name::Dispatch() { return Finish(Check()); }
NOT_AVAILABLE(CKIPDispatcher)
NOT_AVAILABLE(CSSLDispatcher)
NOT_AVAILABLE(CCanonIPFDispatcher)
NOT_AVAILABLE(CHPDJDispatcher)
NOT_AVAILABLE(CCADGDispatcher)

#define HAS_ADDRESS(name)                                                                                        \
    Status name::Check() {                                                                                       \
        const CDeviceInfo& device = *GetItem().device;                                                           \
        return device.IPAddress.empty() ? Error{device.DeviceName + ": the printer has no address."} : Status(); \
    }
HAS_ADDRESS(CGenericDispatcher)
HAS_ADDRESS(COCEDispatcher)
HAS_ADDRESS(CXEROXDispatcher)
HAS_ADDRESS(CHPDispatcher)
HAS_ADDRESS(CXEROXFujiDispatcher)
HAS_ADDRESS(CHPPageWideDispatcher)

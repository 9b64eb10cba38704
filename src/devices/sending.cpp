#include "devices/sending.h"

#include <algorithm>
#include <iterator>

bool PrintsThroughDriver(const CDeviceInfo& device) {
    return device.UseWindowsDriver && !device.WindowsSharedPrinter.empty() && device.PrinterType != kPrinterHp &&
           device.PrinterType != kPrinterHpDesignJet;
}

Status FamilyTakesJobs(int printerType) {
    static constexpr struct {
        int printerType;
        const char* name;
    } kUnbuilt[] = {{kPrinterRoz, "ROZ"},        {kPrinterSnmp, "Ricoh"},  {kPrinterRicoh, "Ricoh"},
                    {kPrinterCanonIpf, "Canon"}, {kPrinterHpDesignJet, "HP DesignJet"},
                    {kPrinterDroplet, "droplet"}};
    const auto* const found = std::ranges::find(kUnbuilt, printerType, [](const auto& f) { return f.printerType; });
    if (found == std::end(kUnbuilt)) return {};
    return Error{std::string("Sending to ") + found->name + " printers is not available."};
}

Status TakesJobs(const CDeviceInfo& device) {
    return PrintsThroughDriver(device) ? Status() : FamilyTakesJobs(device.PrinterType);
}

/*
 * Tells whether jobs can go to a device, settling first whether it prints through its named queue,
 * since a queue is judged by the print server's picture and everything else by a list of families
 * that can't be sent to.
 */
#include "devices/sending.h"

#include <algorithm>
#include <iterator>

bool PrintsThroughDriver(const CDeviceInfo& device) {
    if (!device.UseWindowsDriver || device.WindowsSharedPrinter.empty()) return false;
    // HP's families have their own way, where it is built and there is somewhere to send to.
    const bool isHp = device.PrinterType == kPrinterHp || device.PrinterType == kPrinterHpDesignJet;
    // A kPrinterHpDesignJet with an address still uses its queue, because kUnbuilt lists its
    // family; a kPrinterHp with an address is sent to directly.
    return !isHp || device.IPAddress.empty() || !FamilyTakesJobs(device.PrinterType);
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

Status TakesJobs(const CDeviceInfo& device, const PrinterPicture& picture) {
    // A queue that the picture doesn't hold refuses nothing: the device is then judged without the
    // picture.
    const PrinterQueue* const queue = PrintsThroughDriver(device) ? picture.Find(device.WindowsSharedPrinter) : nullptr;
    return queue ? queue->Works() : TakesJobs(device);
}

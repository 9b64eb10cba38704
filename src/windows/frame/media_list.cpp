/*
 * Collects the colour printers with their media and merges them into an ini file on the server
 * share. The result of GetColourPrinters is the input of WritePrinterMediaList. Between them,
 * media that are not set mean "not known", which is different from an empty list.
 */
#include "windows/frame/media_list.h"

#include "core/settings.h"
#include "core/strings.h"
#include "core/text_ids.h"
#include "devices/device_manager.h"
#include "platform/files.h"
#include "platform/ini.h"
#include "platform/paths.h"

std::vector<ColourPrinter> GetColourPrinters(const CDeviceManager& devices) {
    std::vector<ColourPrinter> printers;
    for (const DevicePtr& device : devices.GetDeviceList()) {
        if (!device->IsColorDevice) continue;
        ColourPrinter& printer = printers.emplace_back();
        printer.name = device->DeviceName;
        printer.model = device->DeviceModel;
        printer.passThrough = device->PassThruSubmit;
        const auto connection = devices.GetDeviceInterface(device->DeviceName);
        if (!connection) continue;
        // From here on the list is set, even if the printer names no media; it then gets a Count
        // of 0.
        printer.media.emplace();
        for (const _tagMediaInfo& medium : connection->GetMediaTypes())
            printer.media->push_back({medium.mediaKind, medium.code});
    }
    return printers;
}

Status WritePrinterMediaList(const std::vector<ColourPrinter>& printers) {
    constexpr char kList[] = "PrinterList";
    const std::string share = CSettingsManager().GetServerShare();
    if (share.empty()) return {};
    const std::string path = JoinPath({ToNativePath(share), "color", "printermedialist.ini"});

    // One replacement of the whole file: other programs never see half a list.
    const FileLock lock(path, 5000);
    IniText ini;
    if (FileExists(path)) {
        // Read under the lock, so that no other holder's change is lost. If reading fails, the
        // file isn't overwritten; the limit is 16 MiB.
        const auto bytes = ReadWholeFile(path, 16 << 20);
        if (!bytes) return bytes.Failure();
        ini = IniText::Parse(bytes.Value());
    }
    int count = 0;
    for (const ColourPrinter& printer : printers) {
        ini.Set(kList, LoadResString(kTextName) + std::to_string(++count), printer.name);
        ini.Set(printer.name, "Model", printer.model);
        ini.Set(printer.name, "Passthru", printer.passThrough ? "1" : "0");
        // The media and the Count from an earlier run stay valid for a printer that couldn't be
        // asked.
        if (!printer.media) continue;
        int media = 0;
        for (const ColourPrinter::Medium& medium : *printer.media)
            ini.Set(printer.name, "Media" + std::to_string(++media),
                    std::to_string(medium.number) + "|" + medium.name + "|" + medium.name);
        // Ends the list for its readers: after five media and now three, Media4 and Media5 are
        // still there, but Count says 3.
        ini.Set(printer.name, "Count", std::to_string(media));
    }
    ini.Set(kList, "Count", std::to_string(count));
    return SaveWholeFile(path, ini.ToBytes());
}

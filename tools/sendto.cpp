// Shows the "Send Job to" sheet with trial devices and the printers of the print server, and prints the choice.
//   sendto [kind 0 to 4] [number of devices]

#include <QApplication>
#include <chrono>
#include <cstdio>
#include <thread>

#include "core/application_database.h"
#include "core/ftp_locations.h"
#include "core/sheet_sizes.h"
#include "devices/device_manager.h"
#include "platform/application.h"
#include "platform/print/spooler.h"
#include "windows/controls/frame_parts.h"
#include "windows/controls/house_style.h"
#include "windows/controls/operator_windows.h"
#include "windows/sendto/printer_options_sheet.h"

namespace {

// The properties follow from the index with different periods, so a few devices already give a
// mixture: types repeat after seven devices, roll counts run from 1 to 6, every second device has
// a folder and every third uses a Windows driver.
void AddTrialDevices(CDeviceManager& devices, int count) {
    constexpr int kTypes[] = {kPrinterOce,   kPrinterRoz,   kPrinterXerox,  kPrinterHp,
                              kPrinterRicoh, kPrinterSeiko, kPrinterGeneric};
    for (int i = 0; i < count; ++i) {
        CDeviceInfo device;
        // The cast keeps the remainder unsigned like std::size; i is never negative here.
        device.PrinterType = kTypes[static_cast<size_t>(i) % std::size(kTypes)];
        device.DeviceName = "Plotter " + std::to_string(i + 1);
        device.Rolls = static_cast<int16_t>(1 + i % 6);
        device.HasFolder = i % 2 == 0;
        device.FolderName = "Folder 2400";
        device.FoldPresets = {{1, "Standard"}, {7, "Fan 190"}};
        device.UseWindowsDriver = i % 3 == 2;  // of a printer that isn't there
        device.WindowsSharedPrinter = "missing";
        devices.AddDevice(device);
    }
    PicturePtr picture = SystemSpooler().Printers();
    // An empty list is asked for again up to 20 times, 50 ms apart, so about one second is waited
    // at most. After that the sheet opens with the trial devices alone.
    for (int i = 0; i < 20 && picture->printers.empty(); ++i, picture = SystemSpooler().Printers())
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    // The real printers come after the trial devices. Their queue name serves as device name and
    // as shared printer.
    for (const PrinterQueue& printer : picture->printers) {
        CDeviceInfo device;
        device.DeviceName = device.WindowsSharedPrinter = printer.name;
        device.UseWindowsDriver = true;
        devices.AddDevice(device);
    }
}

}  // namespace

int main(int argc, char** argv) {
    // Stands before the QApplication is made, while AfterApplicationMade needs it to exist.
    BeforeWindows();
    QApplication application(argc, argv);
    AfterApplicationMade();
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    ApplyHouseStyle(application);
    DesktopOperatorWindows windows(false);
    // The installed pointer leads to a local object, so it is taken back at the end of main,
    // before that object is destroyed.
    InstallOperatorWindows(&windows);
    // The database is declared before the lists built on it, so it is also destroyed after them.
    ApplicationDatabase database;
    CFtpLocationList locations{database};
    CSheetSizeManager sizes{database};
    CDeviceManager devices;
    ApplicationServices services{database, locations, sizes, devices, {}};
    // Without a connection the locations are not loaded and the sheet is still shown.
    if (database.ConnectDatabase()) locations.Load();
    // Six trial devices when no number is given. Text that isn't a number counts as 0 and leaves
    // only the real printers.
    AddTrialDevices(devices, argc > 2 ? std::atoi(argv[2]) : 6);

    SendToRequest request;
    request.kind = argc > 1 ? std::atoi(argv[1]) : kDispatchPrint;
    // The clock starts before the constructor, so the time printed below covers building the sheet
    // as well as showing it.
    const auto start = std::chrono::steady_clock::now();
    CPrinterOptionsSheet sheet(services, request);
    sheet.show();
    // Handles the events that are already waiting, so the first showing is part of the measured
    // time.
    QApplication::processEvents();
    std::printf("open after %.0f ms\n",
                std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
    // Nothing more is printed when the sheet is cancelled, and the exit code is 0 in both cases.
    if (sheet.exec() == QDialog::Accepted) {
        // A reference into the sheet, so it holds only as long as the sheet does.
        const SendToChoice& choice = sheet.Choice();
        const QueueOptions& options = choice.options;
        std::printf("kind %d, printer \"%s\", %zu printers, sets %d, roll %d, fold %d, paper \"%s\"\n",
                    sheet.GetMode(), options.printerName.c_str(), choice.moreDevices.size(), options.sets, options.roll,
                    options.foldMode, options.paperSizeName.c_str());
        std::printf("queue \"%s\", folder \"%s\", type %d, Kestrin \"%s\" %s\n", options.queueFile.c_str(),
                    options.outputFolder.c_str(), options.fileType, options.kestrinFolder.c_str(),
                    options.kestrinJobNumber.c_str());
    }
    InstallOperatorWindows(nullptr);
    return 0;
}

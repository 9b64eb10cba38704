#include <QApplication>
#include <QPointer>
#include <algorithm>
#include <thread>

#include "core/operator.h"
#include "core/settings.h"
#include "core/strings.h"
#include "devices/device_manager.h"
#include "dispatch/dispatch_info.h"
#include "dispatch/print_order.h"
#include "jobs/file_record.h"
#include "platform/text.h"
#include "windows/controls/busy_work.h"
#include "windows/controls/command_ids.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/controls/small_dialogs.h"
#include "windows/controls/status_bar.h"
#include "windows/devices/scanning.h"
#include "windows/editor/plot_list_view.h"
#include "windows/editor/scanning.h"
#include "windows/editor/sending.h"

namespace {

constexpr int kTextScanning = 193, kTextNotConnected = 194;
constexpr char kLogOutName[] = "ScanStationLogOut";

QWidget* LogOutWindow() {
    for (QWidget* window : QApplication::topLevelWidgets())
        if (window->objectName() == kLogOutName) return window;
    return nullptr;
}

void ScanJob(CPlotListView& view, const CommandCall&) {
    const std::optional<ScanPreset>& preset = view.Frame().Services().scanPreset;
    std::optional<_tagScanRequest> request = AskScanSettings(view.Frame().Services(), &view);
    if (!request) {
        if (!preset) return;
        delete LogOutWindow();
        PostToUi([window = QPointer(view.Frame().Window())] {  // the program of a scan station lives for its scans
            if (window) window->close();
        });
        return;
    }
    view.Frame().StatusBar()->SetPaneTextSafe(0, ResText(kTextScanning));
    request->editor = view.JobMessages();
    request->preview = RenderScanPreview;
    CScanManager& manager = CScanManager::GetInstance();
    bool started = false;
    BusyWork(view).Run([&] { started = manager.StartScanner(CSettingsManager().GetInstallPath(), *request); });
    if (started) {
        view.Scanner() = request->scannerName;
        return;
    }
    view.ShowSelection();
    AskOperator(kBoxOk | kBoxError, Format(LoadResString(kTextNotConnected).c_str(), manager.GetErrorText().c_str()));
}

void CancelScan(CPlotListView& view) {
    if (!BusyWork::Postpone(view, [&view] { CancelScan(view); })) StopScan(view);
}

const EditorCommand kCommands[] = {
    {kCmdScanJob, ScanJob,
     [](const CPlotListView& view) {
         return view.Scanner().empty() ? Status() : Error{"A scan is running"};
     }},
    {kCmdStopScan, [](CPlotListView& view, const CommandCall&) { StopScan(view); },
     [](const CPlotListView& view) { return view.Scanner().empty() ? Error{"No scan is running"} : Status(); }},
};

intptr_t PrintScannedFiles(CPlotListView& view, WindowMessage& message) {
    const auto* scanned = message.Value<ScannedFiles>();
    const DevicePtr device = scanned ? view.Frame().Services().devices.FindDeviceByName(scanned->device) : nullptr;
    if (!device) {
        if (scanned)
            AskOperator(kBoxOk | kBoxError,
                        "The scanned files are not printed: there is no printer \"" + scanned->device + "\".");
        return 0;
    }
    JobFileList files;
    std::string unreadable;
    for (const std::string& path : scanned->paths) {
        auto file = CreateJobFileDef("1.0");
        InitJobFileFromPath(path, *file);
        if (file->record->enabled) files.push_back(std::move(file));
        else unreadable += "\n" + path;
    }
    if (!unreadable.empty())
        AskOperator(kBoxOk | kBoxError, "These scanned files can't be read and are not printed:" + unreadable);
    if (files.empty()) return 0;
    CJobDef job = view.Model().CopyJob(false);
    job.settings->rotation = kJobRotateProductive;
    SendToChoice printer{.device = device};
    printer.options.destinationKind = kDispatchPrint;
    printer.options.backToFront = false;
    printer.options.passthru =
        std::ranges::all_of(files, [](const auto& file) { return file->record->fileType == kFileTiff; });
    job.files = std::move(files);
    auto item = MakeDispatchItem(job, printer);  // once, however often the job itself is printed
    item->owner = view.JobMessages();
    PostDispatchItem(view, std::move(item), false);
    return 0;
}

intptr_t StartScanStation(CPlotListView& view, WindowMessage&) {
    if (view.Frame().Services().scanPreset) {
        QWidget* logOut = LogOutWindow();
        if (!logOut) {
            logOut = new CLogOutDlg(view.Frame().Window());
            logOut->setObjectName(kLogOutName);
            logOut->setAttribute(Qt::WA_DeleteOnClose);
        }
        logOut->move(20, 20);
        logOut->show();
    }
    view.Run({.id = kCmdScanJob});
    return 0;
}

/// The plug-in may be waiting for the answer, and the scan ends only without it.
intptr_t OnScanCancelled(CPlotListView& view, WindowMessage&) {
    QMetaObject::invokeMethod(&view, [&view] { CancelScan(view); }, Qt::QueuedConnection);
    return 0;
}

const EditorMessage kMessages[] = {{WM_SCAN_PRINTFILES, PrintScannedFiles},
                                   {WM_SCAN_CANCELLED, OnScanCancelled},
                                   {kMessageScanStation, StartScanStation}};

}  // namespace

CommandGroup ScanCommands() { return {kCommands, kMessages}; }

void StopScan(CPlotListView& view) {
    const std::string scanner = std::exchange(view.Scanner(), {});
    if (!scanner.empty()) BusyWork(view).Run([&] { CScanManager::GetInstance().StopScanner(scanner); });
    QCoreApplication::sendPostedEvents();  // the last files
    view.ShowSelection();
}

void EndScan(CPlotListView& view) {
    if (view.Scanner().empty()) return;
    std::jthread worker(
        [scanner = std::exchange(view.Scanner(), {})] { CScanManager::GetInstance().StopScanner(scanner); });
    JoinServingMessages(worker);
}

/*
 * Runs a scanner from the job editor and sends what it scanned to a printer. ScanJob asks for the
 * settings and starts the scanner through CScanManager; its name in view.Scan().scanner then marks
 * a running scan until StopScan clears it. Scanned files come back as a message, and
 * PrintScannedFiles makes one dispatch item of them. In a scan station StartScanStation shows a
 * log-out window and runs the scan command, and cancelling the settings closes the main window.
 */
#include <QApplication>
#include <QPointer>
#include <algorithm>

#include "app/controls/command_ids.h"
#include "app/controls/dialog_parts.h"
#include "app/controls/main_frame_interface.h"
#include "app/controls/small_dialogs.h"
#include "app/controls/status_bar.h"
#include "app/core/operator.h"
#include "app/core/settings.h"
#include "app/core/strings.h"
#include "devices/device_manager.h"
#include "devices/ui/scanning.h"
#include "dispatch/dispatch_info.h"
#include "dispatch/program_settings.h"
#include "jobs/editor/plot_list_view.h"
#include "jobs/editor/scanning.h"
#include "jobs/editor/sending.h"
#include "jobs/files/file_record.h"
#include "platform/text.h"
#include "viewers/engine/image_source.h"

namespace {

constexpr int kTextScanning = 193, kTextNotConnected = 194;
constexpr char kLogOutName[] = "ScanStationLogOut";

// The window is searched by object name, so no pointer is kept that would dangle once it deletes
// itself on closing.
QWidget* LogOutWindow() {
    for (QWidget* window : QApplication::topLevelWidgets())
        if (window->objectName() == kLogOutName) return window;
    return nullptr;
}

void ScanJob(CPlotListView& view, const CommandCall&) {
    const std::optional<ScanPreset>& preset = view.Frame().Services().scanPreset;
    std::optional<_tagScanRequest> request = AskScanSettings(preset ? &*preset : nullptr, &view);
    if (!request) {
        // Without a preset, cancelling merely ends the command. With one, the log-out window goes
        // too and the main window is closed.
        if (!preset) return;
        delete LogOutWindow();
        // The close is posted instead of called from within this command, and QPointer turns null
        // if the window is gone by then.
        PostToUi([window = QPointer(view.Frame().Window())] {  // the program of a scan station lives for its scans
            if (window) window->close();
        });
        return;
    }
    view.Frame().StatusBar()->SetPaneTextSafe(0, ResText(kTextScanning));
    request->editor = view.Messages();
    request->preview = RenderScanPreview;
    CScanManager& manager = CScanManager::GetInstance();
    if (manager.StartScanner(CSettingsManager().GetInstallPath(), *request)) {
        // The name is stored only after a successful start, so a failed one leaves the scan
        // command available.
        view.Scan().scanner = request->scannerName;
        return;
    }
    view.ShowSelection();
    AskOperator(kBoxOk | kBoxError, Format(LoadResString(kTextNotConnected).c_str(), manager.GetErrorText().c_str()));
}

void StopScan(CPlotListView& view, const CommandCall&) {
    // The manager needs the name to find the scanner, so it is cleared afterwards.
    CScanManager::GetInstance().StopScanner(view.Scan().scanner);
    view.Scan().scanner.clear();
    view.ShowSelection();
}

// Both conditions test the same string, so just one of the two commands is available at a time.
const EditorCommand kCommands[] = {
    {kCmdScanJob, ScanJob, [](const CPlotListView& view) { return view.Scan().scanner.empty(); }},
    {kCmdStopScan, StopScan, [](const CPlotListView& view) { return !view.Scan().scanner.empty(); }},
};

intptr_t PrintScannedFiles(CPlotListView& view, WindowMessage& message) {
    const auto* scanned = message.Value<ScannedFiles>();
    // A message without files ends silently; an unknown printer is named to the operator.
    const DevicePtr device = scanned ? view.Frame().Services().devices.FindDeviceByName(scanned->device) : nullptr;
    if (!device) {
        if (scanned) AskOperator(kBoxOk | kBoxError, "The scanned files are not printed: there is no printer \"" + scanned->device + "\".");
        return 0;
    }
    JobFileList files;
    std::string unreadable;
    for (const std::string& path : scanned->paths) {
        auto file = CreateJobFileDef("1.0");
        InitJobFileFromPath(path, *file);
        // After InitJobFileFromPath the enabled field tells whether the file can be used. The
        // others are gathered into one message, and the rest still prints.
        if (file->record->enabled) files.push_back(std::move(file));
        else unreadable += "\n" + path;
    }
    if (!unreadable.empty()) AskOperator(kBoxOk | kBoxError, "These scanned files can't be read and are not printed:" + unreadable);
    if (files.empty()) return 0;
    // Settings, header, address and application data come from the open job, while the files are
    // the scanned ones alone.
    const CJobDef job = view.Model().CopyJob(false);
    auto item = std::make_unique<CDispatchInfo>(kDispatchPrint, device.get(), *job.settings, files);
    TakeProgramSettings(*item);
    // Set after TakeProgramSettings, so this rotation holds whatever that call puts into the item.
    item->settings.rotation = kJobRotateProductive;
    item->header = *job.header;
    item->address = *job.address;
    item->appInfo = *job.appInfo;
    item->owner = view.Messages();
    // One file of another type among the TIFF files clears this for the whole item.
    item->passThrough = std::ranges::all_of(files, [](const auto& file) { return file->record->fileType == kFileTiff; });
    item->resolution = device->MaxResolution;
    PostDispatchItem(view, std::move(item), false);
    return 0;
}

intptr_t StartScanStation(CPlotListView& view, WindowMessage&) {
    if (view.Frame().Services().scanPreset) {
        QWidget* logOut = LogOutWindow();
        // A repeated message reuses the open window and only moves and shows it again.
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

const EditorMessage kMessages[] = {{WM_SCAN_PRINTFILES, PrintScannedFiles}, {kMessageScanStation, StartScanStation}};

}  // namespace

CommandGroup ScanCommands() { return {kCommands, kMessages}; }

bool RenderScanPreview(const std::string& path, DeviceContext& context) {
    CJobFileDef file;
    file.record = std::make_unique<_tagJobFileInfo>();
    InitJobFileFromPath(path, file);
    // The source is chosen by the type that InitJobFileFromPath found. No source, a failed load or
    // an empty picture gives false and leaves the context untouched.
    const auto source = CImageSourceFactory::CreateImageSource(path, file.record->fileType);
    if (!source) return false;
    source->SetFileName(path);
    if (!source->Load()) return false;
    // Neither side may fall to zero: 1 by 3000 pixels gives 1 by 1500. The resolution is halved
    // along with them.
    const IntSize size = source->GetImageSize(), half{std::max(size.cx / 2, 1), std::max(size.cy / 2, 1)};
    auto picture = source->Render({}, {.whole = half, .dpi = source->GetResolution().x / 2, .part = {0, 0, half.cx, half.cy}});
    if (!picture) return false;
    context.SelectBitmap(picture.Value());
    return true;
}

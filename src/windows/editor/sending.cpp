#include "windows/editor/sending.h"

#include <QPointer>
#include <algorithm>

#include "core/operator.h"
#include "core/settings.h"
#include "core/strings.h"
#include "dispatch/dispatch_manager.h"
#include "dispatch/program_settings.h"
#include "platform/identity.h"
#include "platform/log_file.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "queues/queue_dispatcher.h"
#include "windows/controls/busy_work.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/controls/progress_bar.h"
#include "windows/controls/progress_dialog.h"
#include "windows/editor/job_file_commands.h"
#include "windows/editor/plot_list_view.h"
#include "windows/sendto/send_to.h"
#include "windows/workorders/work_order_dialog.h"

namespace {

enum Text {
    kToPrinter = 164,
    kCollated = 165,
    kToThirdParty = 166,
    kToFile = 167,
    kToFtp = 168,
    kToQueue = 169,
    kQueueFailed = 170,
    kQueueDone = 171
};

int StatusTextOf(DispatchKind kind) {
    switch (kind) {
        case kDispatchKestrinFolder: return kToThirdParty;
        case kDispatchToFile: return kToFile;
        case kDispatchFtp: return kToFtp;
        default: return kToPrinter;
    }
}

void TakeDelivery(_tagJobSettings& settings, const SendToChoice& choice) {
    const QueueOptions& options = choice.options;
    settings.collate = options.collate;
    // Files keep the order of the list; their page doesn't offer another one.
    const bool isFiled = options.destinationKind == kDispatchToFile || options.destinationKind == kDispatchFtp;
    settings.backToFront = options.backToFront && !isFiled;
    settings.copies = static_cast<int16_t>(options.sets);
    settings.roll = static_cast<int16_t>(options.roll);
    settings.sizePolicy = options.sizePolicy;
    WriteField(settings.paperSize,
               choice.rollWidth > 0 ? Format("%.2fx0 %s", choice.rollWidth, choice.rollUnit == 1 ? "mm" : "in") : "");
    WriteField(settings.noticeEmail, CSettingsManager().GetDefaultEmailAddress());
    settings.media = std::max<int>(settings.media, kJobMediaBond);
    TakeFinishing(settings, options);
    settings.folderKind = static_cast<uint8_t>(options.folderKind);
    settings.foldPattern = options.foldPattern;
    WriteField(settings.foldPatternName, options.foldPatternName);
    WriteField(settings.machineName, GetComputerNameString());
    settings.rotation = 0;
    settings.outputTray = static_cast<uint8_t>(std::max(options.outputTray, 0));
}

/// Asks when files have copies of their own.
void OfferCollation(CDispatchInfo& item) {
    int copies = 1;
    for (const auto& file : item.files)
        if (file->record->copies > 1) copies = file->record->copies;
    if (copies == 1) return;
    // Where some files have fewer, "Yes" prints sheets that nobody ordered: it isn't the answer to a hasty Enter.
    const bool same =
        std::ranges::all_of(item.files, [copies](const auto& file) { return file->record->copies == copies; });
    if (AskOperator(kBoxYesNo | kBoxQuestion | (same ? kBoxOk : kBoxDefault2), LoadResString(kCollated)) != kAnswerYes)
        return;
    for (const auto& file : item.files) file->record->copies = 1;
    item.settings.copies = static_cast<int16_t>(copies);
    item.settings.collate = 1;
}

/// Shows the steps of a worker.
class WorkerSteps : public Progress {
public:
    explicit WorkerSteps(CProgressBar& bar) : m_bar(&bar) {}
    void SetText(const std::string&) override {}
    void SetPosition(int) override {}
    void Step() override {
        PostToUi([bar = m_bar] {
            if (bar) bar->StepIt();
        });
    }
    bool Cancelled() const override { return false; }

private:
    const QPointer<CProgressBar> m_bar;
};

void CopyIntoQueue(CPlotListView& view, const CDispatchInfo& item) {
    bool done = false;
    std::string failure;
    {
        CProgressBar bar(ResText(kToQueue), 25, static_cast<int>(item.files.size()) + 2);
        WorkerSteps steps(bar);
        CQueueDispatcher dispatcher({.queueFile = item.destination, .files = item.files, .header = item.header,
                                     .appInfo = item.appInfo, .address = item.address, .settings = item.settings,
                                     .passThrough = item.passThrough, .leaveHighResolution = item.leaveHighResolution,
                                     .progress = &steps});
        BusyWork(view).Run([&] { done = dispatcher.Dispatch(); });
        failure = dispatcher.GetMessage();
    }
    if (done) AskOperator(kBoxOk | kBoxInformation, LoadResString(kQueueDone));
    else AskOperator(kBoxOk | kBoxError, Format(LoadResString(kQueueFailed).c_str(), failure.c_str()));
}

void PrepareForPrinter(CPlotListView& view, CDispatchInfo& item) {
    if (view.Model().RowCount() > 0 && SaveTemporaryCopy(view).empty()) TraceLog("The last sent job could not be kept");
    item.jobPath = view.Model().Path();
    WriteField(item.settings.jobName, NameOfJob(view, item.settings));
    OfferCollation(item);
}

}  // namespace

std::string NameOfJob(CPlotListView& view, const _tagJobSettings& settings) {
    for (const std::string& name : {ReadField(settings.jobName), ReadField(settings.jobNumber)})
        if (!name.empty()) return name;
    return GetFilePart(view.DocumentTitle(), view.Model().Path().empty() ? FilePart::Name : FilePart::BareName);
}

std::unique_ptr<CDispatchInfo> BuildDispatchItem(CPlotListView& view, const SendToChoice& choice) {
    const QueueOptions& options = choice.options;
    const CSettingsManager settings;
    settings.SetLastDestType(options.destinationKind);
    TakeDelivery(view.Model().Settings(), choice);
    const CJobDef job = view.Model().CopyJob(false);
    const auto kind = static_cast<DispatchKind>(options.destinationKind);

    auto item = std::make_unique<CDispatchInfo>(kind, kind == kDispatchPrint ? choice.device.get() : nullptr,
                                                *job.settings, job.files);
    TakeProgramSettings(*item);
    item->settings.fileCount = job.header->fileCount;
    // The billing code that the operator entered stays.
    if (item->settings.billingCode[0] == '\0')
        WriteField(item->settings.billingCode, item->settings.reimbursable ? "Reimbursable" : "Non-Reimbursable");
    item->header = *job.header;
    item->address = *job.address;
    item->appInfo = *job.appInfo;
    item->owner = view.Messages();
    item->resolution = options.resolution;
    item->mediaWidth = choice.rollWidth;
    item->mediaUnit = choice.rollUnit;
    item->passThrough = options.passthru;
    item->grayOutput = choice.grayOutput;
    item->writeJobFile = options.jobTicketWithOutput;
    item->outputFolder = options.outputFolder;
    item->namePattern = item->fileMask = options.fileMask;
    item->sourceRoot = choice.sourceRoot;
    switch (kind) {
        case kDispatchPrint:
            item->printQuality = choice.quality;
            item->driverPaper = choice.paper;
            item->driverTray = choice.tray;
            for (const DevicePtr& device : choice.moreDevices) item->AddDevice(*device);
            break;
        case kDispatchQueue:
            item->destination = options.queueFile;
            item->leaveHighResolution = choice.leaveHighResolution;
            break;
        case kDispatchKestrinFolder:
            item->kestrinFolder = options.kestrinFolder;
            item->kestrinJobNumber = options.kestrinJobNumber;
            item->kestrinType = options.kestrinType;
            break;
        case kDispatchToFile:
            item->outputType = options.fileType;
            item->combine = options.multipage;
            break;
        default:
            item->ftp = {options.ftpAddress, options.ftpUserName, options.ftpPassword, options.ftpFolder,
                         options.ftpPassive};
    }
    return item;
}

void PostDispatchItem(CPlotListView& view, std::unique_ptr<CDispatchInfo> item, bool showResult) {
    if (item->kind == kDispatchQueue) return CopyIntoQueue(view, *item);
    CDispatchManager* dispatcher = view.Frame().Services().dispatcher;
    if (!dispatcher) {
        AskOperator(kBoxOk | kBoxError, "Sending jobs is not available.");
        return;
    }
    if (item->kind == kDispatchToFile) CRegistryManager().SetInt(kSettingLastRipDPI, item->resolution, true);
    if (item->kind == kDispatchPrint) PrepareForPrinter(view, *item);
    const QString text = ResText(StatusTextOf(item->kind));
    ShowProgressDialog(&view, text, item->GetProgressSteps());
    item->status = BeginProgressDialog(text, showResult).value_or(DispatchStatus{});
    dispatcher->PostJob(std::move(item));
}

void SendJob(CPlotListView& view, int kind) {
    if (view.Model().NthFile(0, true) == kNoRow) {
        AskOperator(kBoxOk | kBoxWarning, "All files of this job are disabled. There is nothing to send.");
        return;
    }
    const _tagJobSettings& settings = view.Model().Settings();
    const SendToRequest request{.kind = kind,
                                .pageWide = settings.processingEngine == kJobPageWideEngine,
                                .fixedPrinter = ReadField(settings.printerName)};  // the colours are set for it
    const auto choice = AskSendTo(view.Frame().Services(), request, &view);
    if (!choice) return;
    auto item = BuildDispatchItem(view, *choice);
    const bool accounted =
        item->kind != kDispatchToFile && choice->options.accounting && CSettingsManager().GetPromptQueueJobAcct();
    if (accounted &&
        CWorkOrderDlg(view.Frame().Services(), {.accounting = &item->settings}, &view).exec() != QDialog::Accepted)
        return;
    PostDispatchItem(view, std::move(item));
}

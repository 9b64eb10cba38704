#include "windows/editor/sending.h"

#include <QPointer>
#include <algorithm>

#include "core/operator.h"
#include "core/settings.h"
#include "core/strings.h"
#include "dispatch/dispatch_manager.h"
#include "dispatch/print_order.h"
#include "dispatch/queue_copy.h"
#include "platform/identity.h"
#include "platform/log_file.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "windows/controls/busy_work.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/controls/progress_bar.h"
#include "windows/controls/progress_dialog.h"
#include "windows/editor/job_file_commands.h"
#include "windows/editor/page_splitting.h"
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

/// The job keeps how it is delivered.
void KeepDelivery(_tagJobSettings& settings, const SendToChoice& choice) {
    WriteField(settings.paperSize, "");  // of another printer's roll
    TakeDelivery(settings, choice);
    WriteField(settings.noticeEmail, CSettingsManager().GetDefaultEmailAddress());
    settings.media = std::max<int>(settings.media, kJobMediaBond);
    WriteField(settings.machineName, GetComputerNameString());
    settings.rotation = 0;
}

/// What "Yes" and "No" print when each file has copies of its own.
std::string CompareSheets(const CDispatchInfo& item, int copies) {
    int ordered = 0, collated = 0;
    for (const auto& file : item.files) {
        const _tagJobFileInfo& record = *file->record;
        const int pages = record.pagesExpanded ? 1 : std::max<int>(record.pageCount, 1);
        ordered += pages * std::max<int>(record.copies, 1);
        collated += pages * copies;
    }
    const int sets = std::max<int>(item.settings.copies, 1);
    return Format("The files have different copies. Yes: %d sheets, as whole sets. No: the %d sheets that are ordered.",
                  collated * sets, ordered * sets);
}

/// Asks when files have copies of their own. False when the operator doesn't want to send after all.
bool OfferCollation(CDispatchInfo& item) {
    int copies = 1;
    for (const auto& file : item.files)
        if (file->record->copies > 1) copies = file->record->copies;
    if (copies == 1) return true;
    // Where some files have fewer, "Yes" prints another number of sheets: it isn't the answer to a hasty Enter.
    const bool same =
        std::ranges::all_of(item.files, [copies](const auto& file) { return file->record->copies == copies; });
    std::string question = LoadResString(kCollated);
    if (!same) question += "\n\n" + CompareSheets(item, copies);
    const int answer = AskOperator(kBoxYesNoCancel | kBoxQuestion | (same ? 0u : unsigned{kBoxDefault2}), question);
    if (answer != kAnswerYes) return answer == kAnswerNo;
    for (const auto& file : item.files) file->record->copies = 1;
    item.settings.copies = static_cast<int16_t>(std::min(copies * std::max<int>(item.settings.copies, 1), 32767));
    item.settings.collate = 1;
    return true;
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

void SendToQueue(CPlotListView& view, const CDispatchInfo& item) {
    Status done;
    {
        CProgressBar bar(ResText(kToQueue), 25, static_cast<int>(item.files.size()) + 2);
        WorkerSteps steps(bar);
        BusyWork(view).Run([&] { done = CopyIntoQueue(item, steps); });
    }
    if (done) view.Unsent().reset();
    item.source.TellEnd(static_cast<bool>(done));
    if (done) AskOperator(kBoxOk | kBoxInformation, LoadResString(kQueueDone));
    else AskOperator(kBoxOk | kBoxError, done.Failure().text);
}

bool PrepareForPrinter(CPlotListView& view, CDispatchInfo& item) {
    if (view.Model().RowCount() > 0 && SaveTemporaryCopy(view).empty()) TraceLog("The last sent job could not be kept");
    item.jobPath = view.Model().Path();
    WriteField(item.settings.jobName, NameOfJob(view, item.settings));
    return OfferCollation(item);
}

}  // namespace

std::string NameOfJob(CPlotListView& view, const _tagJobSettings& settings) {
    for (const std::string& name : {ReadField(settings.jobName), ReadField(settings.jobNumber)})
        if (!name.empty()) return name;
    return GetFilePart(view.DocumentTitle(), view.Model().Path().empty() ? FilePart::Name : FilePart::BareName);
}

std::unique_ptr<CDispatchInfo> BuildDispatchItem(CPlotListView& view, const SendToChoice& choice) {
    CSettingsManager().SetLastDestType(choice.options.destinationKind);
    KeepDelivery(view.Model().Settings(), choice);
    auto item = MakeDispatchItem(view.Model().CopyJob(false), choice);
    // The billing code that the operator entered stays.
    if (item->settings.billingCode[0] == '\0')
        WriteField(item->settings.billingCode, item->settings.reimbursable ? "Reimbursable" : "Non-Reimbursable");
    item->owner = view.Messages();
    if (item->sheets.empty()) item->sheets = StandardSheetsFor(view.Frame(), {});
    return item;
}

void PostDispatchItem(CPlotListView& view, std::unique_ptr<CDispatchInfo> item, bool showResult) {
    if (item->kind == kDispatchQueue) {
        WriteField(item->settings.jobName, NameOfJob(view, item->settings));
        return SendToQueue(view, *item);
    }
    CDispatchManager* dispatcher = view.Frame().Services().dispatcher;
    if (!dispatcher) {
        AskOperator(kBoxOk | kBoxError, "Sending jobs is not available.");
        return;
    }
    if (item->kind == kDispatchToFile) CRegistryManager().SetInt(kSettingLastRipDPI, item->target.resolution, true);
    if (item->kind == kDispatchPrint && !PrepareForPrinter(view, *item)) return;
    const QString text = ResText(StatusTextOf(item->kind));
    ShowProgressDialog(&view, text, item->GetProgressSteps());
    item->status = BeginProgressDialog(text, showResult).value_or(DispatchStatus{});
    item->note = std::make_unique<SendNote>(NameOfJob(view, item->settings));
    dispatcher->PostJob(std::move(item));
}

void SendJob(CPlotListView& view, int kind) {
    const _tagJobSettings& settings = view.Model().Settings();
    SendToRequest request{.kind = kind,
                          .pageWide = settings.processingEngine == kJobPageWideEngine,
                          .fixedPrinter = ReadField(settings.printerName),  // the colours are set for it
                          .preset = view.Ordered()};
    if (view.Unsent() && view.Unsent()->options.destinationKind == kind) {
        request.preset = view.Unsent()->options;
        request.ticked = view.Unsent()->moreDevices;
    }
    const auto choice = AskSendTo(view.Frame().Services(), request, &view);
    if (!choice) return;
    view.Unsent() = choice;
    auto item = BuildDispatchItem(view, *choice);
    item->source = view.Source();
    const bool accounted =
        item->kind != kDispatchToFile && choice->options.accounting && CSettingsManager().GetPromptQueueJobAcct();
    if (accounted &&
        CWorkOrderDlg(view.Frame().Services(), {.accounting = &item->settings}, &view).exec() != QDialog::Accepted)
        return;
    PostDispatchItem(view, std::move(item));
}

#include "windows/editor/sending.h"

#include <QPointer>
#include <algorithm>
#include <cmath>

#include "core/operator.h"
#include "core/settings.h"
#include "core/strings.h"
#include "dispatch/dispatch_manager.h"
#include "dispatch/print_order.h"
#include "dispatch/queue_copy.h"
#include "jobs/file_sizes.h"
#include "jobs/size_texts.h"
#include "platform/identity.h"
#include "platform/log_file.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "windows/controls/busy_work.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/controls/progress_bar.h"
#include "windows/controls/progress_dialog.h"
#include "windows/editor/file_adding.h"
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

/// The job keeps how it is delivered; files have no order, and say nothing of that on paper.
void KeepDelivery(_tagJobSettings& settings, const SendToChoice& choice) {
    const auto [order, sizes] = std::pair(settings.backToFront, settings.sizePolicy);
    WriteField(settings.paperSize, "");  // of another printer's roll
    TakeDelivery(settings, choice);
    if (choice.options.destinationKind == kDispatchToFile || choice.options.destinationKind == kDispatchFtp) {
        settings.backToFront = order;
        settings.sizePolicy = sizes;
    }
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

/// A printer would wait for ever for paper that it can't take; drivers choose it themselves. False when the operator
/// doesn't want to send after all.
bool OfferWideSheets(const CPlotListView& view, const SendToChoice& choice) {
    if (choice.options.destinationKind != kDispatchPrint || !choice.device) return true;
    DevicePtr narrowest = choice.device;
    for (const DevicePtr& device : choice.moreDevices)
        if (device->MaxPrintWidth < narrowest->MaxPrintWidth) narrowest = device;
    constexpr float kRounding = 0.1f;
    const int widest = narrowest->MaxPrintWidth;
    if (narrowest->UseWindowsDriver || widest <= 0) return true;
    const int units = CSettingsManager().GetUnits();
    const std::string limit = units == 1 ? Format("%ld mm", std::lround(widest * 25.4)) : Format("%d in", widest);
    std::vector<std::string> wide;
    for (const auto& file : view.Model().Files()) {
        const Sides sheet = PaperOf(*file->record);
        if (file->record->enabled && std::min(sheet.width, sheet.height) > static_cast<float>(widest) + kRounding)
            wide.push_back(ReadField(file->record->name) + ": " + FormatSizeInUnits(sheet.width, sheet.height, units));
    }
    return wide.empty() ||
           AskOperator(kBoxYesNo | kBoxWarning | kBoxDefault2,
                       Format("These sheets are wider than the widest paper of %s, %s:", narrowest->DeviceName.c_str(),
                              limit.c_str()) +
                           ListForMessage(wide) + "\nDo you want to send them so?") == kAnswerYes;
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
    item.source.TellEnd(static_cast<bool>(done));
    if (done) AskOperator(kBoxOk | kBoxInformation, LoadResString(kQueueDone));
    else AskOperator(kBoxOk | kBoxError, done.Failure().text);
}

/// Sets and finishing are the job's own, wherever it goes. The rest was chosen for the last destination alone: another
/// one begins with what the job asked for when it was opened.
_tagJobSettings WhatIsAsked(CPlotListView& view) {
    _tagJobSettings asked = view.Ordered();
    const _tagJobSettings& now = view.Model().Settings();
    asked.copies = now.copies;
    asked.collate = now.collate;
    QueueOptions finishing;
    TakeFinishing(finishing, now);
    TakeFinishing(asked, finishing);
    return asked;
}

bool PrepareForPrinter(CPlotListView& view, CDispatchInfo& item) {
    if (view.Model().RowCount() > 0 && SaveTemporaryCopy(view).empty()) TraceLog("The last sent job could not be kept");
    item.jobPath = view.Model().Path();
    WriteField(item.settings.jobName, NameOfJob(view, item.settings));
    return OfferCollation(item);
}

}  // namespace

void ForgetSending(CPlotListView& view) {
    if (!view.Sent()) return;
    view.Sent().reset();
    _tagJobSettings& now = view.Model().Settings();
    const _tagJobSettings& ordered = view.Ordered();
    now.copies = ordered.copies;
    now.collate = ordered.collate;
    QueueOptions finishing;
    TakeFinishing(finishing, ordered);
    TakeFinishing(now, finishing);
    // The next sending doesn't ask these, but a job that is saved takes them along.
    now.roll = ordered.roll;
    std::ranges::copy(ordered.paperSize, now.paperSize);
    now.backToFront = ordered.backToFront;
    now.sizePolicy = ordered.sizePolicy;
    now.outputTray = ordered.outputTray;
}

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
    item->owner = view.JobMessages();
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
    const _tagJobSettings asked = WhatIsAsked(view);
    SendToRequest request{.kind = kind,
                          .pageWide = settings.processingEngine == kJobPageWideEngine,
                          .fixedPrinter = ReadField(settings.printerName),  // the colours are set for it
                          .job = &asked};
    if (const auto& last = view.Sent(); last && last->options.destinationKind == kind) {
        request.preset = last->options;
        if (request.fixedPrinter.empty()) request.ticked = last->moreDevices;
    }
    const auto choice = AskSendTo(view.Frame().Services(), request, &view);
    if (!choice) return;
    view.Sent() = choice;
    if (!OfferWideSheets(view, *choice)) return;
    auto item = BuildDispatchItem(view, *choice);
    item->source = view.Source();
    const bool accounted =
        item->kind != kDispatchToFile && choice->options.accounting && CSettingsManager().GetPromptQueueJobAcct();
    if (accounted &&
        CWorkOrderDlg(view.Frame().Services(), {.accounting = &item->settings}, &view).exec() != QDialog::Accepted)
        return;
    PostDispatchItem(view, std::move(item));
}

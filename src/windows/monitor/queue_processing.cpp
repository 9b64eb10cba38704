/*
 * Carries out what the queue's work asks of the monitor: it shows arrivals, asks the operator, and
 * sends jobs and work orders. Send splits the two: SubmitQueueJob reads a job, finds its target
 * and passes it to SendDispatch, while SubmitWorkOrder lets a dispatcher break the order into
 * items and posts them as a batch. A job that isn't sent goes back to the work through Leave when
 * it should stay in the list, or GiveUp with a reason. Questions run while other things go on, so
 * the watch is held locally and compared with m_watch afterwards.
 */
#include <QApplication>
#include <QLabel>
#include <QPointer>

#include "core/operator.h"
#include "core/settings.h"
#include "core/strings.h"
#include "devices/device_manager.h"
#include "dispatch/dispatch_manager.h"
#include "platform/files.h"
#include "platform/log_file.h"
#include "platform/operator.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "queues/job_file_kinds.h"
#include "queues/queue_job_files.h"
#include "queues/queue_library.h"
#include "queues/queue_route.h"
#include "queues/queued_job.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/monitor/dispatch_item.h"
#include "windows/monitor/job_details.h"
#include "windows/monitor/job_lists.h"
#include "windows/monitor/print_monitor_view.h"
#include "windows/monitor/queue_selection_dialog.h"
#include "windows/monitor/sending_strip.h"
#include "windows/sendto/send_to.h"
#include "workorders/client_destinations.h"
#include "workorders/work_order_dispatcher.h"
#include "workorders/work_order_generator.h"

namespace {

constexpr int kShownPath = 21;  // the folder and the ticket of a numbered job
constexpr int kFlashes = 10, kFlashMilliseconds = 500;

bool IsWorkOrder(const std::string& path) { return KindOfJobFile(path).form == JobForm::WorkOrder; }

}  // namespace

// ---- What the queue's work asks and tells --------------------------------------------------------------------------

void CPrintMonitorView::JobArrived(const std::string& path) {
    // Shows just the end of the path: "D:\Hot\00000123\00000123.pjt" becomes
    // "00000123\00000123.pjt", which is 21 characters. The tool tip has the whole path.
    const QString shown = QString::fromStdString(path);
    const QString now = QString::fromStdString(FormatTime(LocalTimeNow(), DateTimeFormat()));
    m_lastChecked->setText(now);
    m_lastJob->setText(now + "\n " + shown.right(kShownPath));
    m_lastJob->setToolTip(shown);
    // The queue's own address is told of each arrival if it wants that; a work order's customer
    // gets a separate mail.
    m_watch->mails->JobArrived(m_watch->work->Queue(), path);
    if (IsWorkOrder(path)) MailCustomer(path);
}

void CPrintMonitorView::Tell(const std::string& text) { m_strip->Tell(text); }

void CPrintMonitorView::QueueChanged(const CQueueInfo& before) {
    const CQueueInfo& queue = m_watch->work->Queue();
    // A change of other options, such as the output folder, keeps the connected printer.
    if (queue.options.printerName == before.options.printerName &&
        queue.descriptor.directPrinter == before.descriptor.directPrinter)
        return;  // the operator may have connected another one
    DisconnectDevice();
    // The changed queue may have a printer now, so an earlier refusal to name one no longer
    // counts.
    m_watch->waitsForPrinter = false;
    // ConnectDevice is called only with a device that was found, since without one it would ask
    // the operator.
    if (const DevicePtr device = FindQueuePrinter(queue, m_frame.Services().devices.GetDeviceList()))
        ConnectDevice(device);
    else if (GoesToPrinter(queue.options))
        Tell(queue.options.printerName + ": this station doesn't know the queue's printer. Its next job asks for one.");
}

void CPrintMonitorView::QueueLost(const std::string& text) {
    // Told first, so the reason is in the strip before monitoring stops.
    Tell(text);
    StopQueueMonitoring();
}

void CPrintMonitorView::Send(const std::string& path, SendCause cause) {
    if (!IsWorkOrder(path)) return SubmitQueueJob(path);
    const CQueueInfo& queue = m_watch->work->Queue();
    const bool isNew = cause == SendCause::New;
    // A direct queue sends work orders without questions, except when the operator submitted this
    // one by hand; then the target is asked for.
    const bool isUnattended = queue.descriptor.type == kQueueDirect && cause != SendCause::Submitted;
    // The summary is printed only for a new order, so submitting it again doesn't print another.
    SubmitWorkOrder(path, isUnattended, isNew && queue.options.printWorkOrder);
}

void CPrintMonitorView::MailCustomer(const std::string& workOrder) {
    CDvWorkOrderGenerator generator;
    _tagWorkOrderData order;
    // An order that can't be read gets no mail and no message here; reading it again for sending
    // reports the error.
    if (generator.GenerateSummaryFromFile(workOrder, order, false))
        m_watch->mails->OrderReceived(order.FormName, ReadField(order.Address.email));
}

bool CPrintMonitorView::WantsToPrint(const std::string& path) {
    const CQueueInfo& queue = m_watch->work->Queue();
    const bool isOrder = IsWorkOrder(path);
    // Only a queue of type kQueueAcknowledge asks. With showJobDetails the answer is the
    // operator's choice in the details; otherwise the window signals the new job and it isn't
    // printed yet.
    if (queue.descriptor.type != kQueueAcknowledge) return false;
    if (queue.options.showJobDetails)
        return (isOrder ? ShowWorkOrderDetails(m_frame.Services(), path, this) : ShowJobDetails(path, this)) ==
               JobAnswer::Submit;
    PlayNewJobSound();
    return false;
}

// ---- Sending -------------------------------------------------------------------------------------------------------

void CPrintMonitorView::SubmitQueueJob(const std::string& path) {
    const QPointer<CPrintMonitorView> self(this);
    // Keeps the work and its queue alive while the sheet stands, so the reference below stays
    // valid.
    const auto watch = m_watch;
    const CQueueInfo& queue = watch->work->Queue();
    const bool isDirect = queue.descriptor.type == kQueueDirect;
    std::optional<ShownFile> asked;
    // The operator is asked for each job unless the queue is direct, and for a direct queue only
    // when it prints and no printer is connected. The file is noted before it is read, so a change
    // made at any time after that is noticed.
    if (!isDirect || (GoesToPrinter(queue.options) && !m_device)) asked.emplace(path);
    // The lambda limits the unattended state to the reading, so it has ended before AskWhereTo
    // shows its sheet.
    auto job = [&] {
        const UnattendedWork quiet(isDirect);
        return ReadQueuedJob(path);
    }();
    if (!job) return watch->work->GiveUp(path, job.Failure().text);
    std::optional<SendToChoice> choice;
    if (asked) {
        // A cancelled sheet, an ended watch or a changed file is no error: the job is left in the
        // list.
        choice = AskWhereTo(job.Value());
        // A colleague may have changed the job while the sheet stood.
        if (!self || m_watch != watch || !choice || !asked->IsSame()) return watch->work->Leave(path);
    }
    // The route is tested with the options that will be used: the operator's when there was a
    // question, else the queue's.
    if (const Status route = CheckRoute(queue, choice ? choice->options : queue.options); !route)
        return watch->work->GiveUp(path, route.Failure().text);
    // Held here so that the device lives until the dispatch is built from the raw pointer.
    const DevicePtr device = choice ? choice->device : m_device;
    SendDispatch(BuildQueueDispatch(path, std::move(job.Value()), queue, device.get(), choice ? &*choice : nullptr));
}

std::optional<SendToChoice> CPrintMonitorView::AskWhereTo(const CJobDef& job) {
    const auto watch = m_watch;
    const bool isDirect = watch->work->Queue().descriptor.type == kQueueDirect;
    // The operator has already declined to name a printer, so later jobs wait instead of opening a
    // sheet each. Submit, QueueChanged or a new connection ends that.
    if (isDirect && watch->waitsForPrinter) return std::nullopt;
    const QPointer<CPrintMonitorView> self(this);
    // The sheet starts from the queue's options adapted to this job, but a connected printer
    // replaces the name they hold.
    QueueOptions preset = OptionsForJob(watch->work->Queue(), job);
    if (m_device) preset.printerName = m_device->DeviceName;
    auto choice = AskSendTo(m_frame.Services(), {.kind = preset.destinationKind, .preset = preset}, this);
    // Only a direct queue remembers the answer for later jobs; in other queues it counts for this
    // job alone.
    if (!self || m_watch != watch || !isDirect) return choice;
    if (choice && choice->device && choice->options.destinationKind == kDispatchPrint) {
        if (!m_device) ConnectDevice(choice->device);  // the next jobs go there too
    } else if (!choice) {
        watch->waitsForPrinter = true;
        Tell("The queue has no printer. Its jobs wait in the list: submit one of them to choose a printer.");
    }
    return choice;
}

void CPrintMonitorView::SendDispatch(std::unique_ptr<CDispatchInfo> item) {
    // Copied first, because the item is moved away below while the path is still needed.
    const std::string path = item->jobPath;
    // Begin gives the status and window that the item carries, so it has to precede posting.
    item->status = m_watch->sending->Begin(path);
    item->owner = item->status.window;
    m_strip->Add(path, item->GetProgressSteps());
    // Copies into another queue are made by the sending itself and don't need the dispatcher.
    if (item->kind == kDispatchQueue) return m_watch->sending->CopyIntoQueue(std::move(item));
    if (CDispatchManager* dispatcher = m_frame.Services().dispatcher) return dispatcher->PostJob(std::move(item));
    m_watch->work->GiveUp(path, "Sending is not available.");
}

// ---- Work orders ---------------------------------------------------------------------------------------------------

bool CPrintMonitorView::AskTarget(SendToChoice& target) {
    const QPointer<CPrintMonitorView> self(this);
    QueueOptions preset = m_watch->work->Queue().options;
    // A queue that prints starts the sheet on printing, whatever kind its options name.
    if (GoesToPrinter(preset)) preset.destinationKind = kDispatchPrint;
    if (m_device) preset.printerName = m_device->DeviceName;
    const auto choice = AskSendTo(
        m_frame.Services(), {.kind = preset.destinationKind, .workOrder = true, .preset = preset}, this);
    if (!choice || !self) return false;
    // The target is written only when the operator has chosen and the view still exists; otherwise
    // it keeps its old value.
    target = *choice;
    return true;
}

void CPrintMonitorView::SubmitWorkOrder(const std::string& path, bool useMonitorTarget, bool makeSummary) {
    const auto watch = m_watch;
    // Without questions nobody could name a printer, so the order is given up before any summary
    // is made.
    if (useMonitorTarget && GoesToPrinter(watch->work->Queue().options) && !m_device) {
        TraceLog("Failed to print workorder %s no device", path.c_str());
        watch->work->GiveUp(path, "the queue has no printer");
        return;
    }
    if (const CQueueInfo& queue = watch->work->Queue(); useMonitorTarget)
        if (const Status route = CheckRoute(queue, queue.options); !route)
            return watch->work->GiveUp(path, route.Failure().text);
    CDvWorkOrderGenerator generator(m_frame.Services().workOrderSummaryAsHtml);
    _tagWorkOrderData order;
    if (!generator.GenerateSummaryFromFile(path, order, false)) {
        TraceLog("Failed to read workorder job. %s", generator.GetErrorText().c_str());
        watch->work->GiveUp(path, generator.GetErrorText());
        return;
    }
    std::string transmittal;
    const bool hasTransmittal = CSettingsManager().GetPrintTransmittals() == 1;
    // One call makes both outputs: the summary for a new order and the transmittal when the
    // settings ask for it. Either is enough to start it.
    if (makeSummary || hasTransmittal) {
        std::string folder;
        GetLogsFolder(folder);
        const UnattendedWork quiet(useMonitorTarget);
        const std::string summary =
            generator.GenerateSummaryOutput(folder, SafeComponent(GetFilePart(path, FilePart::BareName)), false,
                                            makeSummary, hasTransmittal, watch->work->Queue().options.workOrderPrinter);
        // The call returns the path without extension; an empty result leaves the order without a
        // transmittal.
        if (hasTransmittal && !summary.empty()) transmittal = summary + ".pdf";
    }

    const QPointer<CPrintMonitorView> self(this);
    CDispatchManager* const manager = m_frame.Services().dispatcher;
    const CClientDestManager noDestinations;
    bool isPosted = false;
    // These callbacks refer to local variables, so they may be used only while DispatchWorkOrder
    // runs.
    const WorkOrderServices services{[&](std::vector<std::unique_ptr<CDispatchInfo>> items) {
                                         // Without copies there would never be an end.
                                         if (!manager || items.empty()) return;
                                         // Tells an order that was handed over from one that ended
                                         // without any item, which the code after the dispatch has
                                         // to report.
                                         isPosted = true;
                                         for (const auto& item : items) item->unattended = useMonitorTarget;
                                         // The first item's steps stand for each: 3 items of 4
                                         // steps make a bar of 12.
                                         if (self)
                                             m_strip->Add(path, items.front()->GetProgressSteps() *
                                                                    static_cast<int>(items.size()));
                                         manager->PostBatch(std::move(items));
                                     },
                                     m_frame.Services().ftpLocations, noDestinations,
                                     [&](SendToChoice& target) {
                                         // A target counts only if the order's file is still the
                                         // one the operator was asked about.
                                         const ShownFile asked(path);
                                         return self && AskTarget(target) && asked.IsSame();
                                     }};
    // A copy keeps the printer alive if the monitor connects another one during a question.
    const DevicePtr device = m_device;
    const DispatchStatus status = watch->sending->Begin(path);
    // With null options and device the dispatcher has no fixed target. The options belong to the
    // watched queue, which the local watch keeps alive.
    CWorkOrderDispatcher dispatcher(services, path, status, useMonitorTarget ? &watch->work->Queue().options : nullptr,
                                    useMonitorTarget ? device.get() : nullptr, status.window);
    dispatcher.TransmittalPath = transmittal;
    const UnattendedWork quiet(useMonitorTarget);
    const bool done = dispatcher.DispatchWorkOrder(kWorkOrderToPrinter, -1, useMonitorTarget);
    if (isPosted) return;
    // Failure without a message means a cancel, so the order stays in the list and no error is
    // recorded.
    if (!done && dispatcher.GetMessage().empty()) return watch->work->Leave(path);  // the operator cancelled
    // Success without a posted batch has two causes: there is no dispatch manager, or there were
    // no items.
    const std::string reason = !done     ? dispatcher.GetMessage()
                               : manager ? "no set has any copies"
                                         : "Sending is not available.";
    TraceLog("Failed to dispatch workorder job. %s, %s ", reason.c_str(), generator.GetErrorText().c_str());
    watch->work->GiveUp(path, reason);
}

// ---- The operator is called ----------------------------------------------------------------------------------------

void CPrintMonitorView::PlayNewJobSound() {
    // A job that comes during the flashing starts the count again, which prolongs it; the timer
    // and the sound aren't started twice.
    const bool isFlashing = m_flashCount != 0;
    m_flashCount = 1;
    if (isFlashing) return;
    m_flash.start(kFlashMilliseconds);
    QApplication::beep();
}

// The count starts at 1 and rises with each tick. Ticks 1, 3, 5, 7 and 9 make it even and show the
// highlight, the others remove it. At tick 11, after 5.5 seconds, the timer stops.
void CPrintMonitorView::OnFlash() {
    QApplication::alert(m_frame.Window(), kFlashMilliseconds);
    const bool goesOn = m_flashCount++ <= kFlashes;
    m_queueTitle->setBackgroundRole(QPalette::Highlight);
    m_queueTitle->setForegroundRole(goesOn && m_flashCount % 2 == 0 ? QPalette::HighlightedText : QPalette::WindowText);
    m_queueTitle->setAutoFillBackground(goesOn && m_flashCount % 2 == 0);
    if (goesOn) return;
    m_flash.stop();
    // Zero means that nothing flashes, so the next job beeps again.
    m_flashCount = 0;
}

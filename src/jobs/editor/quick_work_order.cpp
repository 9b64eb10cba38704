/*
 * Puts the job of an editor into a work order and submits it on another thread. QuickWorkOrder
 * writes the job to a ticket and makes the order, FillIn shows the form, and SubmitWorkOrder opens
 * the progress window and starts a Submission. If that fails, the order returns to FillIn on the
 * UI thread and the form opens again. The order has one owner at a time and is moved from step to
 * step.
 */
#include "jobs/editor/quick_work_order.h"

#include <QPointer>

#include "app/controls/busy_work.h"
#include "app/controls/dialog_parts.h"
#include "app/controls/main_frame_interface.h"
#include "app/controls/progress_dialog.h"
#include "app/core/operator.h"
#include "app/core/settings.h"
#include "app/core/strings.h"
#include "jobs/editor/job_file_commands.h"
#include "jobs/editor/plot_list_view.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "workorders/client_destinations.h"
#include "workorders/ui/work_order_services.h"
#include "workorders/work_order_generator.h"

namespace {

enum Text { kDispatching = 197, kAddingFiles = 198, kSubmitted = 199, kQueueFailed = 200, kNotSubmitted = 201 };
constexpr int kSteps = 125;

/// One work order on its way, on a thread of its own.
struct Submission {
    // SubmitWorkOrder fills the members by position, so their order must match the arguments
    // there.
    ApplicationServices& services;
    // Not given away by Run, so that a failed order can be taken back for the form.
    std::unique_ptr<_tagWorkOrderData> order;
    WorkOrderChoice target;
    DispatchStatus status;
    WindowHandle editor;
    bool summaryAsHtml;

    // On the worker thread. False means that the form should be shown again.
    bool Run() {
        SendMessage(status.window, WindowMessage::With(WM_DISPATCH_STATUS, LoadResString(kAddingFiles)));
        CDvWorkOrderGenerator generator(summaryAsHtml);
        return target.kind == kWorkOrderToQueue ? PutIntoQueue(generator) : Dispatch(generator);
    }

private:
    bool PutIntoQueue(CDvWorkOrderGenerator& generator) {
        const bool done = generator.GenerateWorkOrder(GetFilePart(target.path, FilePart::Folder), order->FormName, *order);
        const std::string text = done ? LoadResString(kSubmitted) : LoadResString(kQueueFailed) + "\n" + generator.GetErrorText();
        // Sent after success and after failure; done tells the window which it was, and the text
        // carries the error of the generator.
        SendMessage(status.window, WindowMessage::With(WM_DISPATCH_FINISHED, text, done));
        return done;
    }

    bool Dispatch(CDvWorkOrderGenerator& generator) {
        std::string failure;
        if (!generator.GenerateWorkOrder(CSettingsManager().GetTempPath(), order->FormName, *order)) {
            failure = generator.GetErrorText();
        } else {
            // Declared before lent and the dispatcher, so it outlives both, as lent is made from
            // it.
            CClientDestManager destinations;
            destinations.LoadClientDestinations();
            const WorkOrderServices lent = MakeWorkOrderServices(services, destinations);
            CWorkOrderDispatcher dispatcher(lent, generator.GetWorkOrderPath(), status, nullptr, nullptr, editor);
            if (dispatcher.DispatchWorkOrder(target.kind, target.index, false)) {
                std::string logs;
                GetLogsFolder(logs);
                // Only after a successful dispatch, so a failed attempt leaves no summary in the
                // logs folder.
                generator.GenerateSummaryOutput(logs, order->FormName, true, false, false);
                return true;
            }
            failure = dispatcher.GetMessage();
        }
        // A dispatcher that fails without a message gets no box here, but false still brings back
        // the form.
        if (!failure.empty()) AskOperator(kBoxOk | kBoxError, Format(LoadResString(kNotSubmitted).c_str(), failure.c_str()));
        return false;
    }
};

void FillIn(CPlotListView& view, std::unique_ptr<_tagWorkOrderData> order) {
    CWorkOrderDlg form(*order, &view);
    // Cancel ends it here: the order belongs to this function and is destroyed on return.
    if (form.exec() != QDialog::Accepted) return;
    CSettingsManager().SetLastDestType(kQuickWorkOrderDestination);
    SubmitWorkOrder(view, std::move(order), form.GetResult());
}

}  // namespace

void QuickWorkOrder(CPlotListView& view) {
    // "[*]" is the place Qt keeps in a window title for the mark of unsaved changes, so it is no
    // part of the name.
    const std::string caption = view.windowTitle().remove("[*]").toStdString();
    const std::string ticket = CSettingsManager().GetTempPath() + SafeComponent(caption) + ".pjt";
    if (SaveTemporaryCopy(view, ticket).empty()) {
        AskOperator(kBoxOk | kBoxError, ticket + "\nThe job could not be written for the work order.");
        return;
    }
    auto set = std::make_unique<_tagMOSectionInfo>();
    // Only the name is cut to the length of its field; the path of the ticket stays whole.
    set->Name = CutText(caption, kSetNameLength);
    set->JobPath = ticket;
    auto order = std::make_unique<_tagWorkOrderData>();
    order->Address = *view.Model().Job().address;
    order->Sections.push_back(std::move(set));
    FillIn(view, std::move(order));
}

void SubmitWorkOrder(CPlotListView& view, std::unique_ptr<_tagWorkOrderData> order, const WorkOrderChoice& target) {
    // Takes the first section without a test, so an order without a form name must have at least
    // one. QuickWorkOrder adds one.
    if (order->FormName.empty()) order->FormName = order->Sections.front()->Name;
    const QString text = ResText(kDispatching);
    ShowProgressDialog(&view, text + " " + QString::fromStdString(order->FormName), kSteps);
    ApplicationServices& services = view.Frame().Services();
    // Shared, as the worker and the call posted to the UI both need it. The target is stored by
    // value, because the form it came from is gone once FillIn returns while the thread still
    // runs. Without a progress window the status stays empty.
    const auto submission = std::make_shared<Submission>(services, std::move(order), target,
                                                         BeginProgressDialog(text).value_or(DispatchStatus{}), view.Messages(),
                                                         services.workOrderSummaryAsHtml);
    // The editor may be closed while the thread works, so it is kept as a QPointer, which becomes
    // null then.
    BusyWork::Start([submission, editor = QPointer(&view)] {
        const bool done = submission->Run();
        submission->status = {};  // the window closes when nobody else works for it
        if (done) return;
        // FillIn opens a dialog, which has to happen on the UI thread.
        PostToUi([submission, editor] {
            // Tested on the UI thread, where widgets are destroyed, so the editor can't vanish
            // between test and use. If it is gone, the order is dropped with the submission.
            if (editor) FillIn(*editor, std::move(submission->order));
        });
    });
}

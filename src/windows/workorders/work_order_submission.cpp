/*
 * Takes one work order from its data to its destination on a background thread. SubmitWorkOrder
 * opens the progress dialog, gathers what the thread needs in a Submission and starts it. Run then
 * writes the package either straight into a queue's folder or into a temporary folder, from which
 * a dispatcher sends it. The result goes back to the caller on the UI thread. The Submission
 * shares ownership of the order and the destinations, so both last as long as the work does.
 */
#include "windows/workorders/work_order_submission.h"

#include "core/operator.h"
#include "core/settings.h"
#include "core/strings.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "windows/controls/busy_work.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/frame_parts.h"
#include "windows/controls/progress_dialog.h"
#include "windows/workorders/work_order_services.h"
#include "workorders/client_destinations.h"
#include "workorders/work_order_generator.h"

namespace {

enum Text { kDispatching = 197, kAddingFiles = 198, kSubmitted = 199, kQueueFailed = 200, kNotSubmitted = 201 };
constexpr int kSteps = 125;

/// One work order on its way, on a thread of its own.
struct Submission {
    // Held by reference, so the services have to outlast the background thread.
    ApplicationServices& services;
    std::shared_ptr<_tagWorkOrderData> order;
    // Its path counts for a queue, its index for the other kinds.
    WorkOrderChoice target;
    DispatchStatus status;
    // The dispatcher gets it as it is; for a queue it is only compared with an empty handle, to
    // decide on the summary.
    WindowHandle sets;
    bool summaryAsHtml;
    std::shared_ptr<const CClientDestManager> destinations;

    bool Run() {
        SendMessage(status.window, WindowMessage::With(WM_DISPATCH_STATUS, LoadResString(kAddingFiles)));
        CDvWorkOrderGenerator generator(summaryAsHtml);
        return target.kind == kWorkOrderToQueue ? PutIntoQueue(generator) : Dispatch(generator);
    }

private:
    void ShowSummary(CDvWorkOrderGenerator& generator) const {
        std::string logs;
        GetLogsFolder(logs);
        generator.GenerateSummaryOutput(logs, order->FormName, true, false, false);
    }

    bool PutIntoQueue(CDvWorkOrderGenerator& generator) {
        // It has a name so that it lives until the function returns; a temporary would end on this
        // line.
        const SendNote note(order->FormName);
        const bool done =
            generator.GenerateWorkOrder(GetFilePart(target.path, FilePart::Folder), order->FormName, *order);
        if (done)
            SendMessage(status.window, WindowMessage::With(WM_DISPATCH_FINISHED, LoadResString(kSubmitted), done));
        else  // answered before the form comes back, which would hide it
            AskOperator(kBoxOk | kBoxError, LoadResString(kQueueFailed) + "\n" + generator.GetErrorText());
        // One job that goes from its editor to a queue needs none.
        if (done && sets == WindowHandle()) ShowSummary(generator);
        return done;
    }

    bool Dispatch(CDvWorkOrderGenerator& generator) {
        std::string failure;
        // The start of the program removes old folders of this name. Jobs print from there, and what couldn't be sent
        // stays so long, too.
        const auto folder = MakeTempFolder(CSettingsManager().GetTempPath(), "WorkOrder_");
        if (!folder) {
            failure = folder.Failure().text;
        } else if (!generator.GenerateWorkOrder(folder.Value(), order->FormName, *order)) {
            failure = generator.GetErrorText();
        } else {
            // Used when the program has no list. It is declared before the dispatcher and so
            // outlives it. Both sides of the conditional below are const objects of one type, so
            // the list is passed on without a copy.
            const CClientDestManager none;
            const WorkOrderServices lent =
                MakeWorkOrderServices(services, destinations ? *destinations : none,
                                      target.kind == kWorkOrderToPrinter ? target.index : 0);
            CWorkOrderDispatcher dispatcher(lent, generator.GetWorkOrderPath(), status, nullptr, nullptr, sets);
            const bool done = dispatcher.DispatchWorkOrder(target.kind, target.index, false);
            if (done && target.kind != kWorkOrderToPrinter) DeleteFolder(folder.Value());
            if (done) {
                ShowSummary(generator);
                return true;
            }
            failure = dispatcher.GetMessage();
        }
        // A dispatcher that leaves no message gets no box, but the result is still false.
        if (!failure.empty())
            AskOperator(kBoxOk | kBoxError, Format(LoadResString(kNotSubmitted).c_str(), failure.c_str()));
        return false;
    }
};

}  // namespace

void SubmitWorkOrder(ApplicationServices& services, std::shared_ptr<_tagWorkOrderData> order,
                     const WorkOrderChoice& target, QWidget* owner, const WindowHandle& sets,
                     std::function<void(bool submitted)> end) {
    const QString text = ResText(kDispatching);
    ShowProgressDialog(owner, text + " " + QString::fromStdString(order->FormName), kSteps);
    // Submission has no constructor, so these arguments fill its fields in the order of
    // declaration: a field that is added or moved there has to be matched here. The order is moved
    // away in this statement, which is why the title above reads FormName first. Without a status
    // from the dialog an empty one is used, and the work runs all the same.
    const auto submission = std::make_shared<Submission>(services, std::move(order), target,
                                                         BeginProgressDialog(text).value_or(DispatchStatus{}), sets,
                                                         services.workOrderSummaryAsHtml, services.clientDestinations);
    BusyWork::Start([submission, end = std::move(end)] {
        const bool done = submission->Run();
        submission->status = {};  // the window closes when nobody else works for it
        PostToUi([end, done] { end(done); });
    });
}

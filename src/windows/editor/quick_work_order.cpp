/*
 * Writes a copy of the job to a ticket file, puts it into a work order with one section and shows
 * the order's form. An accepted form is submitted, and a failed submission brings the form back
 * with the same order. The order is shared by form, submission and callback, and its deleter
 * removes the ticket when the last of them lets go.
 */
#include "windows/editor/quick_work_order.h"

#include <QPointer>

#include "core/operator.h"
#include "core/settings.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/editor/job_file_commands.h"
#include "windows/editor/plot_list_view.h"
#include "windows/workorders/work_order_dialog.h"
#include "windows/workorders/work_order_submission.h"

namespace {

void FillIn(CPlotListView& view, std::shared_ptr<_tagWorkOrderData> order) {
    CWorkOrderDlg form(view.Frame().Services(), {.order = order.get(), .returnDestination = true}, &view);
    // Cancelling submits nothing; the order and its ticket go with the last reference.
    if (form.exec() != QDialog::Accepted) return;
    CSettingsManager().SetLastDestType(kQuickWorkOrderDestination);
    SubmitWorkOrder(view, std::move(order), form.Result().destination);
}

}  // namespace

void QuickWorkOrder(CPlotListView& view) {
    // Qt keeps the mark [*] in a title as the place for its sign of unsaved changes; it must not
    // get into the ticket's or the set's name.
    const std::string caption = view.windowTitle().remove("[*]").toStdString();
    const std::string ticket = NewTicketPath(caption, ".pjt");
    if (SaveTemporaryCopy(view, ticket).empty()) {
        AskOperator(kBoxOk | kBoxError, ticket + "\nThe job could not be written for the work order.");
        return;
    }
    auto set = std::make_unique<_tagMOSectionInfo>();
    set->Name = CutText(caption, kSetNameLength);
    set->JobPath = ticket;
    // Its form may come back long after the job was changed or another one of this name was ordered.
    const std::shared_ptr<_tagWorkOrderData> order(new _tagWorkOrderData, [ticket](_tagWorkOrderData* done) {
        delete done;
        RemoveTicket(ticket);
    });
    order->Address = *view.Model().Job().address;
    order->Sections.push_back(std::move(set));
    FillIn(view, order);
}

void SubmitWorkOrder(CPlotListView& view, std::shared_ptr<_tagWorkOrderData> order, const WorkOrderChoice& target) {
    SubmitWorkOrder(view.Frame().Services(), order, target, &view, view.Messages(),
                    [order, editor = QPointer(&view)](bool done) {
                        if (!done && editor) FillIn(*editor, order);
                    });
}

/*
 * Shows the form of a work order in a modal window and hands back what the operator decided. The
 * record is either the caller's or, for an order that came as a file, the dialog's own, which exec
 * fills before the form is made. The form reports its result through a callback, which stores it
 * and ends the dialog.
 */
#include "windows/workorders/work_order_dialog.h"

#include <QScreen>
#include <QShortcut>
#include <QVBoxLayout>

#include "core/operator.h"
#include "windows/controls/dialog_parts.h"
#include "workorders/work_order_generator.h"

namespace {

constexpr int kAccountingTitle = 729;
constexpr QSize kOrderSize(920, 860), kAccountingSize(920, 330);

}  // namespace

CWorkOrderDlg::CWorkOrderDlg(ApplicationServices& services, const WorkOrderFormTask& task, QWidget* parent)
    : QDialog(parent), m_services(services), m_task(task) {
    setWindowTitle(task.accounting ? ResText(kAccountingTitle) : QString("Dravik Work Order"));
    setWindowFlag(Qt::WindowMaximizeButtonHint);
    const QSize room = screen()->availableSize() - QSize(40, 60);
    // Each side is limited by itself: with 1366 x 768 available, room is 1326 x 708 and the order
    // window becomes 920 x 708.
    resize((task.accounting ? kAccountingSize : kOrderSize).boundedTo(room));
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    connect(new QShortcut(Qt::Key_Escape, this), &QShortcut::activated, this,
            &CWorkOrderDlg::reject);  // before the page
}

CWorkOrderDlg::CWorkOrderDlg(ApplicationServices& services, const std::string& path, std::function<bool()> isCurrent,
                             QWidget* parent)
    : CWorkOrderDlg(services, WorkOrderFormTask{.received = true, .isCurrent = std::move(isCurrent)}, parent) {
    m_path = path;
    m_task.order = &m_ownRecord;
}

int CWorkOrderDlg::exec() {
    if (!m_path.empty()) {
        CDvWorkOrderGenerator generator;
        if (!generator.GenerateSummaryFromFile(m_path, m_ownRecord, false)) {
            AskOperator(kBoxOk | kBoxError, m_path + "\n" + generator.GetErrorText());
            return Rejected;
        }
    }
    CHTMLWorkOrder form(m_services, m_task, [this](const WorkOrderFormResult& result) {
        m_result = result;
        done(result.accepted ? Accepted : Rejected);
    });
    if (!form.LoadPage()) return Rejected;
    layout()->addWidget(&form);
    m_form = &form;
    const int answer = QDialog::exec();
    // The form is a local of this method, so reject must not reach it once the loop has ended.
    m_form = nullptr;
    return answer;
}

void CWorkOrderDlg::reject() {
    // The form's callback closes through done, not through here, so its answer doesn't raise the
    // question again.
    if (m_form)
        m_form->AskToClose();
    else
        QDialog::reject();
}

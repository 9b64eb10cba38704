#pragma once

#include <QDialog>
#include <string>

#include "windows/workorders/html_work_order.h"

/// The window with the form of a work order.
class CWorkOrderDlg : public QDialog {
public:
    /// The task's records stay the caller's.
    CWorkOrderDlg(ApplicationServices& services, const WorkOrderFormTask& task, QWidget* parent);
    /// A work order that came as a file.
    CWorkOrderDlg(ApplicationServices& services, const std::string& path, std::function<bool()> isCurrent,
                  QWidget* parent);

    /// Accepted: the order was submitted, printed or put on hold, or the accounting confirmed; see Result.
    int exec() override;
    /// Asks first when something was entered.
    void reject() override;
    const WorkOrderFormResult& Result() const { return m_result; }

protected:
    /// What the page gives back was used there, as the Escape that closes a list. It comes from within the page's own
    /// work: asking the page something now would wait for ever.
    void keyPressEvent(QKeyEvent*) override {}

private:
    ApplicationServices& m_services;
    _tagWorkOrderData m_ownRecord;
    WorkOrderFormTask m_task;
    std::string m_path;  // of a work order that came as a file
    WorkOrderFormResult m_result;
    CHTMLWorkOrder* m_form = nullptr;  // while it is shown
};

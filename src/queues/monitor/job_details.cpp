#include "queues/monitor/job_details.h"

#include "workorders/ui/work_order_dialog.h"

std::optional<JobAnswer> ShowJobDetails(const std::string&, QWidget*) { return std::nullopt; }

std::optional<JobAnswer> ShowWorkOrderDetails(ApplicationServices& services, const std::string& workOrder, QWidget* owner) {
    CWorkOrderDlg form(services, workOrder, owner);
    if (form.exec() != QDialog::Accepted) return JobAnswer::Cancelled;
    return form.Result().print ? JobAnswer::Submit : JobAnswer::Saved;
}

#include "windows/monitor/job_details.h"

#include "core/operator.h"
#include "queues/queued_job.h"
#include "windows/monitor/acknowledge_dialog.h"
#include "windows/workorders/work_order_dialog.h"

JobAnswer ShowJobDetails(const std::string& path, QWidget* owner) {
    auto job = ReadQueuedJob(path);
    if (!job) {
        constexpr int kMilliseconds = 10000;
        TimedMessageBox(kBoxOk | kBoxError, job.Failure().text, "Dravik", kMilliseconds);
        return JobAnswer::Cancelled;
    }
    CJobAcknowldgeDlg dialog(path, std::move(job.Value()), owner);
    dialog.exec();
    return dialog.Answer();
}

JobAnswer ShowWorkOrderDetails(ApplicationServices& services, const std::string& path, QWidget* owner) {
    CWorkOrderDlg form(services, path, owner);
    if (form.exec() != QDialog::Accepted) return JobAnswer::Cancelled;
    return form.Result().print ? JobAnswer::Submit : JobAnswer::Held;
}

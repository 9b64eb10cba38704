#include "queues/monitor/job_details.h"

#include "app/core/operator.h"
#include "queues/monitor/acknowledge_dialog.h"
#include "queues/monitor/dispatch_item.h"

std::optional<JobAnswer> ShowJobDetails(const std::string& path, QWidget* owner) {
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

std::optional<JobAnswer> ShowWorkOrderDetails(const std::string&, QWidget*) { return std::nullopt; }

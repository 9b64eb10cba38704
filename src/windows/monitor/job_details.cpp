/*
 * Opens the window in which the operator looks at a job or work order and turns the outcome into a
 * JobAnswer. Each function first takes a ShownFile, which keeps the content as it was before the
 * details were read, and passes it to the dialog, so that the dialog can ask IsSame whether the
 * file is still the one on show.
 */
#include "windows/monitor/job_details.h"

#include "core/operator.h"
#include "jobs/job_ticket.h"
#include "platform/files.h"
#include "queues/job_file_kinds.h"
#include "queues/queued_job.h"
#include "windows/monitor/acknowledge_dialog.h"
#include "windows/workorders/work_order_dialog.h"

namespace {

std::string ContentOf(const std::string& path) {
    const JobForm form = KindOfJobFile(path).form;
    if (form == JobForm::Package) return {};  // with all its drawings
    // Tickets are read through a function of their own, so that the queue's entries in them don't
    // look like a change.
    auto bytes = form == JobForm::Ticket ? ReadUnprintedTicket(path) : ReadWholeFile(path);
    return bytes ? std::move(bytes.Value()) : std::string();
}

}  // namespace

// m_path is declared before m_content and so is set first; the content has to be read through it,
// as the parameter has been moved from.
ShownFile::ShownFile(std::string path) : m_path(std::move(path)), m_content(ContentOf(m_path)) {}

bool ShownFile::IsSame() const {
    const std::string now = ContentOf(m_path);
    // Empty content stands for a package or a file that can't be read; neither is reported as
    // changed.
    if (now.empty() || now == m_content) return true;
    AskOperator(kBoxOk | kBoxWarning, m_path + "\nThis job was changed or replaced while its details were shown. Look "
                                               "at the one that is there now.");
    return false;
}

JobAnswer ShowJobDetails(const std::string& path, QWidget* owner) {
    // Taken before ReadQueuedJob: a change between the two is then noticed, where the other order
    // would miss it.
    const ShownFile file(path);
    auto job = ReadQueuedJob(path);
    if (!job) {
        constexpr int kMilliseconds = 10000;
        TimedMessageBox(kBoxOk | kBoxError, job.Failure().text, "Dravik", kMilliseconds);
        return JobAnswer::Cancelled;
    }
    CJobAcknowldgeDlg dialog(path, std::move(job.Value()), file, owner);
    dialog.exec();
    return dialog.Answer();
}

JobAnswer ShowWorkOrderDetails(ApplicationServices& services, const std::string& path, QWidget* owner) {
    const ShownFile file(path);
    CWorkOrderDlg form(services, path, [&file] { return file.IsSame(); }, owner);
    if (form.exec() != QDialog::Accepted) return JobAnswer::Cancelled;
    return form.Result().print ? JobAnswer::Submit : JobAnswer::Held;
}

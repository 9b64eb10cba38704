#include "queues/queue_handler.h"

#include "platform/log_file.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "queues/arrivals.h"
#include "queues/job_file_kinds.h"
#include "queues/package.h"

void CQueueHandler::OnNewJObArraived(std::string folder, std::string name) {
    if (folder.empty()) return;
    const std::string path = JoinPath({folder, name});
    if (!HasWorkOrder(path)) PostMessage(m_view, WindowMessage::With(WM_QUEUE_NEWJOB, path));
}

void CQueueHandler::OnFileArraived(std::string folder, std::string name) {
    const JobFileKind& kind = KindOfJobFile(name);
    if (kind.form == JobForm::Package) UnzipJob(folder, name);
    else if (kind.arrives && kind.form != JobForm::Ticket) OnNewJObArraived(folder, name);
}

void CQueueHandler::OnFileDeleted(std::string folder, std::string name) {
    PostMessage(m_view, WindowMessage::With(WM_QUEUE_GONE, JoinPath({folder, name})));
}

void CQueueHandler::OnFileWaits(std::string folder, std::string name, std::string reason) {
    PostMessage(m_view, WindowMessage::With(WM_QUEUE_TROUBLE, JobTrouble{JoinPath({folder, name}), reason}));
}

void CQueueHandler::OnQueueLost(std::string folder, std::string text) {
    TraceLog("Queue %s: %s", folder.c_str(), text.c_str());
    PostMessage(m_view, WindowMessage::With(WM_QUEUE_LOST, text));
}

void CQueueHandler::OnError(std::string folder, std::string text) {
    TraceLog("Queue %s: %s", folder.c_str(), text.c_str());
    PostMessage(m_view, WindowMessage::With(WM_QUEUE_NEWS, text));
}

void CQueueHandler::OnRecovered(std::string folder) {
    OnError(folder, folder + ": the folder is back; the queue goes on.");
}

bool CQueueHandler::HasWorkOrder(const std::string& path) {
    return !GetFilePart(path, FilePart::Folder).empty() && BelongsToJob(path);
}

int CQueueHandler::UnzipJob(const std::string& folder, const std::string& name) {
    if (folder.empty()) return 0;
    const std::string package = JoinPath({folder, name});
    if (const auto jobs = TakePackage(folder, package)) {
        // The watch would report them too, but only behind the packages that wait.
        for (const std::string& job : jobs.Value()) PostMessage(m_view, WindowMessage::With(WM_QUEUE_NEWJOB, job));
        return 1;
    } else {
        TraceLog("Failed to unzip file %s", package.c_str());
        PostMessage(m_view, WindowMessage::With(WM_QUEUE_TROUBLE, JobTrouble{package, jobs.Failure().text}));
        return 0;
    }
}

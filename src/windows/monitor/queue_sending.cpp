#include "windows/monitor/queue_sending.h"

#include <algorithm>
#include <chrono>
#include <thread>

#include "core/strings.h"
#include "platform/files.h"
#include "platform/operator.h"
#include "platform/text.h"
#include "queues/queue_dispatcher.h"

namespace {

constexpr int kTextSendingToQueue = 169, kTextQueueFailed = 170, kTextQueueDone = 171;

// To the receiver of the whole queue.
constexpr int kJobGone = 1;   // wParam: the job's number
constexpr int kJobFiled = 2;  // payload: FiledJob
constexpr int kJobBack = 3;   // payload: its path
struct FiledJob {
    std::string path;
    bool success;
    EndedJob job;
};

/// Copying into a queue, told as the steps of a dispatch.
class CopyingSteps : public Progress {
public:
    CopyingSteps(const CDispatchInfo& item, std::string text) : m_item(item), m_text(std::move(text)) {}
    void SetText(const std::string& text) override { m_text = text; }
    void SetPosition(int) override {}
    void Step() override { m_item.ReportStatus(m_text); }
    bool Cancelled() const override { return m_item.Cancelled(); }

private:
    const CDispatchInfo& m_item;
    std::string m_text;
};

}  // namespace

struct QueueSending::Job {
    Job(QueueSending& sending, std::string itsPath)
        : path(std::move(itsPath)), receiver([this, &sending](WindowMessage& message) -> intptr_t {
              sending.OnJobMessage(*this, message);
              return 0;
          }) {}
    const std::string path;
    bool begun = false, ended = false;
    std::weak_ptr<std::atomic<bool>> cancelled;
    MessageReceiver receiver;
};

std::shared_ptr<QueueSending> QueueSending::Start(const CQueueInfo& queue) {
    return std::shared_ptr<QueueSending>(new QueueSending(queue));
}

QueueSending::QueueSending(const CQueueInfo& queue)
    : m_queue(queue), m_journal(QueueFolder(queue)), m_receiver([this](WindowMessage& message) -> intptr_t {
          OnMessage(message);
          return 0;
      }) {}

QueueSending::~QueueSending() = default;

DispatchStatus QueueSending::Begin(const std::string& path) {
    m_journal.Posted(path);
    m_self = shared_from_this();
    const int id = ++m_lastId;
    auto job = std::make_unique<Job>(*this, path);
    const std::shared_ptr<std::atomic<bool>> cancelled(
        new std::atomic<bool>(false), [window = m_receiver.Handle(), id](std::atomic<bool>* flag) {
            delete flag;
            PostMessage(window, {kJobGone, id, 0, nullptr});
        });
    job->cancelled = cancelled;
    const DispatchStatus status{job->receiver.Handle(), cancelled};
    m_jobs[id] = std::move(job);
    return status;
}

bool QueueSending::IsSending(const std::string& path) const {
    return std::ranges::any_of(m_jobs, [&](const auto& job) { return job.second->path == path; });
}

void QueueSending::CancelRunning() {
    for (const auto& [id, job] : m_jobs)
        if (job->begun && !job->ended)
            if (const auto cancelled = job->cancelled.lock()) *cancelled = true;
}

void QueueSending::OnJobMessage(Job& job, WindowMessage& message) {
    if (const auto* done = message.Value<DispatchJobDone>(); done && message.number == WM_DISPATCH_JOBDONE) {
        job.ended = true;
        return done->away ? Postpone(job.path) : Complete(job.path, done->success);
    }
    const std::string* text = message.Value<std::string>();
    if (!text) return;
    if (message.number == WM_DISPATCH_STATUS) {
        // The dispatcher waits for this answer: the job counts as begun before anything leaves.
        if (!std::exchange(job.begun, true)) m_journal.Begun(job.path);
        if (events.step) events.step(job.path, *text);
    } else if (message.number == WM_DISPATCH_FINISHED && !text->empty() && events.finished) {
        events.finished(job.path, message.wParam != 0, *text);
    }
}

void QueueSending::OnMessage(WindowMessage& message) {
    if (message.number == kJobGone) {
        const auto job = m_jobs.extract(static_cast<int>(message.wParam));
        if (!job.empty() && events.gone) events.gone(job.mapped()->path);
    }
    if (const auto* filed = message.Value<FiledJob>()) {
        --m_filingCount;
        if (m_queue.options.destinationKind == kDispatchToFile && filed->job.readable)
            mails.JobWritten(m_queue, filed->path, filed->job.noticeEmail, filed->success);
        if (events.filed) events.filed(filed->path, filed->job);
    }
    if (const auto* path = message.Value<std::string>(); path && message.number == kJobBack) {
        --m_filingCount;
        // It may have arrived once more and be printed.
        if (events.back && m_journal.Has(*path) && !IsSending(*path)) events.back(*path);
    }
    // Not from within the handling of its own message.
    if (m_jobs.empty() && m_filingCount == 0) PostToUi([self = std::exchange(m_self, nullptr)] {});
}

void QueueSending::GiveUp(const std::string& path, const std::string& reason) {
    for (const auto& [id, job] : m_jobs)
        if (job->path == path) job->ended = true;
    if (FileExists(QueueFile(m_queue))) Complete(path, false);
    else Postpone(path);
    if (events.finished) events.finished(path, false, reason);
}

/// A share that is away comes back. The results have to be written and the jobs that wait there to be sent.
void QueueSending::WaitForFolder() const {
    while (!FileExists(QueueFile(m_queue))) std::this_thread::sleep_for(std::chrono::seconds(1));
}

void QueueSending::Postpone(const std::string& path) {
    m_self = shared_from_this();
    ++m_filingCount;
    m_filing.Post([this, path] {
        WaitForFolder();
        PostMessage(m_receiver.Handle(), WindowMessage::With(kJobBack, path));
    });
}

void QueueSending::Complete(const std::string& path, bool success) {
    m_self = shared_from_this();
    ++m_filingCount;
    m_filing.Post([this, path, success] {
        WaitForFolder();
        EndedJob job = CompleteQueueJob(path, success, m_queue);
        m_journal.Ended(path);
        PostMessage(m_receiver.Handle(), WindowMessage::With(kJobFiled, FiledJob{path, success, std::move(job)}));
    });
}

void QueueSending::CopyIntoQueue(std::unique_ptr<CDispatchInfo> item) {
    m_copying.Post([item = std::shared_ptr<CDispatchInfo>(std::move(item))] {
        const UnattendedWork quiet(item->unattended);
        CopyingSteps steps(*item, LoadResString(kTextSendingToQueue));
        CQueueDispatcher dispatcher({.queueFile = item->target.queueFile,
                                     .files = item->files,
                                     .header = item->header,
                                     .appInfo = item->appInfo,
                                     .address = item->address,
                                     .settings = item->settings,
                                     .passThrough = item->target.passthru,
                                     .leaveHighResolution = item->target.leaveHighResolution,
                                     .progress = &steps});
        const bool away = item->IsAway(), done = !away && dispatcher.Dispatch();
        SendMessage(item->owner, WindowMessage::With(WM_DISPATCH_JOBDONE, DispatchJobDone{item->jobPath, done, away}));
        const std::string text = done
                                     ? LoadResString(kTextQueueDone)
                                     : Format(LoadResString(kTextQueueFailed).c_str(), dispatcher.GetMessage().c_str());
        SendMessage(item->status.window, WindowMessage::With(WM_DISPATCH_FINISHED, text, done));
    });
}

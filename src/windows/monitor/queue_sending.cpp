#include "windows/monitor/queue_sending.h"

#include <algorithm>

#include "core/strings.h"
#include "dispatch/queue_copy.h"
#include "platform/text.h"
#include "queues/queued_job.h"

namespace {

constexpr int kTextSendingToQueue = 169, kTextQueueDone = 171, kTextCancelled = 330;

constexpr int kJobGone = 1;  // to the receiver of the whole queue; wParam: the job's number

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
    bool IsRunning() const { return begun && !ended && !refused; }

    const std::string path;
    bool begun = false, ended = false, refused = false;
    std::weak_ptr<std::atomic<bool>> cancelled;
    MessageReceiver receiver;
};

QueueSending::QueueSending(std::shared_ptr<QueueWork> work)
    : m_work(std::move(work)), m_receiver([this](WindowMessage& message) -> intptr_t {
          if (message.number == kJobGone) OnGone(static_cast<int>(message.wParam));
          return 0;
      }) {}

QueueSending::~QueueSending() = default;

DispatchStatus QueueSending::Begin(const std::string& path) {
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

std::string QueueSending::Running() const {
    const auto running = std::ranges::find_if(m_jobs, [](const auto& job) { return job.second->IsRunning(); });
    return running == m_jobs.end() ? std::string() : running->second->path;
}

bool QueueSending::Cancel(const std::string& path) {
    for (const auto& [id, job] : m_jobs) {
        const auto cancelled = job->path == path && job->IsRunning() ? job->cancelled.lock() : nullptr;
        if (cancelled) return *cancelled = true;
    }
    return false;
}

void QueueSending::OnJobMessage(Job& job, WindowMessage& message) {
    if (const auto* done = message.Value<DispatchJobDone>(); done && message.number == WM_DISPATCH_JOBDONE) {
        job.ended = true;
        return done->away ? m_work->Postpone(job.path) : m_work->End(job.path, done->success, done->told);
    }
    const std::string* text = message.Value<std::string>();
    if (!text || job.refused) return;
    if (message.number == WM_DISPATCH_STATUS) {
        // The dispatcher waits for this answer: the job counts as begun before anything leaves, or nothing does.
        if (!std::exchange(job.begun, true) && !m_work->Begin(job.path)) {
            job.refused = true;
            if (const auto cancelled = job.cancelled.lock()) *cancelled = true;
            return;
        }
        if (events.step) events.step(job.path, *text);
    } else if (message.number == WM_DISPATCH_FINISHED && !text->empty() && events.finished) {
        events.finished(job.path, message.wParam != 0, *text);
    }
}

void QueueSending::OnGone(int id) {
    const auto job = m_jobs.extract(id);
    if (!job.empty() && events.gone) events.gone(job.mapped()->path);
    // Not from within the handling of its own message.
    if (m_jobs.empty()) PostToUi([self = std::exchange(m_self, nullptr)] {});
}

void QueueSending::CopyIntoQueue(std::unique_ptr<CDispatchInfo> item) {
    m_copying.Post([item = std::shared_ptr<CDispatchInfo>(std::move(item))] {
        const ItemWork here(*item);
        CopyingSteps steps(*item, LoadResString(kTextSendingToQueue));
        bool away = item->IsAway();
        if (!away) steps.Step();
        Status copied = CheckMeant(item->jobPath);
        if (away) copied = Error{};
        else if (item->Cancelled()) copied = Error{LoadResString(kTextCancelled)};
        else if (copied) copied = ::CopyIntoQueue(*item, steps);
        const bool done = static_cast<bool>(copied);
        away = away || (!done && !item->Cancelled() && item->IsAway());  // a half copy has gone again
        std::string told = done ? "" : copied.Failure().text, result = done ? LoadResString(kTextQueueDone) : told;
        if (!away)
            for (const std::string& notice : item->notices.Take()) {
                told += (told.empty() ? "" : "\n") + notice;
                result += "\n" + notice;
            }
        SendMessage(item->owner,
                    WindowMessage::With(WM_DISPATCH_JOBDONE, DispatchJobDone{item->jobPath, done, away, told}));
        SendMessage(item->status.window, WindowMessage::With(WM_DISPATCH_FINISHED, result, done));
    });
}

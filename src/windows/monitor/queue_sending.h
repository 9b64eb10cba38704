#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>

#include "dispatch/dispatch_info.h"
#include "queues/queue_info.h"
#include "windows/monitor/background_work.h"
#include "windows/monitor/job_completion.h"
#include "windows/monitor/notice_mails.h"
#include "windows/monitor/send_journal.h"

/// What a print monitor shows of the jobs that it sent; on the UI thread.
struct SendingEvents {
    /// A further step; the job was begun with the first.
    std::function<void(const std::string& path, const std::string& step)> step;
    /// Success, or why not.
    std::function<void(const std::string& path, bool success, const std::string& text)> finished;
    /// The job's files tell the result now.
    std::function<void(const std::string& path, const EndedJob& job)> filed;
    /// Its folder was away before anything was sent, and is back.
    std::function<void(const std::string& path)> back;
    /// The dispatcher has let go of it.
    std::function<void(const std::string& path)> gone;
};

/// The jobs of one monitored queue from their hand-over to the dispatcher to their end: it records the result in each,
/// moves or deletes it as the queue says and mails its sender. It lives on until the last job has ended, also when the
/// print monitor was closed or shows another queue. UI thread.
class QueueSending : public std::enable_shared_from_this<QueueSending> {
public:
    static std::shared_ptr<QueueSending> Start(const CQueueInfo& queue);
    ~QueueSending();

    SendingEvents events;
    NoticeMails mails;
    const SendJournal& Journal() const { return m_journal; }

    /// The job is to be sent: after a sudden end of the program it is taken up again, until it has ended or is
    /// forgotten.
    void Remember(const std::string& path) { m_journal.Posted(path); }
    void Forget(const std::string& path) { m_journal.Ended(path); }
    /// For the item of a job, whose owner is the same window. The item has to carry the job's path.
    DispatchStatus Begin(const std::string& path);
    /// The job was sent, or not.
    void Complete(const std::string& path, bool success);
    /// For a job that never got as far as an item. When the queue's folder is away it is postponed.
    void GiveUp(const std::string& path, const std::string& reason);
    bool IsSending(const std::string& path) const;
    size_t Count() const { return m_jobs.size(); }
    /// The job that was begun and hasn't ended.
    void CancelRunning();
    /// Copies a job into another queue. Status and owner of the item have to be those of Begin.
    void CopyIntoQueue(std::unique_ptr<CDispatchInfo> item);

private:
    struct Job;
    explicit QueueSending(const CQueueInfo& queue);
    void OnJobMessage(Job& job, WindowMessage& message);
    void OnMessage(WindowMessage& message);
    void Postpone(const std::string& path);
    void WaitForFolder() const;

    const CQueueInfo m_queue;
    SendJournal m_journal;
    BackgroundWork m_filing, m_copying;
    std::map<int, std::unique_ptr<Job>> m_jobs;  // in the order in which they were handed over
    int m_lastId = 0;
    int m_filingCount = 0;
    MessageReceiver m_receiver;
    std::shared_ptr<QueueSending> m_self;  // while there are jobs
};

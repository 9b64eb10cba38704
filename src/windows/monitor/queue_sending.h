#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>

#include "dispatch/dispatch_info.h"
#include "queues/queue_work.h"

/// What a print monitor shows of the jobs that the dispatcher has; on the UI thread.
struct SendingEvents {
    std::function<void(const std::string& path, const std::string& step)> step;
    /// Success, or why not.
    std::function<void(const std::string& path, bool success, const std::string& text)> finished;
    /// The dispatcher has let go of it.
    std::function<void(const std::string& path)> gone;
};

/// The jobs of one queue between their hand-over to the dispatcher and its last word, which the queue's work is told.
/// It lives on until the last job has ended, also when the print monitor was closed. UI thread.
class QueueSending : public std::enable_shared_from_this<QueueSending> {
public:
    explicit QueueSending(std::shared_ptr<QueueWork> work);
    ~QueueSending();

    SendingEvents events;

    /// For the item of a job, whose owner is the same window. The item has to carry the job's path.
    DispatchStatus Begin(const std::string& path);
    size_t Count() const { return m_jobs.size(); }
    /// The job that was begun and hasn't ended; empty: none.
    std::string Running() const;
    /// False: it is no longer running.
    bool Cancel(const std::string& path);
    /// Copies a job into another queue. Status and owner of the item have to be those of Begin.
    void CopyIntoQueue(std::unique_ptr<CDispatchInfo> item);

private:
    struct Job;
    void OnJobMessage(Job& job, WindowMessage& message);
    void OnGone(int id);

    const std::shared_ptr<QueueWork> m_work;
    BackgroundWork m_copying;
    std::map<int, std::unique_ptr<Job>> m_jobs;  // in the order in which they were handed over
    int m_lastId = 0;
    MessageReceiver m_receiver;
    std::shared_ptr<QueueSending> m_self;  // while there are jobs
};

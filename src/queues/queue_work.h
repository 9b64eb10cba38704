#pragma once

#include <QTimer>
#include <array>
#include <chrono>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <vector>

#include "queues/background_work.h"
#include "queues/job_completion.h"
#include "queues/known_jobs.h"
#include "queues/queue_handler.h"
#include "queues/queue_info.h"
#include "queues/queue_job_reader.h"
#include "queues/queue_journal.h"

enum class SendCause { New, Left, Submitted };  // Left: by a program that ended; Submitted: the operator wants it

/// What the work of a queue asks of its station and tells it; on the UI thread. A question may stand for as long as the
/// operator likes.
class IQueueStation {
public:
    virtual ~IQueueStation() = default;
    virtual void JobArrived(const std::string& /*path*/) {}
    /// For a queue that isn't "Direct": shows the job to the operator, or calls him and leaves it in the list.
    virtual bool WantsToPrint(const std::string& path) = 0;
    /// Sends the job and tells its end, now or later: End, Postpone, GiveUp or Leave. Nothing may come out before Begin
    /// has given true.
    virtual void Send(const std::string& path, SendCause cause) = 0;
    virtual void Tell(const std::string& text) = 0;
    /// Somebody configured the queue; Queue() has what holds from now on.
    virtual void QueueChanged(const CQueueInfo& before) { (void)before; }
    /// Another station has the queue now; this one is to stop.
    virtual void QueueLost(const std::string& text) = 0;
};

/// Works off one hot-folder queue: takes what arrives, hands each job to its station once, records the result and files
/// the job. Jobs that were begun are brought to their end also when the station has stopped. On the UI thread.
class QueueWork : public std::enable_shared_from_this<QueueWork> {
public:
    static std::shared_ptr<QueueWork> Make(const CQueueInfo& queue);
    ~QueueWork();

    /// Once, unless it failed: then another station has the queue, or it can't be written, and nothing happens. Station
    /// and list have to live until Stop.
    Status Start(IQueueStation& station, IQueueJobList& list, bool force);
    void Stop();

    /// As it is configured now.
    const CQueueInfo& Queue() const { return m_queue; }
    /// Called for each job that ended, also after Stop.
    std::function<void(const std::string& path, bool success, const EndedJob& job)> onFiled;

    // What the operator does with a job.
    /// Sends it, also once more.
    void Submit(const std::string& path);
    Status SetStatus(const std::string& path, int status);
    Status Remove(const std::string& path);
    /// Its files were changed.
    void ShowJob(const std::string& path);

    // What the station tells of a job that it was given.
    /// False: it must not be sent.
    bool Begin(const std::string& path);
    /// With why it failed, or what is to be noticed although it was printed.
    void End(const std::string& path, bool success, const std::string& told = {});
    /// Its folder was away before anything came out. It is sent when the folder is back.
    void Postpone(const std::string& path);
    /// It was sent from somewhere else.
    void EndElsewhere(const std::string& path, bool success);
    /// It never got as far as to be sent.
    void GiveUp(const std::string& path, const std::string& reason);
    /// The operator didn't want it sent. It stays in the list.
    void Leave(const std::string& path);
    bool IsOpen(const std::string& path) const { return m_open.contains(path); }
    Status IsFree(const std::string& path);

private:
    struct Waiting {
        std::string path;
        SendCause cause;
    };
    struct Open {
        std::string note;                       // for QueueJournal::Begin, made when the file was read
        std::optional<Printout> printout;       // what a ticket wanted printed then
        std::shared_ptr<OwnDrawings> drawings;  // as they were then
        bool begun = false, refused = false;
    };
    explicit QueueWork(const CQueueInfo& queue);

    void OnMessage(WindowMessage& message);
    Status TakeQueue();
    Status TakeWhatWasLeft();
    void ClaimArrivals();
    void ShowArrivals(const std::vector<std::string>& paths);
    void LookForChange();
    void Go();
    void WorkNext();
    void Work(const Waiting& job);
    bool IsWanted(const Waiting& job);
    void Finish(const std::string& path, bool success, const std::string& told);
    void OnFiled(const std::string& path, bool success, const std::string& told, const EndedJob& job);
    void OnTrouble(const std::string& path, const std::string& reason);
    void OnGone(const std::string& path);
    KnownJobs::Earlier FindEarlier(const std::string& path);
    void LookAgain();
    void Tell(const std::string& text);
    void Close(const std::string& path);
    bool IsAway() const;
    void WaitForFolder() const;
    void WriteNote(const std::function<Status()>& write) const;
    size_t LaneOf(const std::string& path) const;
    void InBackground(const std::string& path, std::function<WindowMessage()> work);

    CQueueInfo m_queue;
    FileVersion m_queueVersion;
    const std::string m_folder;
    const bool m_isShare;
    QueueJournal m_journal;
    static constexpr size_t kLanes = 4;
    std::array<BackgroundWork, kLanes> m_background;
    std::vector<JobFiling> m_filing;  // one for each
    std::mutex m_settingAside;        // by one of them at a time
    BackgroundWork m_unpacking, m_reading;

    IQueueStation* m_station = nullptr;  // null once stopped
    IQueueJobList* m_list = nullptr;
    std::unique_ptr<CQueueJobReader> m_reader;
    std::unique_ptr<CQueueHandler> m_handler;

    std::set<std::string> m_elsewhere;   // other stations still send these
    std::set<std::string> m_arrived;     // not claimed yet
    std::deque<Waiting> m_waiting;       // ours, and not given to the station yet
    std::vector<Waiting> m_later;        // couldn't be noted
    std::map<std::string, Open> m_open;  // given to the station, until they are filed
    KnownJobs m_known;
    struct Retry {
        std::string reason;
        std::chrono::seconds pause;
        std::chrono::steady_clock::time_point next;
    };
    std::map<std::string, Retry> m_packages;  // that couldn't be unpacked
    bool m_isWorking = false, m_isGoing = false, m_isClaiming = false, m_isLost = false;
    bool m_isFileGone = false;  // the folder is there, and nobody would take it for a queue
    bool m_isMonitoring = false;
    int m_inBackground = 0;
    QTimer m_looking, m_sorting;
    MessageReceiver m_receiver;
    std::shared_ptr<QueueWork> m_self;  // while something is to be brought to its end
};

#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "dispatch/dispatch_steps.h"
#include "dispatch/early_start.h"
#include "platform/threads.h"

/// Keys of the dispatch port.
inline constexpr int DISPATCH_KEY_JOB = 1234, DISPATCH_KEY_BATCH = 5678;
using DispatchItems = std::vector<std::unique_ptr<CDispatchInfo>>;

/// Sends posted jobs one after the other, strictly in their order. Files of jobs that nobody attends are made ahead,
/// side by side, and take their place when it is the job's turn. Every job, a work order as a whole, ends with exactly
/// one finish message to its status window, whatever happened to it.
class CDispatcherThread {
public:
    using Track = std::function<void(const std::string& record)>;
    CDispatcherThread(DispatchSteps steps, Track track) : m_steps(std::move(steps)), m_track(std::move(track)) {}
    ~CDispatcherThread();

    // From any thread.
    void Post(int key, DispatchItems items);
    bool IsStopped();
    /// Does nothing while it runs or is being stopped.
    void Start(bool trackingEnabled);
    /// The item in work is cancelled and reported. What waits stays for the next start.
    void Stop();

private:
    /// An item that was taken from the port.
    struct Taken {
        std::unique_ptr<CDispatchInfo> item = nullptr;
        size_t number = 0, count = 0;  // in its batch; 0: a single job
        std::unique_ptr<EarlyStart> early = nullptr;
        double bytes = 0;  // that it takes
    };
    void Run(std::stop_token stop);
    void TakePackets(std::stop_token stop);
    void StartEarly(std::stop_token stop);
    void OnDispatchJob(Taken taken);

    // The way of an item. Each gives true for success; m_message then or else tells more.
    bool ProcessDispatchItem(Taken taken);
    bool SendItem(CDispatchInfo& item, EarlyStart* early);
    Status ToFile(CDispatchInfo& item) const;
    bool Print(CDispatchInfo& item, bool reversed);
    bool PrintDroplets(CDispatchInfo& item);
    bool DispatchToDevice(CDispatchInfo& item);
    using Sheets = std::shared_ptr<const JobFileList>;
    bool SendSheets(CDispatchInfo& item, const Sheets& sheets, bool reversed);
    bool DispatchToKestrinFolder(CDispatchInfo& item, bool reversed);
    /// Null, with the reason in m_message, for a device that takes nothing.
    std::unique_ptr<IDispatcher> MakeDispatcher(CDispatchInfo& item);
    bool Send(IDispatcher& dispatcher);
    void PushTrackingData(CDispatchInfo& item, bool success, JobFileList sheets);
    void Record(const CDispatchInfo& item, bool success);
    /// Takes the reason of a failure over.
    bool Finish(const Status& status);

    const DispatchSteps m_steps;
    const Track m_track;
    CompletionPort m_port;

    std::mutex m_stateMutex;
    enum class State { Stopped, Running, Stopping } m_state = State::Stopped;
    std::jthread m_worker;

    // The dispatcher thread's own; they outlive it.
    std::deque<Taken> m_taken;
    std::string m_message;  // of the current item; empty: the usual text
    bool m_trackingEnabled = false;
};

/// One share of the copies for each printer that gets any.
std::vector<int> ShareCopies(int copies, int devices);

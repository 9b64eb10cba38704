#pragma once

#include <atomic>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "dispatch/dispatch_info.h"
#include "dispatch/dispatch_steps.h"

class CControllerManager;
class CDispatcherThread;

/// The one entry through which jobs leave the system: one background thread sends them in the order in which they were
/// posted. Start, Stop and the tracking clients belong to the UI thread; jobs are posted from any thread.
class CDispatchManager {
public:
    struct StartTexts {
        // Start may come several times: of each text the first that isn't empty stays.
        std::string trackingFolder, applicationName, version;
        std::string trackingFiles;  // where the tracking clients write; empty: in their folder
    };

    explicit CDispatchManager(DispatchSteps steps = {});
    virtual ~CDispatchManager();

    /// Before Start; on exactly for 1.
    void SetTrackingEnabled(int value);
    /// A running thread is stopped first, and the next one goes on with what waits.
    bool Start(const StartTexts& texts = {});
    /// Cancels the job that is being sent. Those that wait stay, for the next start.
    bool Stop();

    /// Starts the thread when none runs.
    void PostJob(std::unique_ptr<CDispatchInfo> item);
    /// The sections of a work order, one after the other with no other job between them.
    void PostBatch(std::vector<std::unique_ptr<CDispatchInfo>> items);

    bool LoadTrackingClients();
    bool UnloadTrackingClients();
    bool HasTrackingClients();
    /// Shows the options of the first client; false without one.
    bool ChangeTrackingOptions();
    /// Returns at once; the clients get the text on a thread of its own.
    bool NotifyTrackingClients(const std::string& text);

private:
    void Post(int key, std::vector<std::unique_ptr<CDispatchInfo>> items);
    std::shared_ptr<CControllerManager> Clients();

    /// The notifier threads that run now.
    struct Notifiers {
        std::mutex mutex;
        std::condition_variable ended;
        int running = 0;
    };

    StartTexts m_texts;
    std::atomic<bool> m_trackingEnabled = false;
    const std::shared_ptr<Notifiers> m_notifiers = std::make_shared<Notifiers>();
    std::mutex m_clientsMutex;
    std::shared_ptr<CControllerManager> m_clients;
    const std::unique_ptr<CDispatcherThread> m_thread;
};

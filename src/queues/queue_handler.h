#pragma once

#include "platform/messages.h"
#include "queues/queue_library.h"

// To whoever works the queue off (QueueWork).

/// Payload std::string: the whole path of a job that arrived.
inline constexpr int WM_QUEUE_NEWJOB = 3124;

/// Payload std::string: what happened to the queue itself.
inline constexpr int WM_QUEUE_NEWS = 3125;
/// Payload std::string: who has the queue now.
inline constexpr int WM_QUEUE_LOST = 3126;
/// Payload JobTrouble: a package that can't be unpacked, or a job that waits for something.
inline constexpr int WM_QUEUE_TROUBLE = 3127;
struct JobTrouble {
    std::string path, reason;
};
/// Payload std::string: the path of a file that is gone.
inline constexpr int WM_QUEUE_GONE = 3128;

/// Receives what arrives in one monitored queue, on the library's threads: unpacks packages and posts the jobs.
class CQueueHandler : public IQueueMonitorCallBack {
public:
    explicit CQueueHandler(WindowHandle receiver) : m_view(receiver) {}

    void OnNewJObArraived(std::string folder, std::string name) override;
    void OnFileArraived(std::string folder, std::string name) override;
    void OnFileDeleted(std::string folder, std::string name) override;
    void OnFileWaits(std::string folder, std::string name, std::string reason) override;
    void OnQueueLost(std::string folder, std::string text) override;
    void OnError(std::string folder, std::string text) override;
    void OnRecovered(std::string folder) override;

    /// True when the job belongs to a work order, which is sent as a whole.
    static bool HasWorkOrder(const std::string& path);
    int UnzipJob(const std::string& folder, const std::string& name);

private:
    WindowHandle m_view;
};

#pragma once

#include "platform/messages.h"
#include "queues/queue_library.h"

/// To the print monitor; payload std::string: the whole path of a job that arrived. Ask TakeQueueJob before working on
/// it. A package that can't be unpacked comes too (".zip"): the job reader shows it as failed.
inline constexpr int WM_QUEUE_NEWJOB = 3124;

/// To the print monitor; payload std::string: what happened to the queue itself.
inline constexpr int WM_QUEUE_NEWS = 3125;

/// Receives what arrives in one monitored queue, on the library's threads: unpacks packages and posts the jobs to the
/// print monitor.
class CQueueHandler : public IQueueMonitorCallBack {
public:
    explicit CQueueHandler(WindowHandle monitorView) : m_view(monitorView) {}

    void OnNewJObArraived(std::string folder, std::string name) override;
    void OnFileArraived(std::string folder, std::string name) override;
    void OnError(std::string folder, std::string text) override;
    void OnRecovered(std::string folder) override;

    /// True when the job belongs to a work order, which is sent as a whole.
    static bool HasWorkOrder(const std::string& path);
    int UnzipJob(const std::string& folder, const std::string& name);

private:
    WindowHandle m_view;
};

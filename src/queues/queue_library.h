#pragma once

#include <string>
#include <vector>

#include "queues/queue_info.h"

class CLogFile;

// The library of hot-folder queues: their files, and the watch over their folders. Functions answer non-zero on
// success; after a zero GetLastQueueError has the reason.

/// Called on the library's own threads, never any more once StopMonitoringQueue returned. Each gets a folder and a name
/// in it. A file is reported once, when it is complete, and again only after it was gone.
class IQueueMonitorCallBack {
public:
    virtual ~IQueueMonitorCallBack() = default;
    /// A job ticket (".pjt").
    virtual void OnNewJObArraived(std::string /*folder*/, std::string /*name*/) {}
    /// Any other file with an extension of the list.
    virtual void OnFileArraived(std::string /*folder*/, std::string /*name*/) {}
    virtual void OnFileDeleted(std::string /*folder*/, std::string /*name*/) {}
    /// The folder and what is wrong: it is away, or another station took the queue over and the watch has ended.
    virtual void OnError(std::string /*folder*/, std::string /*text*/) {}
    /// The folder that was away is back, and the watch goes on.
    virtual void OnRecovered(std::string /*folder*/) {}
};

struct _tagQueueMonitorInfo {
    std::string userName, computerName;
    const CQueueInfo* queue = nullptr;  // not owned; needed during MonitorQueue only
    bool force = false;                 // take the queue over from another monitor
    IQueueMonitorCallBack* callback = nullptr;  // not owned; has to live until StopMonitoringQueue returned
    std::vector<std::string> extensions = {".pjt", ".zip", ".dwo", ".job", ".txt", ".ini"};
    bool instantMonitoring = false;     // these two only count when the queue's own options are at their defaults
    int pollSeconds = 15;
};

void SetQueueMonitorLogObject(CLogFile* log);
/// Makes the queue's folder and files. An existing queue of that name is refused.
int CreateQueue(CQueueInfo& queue);
/// Writes the queue's files again.
int ModifyQueue(CQueueInfo& queue);
/// The queue's path and name are those of the given file, wherever the folder lies now. A failure leaves the record as
/// it was.
int GetQueueInfo(const std::string& queueFile, CQueueInfo& queue);
/// Reports what arrives from now on and what arrived while nobody watched: every job that was not taken yet, but no
/// ticket that was worked on already (its status isn't "Pending").
int MonitorQueue(const _tagQueueMonitorInfo& info);
/// Never from within a callback. A queue that isn't watched any more is a success.
int StopMonitoringQueue(const std::string& queuePath, const std::string& queueName);
/// The text names the other monitor: "... is already monitored by USER on STATION".
int DoesQueueIsMonitoringByAnyOne(const std::string& queueFile, std::string& text);
/// Of the calling thread.
std::string GetLastQueueError();
void CleanQueueLibray();

/// To be asked before an arrived job is worked on (WM_QUEUE_NEWJOB): true for the first asker only. The queue remembers
/// it in its own folder, so every job is taken once, over restarts and when two stations overlap. A job whose file was
/// deleted is forgotten.
bool TakeQueueJob(const std::string& path);

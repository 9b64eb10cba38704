#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/result.h"
#include "queues/job_file_kinds.h"
#include "queues/queue_info.h"

class CLogFile;

// The library of hot-folder queues: their files, and the watch over their folders. Functions answer non-zero on
// success; after a zero GetLastQueueError has the reason.

/// Called on the library's own threads, never any more once StopMonitoringQueue returned. Each gets a folder and a name
/// in it. A job is reported once, when it is there with all that belongs to it, and again only after it was gone;
/// lists, packages and the like also when they were written anew.
class IQueueMonitorCallBack {
public:
    virtual ~IQueueMonitorCallBack() = default;
    /// A job ticket (".pjt").
    virtual void OnNewJObArraived(std::string /*folder*/, std::string /*name*/) {}
    /// Any other file with an extension of the list.
    virtual void OnFileArraived(std::string /*folder*/, std::string /*name*/) {}
    virtual void OnFileDeleted(std::string /*folder*/, std::string /*name*/) {}
    /// The folder and what is wrong: it is away.
    virtual void OnError(std::string /*folder*/, std::string /*text*/) {}
    /// A file of either kind doesn't become whole: what it waits for. It arrives all the same when it does.
    virtual void OnFileWaits(std::string /*folder*/, std::string /*name*/, std::string /*reason*/) {}
    /// Another station has the queue now: nothing is reported any more.
    virtual void OnQueueLost(std::string /*folder*/, std::string /*text*/) {}
    /// The folder that was away is back, and the watch goes on.
    virtual void OnRecovered(std::string /*folder*/) {}
};

struct _tagQueueMonitorInfo {
    std::string userName, computerName;
    const CQueueInfo* queue = nullptr;  // not owned; needed during MonitorQueue only
    bool force = false;                 // take the queue over from another monitor
    IQueueMonitorCallBack* callback = nullptr;  // not owned; has to live until StopMonitoringQueue returned
    /// Called before anything is reported, once the queue is this station's; a failure gives it back.
    std::function<Status()> onLocked;
    std::vector<std::string> extensions = ArrivingExtensions();
    bool instantMonitoring = false;  // these two only count when the queue's own options are at their defaults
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
/// Reports what arrives from now on and what arrived while nobody watched: every job that was not taken yet.
int MonitorQueue(const _tagQueueMonitorInfo& info);
/// Never from within a callback. A queue that isn't watched any more is a success.
int StopMonitoringQueue(const std::string& queuePath, const std::string& queueName);
/// The text names the other monitor: "... is already monitored by USER on STATION".
int DoesQueueIsMonitoringByAnyOne(const std::string& queueFile, std::string& text);
/// The last error of the calling thread.
std::string GetLastQueueError();
void CleanQueueLibray();

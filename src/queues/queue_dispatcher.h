#pragma once

#include <map>
#include <set>
#include <string>

#include "platform/operator.h"
#include "platform/result.h"
#include "records/job_tree.h"

class CQueueInfo;

/// A job on its way into a queue: the records of a dispatch item, which stay the caller's.
struct QueueSend {
    const std::string& queueFile;
    const JobFileList& files;  // disabled ones are left out
    const _tagJobArchiveHeader& header;
    const _tagJobAppInfo& appInfo;
    const _tagAddressInfo& address;
    const _tagJobSettings& settings;
    bool passThrough = false;
    bool leaveHighResolution = false;  // "Do not copy Hi-Res files"
    std::string leavingFolder = {};    // what lies there goes with the job that is handed on: it is copied all the same
    Progress* progress = nullptr;      // of files + 2 steps
};

/// Sends one job into another hot-folder queue: its files and its ticket are copied into a new numbered job folder
/// there. On the UI thread; for one send.
class CQueueDispatcher {
public:
    explicit CQueueDispatcher(const QueueSend& job) : m_job(job) {}
    virtual ~CQueueDispatcher() = default;

    bool Dispatch();
    /// Why Dispatch gave false.
    const std::string& GetMessage() const { return m_message; }
    /// Empty when the counter can't be used.
    static std::string NextJobNumber(const CQueueInfo& queue);

private:
    bool Fail(const std::string& text);
    bool CopyIntoQueue(const std::string& number);
    bool Stays(const std::string& path) const;
    bool CopyFileDefinition(CJobFileDef& file);
    std::string CopyOnce(const std::string& source);

    const QueueSend m_job;
    std::string m_message;
    std::string m_hidden;                         // the job's folder while it is filled
    std::map<std::string, std::string> m_copies;  // source -> its place below the job's folder
    std::set<std::string> m_ignored;              // can't be copied; the operator lets them go
};

#pragma once

#include <string>

#include "queues/queue_options.h"
#include "records/job_records.h"

enum QueueType { kQueueDirect = 0, kQueueAcknowledge = 2, kQueueSmart = 3 };

/// Who may use a queue and what happens when a job arrives.
struct QueueDescriptor {
    std::string name;            // of the queue, its folder and its files
    std::string path;            // the folder that holds the queue's folder
    int type = kQueueDirect;
    bool usePassword = false;
    std::string
        password;  // as the operator typed it, or as GetQueueInfo gave it: ask PasswordFits (platform/secrets.h)
    bool sendEmail = false;
    std::string emailAddress;
    bool directPrint = false;
    std::string directPrinter;   // address of the device that the print monitor prefers
    bool forward = false;
    std::string forwardQueue;
    std::string settingsFile;    // see QueueSettingsFile

    bool operator==(const QueueDescriptor&) const = default;
};

/// One hot-folder queue. A plain value: copies are whole.
class CQueueInfo {
public:
    virtual ~CQueueInfo() = default;
    CQueueInfo() = default;
    CQueueInfo(const CQueueInfo&) = default;
    CQueueInfo& operator=(const CQueueInfo&) = default;

    void SetQueueName(const std::string& name) { descriptor.name = name; }
    void SetQueuePath(const std::string& path) { descriptor.path = path; }
    const std::string& GetQueuName() const { return descriptor.name; }
    const std::string& GetQueuePath() const { return descriptor.path; }

    bool operator==(const CQueueInfo&) const = default;

    QueueDescriptor descriptor;
    _tagDefaultJobSettings defaults;  // for jobs that arrive without settings of their own
    QueueOptions options;
};

/// The queue's own folder, without closing separator, and what lies in it.
std::string QueueFolder(const CQueueInfo& queue);
std::string QueueFile(const CQueueInfo& queue);          // ".dvq"
std::string QueueSettingsFile(const CQueueInfo& queue);  // ".dvs"
std::string QueueCounterFile(const CQueueInfo& queue);   // ".counter"
std::string QueuePrinterFile(
    const CQueueInfo& queue);  // ".ini": the rolls of the connected printer; never taken as a job

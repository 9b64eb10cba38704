#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/result.h"
#include "queues/job_filing.h"
#include "queues/queue_job_reader.h"

class CQueueInfo;

// What a queue job's files tell of it, and what becomes of them. From any thread.

/// The job's tickets: one, or those of a work order's sets.
std::vector<std::string> TicketsOf(const std::string& path);
/// Whether the job has a ticket, or several, that hold its status; Kestrin jobs and lists have none.
bool HoldsStatus(const std::string& path);
/// Writes the status (JobStatus) into the job's ticket, for a work order into those of all its sets. For mayReplace see
/// ChangeJobSettings.
Status WriteJobStatus(const std::string& path, int status, bool mayReplace = true);

/// A job whose sending has ended.
struct EndedJob {
    std::string path;         // as it is called now
    bool filed = false;       // moved or deleted, as the queue wants it
    bool recorded = false;    // its files tell the result
    std::string noticeEmail;  // who wants to know
    std::optional<QueueJobRow> row;
};
/// Records the result in the job and, after a success, moves or deletes it. What can't be done is told.
EndedJob CompleteQueueJob(const std::string& path, bool success, const CQueueInfo& queue, JobFiling& filing);
/// The queue that has the job; false when the job lies in none.
bool GetQueueOfJob(const std::string& path, CQueueInfo& queue);
/// The same for one that was sent from somewhere else while nobody watches its queue. What can't be done is told.
void CompleteUnwatchedJob(const std::string& path, bool success);
/// A job that was being sent when its program ended: nobody knows how much came out. Gives what it is called now.
Result<std::string> MarkInterrupted(const std::string& path);

/// What the job is called where it or its output goes: its file's name, or that of its package, whose jobs are all
/// "Job".
std::string NameForDelivery(const std::string& path, const std::string& queueFolder);

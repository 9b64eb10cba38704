#pragma once

#include <string>

class CQueueInfo;

// What a queue job's files tell of it, and what becomes of them. From any thread.

/// Writes the status (JobStatus) into the job's ticket, for a work order into those of all its sets. False when there
/// is no ticket that could be written, as with Kestrin jobs and lists.
bool WriteJobStatus(const std::string& path, int status);

/// A job whose sending has ended.
struct EndedJob {
    std::string path;         // as it is called now
    bool readable = true;
    bool filed = false;       // moved or deleted, as the queue wants it
    std::string noticeEmail;  // who wants to know
};
/// Records the result in the job and, after a success, moves or deletes it.
EndedJob CompleteQueueJob(const std::string& path, bool success, const CQueueInfo& queue);
/// A job that was being sent when the program ended: nobody knows how much came out.
bool MarkInterrupted(const std::string& path);

/// What the job is called where it or its output goes: its file's name, or that of its package, whose jobs are all
/// "Job".
std::string NameForDelivery(const std::string& path, const std::string& queueFolder);

/// Deletes the job with its folder; from a folder that holds other jobs too, as that of the queue, only the job's own
/// file.
bool RemoveJobFiles(const std::string& path, const std::string& queueFolder);
/// False when an entry could not be copied or moved; it then stays where it was.
bool CopyOrMoveFolder(const std::string& from, const std::string& to, bool move, bool failIfExists);

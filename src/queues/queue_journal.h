#pragma once

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "kits/hotwatch/folder_facts.h"
#include "kits/hotwatch/monitor_lock.h"
#include "kits/hotwatch/taken_files.h"
#include "platform/result.h"

/// How far a job of a queue has come, as far as its own file doesn't tell.
enum class JobStage : char {
    Taken = 't',    // nothing is to be done, or its file tells
    Waiting = 'w',  // to be sent by the station that has the queue
    Begun = 'b',    // it was being sent: nobody knows yet how much came out
    Printed = 'p',
    Failed = 'f',
    Next = 'n'  // the operator made it "Pending": it is sent when the queue is opened again
};
struct JobResult {
    JobStage stage = JobStage::Taken;
    std::string told;  // why it failed, or what is to be noticed although it was printed
};

/// What lies where a job was taken.
enum class FileNow {
    Same,    // that job, whatever the queue has written into it
    Unsure,  // perhaps a new one: it is left to the operator
    Anew     // somebody has written the next one
};

/// What became of the jobs of one queue. It lies in the queue's folder, so that every station sees it and programs may
/// end at any time. What can't be written there is noted in the site's folder or in that of this login until it can.
/// From any thread. Jobs are named by their whole paths.
class QueueJournal {
public:
    explicit QueueJournal(const std::string& queueFolder);

    /// Nobody has watched this queue yet.
    bool IsNew() const;
    /// Gives those that nobody took before, or that were written anew since; all are noted in one step. Waiting ones
    /// are this station's from now on.
    Result<std::vector<std::string>> Claim(const std::vector<std::string>& paths, JobStage stage);
    /// The job is to be sent, whatever was before. False when it is being sent.
    Result<bool> Resend(const std::string& path);
    /// By another program, which still runs.
    bool IsSentElsewhere(const std::string& path);
    /// The note for Begin, made before the job's file is read: another may lie there by then.
    std::string NoteToBegin(const std::string& path) const { return NewNote(JobStage::Begun, path); }
    /// From now on something may come out of the file that was noted. False when another station has taken the job over.
    Result<bool> Begin(const std::string& path, const std::string& note);
    Status End(const std::string& path, JobStage stage, const std::string& told = {});
    /// It begins again later: nothing has come out, which only who began it knows.
    Status PutBack(const std::string& path);
    /// The journal knows nothing of these jobs any more.
    Status Forget(const std::vector<std::string>& paths);

    struct Left {
        std::string path, by;
        bool interrupted = false;  // else it waits, and is ours now
        bool isSending = false;    // its station still does
        std::string told;          // of an interrupted one
    };
    /// For who has the queue: what the stations before left behind.
    Result<std::vector<Left>> TakeOver();

    std::optional<JobResult> ResultOf(const std::string& path);
    FileNow Compare(const std::string& path);
    /// The results of all jobs that were taken. Nobody knows what became of lists that are older than the journal.
    std::map<std::string, JobResult> Results();

    /// Whether nothing is to be done for the file as it is now. For the one thread that has these notes.
    static bool IsTaken(TakenFiles& taken, const std::string& queueFolder, const std::string& name);
    static std::string FileOf(const std::string& queueFolder);

private:
    using Notes = TakenFiles::Notes;
    using Changes = TakenFiles::Changes;
    Status Write(const std::function<Changes(const Notes&)>& decide);
    Status WriteBeside(const std::function<Changes(const Notes&)>& decide, const std::string& reason);
    Notes Read();
    std::optional<std::string> NoteOf(const std::string& path);
    std::string NameOf(const std::string& path) const;
    std::string NewNote(JobStage stage, const std::string& path) const;

    std::string SignOf(const std::string& run) const;
    bool IsRunning(const std::string& run) const;
    void GiveSign();

    const std::string m_folder, m_key, m_who;  // the last as others read it: "anna on DESK1"
    std::mutex m_mutex;
    std::unique_ptr<MonitorLock> m_sign;  // of life, for other machines; from the first job that is sent
    TakenFiles m_taken;
    std::vector<TakenFiles> m_beside;  // until the queue can be written again
    bool m_isTold = false;
};

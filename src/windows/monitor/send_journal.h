#pragma once

#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <vector>

class FileLock;
class TakenFiles;

/// Remembers on the disk of this station which jobs of one queue wait to be sent and which are being sent, so that
/// after a sudden end of the program the first are sent after all and the others not once more. UI thread and one
/// background thread.
class SendJournal {
public:
    /// Takes over what ended programs left behind of this queue.
    explicit SendJournal(const std::string& queueFolder);
    ~SendJournal();

    /// Left behind: these were never begun ...
    const std::vector<std::string>& Waiting() const { return m_waiting; }
    /// ... and of these nobody knows how much came out.
    const std::vector<std::string>& Interrupted() const { return m_interrupted; }
    /// Another print monitor of this station still sends it.
    bool IsElsewhere(const std::string& path) const { return m_elsewhere.contains(path); }

    void Posted(const std::string& path);
    bool Has(const std::string& path);
    void Begun(const std::string& path);
    /// The job carries its result itself now.
    void Ended(const std::string& path);

private:
    std::string m_file;
    std::unique_ptr<FileLock> m_lock;
    std::unique_ptr<TakenFiles> m_jobs;
    std::vector<std::string> m_waiting, m_interrupted;
    std::set<std::string> m_elsewhere;
    std::mutex m_mutex;
};

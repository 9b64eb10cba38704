#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

#include "kits/hotwatch/folder_facts.h"
#include "platform/result.h"

/// Moves a folder, over disks too: it appears whole under its new name, and only then goes from the old place. After a
/// failure it is where it was. Fails when something has the new name.
Status CopyOrMoveFolder(const std::string& from, const std::string& to, bool move);

/// Below a queue's folder: what was replaced while it was being printed, and would be deleted with its job.
constexpr char kReplacedFolder[] = "Replaced";

/// Takes delivered jobs out of a queue: a job with a folder of its own goes with the folder, another with its
/// drawings; those that other jobs there name stay for them. For one thread at a time.
class JobFiling {
public:
    /// What is to stay isn't taken, whoever names it.
    explicit JobFiling(std::string queueFolder, std::set<std::string> stays = {})
        : m_folder(std::move(queueFolder)), m_stays(std::move(stays)) {}
    Status Remove(const std::string& jobFile);
    /// Into a new folder of that name, where `moved` is the job file then. Into the queue's kReplacedFolder by one of
    /// the queue's threads at a time.
    Status MoveTo(const std::string& jobFile, const std::string& folder, const std::string& name,
                  std::string* moved = nullptr);

private:
    Status SetAside(const std::string& jobFile, const std::string& name);
    bool HasOwnFolder(const std::string& jobFile) const;
    Result<std::vector<std::string>> FilesOf(const std::string& jobFile, std::vector<std::string> drawings);
    Result<std::set<std::string>> NamedByOthers(const std::string& jobFile);

    struct Named {
        FileVersion version;
        std::vector<std::string> files;
    };
    const std::string m_folder;
    const std::set<std::string> m_stays;
    std::map<std::string, Named> m_named;  // what the jobs of a common folder name
};

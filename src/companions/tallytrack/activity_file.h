#pragma once

#include <functional>
#include <set>
#include <string>

#include "companions/tallytrack/activity.h"

class CLogFile;

/// The archive: the activities that the accounting service hasn't stored yet. Several programs may use the file at the
/// same time; nothing is kept between calls. It is made when it is first needed; a damaged one is put aside for a new
/// one.
class CActivityFile {
public:
    CActivityFile(const std::string& folder, CLogFile& log);
    virtual ~CActivityFile() = default;
    const std::string& Path() const { return m_path; }

    // 1 when done; what failed is in the log.

    /// Adds those whose id isn't there yet.
    int SaveActivitiesToFile(const _tagActivityList& list);
    /// Appends all that is stored.
    int GetActivityListFromFile(_tagActivityList& list);
    /// Ids in folded letters.
    int DeleteActivityFromFile(const std::set<std::string>& ids);

private:
    /// With the file's activities, while no other program has them. They are stored when the change says so.
    int Change(const std::function<bool(pugi::xml_node activities)>& change);
    int Fail(const std::string& reason) const;

    const std::string m_path;
    CLogFile& m_log;
};

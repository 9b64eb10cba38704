#pragma once

#include <mutex>
#include <set>
#include <string>

#include "companions/tallytrack/activity_file.h"
#include "companions/tallytrack/settings.h"
#include "platform/log_file.h"

/// Bills the jobs of the program at the accounting service. Its settings, its log and the archive lie in one folder. An
/// activity is in the archive before the service hears of it and until the service has it, so that none is lost however
/// the program ends. From any thread.
class CTelloxSTManager {
public:
    explicit CTelloxSTManager(const std::string& folder);
    virtual ~CTelloxSTManager() = default;

    TelloxSettings Settings() const;
    /// The next job uses them, also when they can't be stored; the operator is then told and this is false.
    bool SaveAppSettings(const TelloxSettings& settings);

    /// The tracking record of a job that was sent. Waits for the service.
    void OnPrintJob(const std::string& record);
    /// The last chance of what is only in memory; the operator hears what is lost or will be sent twice.
    void OnClose();

private:
    void LoadSettings();
    /// False when the service didn't store all of them.
    bool DispacthActivityToServer(_tagActivityList list, bool archived);
    void ProcessPendingActivity();
    // Ids in folded letters.

    /// What the service stored of them.
    std::set<std::string> Send(const _tagActivityList& list);
    /// They must not be sent again. False while the archive can't be changed: the next call tries it again.
    bool Forget(const std::set<std::string>& ids);

    const std::string m_iniPath;
    CLogFile m_log;
    CActivityFile m_archive;

    mutable std::mutex m_mutex;  // of what follows
    TelloxSettings m_settings;
    _tagActivityList m_unarchived;         // unsent, while the archive can't be written
    std::set<std::string> m_delivered;     // ids that couldn't be taken out of the archive
};

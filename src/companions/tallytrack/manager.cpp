/*
 * Brings the activities of printed jobs to the accounting service and keeps what couldn't be sent.
 * OnPrintJob archives new activities first, then sends them while holding a lock shared by all
 * programs; what was sent leaves the archive, and a full success also triggers a retry of older
 * ones. Two members cover a failing archive: m_unarchived holds activities that couldn't be
 * stored, m_delivered the ids of sent ones that couldn't be removed. OnClose makes a last attempt
 * at both.
 */
#include "companions/tallytrack/manager.h"

#include <algorithm>
#include <set>
#include <utility>

#include "companions/tallytrack/activity_builder.h"
#include "companions/tallytrack/activity_request.h"
#include "core/operator.h"
#include "platform/files.h"
#include "platform/ini.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

constexpr char kSection[] = "TelloxRovadOvuziingForDV";
// Loading and saving share this table, so a setting added here is both read and written.
constexpr std::pair<const char*, std::string TelloxSettings::*> kKeys[] = {
    {"TelloxCommServer", &TelloxSettings::server},
    {"ServerPort", &TelloxSettings::port},
    {"BuildOneActivityForEachJobFile", &TelloxSettings::grain},
    {"TrackPRINTJobs", &TelloxSettings::trackPrints},
    {"TrackRIPJobs", &TelloxSettings::trackRips},
    {"TrackSCANJobs", &TelloxSettings::trackScans},
    {"PopupOption", &TelloxSettings::popup},
};

constexpr int kBoxMilliseconds = 60000;
constexpr int kTurnWait = 60000;  // milliseconds; as long as one exchange may take

/// Drops the activities that are, or aren't, among the ids.
void Keep(_tagActivityList& list, const std::set<std::string>& ids, bool among) {
    // With the id "a" and a list of a and b, true leaves a and false leaves b. The ids have to be
    // folded.
    std::erase_if(list, [&](const _tagActivityInfo& activity) { return ids.contains(FoldCase(activity.id)) != among; });
}

std::set<std::string> IdsOf(const _tagActivityList& list) {
    std::set<std::string> ids;
    for (const _tagActivityInfo& activity : list) ids.insert(FoldCase(activity.id));
    return ids;
}

}  // namespace

CTelloxSTManager::CTelloxSTManager(const std::string& folder)
    : m_iniPath(JoinPath({folder, "tallytrack.ini"})),
      m_log({.thread = "%4i ", .time = "%m/%d %H:%M:%S", .restartsWhileOpen = true}),
      m_archive(folder, m_log) {
    m_log.Open(JoinPath({folder, "tallytrack.log"}));
    m_log.SetState(true);
    m_log.Trace("--I: activity filepath=%s", m_archive.Path().c_str());
    LoadSettings();
}

void CTelloxSTManager::LoadSettings() {
    const IniText ini = ReadIniText(m_iniPath);
    // A key missing from the file leaves its setting as it was.
    for (const auto& [key, member] : kKeys)
        if (const std::string* value = ini.Find(kSection, key)) m_settings.*member = *value;
}

TelloxSettings CTelloxSTManager::Settings() const {
    // Hands out a copy, so that the lock isn't held during an exchange with the service.
    const std::lock_guard lock(m_mutex);
    return m_settings;
}

bool CTelloxSTManager::SaveAppSettings(const TelloxSettings& settings) {
    {
        const std::lock_guard lock(m_mutex);
        // Takes effect even when the file can't be written; the settings then aren't kept beyond
        // this run.
        m_settings = settings;
    }
    const IniWrite written = ChangeIniText(m_iniPath, [&](IniText& ini) {
        for (const auto& [key, member] : kKeys) ini.Set(kSection, key, settings.*member);
    });
    if (written == IniWrite::Done) return true;
    AskOperator(kBoxOk | kBoxWarning,
                written == IniWrite::AccessDenied ? "Access Denied to INI file" : m_iniPath + " could not be written");
    return false;
}

void CTelloxSTManager::OnPrintJob(const std::string& record) {
    m_log.Trace("OnPrintJob Start: %s", record.c_str());
    _tagActivityList list;
    {
        const std::lock_guard lock(m_mutex);
        // Takes over what earlier jobs couldn't store, for another try at archive and service.
        // Swapping under the lock keeps two calls from taking the same activities.
        list.swap(m_unarchived);
    }
    ParseAndBuildActivity(record, Settings(), m_log, list);
    // Stored before anything is sent, so that the activities outlast a program that ends during
    // the exchange.
    const bool archived = !list.empty() && m_archive.SaveActivitiesToFile(list);

    // One sender at a time, of all programs: the retry of one would send again what another one is just sending.
    const FileLock turn(m_archive.Path() + ".sending", kTurnWait);
    // Without the turn, archived activities can wait in the file. Those that exist only in memory
    // are sent all the same.
    if (!turn && (archived || list.empty()))
        return m_log.Trace("--I: activities stay in file, sender=%s", turn.Holder().c_str());
    // After a failure the older ones aren't tried, as the service has just failed to take the new
    // ones.
    if (!DispacthActivityToServer(std::move(list), archived)) return;
    m_log.Trace("--I: no failed activities processing pending activities");
    ProcessPendingActivity();
}

void CTelloxSTManager::OnClose() {
    // Adds no ids, but tries once more to remove those still in m_delivered.
    if (!Forget({}))
        TimedMessageBox(kBoxOk | kBoxError,
                        "Accounting activities that were sent can't be taken out of\n" + m_archive.Path() +
                            ".\nThey are sent again with the next job, unless the file is cleared: see tallytrack.log.",
                        "Accounting", kBoxMilliseconds);
    const auto take = [this] {
        const std::lock_guard lock(m_mutex);
        return std::exchange(m_unarchived, {});
    };
    _tagActivityList list = take();
    // False also when the activities got into the archive this time. Only those that
    // DispacthActivityToServer put back into m_unarchived are lost, which is why it is emptied a
    // second time below.
    if (list.empty() || DispacthActivityToServer(std::move(list), false)) return;
    if (const size_t lost = take().size(); lost > 0)
        TimedMessageBox(kBoxOk | kBoxError,
                        Format("%zu accounting activities of printed jobs could neither be sent nor stored in\n%s.\n"
                               "They have to be entered by hand: see tallytrack.log.",
                               lost, m_archive.Path().c_str()),
                        "Accounting", kBoxMilliseconds);
}

// Gives the folded ids of the activities that the service has stored; empty when the exchange
// failed, so that all of them count as unsent.
std::set<std::string> CTelloxSTManager::Send(const _tagActivityList& list) {
    const TelloxSettings settings = Settings();
    _tagActivityRequest request{.server = settings.server, .port = ToInt(settings.port), .statuses = {}};
    if (!CAddActivityClientReqHandler(request, list, m_log).Execute()) return {};
    if (request.statuses.empty()) return IdsOf(list);  // a service may answer for all of them at once
    std::set<std::string> stored;
    for (const auto& [id, status] : request.statuses)
        if (status == "1") stored.insert(id);
    return stored;
}

bool CTelloxSTManager::DispacthActivityToServer(_tagActivityList list, bool archived) {
    if (archived) {  // what has left the archive since was sent by another one's retry
        _tagActivityList waiting;
        // If the archive can't be read, the list stays whole and is sent.
        if (m_archive.GetActivityListFromFile(waiting)) Keep(list, IdsOf(waiting), true);
    }
    if (list.empty()) return true;
    const size_t total = list.size();
    const std::set<std::string> sent = Send(list);
    // Leaves the failed ones in the list, which the lines below count and store.
    Keep(list, sent, false);
    m_log.Trace("--I process activity end total activity=%zu failed=%zu success=%zu", total, list.size(),
                total - list.size());
    // Done even after a partial success, or the next retry would send the stored ones again.
    if (archived) Forget(sent);
    if (list.empty()) return true;
    m_log.Trace("--F: failed to send to server archiving activities to file");
    // Archived activities are still in the file and need no second save. Memory is the last
    // resort, for when the archive can't take them.
    if (archived || m_archive.SaveActivitiesToFile(list)) return false;
    m_log.Trace("--F: %zu activities wait in memory for the next job", list.size());
    const std::lock_guard lock(m_mutex);
    std::ranges::move(list, std::back_inserter(m_unarchived));
    return false;
}

void CTelloxSTManager::ProcessPendingActivity() {
    _tagActivityList list;
    m_archive.GetActivityListFromFile(list);
    {
        const std::lock_guard lock(m_mutex);
        // These were sent already and are in the file only because removing them failed.
        Keep(list, m_delivered, false);
    }
    if (list.empty()) return m_log.Trace("--I: no pending activities for processing");
    const std::set<std::string> sent = Send(list);
    m_log.Trace("--I: process pednig status  totalpending =%zu total success=%zu", list.size(), sent.size());
    Forget(sent);
}

// Ids pile up until a removal works: if "a" couldn't be removed, the next call with "b" tries
// both. True when none is left over. m_mutex is held while the archive waits for its file lock, so
// other users of the mutex may have to wait as long.
bool CTelloxSTManager::Forget(const std::set<std::string>& ids) {
    const std::lock_guard lock(m_mutex);
    m_delivered.insert(ids.begin(), ids.end());
    if (m_delivered.empty() || m_archive.DeleteActivityFromFile(m_delivered)) m_delivered.clear();
    return m_delivered.empty();
}

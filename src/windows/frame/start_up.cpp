/*
 * Holds the separate steps around the start of the program: making a queue from the command line,
 * giving settings their first values, clearing old temporary files, reporting interrupted sends
 * and loading the people. The functions share no state here and work through the settings, the
 * registry and the file system. Problems are told on the error stream, shown as notices or passed
 * over, depending on the step.
 */
#include "windows/frame/start_up.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "core/path_map.h"
#include "core/settings.h"
#include "core/shipped_files.h"
#include "core/strings.h"
#include "core/utilities.h"
#include "dispatch/dispatch_info.h"
#include "dispatch/send_note.h"
#include "platform/files.h"
#include "platform/identity.h"
#include "platform/notice.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "queues/queue_library.h"
#include "records/job_records.h"
#include "windows/frame/command_line.h"
#include "workorders/people.h"

int CreateQueueFromCommandLine(const CommandLine& line) {
    LoadPathMap();
    // Makes a relative path absolute from the current folder and folds "." and ".." parts. An
    // empty path stays empty instead of turning into the current folder.
    const auto full = [](const std::string& path) {
        std::error_code error;
        return path.empty() ? path : std::filesystem::absolute(ToNativePath(path), error).lexically_normal().string();
    };
    CQueueInfo queue;
    queue.SetQueueName(line.queueName);
    queue.SetQueuePath(full(line.queuePath));
    queue.options.instantMonitoring = true;
    queue.options.accounting = false;
    queue.options.destinationKind = kDispatchToFile;
    queue.options.outputFolder = full(line.queueValue);
    queue.options.fileType = kFileTiff;
    queue.options.resolution = 600;
    queue.options.deleteJob = true;
    if (CreateQueue(queue)) return EXIT_SUCCESS;
    std::fprintf(stderr, "%s\n", GetLastQueueError().c_str());
    return EXIT_FAILURE;
}

void WriteFirstSettings() {
    RememberProgramFolder();
    CRegistryKey key;
    if (!key.SetKey(LoadProgramString(kSettingsKeyPath), true)) return;
    const std::pair<int, std::string> texts[] = {
        {kSettingDefaultPenPath, GetFilePart(ShippedPenSet(), FilePart::Folder)},
        {kSettingDefaultPenFile, ShippedPenSet()},
        {kSettingSheetOptions, "111111"}};
    for (const auto& [id, text] : texts)
        if (const std::string name = GetSettingName(id); key.GetValueType(name) == kRegNone) {
            // Only a missing value gets the default. A present one goes through FindShippedFile
            // and is rewritten only when that gives a different path.
            key.WriteString(name, text);
        } else if (const std::string stored = key.ReadString(name, ""), now = FindShippedFile(stored); now != stored) {
            key.WriteString(name, now);
        }
    if (const std::string name = GetSettingName(kSettingAntialiasing); key.GetValueType(name) == kRegNone)
        key.WriteInt(name, 1);
}

void CleanTemporaryFiles() {
    namespace fs = std::filesystem;
    CDispatchInfo::RemoveLeftWork(CSettingsManager().GetTempPath());
    constexpr char kLeftOvers[] = "*.tif;WorkOrder_*;dispatch*;shell_list_*;*.pjt";
    const auto oldest = fs::file_time_type::clock::now() - std::chrono::days(7);
    std::error_code error;
    // The error code keeps the loop from throwing: a folder that can't be read, or an error on the
    // way, simply ends the cleaning.
    for (fs::directory_iterator entry(PrivateTempFolder(), error), end; !error && entry != end;
         entry.increment(error)) {
        // An entry goes only if its name matches, it isn't the last sent job or a link, and it was
        // last written over seven days ago: eight days goes, six stays. The check of failed is
        // needed because an unreadable time comes back as the earliest possible one and would pass
        // for old.
        const std::string name = entry->path().filename().string();
        std::error_code failed;
        if (!MatchesPattern(name, kLeftOvers) || name == kLastSentJob || entry->is_symlink(failed) ||
            entry->last_write_time(failed) > oldest || failed)
            continue;
        if (entry->is_directory(failed))
            DeleteFolder(entry->path().string());
        else
            fs::remove(entry->path(), failed);
    }
}

void TellUnfinishedSends() {
    const auto jobs = TakeUnfinishedSends();
    if (!jobs) return Notice(jobs.Failure().text);
    for (const std::string& job : jobs.Value()) Notice(job + " Nothing is sent again by itself.");
}

void LoadPeople(CUserData& users, CContactsData& contacts) {
    users.LoadUsers();
    contacts.LoadContacts();
    _tagUserInfo user;
    user.UserName = user.LoginId = GetCurrentUserName();
    user.CompanyName = "Default";
    if (user.UserName.empty()) return;
    // A failed lookup is not taken for an unknown user, so nobody is added on its account.
    const Result<bool> known = users.HasUser(user.UserName);
    Notice(known);
    if (known && !known.Value()) users.AddUser(user);
}

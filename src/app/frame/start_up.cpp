#include "app/frame/start_up.h"

#include <filesystem>

#include "app/core/settings.h"
#include "app/core/strings.h"
#include "app/core/utilities.h"
#include "platform/files.h"
#include "platform/paths.h"

void WriteFirstSettings() {
    CRegistryKey key;
    if (!key.SetKey(LoadProgramString(kSettingsKeyPath), true)) return;
    const std::string pens = ProgramFolder() + "pensets/";
    const std::pair<int, std::string> texts[] = {
        {kSettingDefaultPenPath, pens}, {kSettingDefaultPenFile, pens + "default.ppn"}, {kSettingSheetOptions, "111111"}};
    for (const auto& [id, text] : texts)
        if (const std::string name = GetSettingName(id); key.GetValueType(name) == kRegNone) key.WriteString(name, text);
    if (const std::string name = GetSettingName(kSettingAntialiasing); key.GetValueType(name) == kRegNone)
        key.WriteInt(name, 1);
}

void CleanTemporaryFiles() {
    namespace fs = std::filesystem;
    constexpr char kLeftOvers[] = "*.tif;WorkOrder_*;*.pjt";
    const auto oldest = fs::file_time_type::clock::now() - std::chrono::days(7);
    std::error_code error;
    for (fs::directory_iterator entry(PrivateTempFolder(), error), end; !error && entry != end; entry.increment(error)) {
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

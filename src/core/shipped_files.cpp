/*
 * Keeps paths into the program's pen set folder usable after the program has moved. The present
 * program folder is noted with the value 1 under the ProgramFolders key, and a lookup carries a
 * lost path over to the present folder only if its old folder was noted there.
 */
#include "core/shipped_files.h"

#include "core/settings.h"
#include "core/strings.h"
#include "platform/files.h"
#include "platform/notice.h"
#include "platform/paths.h"

namespace {
constexpr char kShippedFolder[] = "pensets/";

std::string FoldersKey() { return LoadProgramString(kSettingsKeyPath) + "\\ProgramFolders"; }
}  // namespace

void RememberProgramFolder() {
    CRegistryKey key;
    const std::string folder = ProgramFolder();
    if (!key.SetKey(FoldersKey(), true) || (key.ReadInt(folder, 0) == 0 && !key.WriteInt(folder, 1)))
        Notice("The folder of the program can't be kept in the settings. After it was moved, jobs miss their pen set.");
}

std::string ShippedPenSet() { return ProgramFolder() + kShippedFolder + "default.ppn"; }

std::string FindShippedFile(const std::string& path) {
    // The last occurrence counts, so a program folder that itself contains "pensets/" is still
    // split before the file's own part.
    const size_t name = path.rfind(kShippedFolder);
    if (name == std::string::npos || FileExists(path)) return path;
    const std::string now = ProgramFolder() + path.substr(name);
    CRegistryKey key;
    const bool former = key.SetKey(FoldersKey(), false) && key.ReadInt(path.substr(0, name), 0) != 0;
    return former && FileExists(now) ? now : path;
}

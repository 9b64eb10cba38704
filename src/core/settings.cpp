#include "core/settings.h"

#include "core/strings.h"
#include "platform/paths.h"
#include "platform/secrets.h"

namespace {

constexpr char kHistoryPath[] = "Software\\Dravik\\Dravik\\HistoryCombo";
constexpr char kDefaultQueuesName[] = "HistoryPrintQueue";

bool OpenKey(CRegistryKey& key, RegistryRoot root, bool create) {
    return key.SetRootKey(root) && key.SetKey(LoadProgramString(kSettingsKeyPath), create);
}

// One reader and one writer for each kind of setting.

std::string ReadText(RegistryRoot root, int id) { return CRegistryManager(root).GetString(id); }
int ReadNumber(RegistryRoot root, int id) { return CRegistryManager(root).GetInt(id); }
bool ReadFlag(RegistryRoot root, int id) { return CRegistryManager(root).GetInt(id) != 0; }
/// Empty when the sealed value can't be opened here: it has to be entered again.
std::string ReadSecret(RegistryRoot root, int id) {
    const std::string stored = ReadText(root, id);
    if (!IsSealed(stored)) return stored;
    auto clear = OpenSecret(stored);
    return clear ? clear.Value() : std::string();
}

bool WriteText(RegistryRoot root, int id, const std::string& text) {
    return CRegistryManager(root).SetString(id, text, true);
}
bool WriteNumber(RegistryRoot root, int id, int value) { return CRegistryManager(root).SetInt(id, value, true); }
bool WriteFlag(RegistryRoot root, int id, bool value) { return WriteNumber(root, id, value ? 1 : 0); }
bool WriteSecret(RegistryRoot root, int id, const std::string& clear) {
    auto sealed = SealSecret(clear);
    return sealed && WriteText(root, id, sealed.Value());
}

}  // namespace

std::string GetSettingName(int id) {
    struct Names { const char* name; const char* stored = nullptr; };
    const auto choose = [](Names names) { return names.stored ? names.stored : names.name; };
    switch (id) {
#define DRAVIK_NAME(name, id, root, kind, access, ...) \
    case id: return choose({#name __VA_OPT__(,) __VA_ARGS__});
        DRAVIK_SETTINGS(DRAVIK_NAME)
#undef DRAVIK_NAME
        default: return {};
    }
}

std::string CRegistryManager::GetString(int settingId) const {
    CRegistryKey key;
    return OpenKey(key, m_root, false) ? key.ReadString(GetSettingName(settingId), "") : std::string();
}

int CRegistryManager::GetInt(int settingId) const {
    CRegistryKey key;
    const int missing = settingId == kSettingEnableJobLogging;  // sites rely on the log
    return OpenKey(key, m_root, false) ? key.ReadInt(GetSettingName(settingId), missing) : missing;
}

bool CRegistryManager::SetString(int settingId, const std::string& text, bool createKey) const {
    CRegistryKey key;
    return OpenKey(key, m_root, createKey) && key.WriteString(GetSettingName(settingId), text);
}

bool CRegistryManager::SetInt(int settingId, int value, bool createKey) const {
    CRegistryKey key;
    return OpenKey(key, m_root, createKey) && key.WriteInt(GetSettingName(settingId), value);
}

#define DRAVIK_DEFINE_Get(name, id, root, kind) \
    DRAVIK_TYPE_##kind CSettingsManager::Get##name() const { return Read##kind(RegistryRoot::root, id); }
#define DRAVIK_DEFINE_GetSet(name, id, root, kind)                                \
    DRAVIK_DEFINE_Get(name, id, root, kind)                                       \
    bool CSettingsManager::Set##name(DRAVIK_ARGUMENT_##kind value) const {        \
        return Write##kind(RegistryRoot::root, id, value);                        \
    }
#define DRAVIK_DEFINE_ById(name, id, root, kind)
#define DRAVIK_DEFINE_Own(name, id, root, kind)
#define DRAVIK_DEFINE(name, id, root, kind, access, ...) DRAVIK_DEFINE_##access(name, id, root, kind)
DRAVIK_SETTINGS(DRAVIK_DEFINE)

std::string CSettingsManager::GetDatabase() const {
    return "Provider=Microsoft.Jet.OLEDB.4.0;Data Source=" + ReadText(RegistryRoot::LocalMachine, kSettingDatabase) +
           ";";
}

std::string CSettingsManager::GetTempPath() const {
    std::string path = ReadText(RegistryRoot::CurrentUser, kSettingTempPath);
    if (path.empty()) path = PrivateTempFolder();
    if (!path.empty()) AddBackslash(path);
    return path;
}

std::string CSettingsManager::GetStringById(int settingId) const {
    return ReadText(RegistryRoot::CurrentUser, settingId);
}

bool CSettingsManager::SetStringById(int settingId, const std::string& text) const {
    return WriteText(RegistryRoot::CurrentUser, settingId, text);
}

std::string CSettingsManager::GetHistory(const std::string& name) const {
    CRegistryKey key;
    return key.SetKey(kHistoryPath, false) ? key.ReadString(name, "") : std::string();
}

bool CSettingsManager::SetHistory(const std::string& name, const std::string& entries) const {
    CRegistryKey key;
    return key.SetKey(kHistoryPath, true) && key.WriteString(name, entries);
}

std::string CSettingsManager::GetDefaultQueueList() const { return GetHistory(kDefaultQueuesName); }
bool CSettingsManager::SetDefaultQueueList(const std::string& queues) const {
    return SetHistory(kDefaultQueuesName, queues);
}

#include "core/path_map.h"

#include "core/settings.h"
#include "core/strings.h"
#include "platform/paths.h"

void LoadPathMap() {
    PathMap map;
    CRegistryKey key;
    key.SetRootKey(RegistryRoot::LocalMachine);
    if (key.SetKey(LoadProgramString(kSettingsKeyPath) + "\\PathMap", false)) {
        std::string prefix;
        for (int i = 0; key.EnumValue(i, prefix) == 1; ++i) map.emplace_back(prefix, key.ReadString(prefix, ""));
    }
    SetPathMap(std::move(map));
}

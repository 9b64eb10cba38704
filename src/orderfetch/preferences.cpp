#include "orderfetch/preferences.h"

#include "platform/registry.h"

namespace {
constexpr char kKey[] = "Software\\Norvex\\BrenlowDnld\\Preferences";
constexpr size_t kLongestText = 259;
}  // namespace

std::optional<std::string> CRegPrefs::Read(const std::string& name) {
    for (const RegistryRoot root : {RegistryRoot::CurrentUser, RegistryRoot::LocalMachine}) {
        CRegistryKey key;
        key.SetRootKey(root);
        if (!key.SetKey(kKey, false) || key.GetValueType(name) != kRegString) continue;
        if (const std::string text = key.ReadString(name, {}); text.size() <= kLongestText) return text;
    }
    return std::nullopt;
}

bool CRegPrefs::ReadFlag(const std::string& name, bool missing) {
    const auto text = Read(name);
    if (!text) return missing;
    const std::string number = text->substr(0, text->find_first_not_of("-0123456789"));
    return number.find_first_of("123456789") != number.npos;
}

bool CRegPrefs::Write(const std::string& name, const std::string& text) {
    CRegistryKey key;
    return key.SetKey(kKey, true) && key.WriteString(name, text);
}

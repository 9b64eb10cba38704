/*
 * Keeps a list of paths in memory and mirrors it to numbered values of one registry key, where
 * value 0 is the newest.
 */
#include "windows/frame/recent_files.h"

#include <algorithm>

#include "platform/registry.h"
#include "platform/text.h"

namespace {
constexpr int kLoaded = 10;
// One more than Load reads: Save can write values 0 to 10, but 10 is not read back.
constexpr size_t kKept = 11;
}  // namespace

CMRUList::CMRUList(const std::string& name) : m_keyPath("Software\\Dravik\\Dravik\\MRUList\\" + name) {}

void CMRUList::Load() {
    m_entries.clear();
    CRegistryKey key;
    if (!key.SetKey(m_keyPath, false)) return;
    for (int i = 0; i < std::min(key.GetValueCount(), kLoaded); ++i)
        if (std::string path = key.ReadString(std::to_string(i), ""); !path.empty())
            m_entries.push_back(std::move(path));
}

void CMRUList::Add(const std::string& path) {
    const auto same = [&](const std::string& entry) { return SameNoCase(entry, path); };
    if (path.empty() || std::ranges::any_of(m_entries, same)) return;
    // Makes room first, so a full list of 11 stays at 11.
    if (m_entries.size() >= kKept) m_entries.pop_back();
    m_entries.insert(m_entries.begin(), path);
    Save();
}

void CMRUList::Save() const {
    CRegistryKey key;
    if (!key.SetKey(m_keyPath, true)) return;
    for (size_t i = 0; i < m_entries.size(); ++i) key.WriteString(std::to_string(i), m_entries[i]);
    // Removes values left by a longer list: with three entries, 3 to 10 go.
    for (size_t i = m_entries.size(); i < kKept; ++i)
        if (key.GetValueType(std::to_string(i)) != kRegNone) key.DeleteValue(std::to_string(i));
}

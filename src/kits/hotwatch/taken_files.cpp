#include "kits/hotwatch/taken_files.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <cerrno>
#include <cstring>

#include "kits/hotwatch/folder_facts.h"
#include "platform/descriptor.h"
#include "platform/files.h"
#include "platform/log_file.h"
#include "platform/paths.h"

// The file is a chain of entries: '+' or '-', the name, and a zero byte, since names can hold anything else. It only
// grows, and is written anew when most of it is history.

namespace {
constexpr int kLockWait = 10000;
constexpr uint64_t kSmall = 64 << 10;
}  // namespace

bool TakenFiles::Exists() const { return FileExists(m_file); }

void TakenFiles::Load() {
    struct stat facts;
    if (stat(m_file.c_str(), &facts) != 0) return;  // the folder may be away: what was known holds
    const auto size = static_cast<uint64_t>(facts.st_size);
    if (size == m_loadedSize && facts.st_ino == m_loadedNode) return;
    const auto bytes = ReadWholeFile(m_file);
    if (!bytes) return;
    m_names.clear();
    const std::string& text = bytes.Value();
    size_t start = 0;
    // An entry without its end was cut off by a failure of the machine.
    for (size_t end; (end = text.find('\0', start)) != text.npos; start = end + 1) {
        if (end == start) continue;
        std::string name = text.substr(start + 1, end - start - 1);
        if (text[start] == '+')
            m_names.insert(std::move(name));
        else
            m_names.erase(name);
    }
    m_loadedSize = text.size();
    m_loadedNode = facts.st_ino;
}

Status TakenFiles::Change(char sign, const std::vector<std::string>& names) {
    uint64_t current = 0;
    if (m_loadedSize > kSmall)
        for (const std::string& name : m_names) current += name.size() + 2;
    if (m_loadedSize > kSmall && m_loadedSize > 4 * current) {
        std::string text;
        for (const std::string& name : m_names) text.append("+").append(name).push_back('\0');
        const Status saved = SaveWholeFile(m_file, text);
        if (!saved) return saved;
    }
    const Descriptor file(open(m_file.c_str(), O_RDWR | O_CREAT | O_APPEND | O_CLOEXEC, 0666));
    const auto failed = [&] { return Error{m_file + ": " + std::strerror(errno)}; };
    struct stat facts;
    if (file.Get() < 0 || fstat(file.Get(), &facts) != 0) return failed();
    if (facts.st_size == 0) ShareLikeFolder(file.Get(), GetFilePart(m_file, FilePart::Folder));
    std::string text;
    char last = 0;
    if (facts.st_size > 0 && pread(file.Get(), &last, 1, facts.st_size - 1) == 1 && last != 0) text.push_back('\0');
    for (const std::string& name : names) text.append(1, sign).append(name).push_back('\0');
    const ssize_t written = write(file.Get(), text.data(), text.size());
    if (written != static_cast<ssize_t>(text.size()) || fdatasync(file.Get()) != 0) return failed();
    return {};
}

bool TakenFiles::Contains(const std::string& name) {
    Load();
    return m_names.contains(name);
}

bool TakenFiles::Take(const std::string& name) {
    const FileLock lock(m_file, kLockWait);
    Load();
    if (m_names.contains(name)) return false;
    const Status written = Change('+', {name});
    m_names.insert(name);
    if (!written) TraceLog("%s", written.Failure().text.c_str());
    return true;
}

Status TakenFiles::TakeAll(const std::vector<std::string>& names) {
    const FileLock lock(m_file, kLockWait);
    Load();
    std::vector<std::string> fresh;
    for (const std::string& name : names)
        if (m_names.insert(name).second) fresh.push_back(name);
    return Change('+', fresh);
}

void TakenFiles::Forget(const std::string& name) {
    const FileLock lock(m_file, kLockWait);
    Load();
    if (m_names.erase(name) == 0) return;
    if (const Status written = Change('-', {name}); !written) TraceLog("%s", written.Failure().text.c_str());
}

Status TakenFiles::ForgetMissing(const std::string& folder) {
    const FileLock lock(m_file, kLockWait);
    Load();
    std::vector<std::string> missing;
    for (const std::string& name : m_names)
        if (!FileExists(JoinPath({folder, name}))) missing.push_back(name);
    // A share that went away meanwhile holds nothing at all.
    if (missing.empty() || !Exists()) return {};
    for (const std::string& name : missing) m_names.erase(name);
    return Change('-', missing);
}

std::set<std::string> TakenFiles::Names() {
    Load();
    return m_names;
}

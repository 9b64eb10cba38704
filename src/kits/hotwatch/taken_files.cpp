#include "kits/hotwatch/taken_files.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <utility>

#include "kits/hotwatch/folder_facts.h"
#include "platform/descriptor.h"
#include "platform/files.h"
#include "platform/identity.h"
#include "platform/paths.h"

// The file is a chain of entries, each ended by a zero byte since names can hold anything else: '+' and the name of a
// file that was taken, '-' and the name of one that is forgotten. '=' and a note stand before the '+' that they belong
// to. It only grows, and is written anew when most of it is history.

namespace {

constexpr int kLockWait = 10000;
constexpr uint64_t kSmall = 64 << 10;
constexpr uint64_t kHead = 40;

std::string Entry(const std::string& name, const std::optional<std::string>& note) {
    std::string text;
    if (note && !note->empty()) text.append("=").append(*note).push_back('\0');
    text.append(note ? "+" : "-").append(name).push_back('\0');
    return text;
}

}  // namespace

bool TakenFiles::Exists() const { return FileExists(m_file); }

void TakenFiles::Take(const std::string& bytes) {
    std::string note;
    uint64_t whole = 0;
    size_t start = 0;
    for (size_t end; (end = bytes.find('\0', start)) != bytes.npos; start = end + 1) {
        if (end == start) continue;
        std::string text = bytes.substr(start + 1, end - start - 1);
        if (bytes[start] == '=') {
            note = std::move(text);
            continue;
        }
        if (bytes[start] == '+') m_notes[std::move(text)] = std::exchange(note, {});
        else m_notes.erase(text);
        whole = end + 1;
    }
    m_end += whole;
}

const TakenFiles::Notes& TakenFiles::Read() {
    const Descriptor file(open(m_file.c_str(), O_RDONLY | O_CLOEXEC));
    struct stat facts;
    if (file.Get() < 0 || fstat(file.Get(), &facts) != 0) return m_notes;
    const auto size = static_cast<uint64_t>(facts.st_size);
    std::string head(m_head.size(), '\0');
    const ssize_t known = pread(file.Get(), head.data(), head.size(), 0);
    if (known < 0) return m_notes;  // its share has just gone
    if (size < m_end || known != static_cast<ssize_t>(head.size()) || head != m_head) {
        m_notes.clear();
        m_head.clear();
        m_end = 0;
    }
    std::string bytes(size - m_end, '\0');
    if (bytes.empty()) return m_notes;
    const ssize_t count = pread(file.Get(), bytes.data(), bytes.size(), static_cast<off_t>(m_end));
    bytes.resize(static_cast<size_t>(std::max<ssize_t>(count, 0)));
    const bool isStart = m_end == 0;
    Take(bytes);
    if (isStart) m_head = bytes.substr(0, std::min<uint64_t>(m_end, kHead));
    return m_notes;
}

Status TakenFiles::Append(const Changes& changes) {
    const auto failed = [&] { return Error{m_file + ": " + std::strerror(errno)}; };
    std::string text;
    for (const auto& [name, note] : changes) text += Entry(name, note);
    const Descriptor file(open(m_file.c_str(), O_RDWR | O_CREAT | O_APPEND | O_CLOEXEC, 0666));
    struct stat facts;
    if (file.Get() < 0 || fstat(file.Get(), &facts) != 0) return failed();
    if (facts.st_size == 0) {
        ShareLikeFolder(file.Get(), GetFilePart(m_file, FilePart::Folder));
        text.insert(0, Entry(NewUuid(), std::nullopt));  // tells it from one that was deleted
    }
    const auto end = static_cast<off_t>(m_end);
    // What was cut off by a failure of the machine must not become part of the next entry.
    if (facts.st_size > end && ftruncate(file.Get(), end) != 0) return failed();
    const ssize_t written = write(file.Get(), text.data(), text.size());
    if (written == static_cast<ssize_t>(text.size()) && fdatasync(file.Get()) == 0) return {};
    if (written >= 0 && written < static_cast<ssize_t>(text.size())) errno = ENOSPC;
    const Error reason = failed();
    if (ftruncate(file.Get(), end) != 0) return Error{reason.text + " It can't be taken back."};
    return reason;
}

Status TakenFiles::Change(const std::function<Changes(const Notes&)>& decide) {
    const FileLock lock(m_file, kLockWait);
    if (!lock) return Error{m_file + ": can't be locked" + (lock.Holder().empty() ? "." : " for " + lock.Holder())};
    const Changes changes = decide(Read());
    if (changes.empty()) return {};
    if (const Status done = Append(changes); !done) return done;
    Read();

    uint64_t current = 0;
    if (m_end > kSmall)
        for (const auto& [name, note] : m_notes) current += name.size() + note.size() + 3;
    if (m_end <= kSmall || m_end <= 4 * current) return {};
    std::string text = Entry(NewUuid(), std::nullopt);  // tells it from the one before
    for (const auto& [name, note] : m_notes) text += Entry(name, note);
    // The long file says the same.
    if (SaveWholeFile(m_file, text)) Read();
    return {};
}

Status TakenFiles::Change(const Changes& changes) {
    return Change([&](const Notes&) { return changes; });
}

#include "windows/monitor/send_journal.h"

#include <filesystem>

#include "kits/hotwatch/taken_files.h"
#include "platform/files.h"
#include "platform/identity.h"
#include "platform/log_file.h"
#include "platform/paths.h"

namespace fs = std::filesystem;

namespace {

constexpr char kBegun[] = "*";  // before the path; paths begin with a separator
constexpr char kExtension[] = ".jobs";
constexpr char kAlive[] = ".alive";  // locked as long as the journal is in use

std::string JournalFolder() {
    return MadeFolder(JoinPath({DataFolder(), "sending"}));
}

}  // namespace

SendJournal::SendJournal(const std::string& queueFolder) {
    const std::string folder = JournalFolder();
    m_file = JoinPath({folder, RandomName(16) + kExtension});
    m_lock = std::make_unique<FileLock>(m_file + kAlive, 0);
    m_jobs = std::make_unique<TakenFiles>(m_file);

    struct Left {
        fs::path file;
        std::unique_ptr<FileLock> lock;
    };
    std::vector<Left> left;
    std::vector<std::string> adopted;
    std::error_code failed;
    for (fs::directory_iterator at(folder, failed), end; !failed && at != end; at.increment(failed)) {
        const fs::path& file = at->path();
        if (file.extension() != kExtension || file == m_file) continue;
        auto lock = std::make_unique<FileLock>(file.string() + kAlive, 0);
        const bool hasEnded = static_cast<bool>(*lock);
        const std::set<std::string> entries = TakenFiles(file).Names();
        bool isOfThisQueue = false;
        for (const std::string& path : entries) {
            if (!path.starts_with(queueFolder + "/")) continue;
            isOfThisQueue = true;
            if (!hasEnded) {
                m_elsewhere.insert(path);
            } else if (FileExists(path)) {
                const bool begun = entries.contains(kBegun + path);
                (begun ? m_interrupted : m_waiting).push_back(path);
                adopted.push_back(path);
                if (begun) adopted.push_back(kBegun + path);
            }
        }
        if (hasEnded && (isOfThisQueue || entries.empty())) left.push_back({file, std::move(lock)});
    }
    const Status kept = adopted.empty() ? Status() : m_jobs->TakeAll(adopted);
    if (!kept) TraceLog("%s", kept.Failure().text.c_str());
    if (!kept) return;
    for (const Left& journal : left) fs::remove(journal.file, failed);
}

SendJournal::~SendJournal() {
    std::error_code failed;
    if (m_jobs->Names().empty()) fs::remove(m_file, failed);
}

void SendJournal::Posted(const std::string& path) {
    const std::lock_guard lock(m_mutex);
    m_jobs->Take(path);
}

bool SendJournal::Has(const std::string& path) {
    const std::lock_guard lock(m_mutex);
    return m_jobs->Contains(path);
}

void SendJournal::Begun(const std::string& path) {
    const std::lock_guard lock(m_mutex);
    m_jobs->Take(kBegun + path);
}

void SendJournal::Ended(const std::string& path) {
    const std::lock_guard lock(m_mutex);
    m_jobs->Forget(path);  // first: a path that has begun counts only beside this entry
    m_jobs->Forget(kBegun + path);
}

#include "queues/queue_library.h"

#include <algorithm>
#include <atomic>
#include <filesystem>
#include <map>
#include <memory>
#include <mutex>

#include "kits/hotwatch/folder_watcher.h"
#include "kits/hotwatch/monitor_lock.h"
#include "kits/hotwatch/taken_files.h"
#include "platform/files.h"
#include "platform/log_file.h"
#include "platform/notice.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "queues/arrivals.h"
#include "queues/job_file_kinds.h"
#include "queues/queue_file.h"
#include "queues/queue_journal.h"
#include "queues/shared_folder.h"

namespace fs = std::filesystem;

namespace {

std::string InFolder(const std::string& queueFolder, const char* extension) {
    const fs::path folder(queueFolder);
    return (folder / folder.filename()).string() + extension;
}
std::string MonitorFile(const std::string& queueFolder) { return InFolder(queueFolder, ".monitor"); }

bool HasExtension(const std::string& name, const std::vector<std::string>& extensions) {
    const std::string own = fs::path(name).extension().string();
    return std::ranges::any_of(extensions, [&](const std::string& extension) { return SameNoCase(own, extension); });
}

/// The queue's memory is always there while its folder is, and without the files that went while nobody watched. Lists
/// and options files that are older than it are no arrivals: they don't tell whether they were printed.
Status MakeMemory(const std::string& folder) {
    TakenFiles taken(QueueJournal::FileOf(folder));
    if (taken.Exists())
        return taken.Change([&](const TakenFiles::Notes& notes) {
            TakenFiles::Changes gone;
            for (const auto& [name, note] : notes)
                // Of a folder that may not be read here nobody can tell.
                if (std::error_code unknown;
                    fs::status(JoinPath({folder, name}), unknown).type() == fs::file_type::not_found)
                    gone[name] = std::nullopt;
            // A share that went away meanwhile holds nothing at all.
            return taken.Exists() ? gone : TakenFiles::Changes();
        });
    TakenFiles::Changes old{{".", std::nullopt}};
    const auto look = [&](const fs::path& where, const auto& enter) {
        std::error_code failed;
        for (fs::directory_iterator at(where, failed), end; !failed && at != end; at.increment(failed)) {
            std::error_code unknown;
            if (at->is_directory(unknown) && !at->is_symlink(unknown)) enter(at->path());
            else if (KindOfJobFile(at->path()).form == JobForm::List)
                old[at->path().lexically_relative(folder).string()] = "";
        }
    };
    look(folder, [&](const fs::path& path) { look(path, [](const fs::path&) {}); });
    return taken.Change(old);
}

std::string NameOf(const MonitorName& name) { return name.user + " on " + name.station; }

/// The watch over one queue: hands on what its folder reports as long as nobody else took the queue over.
class QueueWatch : public WatchListener {
public:
    QueueWatch(std::string folder, IQueueMonitorCallBack& callback)
        : m_folder(std::move(folder)),
          m_callback(callback),
          m_taken(QueueJournal::FileOf(m_folder)),
          m_arrivals(m_folder) {}

    Status Start(const _tagQueueMonitorInfo& info) {
        const auto lost = [this](const MonitorName& by) {
            m_lost = true;
            m_callback.OnQueueLost(m_folder, "The queue is now monitored by " + NameOf(by));
        };
        auto lock = MonitorLock::Acquire(MonitorFile(m_folder), {info.userName, info.computerName}, info.force, lost);
        if (!lock) return lock.Failure();
        m_lock = std::move(lock.Value());
        if (const Status made = MakeMemory(m_folder); !made) return made;
        if (info.onLocked)
            if (const Status ready = info.onLocked(); !ready) return ready;

        const QueueOptions& options = info.queue->options;
        const bool own = options.instantMonitoring || options.pollSeconds != QueueOptions().pollSeconds;
        const std::string printerFile = GetFilePart(QueuePrinterFile(*info.queue), FilePart::Name);
        WatchSettings settings;
        settings.folder = m_folder;
        settings.anchor = GetFilePart(QueueJournal::FileOf(m_folder), FilePart::Name);
        settings.wanted = [extensions = info.extensions, printerFile](const std::string& name) {
            return HasExtension(name, extensions) && name != printerFile;
        };
        settings.whole = [this](const std::string& path) { return m_arrivals.IsWhole(path); };
        // A ticket without a note is part of another job, which may be on its way out.
        settings.again = [this](const std::string& name) {
            const JobFileKind& kind = KindOfJobFile(name);
            return kind.MayComeAgain() && (!kind.HoldsStatus() || m_taken.Read().contains(name));
        };
        settings.instant = own ? options.instantMonitoring : info.instantMonitoring;
        settings.interval = std::chrono::seconds(std::max(own ? options.pollSeconds : info.pollSeconds, 1));
        m_watcher = std::make_unique<FolderWatcher>(std::move(settings), *this);
        return {};
    }

    bool IsKnown(const std::string& name) override {
        return !m_gone.contains(name) && QueueJournal::IsTaken(m_taken, m_folder, name);
    }
    void Arrived(const std::string& name) override {
        if (m_lost) return;
        ForgetGone();
        if (KindOfJobFile(name).form == JobForm::Ticket) m_callback.OnNewJObArraived(m_folder, name);
        else if (!BelongsToJob(JoinPath({m_folder, name}))) m_callback.OnFileArraived(m_folder, name);
    }
    void Deleted(const std::string& name) override {
        if (m_lost) return;
        m_gone[name] = std::nullopt;
        m_callback.OnFileDeleted(m_folder, name);
    }
    void Waits(const std::string& name, const std::string& reason) override {
        if (!m_lost && !BelongsToJob(JoinPath({m_folder, name}))) m_callback.OnFileWaits(m_folder, name, reason);
    }
    void Trouble(const std::string& text) override { m_callback.OnError(m_folder, text); }
    void Recovered() override { m_callback.OnRecovered(m_folder); }

private:
    /// The next file of that name is another. What isn't written here is forgotten at the next start.
    void ForgetGone() {
        if (m_gone.empty()) return;
        Notice(m_taken.Change([&](const TakenFiles::Notes& notes) {
            std::erase_if(m_gone, [&](const auto& gone) { return !notes.contains(gone.first); });
            return m_gone;
        }));
        m_gone.clear();
    }

    const std::string m_folder;
    IQueueMonitorCallBack& m_callback;
    TakenFiles m_taken;  // of the watcher's thread, and so is the next one
    TakenFiles::Changes m_gone;
    Arrivals m_arrivals;
    std::atomic<bool> m_lost = false;
    std::unique_ptr<MonitorLock> m_lock;
    std::unique_ptr<FolderWatcher> m_watcher;  // ends first
};

/// The queues that this program watches, by folder.
std::mutex g_mutex;
std::map<std::string, std::unique_ptr<QueueWatch>> g_watches;
std::atomic<CLogFile*> g_log;
thread_local std::string t_error;

int Answer(const Status& status) {
    if (status) return 1;
    t_error = status.Failure().text;
    if (CLogFile* log = g_log) log->Trace("Queues: %s", t_error.c_str());
    return 0;
}

Status Create(CQueueInfo& queue) {
    const std::string& name = queue.GetQueuName();
    if (name.empty() || SafeComponent(name) != name || name.starts_with('.'))
        return Error{"\"" + name + "\" can't be the name of a queue."};
    queue.SetQueuePath(ToNativePath(queue.GetQueuePath()));
    if (!IsDirectory(queue.GetQueuePath())) return Error{queue.GetQueuePath() + ": there is no such folder."};
    const std::string folder = QueueFolder(queue);
    if (FileExists(QueueFile(queue))) return Error{QueueFile(queue) + ": this queue exists already."};
    if (!IsDirectory(folder))
        if (const Status made = MakeSharedFolder(folder); !made) return made;
    if (const Status written = WriteQueueFiles(queue); !written) return written;
    return MakeMemory(folder);
}

Status Monitor(const _tagQueueMonitorInfo& info) {
    if (!info.queue || !info.callback) return Error{"There is no queue to monitor."};
    const std::string folder = QueueFolder(*info.queue);
    if (!IsDirectory(folder)) return Error{folder + ": the queue's folder can't be found."};
    const std::lock_guard lock(g_mutex);
    if (g_watches.contains(folder)) return Error{folder + ": this program monitors the queue already."};
    auto watch = std::make_unique<QueueWatch>(folder, *info.callback);
    if (const Status started = watch->Start(info); !started) return started;
    g_watches[folder] = std::move(watch);
    return {};
}

}  // namespace

void SetQueueMonitorLogObject(CLogFile* log) { g_log = log; }
int CreateQueue(CQueueInfo& queue) { return Answer(Create(queue)); }
int ModifyQueue(CQueueInfo& queue) { return Answer(WriteQueueFiles(queue)); }
int MonitorQueue(const _tagQueueMonitorInfo& info) { return Answer(Monitor(info)); }

int GetQueueInfo(const std::string& queueFile, CQueueInfo& queue) {
    auto read = ReadQueueFiles(queueFile);
    if (!read) return Answer(read.Failure());
    queue = std::move(read.Value());
    return 1;
}

int StopMonitoringQueue(const std::string& queuePath, const std::string& queueName) {
    std::unique_ptr<QueueWatch> watch;
    const std::lock_guard lock(g_mutex);
    if (const auto found = g_watches.find(JoinPath({queuePath, queueName})); found != g_watches.end()) {
        watch = std::move(found->second);
        g_watches.erase(found);
    }
    return 1;
}

int DoesQueueIsMonitoringByAnyOne(const std::string& queueFile, std::string& text) {
    const std::string folder = fs::path(ToNativePath(queueFile)).parent_path().string();
    const auto holder = MonitorLock::FindHolder(MonitorFile(folder));
    if (holder) text = "The queue is already monitored by " + NameOf(*holder);
    return holder.has_value();
}

std::string GetLastQueueError() { return t_error; }

void CleanQueueLibray() {
    const std::lock_guard lock(g_mutex);
    g_watches.clear();
    g_log = nullptr;
}

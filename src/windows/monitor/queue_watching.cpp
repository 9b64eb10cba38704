#include <QLabel>
#include <QPointer>
#include <algorithm>
#include <chrono>
#include <filesystem>

#include <sys/stat.h>

#include "core/operator.h"
#include "core/strings.h"
#include "devices/device_manager.h"
#include "platform/identity.h"
#include "platform/log_file.h"
#include "platform/text.h"
#include "queues/queue_job_files.h"
#include "queues/queue_library.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/monitor/job_lists.h"
#include "windows/monitor/print_monitor_view.h"
#include "windows/monitor/queue_selection_dialog.h"
#include "windows/monitor/sending_strip.h"
#include "windows/sendto/queue_wizard.h"

namespace {

constexpr int kTextConnectFailed = 406, kBoxMilliseconds = 5000;
constexpr auto kBackupLife = std::chrono::hours(168);

std::string LibraryFailure() {
    const int code = errno;
    return Format(LoadResString(kTextConnectFailed).c_str(), GetLastQueueError().c_str(), code);
}

}  // namespace

void CPrintMonitorView::StartQueueMonitoring(const std::string& queueFile) {
    const std::vector<DevicePtr> devices = m_frame.Services().devices.GetDeviceList();
    const QPointer<CPrintMonitorView> self(this);
    CQueueInfo queue;
    DevicePtr device;
    bool force = true;
    if (!queueFile.empty()) {
        if (!GetQueueInfo(queueFile, queue)) return Tell(GetLastQueueError());
        device = FindQueuePrinter(queue, devices);
    } else {
        CQueueSelectionDlg dialog(queue, devices, this);
        if (dialog.exec() != QDialog::Accepted || !self) return;
        device = dialog.ChosenDevice();
        force = dialog.Force();
    }
    if (!StopQueueMonitoring()) DisconnectDevice();
    if (!VerifyQueuePassword(queue, this) || !self || m_watch) return;
    DisconnectDevice();  // one that was connected while the question stood

    const auto watch = std::make_shared<Watch>();
    watch->queue = queue;
    watch->handler = std::make_unique<CQueueHandler>(Messages());
    watch->reader = std::make_unique<CQueueJobReader>(QueueFile(queue), *m_queueJobs);
    watch->sending = QueueSending::Start(queue);
    watch->sending->events = MakeEvents();
    m_watch = watch;
    if (device) ConnectDevice(device);
    WatchQueueFolder(force);
    ShowTitles();
}

SendingEvents CPrintMonitorView::MakeEvents() {
    return {.step = [this](const std::string& path, const std::string& text) { m_strip->Step(path, text); },
            .finished = [this](const std::string& path, bool success, const std::string& text) {
                // With what is to be noticed although all went well, a success has further lines.
                if (!success || text.find('\n') != text.npos) Tell(path + ": " + text);
            },
            .filed = [this](const std::string& path, const EndedJob& job) {
                const int row = m_queueJobs->FindRow(path);
                if (row < 0) return;
                if (job.filed) return m_queueJobs->DeleteRow(row);
                if (auto content = ReadQueueJob(job.path)) m_queueJobs->SetRow(row, std::move(*content));
            },
            .back = [this](const std::string& path) {
                TakeQueueJob(path);  // that could not be noted while the folder was away
                Arrived(path, Arrival::Unsent);
            },
            .gone = [this](const std::string& path) { m_strip->Remove(path); }};
}

/// What has been unpacked is kept for a week.
void CPrintMonitorView::RemoveOldBackups() const {
    std::error_code failed;
    const auto now = std::chrono::system_clock::now();
    for (std::filesystem::directory_iterator at(QueueFolder(m_watch->queue), failed), end; !failed && at != end;
         at.increment(failed)) {
        struct stat facts;
        if (!SameNoCase(at->path().extension().string(), ".bak") || lstat(at->path().c_str(), &facts) != 0 ||
            !S_ISREG(facts.st_mode))
            continue;
        // The time of the last change of name or content: a package became a backup when it had been unpacked.
        const auto made = std::chrono::system_clock::from_time_t(facts.st_ctime);
        std::error_code kept;
        if (now - made > kBackupLife) std::filesystem::remove(at->path(), kept);
    }
}

void CPrintMonitorView::WatchQueueFolder(bool force) {
    const auto watch = m_watch;
    RemoveOldBackups();
    const SendJournal& journal = watch->sending->Journal();
    if (const size_t waiting = journal.Waiting().size(); waiting > 0)
        Tell(Format("Jobs that waited when the program ended and are sent now: %zu", waiting));
    for (const std::string& path : journal.Interrupted()) {
        Tell(
            path +
            ": the program ended while this job was being sent. Look what has been printed before you submit it again.");
        if (MarkInterrupted(path)) watch->sending->Forget(path);  // else it would count as waiting at the next start
    }
    watch->reader->Refresh();
    for (const std::string& path : journal.Waiting()) Arrived(path, Arrival::Unsent);
    std::vector<std::string> pending;
    watch->reader->CollectByStatus(pending, kJobPending);
    for (const std::string& path : pending)
        if (!journal.IsElsewhere(path) && !std::ranges::count(journal.Waiting(), path) &&
            !std::ranges::count(journal.Interrupted(), path))
            Arrived(path, Arrival::Waiting);
    m_queueJobs->SortItems(0, false);
    m_queueJobs->ShowRow(0);
    m_lastChecked->setText(QString::fromStdString(FormatTime(LocalTimeNow(), DateTimeFormat())));
    m_lastJob->clear();

    _tagQueueMonitorInfo request;
    request.userName = GetCurrentUserName();
    request.computerName = GetComputerNameString();
    request.queue = &watch->queue;
    request.force = force;
    request.callback = watch->handler.get();
    if (!MonitorQueue(request)) TimedMessageBox(kBoxOk | kBoxError, LibraryFailure(), "Dravik", kBoxMilliseconds);
}

bool CPrintMonitorView::StopQueueMonitoring() {
    if (!m_watch) return false;
    const auto watch = std::exchange(m_watch, nullptr);
    m_arrived.clear();  // they are taken up again at the next start
    if (!StopMonitoringQueue(watch->queue.GetQueuePath(), watch->queue.GetQueuName()))
        AskOperator(kBoxOk | kBoxError, LibraryFailure());
    watch->sending->events = {};
    m_strip->RemoveAll();
    if (const size_t open = watch->sending->Count(); open > 0)
        Tell(watch->queue.GetQueuName() + Format(": %zu jobs are still being sent.", open));
    DisconnectDevice();
    watch->reader->ClearList();
    watch->reader.reset();
    watch->handler.reset();
    ShowTitles();
    return true;
}

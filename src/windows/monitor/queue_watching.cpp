#include <QLabel>
#include <QPointer>
#include <algorithm>
#include <chrono>
#include <filesystem>

#include <sys/stat.h>

#include "core/operator.h"
#include "core/strings.h"
#include "devices/device_manager.h"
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
    watch->work = QueueWork::Make(queue);
    watch->sending = std::make_shared<QueueSending>(watch->work);
    watch->sending->events = MakeEvents();
    watch->mails = std::make_shared<NoticeMails>(Messages());
    watch->work->onFiled = [mails = watch->mails, queue](const std::string& path, bool success, const EndedJob& job) {
        if (queue.options.destinationKind == kDispatchToFile) mails->JobWritten(queue, path, job.noticeEmail, success);
    };
    m_watch = watch;
    if (device) ConnectDevice(device);
    if (!WatchQueueFolder(force)) StopQueueMonitoring();
    ShowTitles();
}

SendingEvents CPrintMonitorView::MakeEvents() {
    return {.step = [this](const std::string& path, const std::string& text) { m_strip->Step(path, text); },
            .finished =
                [this](const std::string& path, bool success, const std::string& text) {
                    // With what is to be noticed although all went well, a success has further lines.
                    if (!success || text.find('\n') != text.npos) Tell(path + ": " + text);
                },
            .gone = [this](const std::string& path) { m_strip->Remove(path); }};
}

/// What has been unpacked is kept for a week.
void CPrintMonitorView::RemoveOldBackups() const {
    if (!m_watch) return;
    std::error_code failed;
    const auto now = std::chrono::system_clock::now();
    for (std::filesystem::directory_iterator at(QueueFolder(m_watch->work->Queue()), failed), end; !failed && at != end;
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

/// False: another station has the queue, or its folder can't be written. Then nothing of it is printed here.
bool CPrintMonitorView::WatchQueueFolder(bool force) {
    RemoveOldBackups();
    m_lastJob->clear();
    if (const Status started = m_watch->work->Start(*this, *m_queueJobs, force); !started) {
        const int code = errno;
        TimedMessageBox(kBoxOk | kBoxError,
                        Format(LoadResString(kTextConnectFailed).c_str(), started.Failure().text.c_str(), code),
                        "Dravik", kBoxMilliseconds);
        return false;
    }
    m_queueJobs->SortItems(0, false);
    m_queueJobs->ShowRow(0);
    m_lastChecked->setText(QString::fromStdString(FormatTime(LocalTimeNow(), DateTimeFormat())));
    return true;
}

bool CPrintMonitorView::StopQueueMonitoring() {
    if (!m_watch) return false;
    const auto watch = std::exchange(m_watch, nullptr);
    watch->work->Stop();
    watch->sending->events = {};
    m_strip->RemoveAll();
    if (const size_t open = watch->sending->Count(); open > 0)
        Tell(watch->work->Queue().GetQueuName() + Format(": %zu jobs are still being sent.", open));
    DisconnectDevice();
    ShowTitles();
    return true;
}

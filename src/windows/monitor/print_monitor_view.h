#pragma once

#include <QTimer>
#include <QWidget>
#include <memory>
#include <span>

#include "queues/queue_work.h"
#include "windows/controls/documents.h"
#include "windows/monitor/device_connection.h"
#include "windows/monitor/notice_mails.h"
#include "windows/monitor/queue_sending.h"

class DevicePanel;
class IMainFrame;
class PrinterJobList;
class QLabel;
class QueueJobList;
class SendingStrip;
struct SendToChoice;

/// The print monitor: one connected printer with its rolls and jobs, and one hot-folder queue whose jobs it prints,
/// shows or holds, as the queue says. It shows the queue's work (QueueWork) and sends what that hands it.
class CPrintMonitorView : public QWidget, public IDocumentView, private IQueueStation {
    Q_OBJECT
public:
    /// The frame outlives the view.
    explicit CPrintMonitorView(IMainFrame& frame);
    ~CPrintMonitorView() override;

    // Queue: queue_watching.cpp
    /// Without a file the operator chooses.
    void StartQueueMonitoring(const std::string& queueFile);
    bool StopQueueMonitoring();

    // Device: device_side.cpp
    /// Without a printer the operator chooses.
    void ConnectDevice(DevicePtr device);
    bool DisconnectDevice();

    // ---- IDocumentView ----
    QWidget* Widget() override { return this; }
    WindowHandle Messages() const override { return m_receiver.Handle(); }
    std::string Path() const override { return m_watch ? QueueFile(m_watch->work->Queue()) : std::string(); }
    bool OnInitialUpdate() override;
    bool OnCommand(int command) override;
    std::optional<CommandState> GetCommandState(int command) const override;
    void OnActivateView(bool active) override;
    bool SaveModified() override { return true; }

private:
    /// What stands as long as a queue is monitored.
    struct Watch {
        std::shared_ptr<QueueWork> work;
        std::shared_ptr<QueueSending> sending;
        std::shared_ptr<NoticeMails> mails;
        bool waitsForPrinter = false;  // the operator named none: nobody is asked again until one is connected
    };

    // ---- IQueueStation: queue_processing.cpp ----
    void JobArrived(const std::string& path) override;
    bool WantsToPrint(const std::string& path) override;
    void Send(const std::string& path, SendCause cause) override;
    void Tell(const std::string& text) override;
    void QueueChanged(const CQueueInfo& before) override;
    void QueueLost(const std::string& text) override;

    QWidget* MakeSide();
    intptr_t OnMessage(WindowMessage& message);
    void ShowTitles();

    bool WatchQueueFolder(bool force);
    void RemoveOldBackups() const;
    SendingEvents MakeEvents();

    // Jobs: queue_processing.cpp
    void MailCustomer(const std::string& workOrder);
    void SubmitQueueJob(const std::string& path);
    std::optional<SendToChoice> AskWhereTo(const CJobDef& job);
    void SendDispatch(std::unique_ptr<CDispatchInfo> item);
    void SubmitWorkOrder(const std::string& path, bool useMonitorTarget, bool makeSummary);
    bool AskTarget(SendToChoice& target);
    void PlayNewJobSound();
    void OnFlash();

    // Commands on the queue's selected job: queue_job_commands.cpp
    void ShowQueueJobMenu(const QPoint& place, int column);
    /// What was changed in a job window is meant to be printed. Gives the file that holds it now; none when the
    /// operator goes on in that window.
    std::string SaveJobWindows(const std::string& path);
    void OnSubmitJob(const std::string& path);
    void Submit(const std::string& path);
    void OnDeleteQueueJob(const std::string& path);
    void OnOpenJobInJobWindow(const std::string& path);
    void OnSetJobStatus(const std::string& path, int status);
    void OnEditJobInfo(const std::string& path);

    void ShowDevice(const DeviceReport& report);

    // The toolbar's commands and those on the printer's selected job: monitor_commands.cpp
    struct Command;
    static std::span<const Command> Commands();
    static const Command* FindCommand(int id);
    void ShowPrinterJobMenu(const QPoint& place, int column);
    void RunOnPrinterJob(DeviceConnection::JobCommand command, int failureText);

    IMainFrame& m_frame;
    MessageReceiver m_receiver;
    std::shared_ptr<Watch> m_watch;  // questions may stand while it ends: whoever asks compares afterwards
    DevicePtr m_device;
    std::unique_ptr<DeviceConnection> m_connection;

    QTimer m_flash;
    int m_flashCount = 0;

    QLabel *m_printerTitle, *m_queueTitle, *m_lastChecked, *m_lastJob;
    DevicePanel* m_panel;
    PrinterJobList* m_printerJobs;
    QueueJobList* m_queueJobs;
    SendingStrip* m_strip;
};

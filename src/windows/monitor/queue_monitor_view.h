#pragma once

#include <QWidget>
#include <memory>

#include "windows/controls/documents.h"
#include "queues/queue_job_reader.h"
#include "queues/queue_info.h"

class QLabel;
class QueueJobList;

/// A plain list of a queue's jobs, for whoever attaches a queue to it.
class CQueueMonitorView : public QWidget, public IDocumentView {
public:
    CQueueMonitorView();
    ~CQueueMonitorView() override;

    /// For the reader.
    IQueueJobList& List();
    /// The queue that is being watched with this view as the receiver of its jobs.
    void Attach(const CQueueInfo& queue, std::unique_ptr<CQueueJobReader> reader);
    bool StopMonitoring();

    // ---- IDocumentView ----
    QWidget* Widget() override { return this; }
    WindowHandle Messages() const override { return m_receiver.Handle(); }
    std::string Path() const override { return {}; }
    bool OnCommand(int command) override;
    std::optional<CommandState> GetCommandState(int command) const override;
    void OnActivateView(bool) override {}
    bool SaveModified() override { return true; }

private:
    MessageReceiver m_receiver;
    QLabel* m_name;
    QueueJobList* m_jobs;
    std::optional<CQueueInfo> m_queue;
    std::unique_ptr<CQueueJobReader> m_reader;
};

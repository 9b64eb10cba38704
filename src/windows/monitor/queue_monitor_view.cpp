/*
 * Shows the jobs of one attached queue in a plain list. New jobs come as WM_QUEUE_NEWJOB messages
 * to the view's handle and are passed to the reader, which has to be attached before they can be
 * shown. StopMonitoring ends the watching at most once for each attached queue, and the stop
 * command also clears the list.
 */
#include "windows/monitor/queue_monitor_view.h"

#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>
#include <cerrno>

#include "core/operator.h"
#include "platform/text.h"
#include "queues/queue_handler.h"
#include "queues/queue_library.h"
#include "windows/monitor/job_lists.h"

namespace {
constexpr int kCmdStopWatching = 32863;
}

CQueueMonitorView::CQueueMonitorView()
    : m_receiver([this](WindowMessage& message) -> intptr_t {
          const std::string* path = message.Value<std::string>();
          if (message.number != WM_QUEUE_NEWJOB) return 0;
          // A job that comes before Attach is dropped, yet the message still counts as handled and
          // gives 1.
          if (path && m_reader) m_reader->AddJob(*path, -1, false);
          return 1;
      }) {
    setWindowTitle("Current Queue Name");
    m_name = new QLabel("Current Queue Name");
    m_jobs = new QueueJobList;
    m_jobs->ShowColumns("JobNumber,80;Job Name,80;Sender,80;Printed Date,80;Printed,80;Due Date,80;JobPath,80",
                        {kQueueJobNumber, kQueueJobName, kQueueSender, kQueueLastPrinted, kQueuePrinted, kQueueDueDate,
                         kQueueFullPath});
    auto* first = new QPushButton("&Job Name");
    connect(first, &QPushButton::clicked, this, [this] {
        // Shows the name in the first row, whichever row is selected; an empty list shows nothing.
        if (m_jobs->GetRowCount() > 0) AskOperator(kBoxOk, m_jobs->GetRow(0).cells[kQueueJobName]);
    });
    auto* all = new QVBoxLayout(this);
    all->addWidget(m_name);
    all->addWidget(m_jobs, 1);
    all->addWidget(first, 0, Qt::AlignLeft);
}

// Members are destroyed before the QWidget base deletes its children, so the reader ends while the
// list still exists.
CQueueMonitorView::~CQueueMonitorView() = default;

IQueueJobList& CQueueMonitorView::List() { return *m_jobs; }

// Replaces the earlier queue and reader without stopping that queue, so StopMonitoring has to come
// first when one is attached.
void CQueueMonitorView::Attach(const CQueueInfo& queue, std::unique_ptr<CQueueJobReader> reader) {
    m_queue = queue;
    m_reader = std::move(reader);
    m_name->setText(QString::fromStdString(queue.GetQueuName()));
}

bool CQueueMonitorView::StopMonitoring() {
    if (!m_queue) return true;
    // The queue is forgotten before the attempt. A second call, even one made while the error
    // message stands, finds nothing to stop and returns true.
    const CQueueInfo queue = *std::exchange(m_queue, std::nullopt);
    if (StopMonitoringQueue(queue.GetQueuePath(), queue.GetQueuName())) return true;
    AskOperator(kBoxOk, Format("Failed to Connect Queue Error ( %s, %d )", GetLastQueueError().c_str(), errno));
    return false;
}

bool CQueueMonitorView::OnCommand(int command) {
    if (command != kCmdStopWatching) return false;
    // The outcome is not used: a failure has been shown already, and the list is cleared either
    // way.
    StopMonitoring();
    if (m_reader) m_reader->ClearList();
    return true;
}

std::optional<CommandState> CQueueMonitorView::GetCommandState(int command) const {
    return command == kCmdStopWatching ? std::optional(CommandState{}) : std::nullopt;
}

/*
 * Offers the menu on the queue's selected job and carries out its commands: submit, delete, open,
 * edit the details and set the status. Commands work on a copied path rather than a row, because
 * the list changes while a menu or question stands. Whatever waits for the operator may also see
 * the view closed or the queue stopped, so the methods keep a QPointer and the watch and compare
 * them before going on. Submitting and editing first pass through SaveJobWindows, so that changes
 * in open job windows aren't left out.
 */
#include <QMenu>
#include <QPointer>

#include "core/operator.h"
#include "core/strings.h"
#include "core/window_messages.h"
#include "dispatch/dispatch_info.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "queues/job_completion.h"
#include "queues/job_file_kinds.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/monitor/job_details.h"
#include "windows/monitor/job_lists.h"
#include "windows/monitor/print_monitor_view.h"

namespace {

constexpr int kTextEdit = 365, kTextResubmit = 366, kTextDelete = 367, kTextSubmit = 368, kTextOpen = 369;
constexpr int kTextAskStatus = 407, kTextAskDelete = 412;
constexpr int kOpenFromQueue = 3;

constexpr struct {
    int text, status;
} kStatusCommands[] = {{408, kJobPending}, {409, kJobHold}, {410, kJobPrinted}, {411, kJobError}};

/// Jobs of one name differ by their place. The answer doesn't hold for one that came there meanwhile.
bool Asked(int text, const std::string& path, unsigned style = 0) {
    // Must be made before the question, since IsSame compares the file with what stood there when
    // the operator was asked.
    const ShownFile file(path);
    return AskOperator(kBoxYesNo | kBoxQuestion | style, LoadResString(text) + "\n\n" + path) == kAnswerYes &&
           file.IsSame();
}

bool IsWorkOrder(const std::string& path) { return KindOfJobFile(path).form == JobForm::WorkOrder; }

}  // namespace

// What is offered depends on the kind of job and the type of queue. An ordinary job in a
// kQueueAcknowledge queue gets submit, edit, delete and open; in a kQueueDirect queue it gets
// resubmit, delete and open.
void CPrintMonitorView::ShowQueueJobMenu(const QPoint& place, int column) {
    const QueueJobRow* selected = m_queueJobs->Selected();
    if (!m_watch || !selected) return;
    // The rows move while the menu stands.
    const std::string path = selected->path;
    const QueueJobKind kind = selected->kind;
    const int type = m_watch->work->Queue().descriptor.type;
    QMenu menu(this);
    // Each action holds its own copy of the path and calls the given member function with it.
    const auto add = [&](int text, auto command) {
        menu.addAction(ResText(text), this, [this, command, path] { (this->*command)(path); });
    };
    if (kind != kQueueKestrinJob && type == kQueueDirect) add(kTextResubmit, &CPrintMonitorView::OnSubmitJob);
    if (kind != kQueueKestrinJob && type == kQueueAcknowledge) {
        add(kTextSubmit, &CPrintMonitorView::OnSubmitJob);
        menu.addSeparator();
        add(kTextEdit, &CPrintMonitorView::OnEditJobInfo);
    }
    if (kind == kQueueKestrinJob || type == kQueueDirect || type == kQueueAcknowledge)
        add(kTextDelete, &CPrintMonitorView::OnDeleteQueueJob);
    menu.addSeparator();
    add(kTextOpen, &CPrintMonitorView::OnOpenJobInJobWindow);
    // The status commands appear for a click in the status column, or when no column is given
    // (below 0).
    if (column == kQueueStatus || column < 0) {
        menu.addSeparator();
        for (const auto& command : kStatusCommands)
            menu.addAction(ResText(command.text), this,
                           [this, path, status = command.status] { OnSetJobStatus(path, status); });
    }
    GiveMnemonics(menu);
    menu.exec(place);
}

// Goes through the tickets of a work order, or the one job, and stops with an empty result at the
// first that isn't saved, or when the view or its watch has changed meanwhile.
std::string CPrintMonitorView::SaveJobWindows(const std::string& path) {
    const QPointer<CPrintMonitorView> self(this);
    const auto watch = m_watch;
    IDocuments& documents = m_frame.Documents();
    // The order of the tests matters: self must be known to be alive before m_watch is read.
    for (const std::string& job : IsWorkOrder(path) ? TicketsOf(path) : std::vector{path})
        if (!documents.SaveModifiedJobs(job) || !self || m_watch != watch) return {};
    // What a list can't hold was saved as a ticket beside it.
    const std::string ticket = GetPathWithoutExtension(path) + ".pjt";
    // For a list "a.x" the ticket is "a.pjt" in the same folder. It counts only when the active
    // view now holds exactly that file; otherwise the list itself is submitted.
    const IDocumentView* saved = KindOfJobFile(path).form == JobForm::List ? documents.ActiveView() : nullptr;
    return saved && saved->Path() == ticket ? ticket : path;
}

void CPrintMonitorView::OnSubmitJob(const std::string& path) {
    if (const std::string saved = SaveJobWindows(path); !saved.empty()) Submit(saved);
}

void CPrintMonitorView::Submit(const std::string& path) {
    const auto watch = m_watch;
    if (!watch) return;
    // The operator submits by hand, so a queue that had stopped asking for a printer may ask
    // again.
    watch->waitsForPrinter = false;
    watch->work->Submit(path);
}

void CPrintMonitorView::OnDeleteQueueJob(const std::string& path) {
    const QPointer<CPrintMonitorView> self(this);
    const auto watch = m_watch;
    // The second button, No, is the default, so a hasty Enter doesn't delete. Asked comes first
    // because the view or the watch can end while it waits, and the tests after it catch that.
    if (!Asked(kTextAskDelete, path, kBoxDefault2) || !self || !watch || m_watch != watch) return;
    if (const Status removed = watch->work->Remove(path); !removed) Tell(removed.Failure().text);
}

// Work orders go to their pane; other jobs open in an editor. The editor is told the monitor's
// handle and the path, so that it can report the job's end, which OnMessage receives.
void CPrintMonitorView::OnOpenJobInJobWindow(const std::string& path) {
    if (IsWorkOrder(path)) return m_frame.PostWorkOrderToPane(path, kOpenFromQueue);
    // Read beforehand, because nothing of this view may be touched after the job has opened.
    const WindowHandle monitor = Messages();  // which may be closed while the job opens
    if (const IDocumentView* editor = m_frame.OpenFilesInNewJob(path))
        SendMessage(editor->Messages(), WindowMessage::With(WM_JOB_SOURCE, JobSource{monitor, path}));
}

// Takes the same precautions as deleting, and a refused change is told in the strip.
void CPrintMonitorView::OnSetJobStatus(const std::string& path, int status) {
    const QPointer<CPrintMonitorView> self(this);
    const auto watch = m_watch;
    if (!Asked(kTextAskStatus, path) || !self || !watch || m_watch != watch) return;
    if (const Status set = watch->work->SetStatus(path, status); !set) Tell(set.Failure().text);
}

void CPrintMonitorView::OnEditJobInfo(const std::string& path) {
    const QPointer<CPrintMonitorView> self(this);
    const JobForm form = KindOfJobFile(path).form;
    const bool isOrder = form == JobForm::WorkOrder;
    // Only work orders, tickets and lists have details to edit; a double click on another kind of
    // job does nothing.
    if (!isOrder && form != JobForm::Ticket && form != JobForm::List) return;
    const std::string saved = SaveJobWindows(path);  // the details are written into the same file
    if (saved.empty()) return;
    const JobAnswer answer =
        isOrder ? ShowWorkOrderDetails(m_frame.Services(), saved, this) : ShowJobDetails(saved, this);
    // The details may have stood open while the view closed or monitoring stopped.
    if (!self || !m_watch) return;
    // Goes to Submit rather than OnSubmitJob, as the job windows were already saved above.
    if (answer == JobAnswer::Submit) return Submit(saved);
    // Anything but a cancel may have changed the file, so its row is shown anew.
    if (answer != JobAnswer::Cancelled) m_watch->work->ShowJob(saved);
}

/*
 * Builds the print monitor's window and keeps its titles, messages and timers. The constructor
 * stacks the printer's list over the queue's list and the sending strip, with the device panel at
 * the side, and connects their signals to the methods that act on jobs. OnMessage takes in what
 * arrives through the window handle: news, a queue to open, and jobs that ended in an editor.
 * m_watch and m_device may each be empty, and ShowTitles shows whichever there is. m_watch is held
 * as a shared pointer because questions to the operator can outlast it.
 */
#include "windows/monitor/print_monitor_view.h"

#include <QFrame>
#include <QLabel>
#include <QScrollArea>
#include <QSplitter>
#include <QVBoxLayout>

#include "core/operator.h"
#include "core/strings.h"
#include "core/window_messages.h"
#include "platform/notice.h"
#include "platform/text.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/house_style.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/monitor/device_panel.h"
#include "windows/monitor/job_lists.h"
#include "windows/monitor/sending_strip.h"

namespace {

constexpr int kTextMonitoring = 396, kTextPrinter = 400, kTextJobsOn = 403, kTextQueue = 404, kTextCancelQuestion = 331;
constexpr int kSideWidth = 210;

// Plain text keeps a name with "<" from being read as markup. The ignored width lets a long name
// be cut off instead of widening the window.
QLabel* MakeTitle() {
    auto* title = new QLabel;
    QFont font = title->font();
    font.setPointSizeF(font.pointSizeF() * 1.25);
    font.setBold(true);
    title->setFont(font);
    title->setTextFormat(Qt::PlainText);
    title->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    return title;
}

QWidget* Below(QLabel* title, QWidget* list) {
    auto* part = new QWidget;
    auto* column = new QVBoxLayout(part);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(title);
    column->addWidget(list, 1);
    return part;
}

// An empty name leaves just the two resource texts; the name "A" comes between them in quotes.
QString TitleText(const std::string& name, int what) {
    const QString shown = name.empty() ? "" : "\"" + QString::fromStdString(name) + "\" ";
    return ResText(kTextJobsOn) + " " + shown + ResText(what);
}

}  // namespace

CPrintMonitorView::CPrintMonitorView(IMainFrame& frame)
    : m_frame(frame), m_receiver([this](WindowMessage& message) { return OnMessage(message); }) {
    m_printerTitle = MakeTitle();
    m_queueTitle = MakeTitle();
    m_printerJobs = new PrinterJobList;
    m_queueJobs = new QueueJobList;
    m_printerJobs->setAccessibleName("Current Jobs On Printer");
    m_queueJobs->setAccessibleName("Current Jobs On Queue");
    m_strip = new SendingStrip;

    auto* lists = new QSplitter(Qt::Vertical);
    lists->setChildrenCollapsible(false);
    lists->addWidget(Below(m_printerTitle, m_printerJobs));
    lists->addWidget(Below(m_queueTitle, m_queueJobs));
    lists->setStretchFactor(0, 1);
    // With factors 1 and 3, the queue's list takes three quarters of the height that is gained
    // when the window grows.
    lists->setStretchFactor(1, 3);
    auto* right = new QVBoxLayout;
    right->addWidget(lists, 1);
    right->addWidget(m_strip);
    auto* all = new QHBoxLayout(this);
    all->addWidget(MakeSide());
    all->addLayout(right, 1);
    setFocusProxy(m_queueJobs);

    connect(m_queueJobs, &QueueJobList::JobFailed, this, [this] {
        // Only a hidden window is marked; OnActivateView takes the icon away again.
        if (!isVisible()) setWindowIcon(HouseIcon("error"));
    });
    connect(m_queueJobs, &JobList::MenuRequested, this, &CPrintMonitorView::ShowQueueJobMenu);
    connect(m_queueJobs, &JobList::Opened, this, [this] {
        // The path is copied, as the row may move or vanish while the details are open.
        if (const QueueJobRow* job = m_queueJobs->Selected()) OnEditJobInfo(std::string(job->path));
    });
    connect(m_printerJobs, &JobList::MenuRequested, this, &CPrintMonitorView::ShowPrinterJobMenu);
    connect(m_strip, &SendingStrip::CancelRequested, this, [this] {
        // The shared pointer keeps the sending alive while the question stands, even when
        // monitoring ends meanwhile. After the question only local copies are used, so the view
        // itself isn't needed any more.
        const auto watch = m_watch;
        const std::string path = watch ? watch->sending->Running() : std::string();
        // An empty path means that no queue is watched or nothing is being sent; then no question
        // appears.
        if (path.empty() || AskOperator(kBoxYesNo | kBoxQuestion, LoadResString(kTextCancelQuestion)) != kAnswerYes)
            return;
        // The next ones went on while the question stood.
        if (!watch->sending->Cancel(path)) Notice(path + ": this job had ended before it could be cancelled.");
    });
    connect(&m_flash, &QTimer::timeout, this, &CPrintMonitorView::OnFlash);
    auto* daily = new QTimer(this);
    connect(daily, &QTimer::timeout, this, &CPrintMonitorView::RemoveOldBackups);
    // The timer first fires after a full day, not when the window opens.
    daily->start(std::chrono::hours(24));
    ShowTitles();
}

QWidget* CPrintMonitorView::MakeSide() {
    const auto makeText = [] {
        auto* text = new QLabel;
        text->setTextFormat(Qt::PlainText);
        text->setWordWrap(true);
        return text;
    };
    m_panel = new DevicePanel;
    m_lastChecked = makeText();
    m_lastJob = makeText();
    auto* side = new QWidget;
    auto* column = new QVBoxLayout(side);
    column->addWidget(m_panel);
    column->addSpacing(10);
    column->addWidget(new QLabel("Queue Last Checked:"));
    column->addWidget(m_lastChecked);
    column->addWidget(new QLabel("Last Job:"));
    column->addWidget(m_lastJob);
    column->addStretch(1);
    // The side keeps its fixed width and wraps its texts; when they need more height, the area
    // scrolls.
    auto* area = new QScrollArea;
    area->setWidget(side);
    area->setWidgetResizable(true);
    area->setFrameShape(QFrame::StyledPanel);
    area->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    area->setFixedWidth(kSideWidth);
    area->setFocusPolicy(Qt::NoFocus);
    return area;
}

CPrintMonitorView::~CPrintMonitorView() {
    // The printer is disconnected here just when StopQueueMonitoring returns false.
    if (!StopQueueMonitoring()) DisconnectDevice();
    m_queueJobs->SaveColumnWidths();
    m_printerJobs->SaveColumnWidths();
    // The lists are children and are deleted only by the QWidget base, after this class's members
    // are gone. A signal sent then would reach a view that is already half destroyed.
    disconnect(m_queueJobs, nullptr, this, nullptr);
    disconnect(m_printerJobs, nullptr, this, nullptr);
}

intptr_t CPrintMonitorView::OnMessage(WindowMessage& message) {
    // Null when the message carries something other than a string, so each case tests it before
    // use.
    const std::string* text = message.Value<std::string>();
    switch (message.number) {
        case WM_QUEUE_NEWS:
            if (text) Tell(*text);
            break;
        // Without a text the name is empty, which lets the operator choose the queue.
        case WM_QUEUE_OPENFILE: StartQueueMonitoring(text ? *text : std::string()); break;
        case WM_DISPATCH_JOBDONE:  // of a job editor that had one of the queue's jobs
            // With a watched queue its work records the end; otherwise the job is completed
            // without it. A message without the expected value is ignored.
            if (const auto* done = message.Value<DispatchJobDone>(); done && m_watch)
                m_watch->work->EndElsewhere(done->jobPath, done->success);
            else if (done) CompleteUnwatchedJob(done->jobPath, done->success);
            break;
        default: break;
    }
    return 0;
}

void CPrintMonitorView::ShowTitles() {
    const std::string device = m_device ? m_device->DeviceName : "",
                      queue = m_watch ? m_watch->work->Queue().GetQueuName() : "";
    m_printerTitle->setText(TitleText(device, kTextPrinter));
    m_queueTitle->setText(TitleText(queue, kTextQueue));
    std::string title = LoadResString(kTextMonitoring);
    // With device "A" and queue "B" the resource text is followed by " Device:[ A ], Queue:[ B ]".
    if (m_device) title += " Device:[ " + device + " ]";
    if (m_watch) title += ", Queue:[ " + queue + " ]";
    setWindowTitle(QString::fromStdString(title));
}

bool CPrintMonitorView::OnInitialUpdate() {
    m_queueJobs->setFocus();
    return true;
}

void CPrintMonitorView::OnActivateView(bool active) {
    m_frame.ShowToolbar2505(active);
    // The toolbar follows both activation and deactivation; the rest is for the view that comes to
    // the front.
    if (!active) return;
    setWindowIcon({});
    m_frame.ShowViewerToolbar(false);
    m_frame.ShowJobToolbar(false);
    m_frame.SetMainTitle();
    ShowTitles();
}

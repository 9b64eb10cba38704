#include "windows/frame/main_frame.h"

#include <QApplication>
#include <QCloseEvent>
#include <QToolBar>
#include <QVBoxLayout>
#include <algorithm>

#include "core/operator.h"
#include "core/strings.h"
#include "core/text_ids.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/house_style.h"
#include "windows/controls/notice_strip.h"
#include "windows/controls/status_bar.h"
#include "windows/frame/mdi_client.h"
#include "windows/frame/typed_text.h"

namespace {
constexpr char kJobFiles[] = "*.pjt;*.pjs;*.job;*.vjt;*.pfs;*.txt";
/// Panes of the status bar with a menu of the alignment viewer, and the messages for them.
constexpr std::pair<int, int> kStatusClicks[] = {
    {1, WM_STATUS_PAPERSIZE}, {3, WM_STATUS_ZOOM}, {4, WM_STATUS_SHEETZOOM}};
}  // namespace

CDVMainFrame::CDVMainFrame(ApplicationServices& services, FrameParts parts)
    : m_services(services),
      m_parts(std::move(parts)),
      m_area(new CMDIClient(this)),
      m_notices(new NoticeStrip(this)),
      m_documents(*this, *m_area, m_parts),
      m_statusBar(new CDVStatusBar(this)) {
    setWindowIcon(HouseIcon("dravik"));
    SetMainTitle();
    resize(1280, 800);
    auto* centre = new QWidget;
    auto* rows = new QVBoxLayout(centre);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addWidget(m_area, 1);
    rows->addWidget(m_notices);
    setCentralWidget(centre);
    m_area->onCommand = [this](int command) {
        m_services.skipProcessorChoice |= command == kCmdNewJob;
        OpenNewJob(command == kCmdNewJob ? kRequestOpenJob : kRequestAddFiles);
    };
    m_area->onDropped = [this](const QStringList& files) {
        std::string others;
        for (const QString& each : files)
            if (const std::string file = each.toStdString(); MatchesPattern(file, kJobFiles)) OpenFilesInNewJob(file);
            else others += "\n" + file;
        if (!others.empty()) AskOperator(kBoxOk | kBoxWarning, LoadResString(310) + others);
    };

    // Not when this window is closed: a log-out may come while a document shows a dialog or loads a drawing, and that
    // call has yet to return to it.
    connect(qApp, &QCoreApplication::aboutToQuit, &m_documents, &CDocTemplateManager::CloseAll);

    setStatusBar(m_statusBar);
    m_statusBar->SetPaneTextSafe(0, ResText(kTextReady));
    connect(m_statusBar, &CDVStatusBar::PaneClicked, this, [this](int pane, const QRect& rect) {
        for (const auto& [clickable, message] : kStatusClicks)
            if (pane == clickable && m_documents.ActiveView())
                SendMessage(m_documents.ActiveView()->Messages(), WindowMessage::With(message, rect));
    });

    MakeBars();
    MakePanes();
    LoadLayout();
    ShowJobToolbar(true);
    ShowViewerToolbar(false);
    ShowToolbar2505(false);
    SetStatusBarLayout(true);
    m_recentJobs.Load();
    m_recentPensets.Load();
    for (const auto& [id, bar] : m_toolbars) ShowState(bar->actions());
}

CDVMainFrame::~CDVMainFrame() {
    // Views and panes speak to the frame while they end: it has to be whole.
    m_closing = true;
    m_documents.CloseAll();
    qDeleteAll(m_area->findChildren<DocumentWindow*>());  // closed before, but not deleted yet
    m_panes.clear();
}

void CDVMainFrame::SetMainTitle() { setWindowTitle(ResText(kTextTitle)); }

// A maximised document window writes its name into the caption.
void CDVMainFrame::changeEvent(QEvent* event) {
    QMainWindow::changeEvent(event);
    if (event->type() == QEvent::WindowTitleChange && windowTitle() != ResText(kTextTitle)) SetMainTitle();
}

void CDVMainFrame::closeEvent(QCloseEvent* event) {
    event->ignore();
    if (m_closing || !TakeTypedText()) return;  // the questions below run an event loop
    m_closing = true;
    const bool mayClose = m_documents.SaveModifiedJobs() && m_documents.SaveOtherDocuments() &&
                          std::ranges::all_of(m_panes, [](auto& pane) {
                              return !pane.second.content || pane.second.content->SaveModified();
                          });
    m_closing = false;
    if (!mayClose) return;
    SaveLayout();
    m_area->SaveState();
    event->accept();
}

void CDVMainFrame::BringToFront() {
    if (isMinimized()) setWindowState(windowState() & ~Qt::WindowMinimized);
    QWidget* const front = QApplication::activeModalWidget() ? QApplication::activeModalWidget() : this;
    show();
    front->raise();
    front->activateWindow();
}

IDocumentView* CDVMainFrame::OpenFilesInNewJob(const std::string& path) {
    // Two windows on one file would overwrite each other's changes.
    for (DocumentWindow* window : m_documents.Windows())
        if (window->Kind() == DocumentKind::Job && !path.empty() && window->View()->Path() == path) {
            m_documents.Activate(window);
            return window->View();
        }
    m_services.skipProcessorChoice = true;
    return m_documents.OpenDocument(DocumentKind::Job, path);
}

void CDVMainFrame::OpenFileFromOutside(const std::string& path) {
    const std::string extension = GetFilePart(path, FilePart::Extension);
    if (SameNoCase(extension, "dwo"))
        PostWorkOrderToPane(path, 0);
    else if (SameNoCase(extension, "dvq"))
        OpenQueueFile(path);
    else
        OpenFilesInNewJob(path);
}

void CDVMainFrame::PostWorkOrderToPane(const std::string& path, int flag) {
    if (!HasPane(Pane::WorkOrder)) return ShowNotAvailable(path);
    FillPane(Pane::WorkOrder);
    PostMessage(PaneContent(Pane::WorkOrder)->Messages(), WindowMessage::With(WM_WORKORDER_OPEN, path, flag));
}

void CDVMainFrame::SetStatusBarLayout(bool simple) { m_statusBar->SetLayout(simple); }

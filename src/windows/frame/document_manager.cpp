/*
 * Keeps the open documents as sub-windows of one MDI area and decides which is active.
 * OpenDocument gets a view from the maker for its kind, wraps it in a DocumentWindow, lists it,
 * shows it and lets the view do its first update. The window mirrors the view's title, icon and
 * modified state, and asks about changes before it closes. Its Closed signal takes it off the
 * manager's list, so m_windows and m_active don't hold a window whose closing was accepted.
 * Questions run event loops in which windows can vanish, hence the QPointers.
 */
#include "windows/frame/document_manager.h"

#include <QCloseEvent>
#include <QFileInfo>
#include <QTabBar>
#include <algorithm>

#include "core/operator.h"
#include "core/strings.h"
#include "core/text_ids.h"
#include "platform/text.h"
#include "windows/controls/house_style.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/frame/mdi_client.h"
#include "windows/frame/typed_text.h"

namespace {
constexpr int kTextNotAvailable = 437;
/// By kind.
const char* const kIcons[] = {"job", "monitor", "penset", "view-file", "thumbnails"};
}  // namespace

void ShowNotAvailable(const std::string& detail) {
    AskOperator(kBoxOk | kBoxWarning, LoadResString(kTextNotAvailable) + (detail.empty() ? "." : ".\n" + detail));
}

// The unique_ptr lets go of the view because setWidget makes the view's widget a child of this
// window, which takes it along when it is deleted. The event filter follows later changes of title
// and icon; the calls here show the state at the start.
DocumentWindow::DocumentWindow(DocumentKind kind, std::unique_ptr<IDocumentView> view)
    : m_kind(kind), m_view(view.release()) {
    setAttribute(Qt::WA_DeleteOnClose);
    ShowIcon();
    setWidget(m_view->Widget());
    m_view->Widget()->installEventFilter(this);
    ShowTitle();
}

QString DocumentWindow::FullTitle() const {
    const std::string path = m_view->Path();
    // "[*]" is Qt's place holder for the mark of unsaved changes and has no meaning outside a
    // window title.
    return path.empty() ? m_view->Widget()->windowTitle().remove("[*]") : QString::fromStdString(path);
}

void DocumentWindow::ShowIcon() {
    // Setting the icon sends an icon change to the view's widget, which eventFilter answers with
    // ShowIcon again; the flag ends that circle.
    if (std::exchange(m_changingIcon, true)) return;  // the view hears of the window's icon, too
    const QWidget& view = *m_view->Widget();
    // An icon that the view set itself wins. Otherwise the kind's number is the index into kIcons,
    // so that array must keep the order of DocumentKind.
    setWindowIcon(view.testAttribute(Qt::WA_SetWindowIcon) ? view.windowIcon()
                                                           : HouseIcon(kIcons[static_cast<size_t>(m_kind)]));
    m_changingIcon = false;
}

void DocumentWindow::ShowTitle() {
    QString title = m_view->Widget()->windowTitle().remove("[*]");
    // A title such as "/jobs/a.pjt" is cut to "a.pjt" for the tab; FullTitle still gives the whole
    // path for the tip.
    if (title.contains('/')) title = QFileInfo(title).fileName();
    setWindowTitle(title + "[*]");
    setWindowModified(m_view->Widget()->isWindowModified());
    emit TitleChanged();
}

bool DocumentWindow::eventFilter(QObject* object, QEvent* event) {
    // The base class goes first, as it handles the same changes of its widget; ShowTitle then has
    // the last word on the title.
    const bool done = QMdiSubWindow::eventFilter(object, event);
    if (object == m_view->Widget() &&
        (event->type() == QEvent::WindowTitleChange || event->type() == QEvent::ModifiedChange))
        ShowTitle();
    if (object == m_view->Widget() && event->type() == QEvent::WindowIconChange) ShowIcon();
    return done;
}

QSize DocumentWindow::sizeHint() const {
    // In an area of 1200 by 900 a window asks for 800 by 600.
    return mdiArea() ? mdiArea()->viewport()->size() * 2 / 3 : QMdiSubWindow::sizeHint();
}

void DocumentWindow::CloseNow() {
    m_closeNow = true;
    close();
}

void DocumentWindow::closeEvent(QCloseEvent* event) {
    if (!m_closeNow) {
        // The question runs an event loop, in which the window may be asked to close once more.
        if (m_asking) return event->ignore();
        m_asking = true;
        // The window may be deleted while the question is open. After that not even m_asking may
        // be touched, so this pointer is checked before any member.
        const QPointer<DocumentWindow> self = this;
        // When TakeTypedText says no, the question about saving isn't put at all and the window
        // stays open.
        const bool mayClose = TakeTypedText() && m_view->SaveModified();
        if (!self) return;
        m_asking = false;
        if (!mayClose) return event->ignore();
    }
    // Sent only once the closing is certain, and while the view still exists, because OnClosed
    // calls it a last time.
    emit Closed(this);
    QMdiSubWindow::closeEvent(event);  // lets the area know before the window is hidden
}

CDocTemplateManager::CDocTemplateManager(IMainFrame& frame, CMDIClient& area, const FrameParts& parts)
    : m_frame(frame), m_area(area), m_parts(parts) {
    connect(&area, &QMdiArea::subWindowActivated, this, [this](QMdiSubWindow* window) {
        // None is named when another program comes to the front: the document stays the active one.
        if (window) OnActivated(qobject_cast<DocumentWindow*>(window));
    });
}

// Gives null when the kind has no maker, the maker yields no view, or the window is closed during
// the first update. An empty path matches no open window, so several new pen files can be open
// side by side.
IDocumentView* CDocTemplateManager::OpenDocument(DocumentKind kind, const std::string& path) {
    m_frame.SetMainTitle();
    // Two editors of one pen file would undo each other's work.
    if (kind == DocumentKind::Penset && ActivateDocumentWindow(path)) return ActiveView();
    const auto maker = m_parts.documents.find(kind);
    if (maker == m_parts.documents.end()) {
        ShowNotAvailable(path);
        return nullptr;
    }
    std::unique_ptr<IDocumentView> view = maker->second(m_frame, path);
    if (!view) return nullptr;
    IDocumentView* const opened = view.get();
    const QPointer<DocumentWindow> window = new DocumentWindow(kind, std::move(view));
    connect(window, &DocumentWindow::Closed, this, &CDocTemplateManager::OnClosed);
    connect(window, &DocumentWindow::TitleChanged, this, &CDocTemplateManager::ShowTabTips);
    // Must come before the window is shown: OnActivated ignores windows that aren't on the list.
    m_windows.push_back(window);
    // Reacts only when the maximized state is new, not when it was there before. The switch to
    // tabs is queued so that it doesn't change the area in the middle of the window's own change
    // of state.
    connect(window, &QMdiSubWindow::windowStateChanged, this, [this](Qt::WindowStates before, Qt::WindowStates now) {
        if (m_area.viewMode() == QMdiArea::SubWindowView && (now & ~before & Qt::WindowMaximized))
            QMetaObject::invokeMethod(&m_area, &CMDIClient::ShowTabs, Qt::QueuedConnection);
    });
    m_area.addSubWindow(window);
    if (m_area.viewMode() == QMdiArea::TabbedView)
        window->showMaximized();
    else
        window->show();
    Activate(window);
    if (!opened->OnInitialUpdate() && window) window->CloseNow();
    // A closed window is deleted later by the event loop, so the pointer alone may still be set;
    // being on the list is what proves that the view may be handed out.
    return window && std::ranges::count(m_windows, window.data()) ? opened : nullptr;
}

void CDocTemplateManager::Activate(DocumentWindow* window) {
    m_area.setActiveSubWindow(window);
    OnActivated(window);  // the area tells it only while the main window has the keyboard
}

void CDocTemplateManager::OnActivated(DocumentWindow* window) {
    // Activate can get here twice, by the area's signal and by its own call; the second time the
    // window is the active one already and nothing is sent again.
    if (window == m_active || (window && !std::ranges::count(m_windows, window))) return;
    // The old view hears of it while ActiveView still returns it, the new one after m_active has
    // changed.
    if (m_active) m_active->View()->OnActivateView(false);
    m_active = window;
    if (m_active) m_active->View()->OnActivateView(true);
    ShowTabTips();
    emit ActiveChanged();
}

void CDocTemplateManager::OnClosed(DocumentWindow* window) {
    if (window == m_active) {
        m_active->View()->OnActivateView(false);
        m_active = nullptr;
    }
    std::erase(m_windows, window);
    // Also sent when a window in the background closes, so listeners can't take it as proof of
    // another active document.
    emit ActiveChanged();
}

void CDocTemplateManager::CloseAll() {
    while (!m_windows.empty()) {
        DocumentWindow* const last = m_windows.back();
        last->CloseNow();
        // CloseNow has taken the window off the list through OnClosed, which is what brings the
        // loop to its end. Deleting it here doesn't wait for the event loop, which may not run
        // again.
        delete last;
    }
}

bool CDocTemplateManager::SaveEach(const std::function<bool(const DocumentWindow&)>& choose) {
    // While a question is shown, documents may come and go.
    std::vector<QPointer<DocumentWindow>> chosen;
    for (DocumentWindow* window : m_windows)
        if (choose(*window)) chosen.emplace_back(window);
    // The first refusal ends the round; documents saved before it stay saved. A changed document
    // is brought to the front first, so that the operator sees what the question is about.
    for (const auto& window : chosen) {
        if (!window) continue;
        if (window->View()->Widget()->isWindowModified()) Activate(window);
        if (!window->View()->SaveModified()) return false;
    }
    return true;
}

bool CDocTemplateManager::SaveModifiedJobs(const std::string& path) {
    // An empty path stands for all jobs.
    return SaveEach([&path](const DocumentWindow& window) {
        return window.Kind() == DocumentKind::Job && (path.empty() || window.View()->Path() == path);
    });
}

bool CDocTemplateManager::SaveOtherDocuments() {
    // Pens that were edited in viewers belonged to the questions about their jobs.
    return SaveEach([](const DocumentWindow& window) {
        return window.Kind() != DocumentKind::Job && window.Kind() != DocumentKind::AlignmentViewer &&
               window.Kind() != DocumentKind::Thumbnails;
    });
}

IDocumentView* CDocTemplateManager::ActiveView() const { return m_active ? m_active->View() : nullptr; }

std::optional<DocumentKind> CDocTemplateManager::ActiveKind() const {
    return m_active ? std::optional(m_active->Kind()) : std::nullopt;
}

bool CDocTemplateManager::ActivateDocumentWindow(const std::string& path) {
    for (DocumentWindow* window : m_windows)
        if (!path.empty() && SameNoCase(window->View()->Path(), path)) {
            Activate(window);
            return true;
        }
    return false;
}

void CDocTemplateManager::CloseDocument(IDocumentView* view) {
    // Queued, so that a view can ask for its own closing and still return from that call, and so
    // that m_windows doesn't change under this loop.
    for (DocumentWindow* window : m_windows)
        if (window->View() == view) QMetaObject::invokeMethod(window, &DocumentWindow::CloseNow, Qt::QueuedConnection);
}

std::string CDocTemplateManager::GetNextJobTitle() {
    // Counts up for the life of the manager: the first title ends in 1, and closing a job doesn't
    // free its number.
    return LoadResString(kTextJob) + " " + std::to_string(++m_untitledJobs);
}

void CDocTemplateManager::ShowTabTips() {
    // The area has a tab bar only in tabbed view, so null is normal here. Tabs are matched to
    // windows by position, and the smaller count is the limit because the two can differ while a
    // window comes or goes.
    auto* tabs = m_area.findChild<QTabBar*>();
    const QList<QMdiSubWindow*> windows = m_area.subWindowList();
    for (int i = 0; tabs && i < std::min<int>(tabs->count(), static_cast<int>(windows.size())); ++i)
        if (auto* window = qobject_cast<DocumentWindow*>(windows[i])) tabs->setTabToolTip(i, window->FullTitle());
}

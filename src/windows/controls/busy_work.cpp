/*
 * Keeps the windows drawn while the UI thread is busy, by handling waiting events about every 40
 * ms, and filters the program's events meanwhile so that commands are swallowed. The object is a
 * child of its editor, which is how Postpone() and nested work find it. Wishes that come up during
 * the work (stop, close, postponed calls) are noted in members, and the destructor hands them to
 * the outer work or queues them.
 */
#include "windows/controls/busy_work.h"

#include <QApplication>
#include <QDialog>
#include <QKeyEvent>
#include <QThreadPool>
#include <algorithm>

#include "platform/operator.h"

namespace {
constexpr qint64 kAliveEvery = 40;  // milliseconds
}

BusyWork* BusyWork::Of(const QWidget& editor) {
    // Children stand in the order they were added, so with nested work this finds the outermost.
    for (QObject* child : editor.children())
        if (auto* busy = dynamic_cast<BusyWork*>(child)) return busy;
    return nullptr;
}

// m_outer is looked up before setParent(), else the object would find itself.
BusyWork::BusyWork(QWidget& editor) : m_editor(editor), m_outer(Of(editor)) {
    setParent(&editor);
    // Not for the whole program: questions keep their own pointer.
    m_editor.window()->setCursor(Qt::WaitCursor);
    // The filter installed last is asked first, so inner work swallows Escape and has to hand it
    // on when it ends.
    qApp->installEventFilter(this);
    m_sinceAlive.start();
}

BusyWork::~BusyWork() {
    qApp->removeEventFilter(this);
    if (m_outer) {
        if (m_stopped) m_outer->m_stopped = true;
        if (m_toClose) m_outer->m_toClose = m_toClose;
        return;
    }
    m_editor.window()->unsetCursor();
    // Queued, so these run from the event loop once the caller has returned, and before the close
    // below.
    for (auto& later : m_later) QMetaObject::invokeMethod(&m_editor, std::move(later), Qt::QueuedConnection);
    if (m_toClose)
        QMetaObject::invokeMethod(
            m_toClose, [window = m_toClose] { window->close(); }, Qt::QueuedConnection);
}

// The windows are drawn anew each time, which takes longer than most of the work between.
bool BusyWork::GoOn(Progress* progress, int position) {
    if (m_sinceAlive.hasExpired(kAliveEvery)) {
        if (progress) progress->SetPosition(position);
        LetWindowsLive();
    }
    return !m_stopped;
}

void BusyWork::LetWindowsLive() {
    QApplication::processEvents();
    // Restarted after the events, so slow drawing does not eat into the next 40 ms of work.
    m_sinceAlive.start();
}

std::shared_ptr<WaitEvent> BusyWork::Start(std::function<void()> slow) {
    auto done = std::make_shared<WaitEvent>(true);
    QThreadPool::globalInstance()->start([slow = std::move(slow), done] {
        slow();
        done->Set();
    });
    return done;
}

void BusyWork::Await(WaitEvent& done) {
    // Waits for the rest of the interval: 25 ms when 15 have passed, and 1 ms when it is overdue.
    while (!done.WaitFor(std::chrono::milliseconds(std::max<qint64>(1, kAliveEvery - m_sinceAlive.elapsed()))))
        LetWindowsLive();
}

bool BusyWork::Postpone(QWidget& editor, std::function<void()> later) {
    BusyWork* busy = Of(editor);
    // Without work under way nothing is kept, and the caller has to do it itself.
    if (busy) busy->m_later.push_back(std::move(later));
    return busy != nullptr;
}

bool BusyWork::TakesNoInput(const QWidget& widget, QEvent::Type type) const {
    // A dialog opened during the work must still take its answer.
    if (QApplication::activeModalWidget() || qobject_cast<const QDialog*>(widget.window())) return false;
    switch (type) {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonRelease:
        case QEvent::MouseButtonDblClick:
        case QEvent::KeyPress:
        case QEvent::KeyRelease:
        case QEvent::ShortcutOverride:
        case QEvent::ContextMenu:
        case QEvent::DragEnter:
        case QEvent::DragMove:
        case QEvent::Drop:
        case QEvent::TouchBegin:
        case QEvent::TabletPress: return true;
        case QEvent::Wheel: return !m_editor.isAncestorOf(&widget);
        default: return false;
    }
}

bool BusyWork::eventFilter(QObject* object, QEvent* event) {
    const QEvent::Type type = event->type();
    // Shortcut events can go to actions, which are no widgets, so they are judged before the cast.
    if (type == QEvent::Shortcut) return !QApplication::activeModalWidget();
    auto* widget = qobject_cast<QWidget*>(object);
    if (!widget) return false;
    if (type == QEvent::Close && (widget == &m_editor || widget->isAncestorOf(&m_editor))) {
        // The close is refused for now; the destructor of the outermost work repeats it.
        m_toClose = widget;
        event->ignore();
        return true;
    }
    if (!TakesNoInput(*widget, type)) return false;
    if (type == QEvent::KeyPress && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape) m_stopped = true;
    // What is not ignored is not offered to the widgets behind; an accepted override comes back as a plain key.
    event->setAccepted(type != QEvent::DragEnter && type != QEvent::DragMove && type != QEvent::Drop);
    return true;
}

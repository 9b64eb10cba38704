/*
 * Keeps the windows responsive during long work in an editor while an event filter on the whole
 * application swallows commands. Escape, or an event loop that ends before the work does, sets
 * m_stopped, which GoOn reports to the working code. A close request and the work given to
 * Postpone are kept until the destructor queues them, so they run from the event loop and not in
 * the middle of the work.
 */
#include "jobs/editor/busy_work.h"

#include <QApplication>
#include <QDialog>
#include <QEventLoop>
#include <QKeyEvent>
#include <thread>

#include "platform/messages.h"

BusyWork::BusyWork(QWidget& editor) : QObject(&editor), m_editor(editor) {
    // Not for the whole program: questions keep their own pointer.
    m_editor.window()->setCursor(Qt::WaitCursor);
    qApp->installEventFilter(this);
}

BusyWork::~BusyWork() {
    qApp->removeEventFilter(this);
    m_editor.window()->unsetCursor();
    // Posted before the close below, so the postponed work runs while the editor is still there.
    // With the editor as context, Qt drops the calls if it is destroyed first.
    for (auto& later : m_later) QMetaObject::invokeMethod(&m_editor, std::move(later), Qt::QueuedConnection);
    if (m_toClose) QMetaObject::invokeMethod(m_toClose, [window = m_toClose] { window->close(); }, Qt::QueuedConnection);
}

bool BusyWork::GoOn() {
    // The filter sees a waiting Escape during this call, so the answer already counts a key
    // pressed just now.
    QApplication::processEvents();
    return !m_stopped;
}

void BusyWork::Run(const std::function<void()>& slow) {
    QEventLoop loop;
    std::atomic<bool> done = false;
    // Declared after loop and done, so the thread is joined before the two variables it refers to
    // are destroyed.
    std::jthread worker([&] {
        slow();
        done = true;
        // Queued, because the worker may be through before loop.exec() starts, and a direct quit
        // would then be lost.
        QMetaObject::invokeMethod(&loop, &QEventLoop::quit, Qt::QueuedConnection);
    });
    loop.exec();
    if (!done) m_stopped = true;  // the program ends
    JoinServingMessages(worker);
}

bool BusyWork::Postpone(QWidget& editor, std::function<void()> later) {
    for (QObject* child : editor.children())
        if (auto* busy = dynamic_cast<BusyWork*>(child)) {
            busy->m_later.push_back(std::move(later));
            return true;
        }
    return false;
}

bool BusyWork::TakesNoInput(const QWidget& widget, QEvent::Type type) const {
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
        // The wheel scrolls inside the editor; over other widgets it could change a value, so it
        // is swallowed there.
        case QEvent::Wheel: return !m_editor.isAncestorOf(&widget);
        default: return false;
    }
}

bool BusyWork::eventFilter(QObject* object, QEvent* event) {
    const QEvent::Type type = event->type();
    // The receiver of a shortcut can be an action, which is no widget, so this is decided before
    // the cast below.
    if (type == QEvent::Shortcut) return !QApplication::activeModalWidget();
    auto* widget = qobject_cast<QWidget*>(object);
    if (!widget) return false;
    if (type == QEvent::Close && (widget == &m_editor || widget->isAncestorOf(&m_editor))) {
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

/*
 * Lays a bar over one pane of the status bar and keeps both in step while work runs. New positions
 * and texts end in Show, which writes the message, places the bar and paints it at once. The event
 * filter repeats just the placing when the status bar's layout changes, and the destructor gives
 * the pane back through Clear.
 */
#include "windows/controls/progress_bar.h"

#include <QEvent>
#include <QProgressBar>
#include <algorithm>

#include "core/strings.h"
#include "core/text_ids.h"
#include "windows/controls/main_frame_interface.h"
#include "windows/controls/status_bar.h"

namespace {
}

CProgressBar::CProgressBar(const QString& message, int size, int maximum, bool smooth, int pane)
    : m_message(message), m_size(std::clamp(size, 0, 100)), m_pane(pane) {
    IMainFrame* frame = MainFrame();
    m_statusBar = frame ? frame->StatusBar() : nullptr;
    // m_bar stays null after this return, and the methods below test it before they use it.
    if (!m_statusBar || pane < 0 || pane >= m_statusBar->PaneCount()) return;
    m_previous = m_statusBar->PaneText(pane);
    m_bar = new QProgressBar(m_statusBar);
    m_bar->setRange(0, std::max(maximum, 1));
    m_bar->setValue(0);
    m_bar->setTextVisible(!smooth);
    m_statusBar->installEventFilter(this);
    Show();
}

CProgressBar::~CProgressBar() {
    Clear();
    // The status bar owns the bar as its child. If it was destroyed first, the QPointer is null
    // and nothing is deleted twice.
    delete m_bar;
}

void CProgressBar::Place() {
    if (!m_bar || !m_statusBar) return;
    QRect place = m_statusBar->PaneRect(m_pane);
    const QFontMetrics metrics = m_statusBar->fontMetrics();
    if (!m_message.isEmpty())
        place.setLeft(place.left() + metrics.horizontalAdvance(m_message) + 4 * metrics.horizontalAdvance(' '));
    // The cut is made at the right: with a size of 60 and 200 pixels of room, 40 * 200 / 100 = 80
    // go and 120 stay. A message wider than the pane makes the width negative, which becomes 0.
    place.setWidth(std::max(0, place.width() - (100 - m_size) * place.width() / 100));
    place.adjust(0, place.height() / 10, 0, -(place.height() / 10));
    if (m_bar->geometry() != place) m_bar->setGeometry(place);
}

// Work on the UI thread leaves no time for the event loop: what changes is painted here.
void CProgressBar::Show() {
    if (!m_bar || !m_statusBar) return;
    m_statusBar->SetPaneTextSafe(m_pane, m_message);
    Place();
    m_bar->show();
    m_bar->raise();
    m_bar->repaint();
}

void CProgressBar::SetPos(int position) {
    if (!m_bar) return;
    m_bar->setValue(std::clamp(position, m_bar->minimum(), m_bar->maximum()));
    Show();
}

void CProgressBar::StepIt() {
    if (m_bar) SetPos(m_bar->value() + m_step);
}

bool CProgressBar::SetRange(int lower, int upper, int step) {
    if (!m_bar) return false;
    // QProgressBar shows a busy indicator for the range 0 to 0, so an empty range is widened: 0, 0
    // becomes 0, 1.
    m_bar->setRange(lower, std::max(upper, lower + 1));
    m_step = step;
    return true;
}

void CProgressBar::SetText(const std::string& text) {
    m_message = QString::fromStdString(text);
    Show();
}

void CProgressBar::Clear() {
    // A hidden bar means the pane was given back already. The destructor's call after an explicit
    // Clear thus leaves newer text alone.
    if (!m_bar || !m_statusBar || m_bar->isHidden()) return;
    m_bar->hide();
    // Pane 0 gets the ready text whatever it showed before; other panes get the text saved by the
    // constructor.
    m_statusBar->SetPaneTextSafe(m_pane, m_pane == 0 ? QString::fromStdString(LoadResString(kTextReady)) : m_previous);
}

bool CProgressBar::eventFilter(QObject* object, QEvent* event) {
    if (event->type() == QEvent::Resize || event->type() == QEvent::LayoutRequest) Place();
    return QObject::eventFilter(object, event);
}

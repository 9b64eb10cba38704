/*
 * Fills the status bar with panes that paint themselves and reports left clicks on them by number.
 * A pane's number is its index both in the table of indicators and in the bar's list, so the two
 * must keep the same order. Changing the layout adds or removes panes at the end only. Text and
 * geometry requests check the number first and do nothing, or return an empty value, when it is
 * out of range.
 */
#include "windows/controls/status_bar.h"

#include <QMouseEvent>
#include <QPainter>

#include "windows/controls/house_style.h"

/// One pane. It paints itself, so that a long text never widens the window.
class StatusPane : public QWidget {
public:
    StatusPane(const QString& icon, int width, QWidget* parent) : QWidget(parent) {
        if (!icon.isEmpty()) m_icon = HouseIcon(icon);
        setMinimumWidth(width);
    }
    // The width comes from the fixed minimum and not from the text, which is what keeps long texts
    // from pushing the window wider.
    QSize sizeHint() const override { return {minimumWidth(), qMax(20, fontMetrics().height() + 4)}; }
    void SetText(const QString& text) {
        if (text == m_text) return;
        m_text = text;
        // Paints immediately instead of waiting for the event loop, so that messages appear even
        // while the caller is busy.
        repaint();
    }
    const QString& Text() const { return m_text; }

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        QRect place = rect().adjusted(4, 0, -4, 0);
        if (!m_icon.isNull()) {
            painter.setPen(palette().color(QPalette::Mid));
            painter.drawLine(0, 3, 0, height() - 4);
            m_icon.paint(&painter, QRect(place.left(), (height() - 16) / 2, 16, 16));
            // The text starts 20 pixels further on: 16 for the icon and 4 for a gap.
            place.adjust(20, 0, 0, 0);
        }
        painter.setPen(palette().color(QPalette::WindowText));
        painter.drawText(place, Qt::AlignVCenter | Qt::TextSingleLine,
                         fontMetrics().elidedText(m_text, Qt::ElideRight, place.width()));
    }

private:
    QIcon m_icon;
    QString m_text;
};

namespace {
struct Indicator {
    const char* icon;
    const char* tip;
    int width;
};
const Indicator kIndicators[] = {{"", "", 200},
                                 {"paper-size", "Paper Size", 130},
                                 {"image-size", "Image Size", 130},
                                 {"zoom", "Print Scale", 70},
                                 {"zoom-sheet", "Screen Magnification", 70},
                                 {"offset", "Offset", 160}};
}  // namespace

CDVStatusBar::CDVStatusBar(QWidget* parent) : QStatusBar(parent) { SetLayout(true); }

void CDVStatusBar::SetLayout(bool simple) {
    const size_t count = simple ? 1 : std::size(kIndicators);
    // Removing from the back leaves pane 0 and its text untouched when the bar turns simple.
    while (m_panes.size() > count) {
        delete m_panes.back();
        m_panes.pop_back();
    }
    while (m_panes.size() < count) {
        const Indicator& indicator = kIndicators[m_panes.size()];
        auto* pane = new StatusPane(indicator.icon, indicator.width, this);
        pane->setAccessibleName(indicator.tip);
        pane->setToolTip(indicator.tip);
        // Only the message pane stretches and takes up the spare width.
        addWidget(pane, m_panes.empty() ? 1 : 0);
        // A child created when its parent is already on screen stays hidden until it is shown.
        pane->show();
        m_panes.push_back(pane);
    }
}

void CDVStatusBar::SetPaneTextSafe(int pane, const QString& text) {
    if (pane >= 0 && pane < PaneCount()) m_panes[static_cast<size_t>(pane)]->SetText(text);
}

QString CDVStatusBar::PaneText(int pane) const {
    return pane >= 0 && pane < PaneCount() ? m_panes[static_cast<size_t>(pane)]->Text() : QString();
}

QRect CDVStatusBar::PaneRect(int pane) const {
    return pane >= 0 && pane < PaneCount() ? m_panes[static_cast<size_t>(pane)]->geometry() : QRect();
}

int CDVStatusBar::HitTestPane(const QPoint& point) const {
    for (int pane = 0; pane < PaneCount(); ++pane)
        if (PaneRect(pane).contains(point)) return pane;
    return -1;
}

// The panes don't handle mouse presses, so Qt passes these on to the bar, with the position in the
// bar's coordinates as HitTestPane needs it.
void CDVStatusBar::mousePressEvent(QMouseEvent* event) {
    const int pane = event->button() == Qt::LeftButton ? HitTestPane(event->pos()) : -1;
    if (pane >= 0) emit PaneClicked(pane, PaneRect(pane));
    QStatusBar::mousePressEvent(event);
}

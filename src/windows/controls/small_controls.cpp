/*
 * Paints two display widgets, a roll's status field and a picture, and keeps a page's background
 * equal to that of its host panel. The two display widgets only hold state that their paint
 * handlers read afresh, so a change of state needs an update() from the owner. The page instead
 * watches its host through an event filter and copies the colour when the host's palette changes.
 */
#include "windows/controls/small_controls.h"

#include <QEvent>
#include <QPainter>

CRollInfoCtrl::CRollInfoCtrl(QWidget* parent) : QWidget(parent) {
    QFont small = font();
    small.setPixelSize(13);
    setFont(small);
}

void CRollInfoCtrl::SetRollInfo(const QString& name, const QString& media, int status, float width, int value) {
    m_name = name;
    m_media = media;
    m_status = status;
    m_width = width;
    m_value = value;
    setToolTip((name + " " + media).trimmed());
}

QColor CRollInfoCtrl::GetStatusColor() const {
    switch (m_status) {
        case 0: return {255, 98, 98};
        case 1: return {255, 255, 0};
        case 2: return {0, 255, 128};
        default: return {0, 255, 0};
    }
}

void CRollInfoCtrl::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), isEnabled() ? GetStatusColor() : palette().color(QPalette::Button));
    painter.setPen(isEnabled() ? QColor(Qt::black) : palette().color(QPalette::Disabled, QPalette::Text));
    painter.drawText(rect().adjusted(2, 0, -2, 0), Qt::AlignHCenter | Qt::AlignVCenter | Qt::TextSingleLine,
                     fontMetrics().elidedText(m_name + " " + m_media, Qt::ElideRight, width() - 4));
    painter.setPen(Qt::white);
    // The outline falls one pixel beyond the rectangle at the right and bottom, so both are drawn
    // in by 1.
    painter.drawRect(rect().adjusted(0, 0, -1, -1));
}

void CDVStaticImageCtrl::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.fillRect(rect(), background);
    if (!picture.isNull()) {
        const QSize size = picture.deviceIndependentSize().toSize();
        const QPoint at = centred ? QPoint((width() - size.width()) / 2, (height() - size.height()) / 2) : QPoint();
        QRect place(at, size);
        // A 10 by 10 picture centred in a 40 by 20 widget starts at (15, 5); full width turns that
        // into (0, 5, 40, 10).
        if (stretch == kFullWidth) place = QRect(0, at.y(), width(), size.height());
        else if (stretch == kFullHeight) place = QRect(at.x(), 0, size.width(), height());
        else if (stretch == kWhole) place = rect();
        else if (stretch != kNatural) place = QRect(at, this->size());
        painter.drawPixmap(place, picture);
    }
    if (borderWidth > 0) {
        painter.setPen(QPen(borderColor, borderWidth, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
        // A pen straddles its line, so moving in by half its width, 1.5 for a border of 3, keeps
        // the whole border visible.
        const qreal half = borderWidth / 2.0;
        painter.drawRect(QRectF(rect()).adjusted(half, half, -half, -half));
    }
}

void CTaskPanelDlg::SetHost(QWidget* panel) {
    // The former panel must stop reporting here before it is forgotten.
    if (m_host) m_host->removeEventFilter(this);
    m_host = panel;
    if (m_host) m_host->installEventFilter(this);
    TakeColour();
}

bool CTaskPanelDlg::eventFilter(QObject* object, QEvent* event) {
    if (object == m_host && event->type() == QEvent::PaletteChange) TakeColour();
    return QWidget::eventFilter(object, event);
}

void CTaskPanelDlg::TakeColour() {
    setAutoFillBackground(m_host != nullptr);
    // An empty palette drops the copied colour, and the page inherits its colours again.
    if (!m_host) return setPalette({});
    QPalette colours = palette();
    colours.setColor(QPalette::Window, m_host->palette().color(m_host->backgroundRole()));
    setPalette(colours);
}

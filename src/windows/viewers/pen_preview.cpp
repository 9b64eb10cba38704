/*
 * Draws a sample of one pen: a filled field, the pen's number and an angled line. Show copies the
 * record and asks for a repaint, and paintEvent draws from that copy.
 */
#include "windows/viewers/pen_preview.h"

#include <QPainter>
#include <algorithm>

#include "drawing/pattern_brush.h"
#include "drawing/units.h"
#include "windows/viewers/pen_set_model.h"

namespace {

constexpr int kNarrowest = 40;  // with a line

QBrush ShadeOf(const PenEntry& pen) {
    DeviceBrush shade;
    CPatternBrush().Create(shade, pen.greyIndex, pen.colour, false, true);
    // Without a positive index or a tile, the field gets the plain colour.
    const auto* tile = pen.greyIndex > 0 ? shade.Tile() : nullptr;
    if (!tile) return ToQColor(pen.colour);
    QImage image(32, 32, QImage::Format_RGB32);
    // The 1024 entries go in row by row: entry 33 lands at x = 1, y = 1.
    for (int i = 0; i < 1024; ++i) image.setPixelColor(i % 32, i / 32, ToQColor((*tile)[static_cast<size_t>(i)]));
    return QBrush(image);
}

}  // namespace

CPenPreviewWnd::CPenPreviewWnd(QWidget* parent) : QFrame(parent) {
    setFrameStyle(QFrame::StyledPanel | QFrame::Plain);
    setMinimumSize(240, 80);
}

void CPenPreviewWnd::Show(const PenEntry& pen) {
    m_pen = pen;
    update();
}

void CPenPreviewWnd::paintEvent(QPaintEvent* event) {
    QPainter painter(this);
    const QRect all = contentsRect();
    painter.fillRect(all, Qt::white);
    const QRect shade = QRect(all.left(), all.top(), all.width() / 3, all.height()).adjusted(2, 2, -2, -2);
    painter.fillRect(shade, ShadeOf(m_pen));
    painter.setPen(Qt::black);
    painter.drawRect(shade.adjusted(0, 0, -1, -1));
    if (m_pen.penNumber >= 0)
        painter.drawText(QPoint(all.left() + all.width() / 3 + 1, all.top() + 1 + painter.fontMetrics().ascent()),
                         QString::number(m_pen.penNumber));
    if (all.width() >= kNarrowest) {
        const double width = m_pen.width * GetUnitFactor(m_pen.widthUnit, kUnitMillimetre) * kPlotUnitsPerMillimetre;
        // Limited to the widget's width before the cast, so a huge width still fits an int. The
        // shift moves the line's start to the right and its end upwards.
        const int shift = static_cast<int>(std::clamp(width, 0.0, double(all.width())));
        const int right = all.right() - all.width() / 6, middle = all.center().y() - 2;
        painter.setPen(QPen(ToQColor(m_pen.colour), 2));
        painter.drawPolyline(QPolygon({{all.left() + all.width() / 3 + 2 + shift, middle}, {right, middle},
                                       {right, all.bottom() - shift - 3}}));
    }
    // The base class draws the frame with a painter of its own, and a widget can have just one
    // active at a time.
    painter.end();
    QFrame::paintEvent(event);
}

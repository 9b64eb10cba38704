/*
 * Paints a grey field with a white sheet and a sample house on it. Each setter stores one setting
 * and asks for a repaint, and paintEvent then works from the members alone. Lengths stay in inches
 * up to the painter's transform, where the fit factor turns them into pixels.
 */
#include "windows/jobsettings/image_preview.h"

#include <QPainter>

namespace {

constexpr QSizeF kDrawing{36, 48};
constexpr int kMargin = 7, kShadow = 3;

/// A house, so that one sees how it is turned; on a sheet of 36 by 48.
void DrawSample(QPainter& painter) {
    painter.drawRect(QRectF(1.5, 1.5, 33, 45));
    painter.drawRect(QRectF(19.5, 39, 15, 7.5));
    painter.drawLine(QPointF(19.5, 42.5), QPointF(34.5, 42.5));
    painter.drawPolyline(QPolygonF{{7, 32}, {7, 18}, {18, 8}, {29, 18}, {29, 32}, {7, 32}});
    painter.drawRect(QRectF(10.5, 22, 5, 10));
    painter.drawRect(QRectF(20, 20, 6, 5));
}

}  // namespace

CImagePreview::CImagePreview(QWidget* parent) : QWidget(parent) { setMinimumSize(190, 240); }

void CImagePreview::SetPaperSize(QSizeF size) {
    // A size without a positive width and height is dropped, since paintEvent divides by both.
    if (size.width() > 0 && size.height() > 0) m_sheet = size;
    update();
}

void CImagePreview::SetScale(double percent) {
    if (percent > 0) m_scale = percent / 100;
    update();
}

void CImagePreview::SetRotation(int degrees) {
    m_rotation = degrees;
    update();
}

void CImagePreview::SetMirrored(bool mirrored) {
    m_mirrored = mirrored;
    update();
}

void CImagePreview::SetAnchor(int anchor) {
    m_anchor = anchor;
    update();
}

void CImagePreview::SetPlacementOffset(QPointF offset) {
    m_anchor = kByOffset;
    m_offset = offset;
    update();
}

// At 90 degrees the drawing takes up 48 by 36. Anchors split the free space in halves: 5 is column
// 2, row 1, so the whole free width and half the free height lie before it.
QRectF CImagePreview::Place() const {
    const QSizeF size = (m_rotation % 180 == 0 ? kDrawing : kDrawing.transposed()) * m_scale;
    if (m_anchor == kByOffset) return {m_offset, size};
    const QSizeF free = m_sheet - size;
    return {QPointF(free.width() * (m_anchor % 3) / 2, free.height() * (m_anchor / 3) / 2), size};
}

void CImagePreview::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.fillRect(rect(), QColor(0x7B, 0x7B, 0x7B));
    const QRect inside = rect().adjusted(kMargin, kMargin, -kMargin, -kMargin);
    const double fit = std::min(inside.width() / m_sheet.width(), inside.height() / m_sheet.height());
    const QSizeF size = m_sheet * fit;
    const QRectF sheet(inside.center() - QPointF(size.width(), size.height()) / 2, size);
    painter.fillRect(sheet.translated(kShadow, kShadow), Qt::black);
    painter.fillRect(sheet, Qt::white);

    const QRectF place = Place();
    painter.translate(sheet.topLeft());
    painter.scale(fit, fit);
    QPen pen(QColor(0x1F, 0x6F, 0xB2), 1.5);
    pen.setCosmetic(true);
    pen.setStyle(Qt::DotLine);
    painter.setPen(pen);
    painter.drawRect(place);
    pen.setStyle(Qt::SolidLine);
    painter.setPen(pen);
    // The transforms act on the drawing from the last to the first: centre to the origin, scale
    // and mirror, turn, move into place.
    painter.translate(place.center());
    painter.rotate(m_rotation);
    painter.scale(m_mirrored ? -m_scale : m_scale, m_scale);
    painter.translate(-kDrawing.width() / 2, -kDrawing.height() / 2);
    DrawSample(painter);
}

/*
 * Keeps paper size, turn, scale and anchor, and draws from them a sheet with a sample on it. The
 * setters store their value and ask for a repaint; Drawing() then works out the place in paper
 * units, and paintEvent() scales that to pixels.
 */
#include "viewers/image_preview.h"

#include <QPainter>

#include "platform/text.h"

namespace {

constexpr QSizeF kDrawing{36, 48};  // that the sample stands for
constexpr int kFrame = 7, kShadow = 3;

/// Has an upper side and a left one.
QImage MakeSample() {
    // Three to four, like the 36 to 48 of kDrawing, so stretching it into its place does not
    // distort it.
    QImage image(180, 240, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(Qt::black, 4));
    painter.drawRect(12, 12, 156, 216);
    painter.drawRect(100, 190, 68, 38);
    painter.drawLine(110, 204, 158, 204);
    painter.drawLine(110, 214, 140, 214);
    painter.setPen(QPen(QColor(0x20, 0x50, 0xA0), 5));
    painter.drawPolyline(QPolygonF({{36, 150}, {36, 84}, {90, 40}, {144, 84}, {144, 150}, {36, 150}}));
    painter.drawRect(52, 108, 24, 42);
    return image;
}

}  // namespace

CImagePreview::CImagePreview(QWidget* parent) : QWidget(parent), m_sample(MakeSample()) { setAccessibleName("Preview"); }

void CImagePreview::SetPaperSize(const std::string& text) {
    const size_t x = text.find('x');
    if (x == std::string::npos) return;
    const QSizeF size(ToNumber(text.substr(0, x)), ToNumber(text.substr(x + 1)));
    // A side of zero or less would spoil the divisions in paintEvent(), so the former paper stays.
    if (size.isEmpty()) return;
    m_paper = size;
    update();
}

void CImagePreview::SetScale(const std::string& text) {
    m_scale = std::max(ToNumber(text) / 100, 0.0);
    update();
}

void CImagePreview::SetLandscape(bool landscape) {
    // Swaps the sides only when the flag changes: 36x48 becomes 48x36, and a second call for
    // landscape leaves it so.
    if (m_landscape != landscape) m_paper.transpose();
    m_landscape = landscape;
    update();
}

void CImagePreview::SetRotation(int degrees) {
    // Brings other turns into 0 to 270: 450 gives 90, and -90 gives -1, then 3, so 270.
    m_rotation = (degrees / 90 % 4 + 4) % 4 * 90;
    update();
}

void CImagePreview::ToggleMirror() {
    m_mirrored = !m_mirrored;
    update();
}

void CImagePreview::SetAnchor(Anchor anchor) {
    m_anchor = anchor;
    update();
}

void CImagePreview::SetPlacementOffset(const std::string& x, const std::string& y) {
    m_offset = {ToNumber(x), ToNumber(y)};
    SetAnchor(kByOffset);
}

QRectF CImagePreview::Drawing() const {
    const QSizeF size = (m_rotation % 180 == 0 ? kDrawing : kDrawing.transposed()) * m_scale;
    if (m_anchor == kByOffset) return {m_offset, size};
    // Negative when the drawing is larger than the paper; a centred one then sticks out evenly on
    // both sides.
    const QSizeF room = m_paper - size;
    // The anchors count row by row: kBottomCenter is 7, so column 1 and row 2, which means half
    // the spare width and all the spare height.
    return {QPointF(room.width() * (m_anchor % 3) / 2, room.height() * (m_anchor / 3) / 2), size};
}

void CImagePreview::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), QColor(0x7B, 0x7B, 0x7B));
    const QSizeF room = rect().adjusted(kFrame, kFrame, -kFrame, -kFrame).size();
    // The tighter side decides: 180 x 180 pixels leave 166, so 36x48 paper gets 166 / 48, about
    // 3.46.
    const double fit = std::min(room.width() / m_paper.width(), room.height() / m_paper.height());
    if (!(fit > 0)) return;
    const QRectF sheet(QPointF(2, 2), m_paper * fit);
    painter.fillRect(sheet.translated(kShadow, kShadow), Qt::black);
    painter.fillRect(sheet, Qt::white);

    const QRectF drawing = Drawing();
    const QRectF place(drawing.topLeft() * fit + sheet.topLeft(), drawing.size() * fit);
    // Beyond the sheet only its lines show.
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    // Turned first and mirrored afterwards, so left and right are swapped as seen on the sheet,
    // whatever the turn.
    const QImage turned = m_sample.transformed(QTransform().rotate(m_rotation)).mirrored(m_mirrored, false);
    painter.drawImage(place, turned);
    painter.setPen(QPen(Qt::darkGray, 1, Qt::DotLine));
    painter.drawRect(place.adjusted(0, 0, -1, -1));
}

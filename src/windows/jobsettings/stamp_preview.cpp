/*
 * Paints the two previews of the stamp editor. CStPreviewPane turns the state into a renderer,
 * draws it as black dots and shrinks them to grey pixels; it also supplies the stamp's size in
 * inches. CStPositionPane needs no renderer: it takes that size with the state's angle, anchor and
 * offset, and draws a plain outline on a scaled sheet. SetStamp stores and asks for a repaint, and
 * the costly picture is made only while painting.
 */
#include "windows/jobsettings/stamp_preview.h"

#include <QPainter>
#include <cstring>

namespace {

constexpr int kMargin = 6;
constexpr int kDotsPerPixel = 3;  // the print's dots, seen from afar
constexpr double kMillimetresPerInch = 25.4;

// The state counts in tenths, so 455 gives 45.5; dividing by 10.0 keeps the half degree.
double ToDegrees(const CStampState& state) {
    return (state.m_nRotationMode == CStampState::kCharacters ? state.m_nCharRotation : state.m_nBaselineRotation) /
           10.0;
}

}  // namespace

CStPreviewPane::CStPreviewPane(QWidget* parent) : QWidget(parent) { setMinimumSize(320, 130); }

void CStPreviewPane::SetStamp(const CStampState& state) {
    // The old stamp and picture go first, so after a failure only the message is left to paint. An
    // empty picture also forces a new one when the scale is unchanged.
    m_stamp.reset();
    m_picture = {};
    if (auto stamp = CStampRenderer::Create(state)) {
        // A stamp can be drawn and still have a problem to report. The text is fetched before the
        // renderer is moved away.
        m_problem = QString::fromStdString(stamp.Value().Problem());
        m_stamp = std::move(stamp.Value());
    } else {
        m_problem = QString::fromStdString(stamp.Failure().text);
    }
    update();
}

QSizeF CStPreviewPane::StampSize() const {
    // Without a stamp the size is empty, which makes the position pane show the bare sheet.
    if (!m_stamp) return {0, 0};
    return QSizeF(m_stamp->Block().width, m_stamp->Block().height) / CStampRenderer::kUnitsPerInch;
}

// Needs m_stamp to be set. The scale is in device pixels per canvas unit.
QImage CStPreviewPane::Picture(double scale) const {
    // Rounds up, so that no edge is cut off, and gives at least 1: 100.5 becomes 101, while 100
    // stays 100.
    const auto pixels = [&](double units) { return std::max(1, static_cast<int>(units * scale + 0.999)); };
    const QSize size(pixels(m_stamp->Canvas().width), pixels(m_stamp->Canvas().height));
    auto dots = CreateBitmapContext(
        {.width = size.width() * kDotsPerPixel, .height = size.height() * kDotsPerPixel, .bitsPerPixel = 1});
    // A null image is painted as nothing, and the next painting tries again.
    if (!dots) return {};
    m_stamp->Draw(dots.Value(), {0, 0}, scale * kDotsPerPixel);
    const DeviceBitmap& bitmap = *dots.Value().GetCurrentBitmap();
    QImage image(bitmap.Width(), bitmap.Height(), QImage::Format_Mono);
    // A cleared bit is paper and a set bit is ink.
    image.setColorTable({qRgb(255, 255, 255), qRgb(0, 0, 0)});
    // Copied row by row, as the two bitmaps may pad their rows differently. Only the bytes in use
    // are taken: 30 dots need (30 + 7) / 8 = 4 bytes.
    for (int y = 0; y < image.height(); ++y)
        std::memcpy(image.scanLine(y), bitmap.Row(y), static_cast<size_t>(image.width() + 7) / 8);
    // Each pixel is mixed from about 3 by 3 dots, so three black dots among nine give a light
    // grey.
    return image.convertToFormat(QImage::Format_Grayscale8)
        .scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

void CStPreviewPane::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), Qt::white);
    painter.setPen(palette().color(QPalette::Mid));
    painter.drawRect(rect().adjusted(0, 0, -1, -1));
    QRect inside = rect().adjusted(kMargin, kMargin, -kMargin, -kMargin);
    if (!m_problem.isEmpty()) {
        painter.setPen(QColor(0xB0, 0x20, 0x20));
        const int flags = Qt::AlignBottom | Qt::AlignLeft | Qt::TextWordWrap;
        const QRect text = painter.boundingRect(inside, flags, m_problem);
        painter.drawText(inside, flags, m_problem);
        // The stamp gets the room above the message. With the text starting at 100 it ends at 94,
        // but never above the top of the area.
        inside.setBottom(std::max(inside.top(), text.top() - kMargin));
    }
    if (!m_stamp || m_stamp->Canvas().width <= 0 || m_stamp->Canvas().height <= 0) return;
    // At most 1, so a small stamp isn't enlarged. A canvas 600 wide in 300 pixels gives 0.5; on a
    // screen with pixel ratio 2 the picture is then made at scale 1 and still covers 300 logical
    // pixels.
    const double fit =
        std::min({1.0, inside.width() / m_stamp->Canvas().width, inside.height() / m_stamp->Canvas().height});
    const double scale = fit * devicePixelRatioF();
    if (m_picture.isNull() || scale != m_pictureScale) m_picture = Picture(scale);
    m_pictureScale = scale;
    m_picture.setDevicePixelRatio(devicePixelRatioF());
    painter.drawImage(inside.topLeft(), m_picture);
}

CStPositionPane::CStPositionPane(QSizeF sheet, QWidget* parent) : QWidget(parent), m_sheet(sheet) {
    setMinimumSize(320, 240);
}

void CStPositionPane::SetStamp(const CStampState& state, QSizeF size) {
    m_stamp = size;
    m_degrees = ToDegrees(state);
    m_anchor = state.m_nAnchor;
    // The state holds millimetres and the pane works in inches, so 25.4 becomes 1.
    m_offset = QPointF(state.m_fOffsetX, state.m_fOffsetY) / kMillimetresPerInch;
    update();
}

QPolygonF CStPositionPane::Place() const {
    // Qt's y axis points down, where a positive angle turns clockwise; the minus makes it
    // counter-clockwise.
    const QPolygonF turned = QTransform().rotate(-m_degrees).map(QPolygonF(QRectF({0, 0}, m_stamp)));
    const QRectF box = turned.boundingRect();
    // Anchors 0 to 8 run row by row through a 3 by 3 grid, and other values count as 0, the top
    // left. Anchor 5 is column 2, row 1: with 10 by 4 inches free, the stamp moves by 10 and 2.
    const int anchor = m_anchor >= 0 && m_anchor <= 8 ? m_anchor : 0;
    const QPointF free(m_sheet.width() - box.width(), m_sheet.height() - box.height());
    // Turning shifts the box away from the origin, so its corner is subtracted. A stamp of 4 by 1
    // turned by 90 degrees starts at (0, -4).
    return turned.translated(QPointF(free.x() * (anchor % 3) / 2, free.y() * (anchor / 3) / 2) + m_offset -
                             box.topLeft());
}

void CStPositionPane::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    // One pixel is kept back for the line at the right and bottom. A pane of 321 by 241 shows a
    // sheet of 8 by 12 inches at 20 pixels per inch, with 80 pixels to its left.
    const double scale = std::min((width() - 1) / m_sheet.width(), (height() - 1) / m_sheet.height());
    const QSizeF sheet = m_sheet * scale;
    const QRectF page(QPointF((width() - 1 - sheet.width()) / 2, 0), sheet);
    painter.fillRect(page, Qt::white);
    painter.setPen(palette().color(QPalette::Mid));
    painter.drawRect(page);
    if (m_stamp.isEmpty()) return;
    // Set after the frame is drawn; from here on, parts of the stamp beyond the sheet are hidden.
    painter.setClipRect(page);
    painter.setPen(Qt::blue);
    painter.setBrush(Qt::cyan);
    painter.drawPolygon(QTransform::fromScale(scale, scale).map(Place()).translated(page.topLeft()));
}

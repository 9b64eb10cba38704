/*
 * Paints a ruler with ticks, numbers and a mark for the mouse, horizontal or vertical. The setters
 * only store a value and ask for a repaint when it changed; paintEvent() works out everything
 * else, reading the unit from the settings each time. Both orientations share the same drawing
 * code, the vertical one through a rotated painter.
 */
#include "windows/viewers/rulers.h"

#include <QPainter>
#include <algorithm>
#include <cmath>

#include "core/settings.h"
#include "platform/text.h"

namespace {

constexpr int kThickness = 21;
constexpr double kTwoDecimals = 300;  // pixels per inch

struct Step {
    double above;  // pixels per unit
    double units;  // 0: no ticks
};
// Both tables must run from large to small, because the first row whose limit is exceeded wins.
constexpr Step kInches[] = {{5000, 0.01}, {2000, 0.02}, {1000, 0.05}, {400, 0.1}, {200, 0.2}, {100, 0.5}, {40, 1},
                            {20, 2}, {10, 4}, {5, 8}, {2.7, 16}, {1.2, 32}, {0.6, 64}, {0.3, 128}, {0.15, 256},
                            {0.06, 512}, {0.039, 1024}, {0.019, 2048}};
constexpr Step kMillimetres[] = {{2500, 0.02}, {1200, 0.05}, {600, 0.1}, {250, 0.2}, {120, 0.5}, {60, 1}, {25, 2},
                                 {12, 5}, {6, 10}, {2.5, 20}, {1.25, 50}, {0.6, 100}, {0.25, 200}, {0.125, 500},
                                 {0.06, 1000}, {0.025, 2000}, {0.0125, 5000}, {0.006, 10000}, {0.0025, 20000}};
// Above these scales no ticks are drawn at all.
constexpr double kMostInches = 10000, kMostMillimetres = 6000;

}  // namespace

// At 96 pixels per inch the limit 100 isn't exceeded but 40 is, so the step is 1 inch. In
// millimetres that scale is about 3.78, which gives 20. Below the last limit the result is 0,
// meaning no ticks.
double RulerStep(double pixelsPerUnit, bool metric) {
    if (pixelsPerUnit > (metric ? kMostMillimetres : kMostInches)) return 0;
    const std::span<const Step> steps = metric ? std::span<const Step>(kMillimetres) : kInches;
    const auto found = std::ranges::find_if(steps, [=](const Step& step) { return pixelsPerUnit > step.above; });
    return found == steps.end() ? 0 : found->units;
}

CRuler::CRuler(Qt::Orientation orientation, QWidget* parent) : QWidget(parent), m_orientation(orientation) {
    orientation == Qt::Horizontal ? setFixedHeight(kThickness) : setFixedWidth(kThickness);
}

void CRuler::SetScale(double pixelsPerInch, double origin) {
    if (pixelsPerInch == m_pixelsPerInch && origin == m_origin) return;
    m_pixelsPerInch = pixelsPerInch;
    m_origin = origin;
    update();
}

void CRuler::SetMouse(int position) {
    if (position == m_mouse) return;
    m_mouse = position;
    update();
}

void CRuler::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), Qt::white);
    // Drawn lying; the vertical one is turned to the left and counts from below.
    const bool upright = m_orientation == Qt::Vertical;
    const int length = upright ? height() : width();
    // The origin is given from the top, but the turned axis begins at the bottom: with a height of
    // 500, 100 becomes 400.
    const double origin = upright ? length - m_origin : m_origin;
    if (upright) {
        // After this, x runs up the widget and y from its left edge to the right.
        painter.translate(0, length);
        painter.rotate(-90);
    }
    QFont font("Arial");
    font.setPixelSize(9);
    painter.setFont(font);

    const bool metric = CSettingsManager().GetUnits() == 1;
    const double scale = metric ? m_pixelsPerInch / 25.4 : m_pixelsPerInch;
    const double step = RulerStep(scale, metric);
    const int parts = metric ? 5 : 4;
    const double part = step * scale / parts;
    // A step of 0 makes part 0 too, so the divisions here and below are guarded by it. Only the
    // vertical ruler goes below zero; the horizontal one starts at 0 or later.
    const int first = upright && step > 0 ? static_cast<int>(std::floor(-origin / part)) : 0;
    // Starts one whole step before the visible edge, so that a number whose tick is just outside
    // still shows its end. With an origin of -200 and parts of 24 pixels, i begins at 8 - 4 = 4.
    for (int i = std::max(first, step > 0 ? static_cast<int>(-origin / part) - parts : 0); step > 0; ++i) {
        const int x = static_cast<int>(std::floor(origin + i * part));
        if (x > length) break;
        // Inches are cut into quarters with a longer tick in the middle, millimetre steps into
        // fifths, which have no middle.
        const bool whole = i % parts == 0, half = !metric && i % parts % 2 == 0;
        painter.setPen(whole ? QColor(0x33, 0x3d, 0x46) : QColor(0x8d, 0x99, 0xa5));
        painter.drawLine(x, 0, x, whole ? kThickness : kThickness / (half ? 2 : 4));
        if (!whole) continue;
        const int decimals = metric || m_pixelsPerInch > kTwoDecimals ? 2 : 1;
        // Only whole steps get here, so the integer division is exact: i = 8 with 4 parts and a
        // step of 0.5 gives 1.
        painter.drawText(x + 3, kThickness - 4, QString::fromStdString(Format("%.*f", decimals, i / parts * step)));
    }
    painter.setPen(QColor(0xb4, 0xbd, 0xc6));
    painter.drawLine(0, upright ? kThickness - 1 : 0, length, upright ? kThickness - 1 : 0);
    // A negative position means that there is no mouse to mark.
    if (m_mouse < 0) return;
    painter.setPen(QColor(0xd0, 0x30, 0x20));
    const int mouse = upright ? length - m_mouse : m_mouse;
    painter.drawLine(mouse, 0, mouse, kThickness);
}

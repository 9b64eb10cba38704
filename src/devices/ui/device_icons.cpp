/*
 * Draws a printer's icon as a coloured square with two letters, found in a table by printer type.
 * A type that isn't in the table gets the general printer icon instead. Each size is drawn anew
 * rather than scaled, so the letters stay sharp.
 */
#include "devices/ui/device_icons.h"

#include <QPainter>
#include <algorithm>
#include <iterator>

#include "app/controls/house_style.h"
#include "devices/device_record.h"

namespace {

// Types may share a sign. The colours are written as alpha, red, green, blue, and FF in front
// makes them opaque.
constexpr struct Sign {
    int printerType;
    const char* letters;
    uint32_t color;
} kSigns[] = {{kPrinterOce, "Oc", 0xFFB3261E},       {kPrinterRoz, "Ro", 0xFF1F6FB2},       {kPrinterSnmp, "Ro", 0xFF1F6FB2},
              {kPrinterXerox, "Xe", 0xFFC2410C},     {kPrinterXeroxFuji, "XF", 0xFF8A4B08}, {kPrinterHp, "HP", 0xFF0E7490},
              {kPrinterHpDesignJet, "HP", 0xFF0E7490}, {kPrinterHpPageWide, "HP", 0xFF0E7490}, {kPrinterRicoh, "Ri", 0xFF7E22CE},
              {kPrinterSeiko, "Se", 0xFF2E7D32}};

QPixmap Draw(const Sign& sign, int size) {
    QPixmap pixmap(size, size);
    pixmap.fill(Qt::transparent);
    QPainter painter(&pixmap);
    painter.setRenderHint(QPainter::Antialiasing);
    // All measures follow from this: at size 48 the edge is 2, the square runs from 2 to 46 and
    // its corners have a radius of 8. The inset leaves room for the outer half of the pen.
    const double edge = size / 24.0;
    painter.setPen(QPen(Qt::white, edge));  // stands out on the selection
    painter.setBrush(QColor::fromRgba(sign.color));
    painter.drawRoundedRect(QRectF(edge, edge, size - 2 * edge, size - 2 * edge), 4 * edge, 4 * edge);
    QFont font = painter.font();
    font.setPixelSize(size / 2);
    font.setBold(true);
    painter.setFont(font);
    painter.setPen(Qt::white);
    painter.drawText(pixmap.rect(), Qt::AlignCenter, sign.letters);
    return pixmap;
}

}  // namespace

QIcon PrinterTypeIcon(int printerType) {
    const Sign* const sign = std::ranges::find(kSigns, printerType, &Sign::printerType);
    if (sign == std::end(kSigns)) return HouseIcon("printer");
    QIcon icon;
    for (const int size : {24, 36, 48, 72}) {
        const QPixmap picture = Draw(*sign, size);
        icon.addPixmap(picture);
        icon.addPixmap(picture, QIcon::Selected);  // else it is tinted into the colour of the selection
    }
    return icon;
}

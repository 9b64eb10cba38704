/*
 * Marks the printer icon with a coloured dot for the types listed in kFamilies and returns it
 * plain for others.
 */
#include "windows/controls/printer_icon.h"

#include <QPainter>

#include "devices/device_record.h"
#include "windows/controls/house_style.h"

namespace {

constexpr struct {
    int printerType;
    QRgb colour;
} kFamilies[] = {{kPrinterOce, 0xFFD03030},       {kPrinterRoz, 0xFF2F6FD0},    {kPrinterSnmp, 0xFF2F6FD0},
                 {kPrinterXerox, 0xFFC040A0},     {kPrinterHp, 0xFF20A0C8},     {kPrinterHpDesignJet, 0xFF20A0C8},
                 {kPrinterHpPageWide, 0xFF20A0C8}, {kPrinterRicoh, 0xFFE08A20}, {kPrinterXeroxFuji, 0xFF7A55C0},
                 {kPrinterSeiko, 0xFF30A050}};

}  // namespace

QIcon PrinterIcon(int printerType) {
    const QIcon plain = HouseIcon("printer");
    for (const auto& family : kFamilies) {
        if (family.printerType != printerType) continue;
        QIcon marked;
        for (const int size : {16, 32, 64}) {
            // Ratio 1.0 makes the pixmap size by size pixels, which the dot's coordinates rely on.
            QPixmap picture = plain.pixmap(QSize(size, size), 1.0);
            QPainter painter(&picture);
            painter.setRenderHint(QPainter::Antialiasing);
            painter.setPen(QPen(Qt::white, size / 16.0));
            painter.setBrush(QColor(family.colour));
            // At size 32 the dot runs from 16.96 to 30.4, and half of the 2 pixel outline still
            // fits inside the edge.
            painter.drawEllipse(QRectF(size * 0.53, size * 0.53, size * 0.42, size * 0.42));
            // Painting must have ended before the pixmap is handed on.
            painter.end();
            marked.addPixmap(picture);
        }
        return marked;
    }
    return plain;
}

#include "windows/controls/file_icons.h"

#include <QPainter>
#include <QPainterPath>

#include "jobs/file_types.h"

namespace {

/// In a square of 16 units.
void DrawSign(QPainter& painter, FileSign sign, const QColor& color) {
    painter.setPen(QPen(color, 1.5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.setBrush(Qt::NoBrush);
    switch (sign) {
        case FileSign::Vector: painter.drawPolyline(QPolygonF({{5, 12}, {5, 6.5}, {11, 12}, {5, 12}})); break;
        case FileSign::Raster:
            painter.setPen(Qt::NoPen);
            painter.setBrush(color);
            for (int i = 0; i < 8; ++i) painter.drawRect(QRectF(4.5 + i % 3 * 2.5, 6 + i / 3 * 2.5, 1.8, 1.8));
            break;
        case FileSign::Document:
            for (const double y : {7.0, 9.5, 12.0}) painter.drawLine(QPointF(5, y), QPointF(y > 11 ? 8.5 : 11, y));
            break;
        case FileSign::Stamp: painter.drawEllipse(QPointF(8, 9.5), 3, 2.6); break;
        case FileSign::None: break;
    }
}

QPixmap Draw(const FileType& type, int size) {
    QPixmap pixmap(size, size);
    pixmap.fill(Qt::transparent);
    QPainter painter(&pixmap);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.scale(size / 16.0, size / 16.0);
    QPainterPath sheet;
    sheet.addPolygon(QPolygonF({{2.5, 1.5}, {10, 1.5}, {13.5, 5}, {13.5, 14.5}, {2.5, 14.5}}));
    sheet.closeSubpath();
    painter.setPen(QPen(QColor(type.color), 1));
    painter.setBrush(Qt::white);
    painter.drawPath(sheet);
    painter.drawPolyline(QPolygonF({{10, 1.5}, {10, 5}, {13.5, 5}}));
    DrawSign(painter, type.sign, QColor(type.color));
    return pixmap;
}

}  // namespace

QIcon FileTypeIcon(int fileType) {
    const FileType& type = FindFileType(fileType);
    QIcon icon;
    for (const int size : {16, 24, 32, 48}) {
        const QPixmap picture = Draw(type, size);
        icon.addPixmap(picture);
        icon.addPixmap(picture, QIcon::Selected);  // else it is tinted into the colour of the selection
    }
    return icon;
}

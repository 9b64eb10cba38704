/*
 * Paints the icons of file types at run time: a sheet with a folded corner in the colour of the
 * type and a small sign on it. FileTypeIcon looks up the type in kTypes, Draw paints the sheet
 * once for each icon size, and DrawSign adds the sign in the same scaled coordinates.
 */
#include "jobs/editor/file_icons.h"

#include <QPainter>
#include <QPainterPath>

namespace {

enum class Sign { None, Vector, Raster, Document, Stamp };

struct TypeIcon {
    int fileType;
    Sign sign;
    // As 0xAARRGGBB. QColor made from a QRgb ignores the alpha, so changing it has no effect here.
    QRgb color;
};
constexpr TypeIcon kTypes[] = {
    {1, Sign::Raster, 0xFF6B7C8C},  {11, Sign::Raster, 0xFF6B7C8C}, {12, Sign::Raster, 0xFF6B7C8C},
    {2, Sign::Vector, 0xFF1F6FB2},  {3, Sign::Vector, 0xFF1F6FB2},  {4, Sign::Raster, 0xFF8A5A00},
    {5, Sign::Document, 0xFFC0392B}, {16, Sign::Document, 0xFFC0392B}, {27, Sign::Document, 0xFFC0392B},
    {7, Sign::Vector, 0xFFB0398C},  {8, Sign::Vector, 0xFF0B7A75},  {10, Sign::Raster, 0xFF2E8B3D},
    {13, Sign::Vector, 0xFF5B4B8A}, {17, Sign::Vector, 0xFF8A5A00}, {18, Sign::Stamp, 0xFF1F6FB2},
    {21, Sign::Vector, 0xFFD06A00}, {26, Sign::Document, 0xFF1F6FB2}};

/// In a square of 16 units.
void DrawSign(QPainter& painter, Sign sign, const QColor& color) {
    // The width is in units of the scaled painter, so the line grows with the icon: 1.5 units are
    // 3 pixels at size 32.
    painter.setPen(QPen(color, 1.5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.setBrush(Qt::NoBrush);
    switch (sign) {
        case Sign::Vector: painter.drawPolyline(QPolygonF({{5, 12}, {5, 6.5}, {11, 12}, {5, 12}})); break;
        case Sign::Raster:
            painter.setPen(Qt::NoPen);
            painter.setBrush(color);
            // i % 3 is the column and i / 3, in whole numbers, the row. Square 7 lies at 4.5 + 1 *
            // 2.5 = 7 across and 6 + 2 * 2.5 = 11 down; the ninth place stays empty.
            for (int i = 0; i < 8; ++i) painter.drawRect(QRectF(4.5 + i % 3 * 2.5, 6 + i / 3 * 2.5, 1.8, 1.8));
            break;
        case Sign::Document:
            // The line at 12 ends at 8.5 instead of 11, like the last line of a paragraph.
            for (const double y : {7.0, 9.5, 12.0}) painter.drawLine(QPointF(5, y), QPointF(y > 11 ? 8.5 : 11, y));
            break;
        case Sign::Stamp: painter.drawEllipse(QPointF(8, 9.5), 3, 2.6); break;
        case Sign::None: break;
    }
}

QPixmap Draw(const TypeIcon& type, int size) {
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
    // The fold comes after the sheet, whose white filling would otherwise cover it.
    painter.drawPolyline(QPolygonF({{10, 1.5}, {10, 5}, {13.5, 5}}));
    DrawSign(painter, type.sign, QColor(type.color));
    return pixmap;
}

}  // namespace

QIcon FileTypeIcon(int fileType) {
    // Stays as it is when no entry matches: a grey sheet without a sign.
    TypeIcon type{fileType, Sign::None, 0xFF8D99A5};
    for (const TypeIcon& entry : kTypes)
        if (entry.fileType == fileType) type = entry;
    QIcon icon;
    for (const int size : {16, 24, 32, 48}) {
        const QPixmap picture = Draw(type, size);
        icon.addPixmap(picture);
        icon.addPixmap(picture, QIcon::Selected);  // else it is tinted into the colour of the selection
    }
    return icon;
}

#pragma once

#include <QScrollArea>

/// Holds a page of a sheet: as large as the page, but on a small screen the page scrolls.
class PageArea : public QScrollArea {
public:
    explicit PageArea(QWidget* page);
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;
};

/// Gives a sheet the size that it asks for, or the one wanted when that is larger, as far as its screen has room for
/// it.
void FitToScreen(QWidget& sheet, QSize wanted = {0, 0});

/*
 * Wraps a page in a frameless area that scrolls only vertically, and limits a sheet's size to its
 * screen.
 */
#include "windows/controls/page_area.h"

#include <QScreen>
#include <QScrollBar>

PageArea::PageArea(QWidget* page) {
    setFrameShape(NoFrame);
    setWidgetResizable(true);
    setFocusPolicy(Qt::NoFocus);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setWidget(page);
    page->setAutoFillBackground(false);
    viewport()->setAutoFillBackground(false);
}

QSize PageArea::sizeHint() const { return widget()->sizeHint(); }

QSize PageArea::minimumSizeHint() const {
    // There is no horizontal bar, so the width must hold the page and the vertical bar together.
    return {widget()->minimumSizeHint().width() + verticalScrollBar()->sizeHint().width(), 100};
}

void FitToScreen(QWidget& sheet, QSize wanted) {
    sheet.resize(sheet.sizeHint().expandedTo(wanted).boundedTo(sheet.screen()->availableSize() - QSize(20, 50)));
}

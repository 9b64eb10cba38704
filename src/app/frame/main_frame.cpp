#include "app/frame/main_frame.h"

#include <QMdiArea>

CDVMainFrame::CDVMainFrame() {
    setWindowTitle("Dravik Professional");
    auto* documents = new QMdiArea(this);
    documents->setViewMode(QMdiArea::TabbedView);
    setCentralWidget(documents);
}

/*
 * Builds the main window around a tabbed document area, which Qt deletes with the window, and a
 * menu leading to the preferences.
 */
#include "app/frame/main_frame.h"

#include <QMdiArea>
#include <QMenuBar>

#include "app/frame/preferences.h"

CDVMainFrame::CDVMainFrame() {
    setWindowTitle("Dravik Professional");
    auto* documents = new QMdiArea(this);
    documents->setViewMode(QMdiArea::TabbedView);
    setCentralWidget(documents);
    menuBar()->addMenu("&Tools")->addAction("&Preferences...", this, [this] { CPreferencesManager().Run(this); });
}

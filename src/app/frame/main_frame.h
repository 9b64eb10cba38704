#pragma once

#include <QMainWindow>

/// The main window of the program.
class CDVMainFrame : public QMainWindow {
    Q_OBJECT
public:
    CDVMainFrame();
};

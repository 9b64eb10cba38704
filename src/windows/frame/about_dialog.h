#pragma once

#include <QDialog>

/// Name, version and licence of the program.
class CAboutDlg : public QDialog {
public:
    explicit CAboutDlg(QWidget* parent = nullptr);
};

#pragma once

#include <QDialog>

class CFolderPackage;
class QLineEdit;

/// Chooses the file that the log of the downloads goes to.
class CTroubleDlg : public QDialog {
public:
    explicit CTroubleDlg(const CFolderPackage& package, QWidget* parent = nullptr);
    void accept() override;

private:
    void Browse();
    QLineEdit* m_file;
};

/// Writes the log there from now on; empty: nowhere.
void LogDownloadsTo(const std::string& path);

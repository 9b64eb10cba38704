#pragma once

#include <QDialog>

class QButtonGroup;
class QLineEdit;

/// What the operator wants done with a ticket of the online ordering hub (".vjt").
enum HubJobAction { kHubDownloadOnly = 1, kHubDownloadAndOpen = 2, kHubOpenOnly = 3, kHubConvertAndOpen = 4 };

/// Asks for it, and for the folder of the order's documents.
class CVXJobPromptActionDlg : public QDialog {
public:
    explicit CVXJobPromptActionDlg(const std::string& ticket, QWidget* parent = nullptr);
    HubJobAction Action() const;
    std::string Folder() const;
    void accept() override;

private:
    QButtonGroup* m_actions;
    QLineEdit* m_folder;
};

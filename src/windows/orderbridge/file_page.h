/*
 * Declares a wizard page that keeps one set of file rows as state between its methods, beside the
 * widgets the operator chooses by. It works through a manager and a sheet that are handed to it.
 */
#pragma once

#include "platform/database.h"
#include "windows/controls/property_page.h"

class CDVTPropertySheet;
class CWizardManager;
class QCheckBox;
class QComboBox;
class QDateEdit;
class QLabel;
class QPushButton;
class QTableWidget;
class QTreeWidget;

/// The wizard's second page: which files of the project.
class CBuildHistSetPage : public CDVPropertyPage {
public:
    CBuildHistSetPage(CWizardManager& manager, CDVTPropertySheet& sheet);
    void OnSetActive() override;
    bool OnWizardFinish() override;

private:
    enum SetKind { kCurrentSet = 0, kHistoricalSet = 1 };
    void LoadCriteria();
    void BuildSet(SetKind kind);
    void ShowPreview();
    void DropSet();
    std::string GetSelectedDate() const;
    std::string GetSelectedIssueKey() const;
    /// With the apostrophes around it.
    std::string GetFileTypeKeys() const;

    // Held as references, so the manager and the sheet must both outlive the page.
    CWizardManager& m_manager;
    CDVTPropertySheet& m_sheet;
    Recordset m_pFileSet;  // what Finish takes
    QDateEdit* m_date;
    QComboBox* m_issue;
    QTreeWidget* m_disciplines;
    QCheckBox* m_selectAll;
    QPushButton* m_buildCurrent;
    QLabel* m_preview;
    QTableWidget* m_files;
};

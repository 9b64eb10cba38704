/*
 * Declares a wizard page that offers the projects of one kind at a time and passes the selected
 * one to the manager.
 */
#pragma once

#include "windows/controls/property_page.h"
#include "windows/orderbridge/sort_list.h"

class CDVTPropertySheet;
class CWizardManager;
class QRadioButton;

/// The wizard's first page: the projects of the order service.
class CRaveloProjectOptionsDlg : public CDVPropertyPage {
public:
    CRaveloProjectOptionsDlg(CWizardManager& manager, CDVTPropertySheet& sheet);
    void OnInitDialog() override;
    void OnSetActive() override;
    bool OnWizardNext() override;

private:
    // These numbers go into the statement as @Project_Type, so they must stay what the database's
    // procedure expects.
    enum ProjectType { kPublic = 1, kPrivate = 2 };
    void LoadProjects(ProjectType type);

    CWizardManager& m_manager;
    CDVTPropertySheet& m_sheet;
    QRadioButton *m_public, *m_private;
    CSortListCtrl* m_projects;
};

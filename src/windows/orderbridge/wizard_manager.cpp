/*
 * Builds a wizard of two pages and runs it modally. Both pages get a reference to this manager,
 * through which they share the chosen project's key and title.
 */
#include "windows/orderbridge/wizard_manager.h"

#include "windows/controls/operator_windows.h"
#include "windows/orderbridge/file_page.h"
#include "windows/orderbridge/project_page.h"

CWizardManager::CWizardManager(JobFileList& files, _tagJobSettings& settings, const _tagDVRVLibInitInfo& database)
    : m_files(files),
      m_settings(settings),
      m_database(database),
      m_sheet(CDVTPropertySheet::Kind::Wizard, {}, OwnerWindow()) {
    // Pages appear in the order of these calls: project first, then its set.
    m_sheet.AddPage(new CRaveloProjectOptionsDlg(*this, m_sheet));
    m_sheet.AddPage(new CBuildHistSetPage(*this, m_sheet));
}

bool CWizardManager::Run() { return m_sheet.exec() == QDialog::Accepted; }

void CWizardManager::SetProject(std::string key, std::string title) {
    m_strProjectKey = std::move(key);
    m_strProjectTitle = std::move(title);
}

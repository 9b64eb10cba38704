/*
 * Hands the page its title and sheet; activation does nothing and ApplyPage always accepts.
 */
#include "workorders/ui/contacts_import_page.h"

CAdvancedContactsPage::CAdvancedContactsPage(CDVTPropertySheet& sheet) : CDVPropertyPage("Advanced Contacts"), m_sheet(sheet) {}
void CAdvancedContactsPage::OnSetActive() {}
bool CAdvancedContactsPage::ApplyPage() { return true; }

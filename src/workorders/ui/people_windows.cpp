/*
 * Two dialogs edit one user or contact each, and two sheet pages keep references to the lists and
 * their sheet. The dialogs work on a copy, so the list changes only on accept.
 */
#include "workorders/ui/people_windows.h"

// A null record means a new user; otherwise the given one is copied and later modified.
CAddUserDlg::CAddUserDlg(CUserData& users, const _tagUserInfo* edited, QWidget* parent)
    : QDialog(parent), m_users(users), m_adds(!edited) {
    if (edited) m_user = *edited;
}
// Closes only when the list took the record; after a refusal the dialog stays open with its data.
void CAddUserDlg::accept() {
    if (m_adds ? m_users.AddUser(m_user) : m_users.ModifyUser(m_user)) QDialog::accept();
}

CAddContactDlg::CAddContactDlg(CContactsData& contacts, const _tagContactInfo* edited, QWidget* parent)
    : QDialog(parent), m_contacts(contacts), m_adds(!edited) {
    if (edited) m_contact = *edited;
}
void CAddContactDlg::accept() {
    if (m_adds ? m_contacts.AddContact(m_contact) : m_contacts.ModifyContact(m_contact)) QDialog::accept();
}

CSelectUsersPage::CSelectUsersPage(const CUserData& users, CDVTPropertySheet& sheet)
    : CDVPropertyPage("Users"), m_users(users), m_sheet(sheet) {}
void CSelectUsersPage::OnInitDialog() {}
void CSelectUsersPage::OnSetActive() {}
bool CSelectUsersPage::ApplyPage() { return true; }

CContactsSelectionDlg::CContactsSelectionDlg(const CContactsData& contacts, CDVTPropertySheet& sheet)
    : CDVPropertyPage("Contacts"), m_contacts(contacts), m_sheet(sheet) {}
void CContactsSelectionDlg::OnInitDialog() {}
void CContactsSelectionDlg::OnSetActive() {}
bool CContactsSelectionDlg::ApplyPage() { return true; }

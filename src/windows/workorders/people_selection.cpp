/*
 * Lets the operator tick users and contacts on two pages of a property sheet. Each page fills its
 * list when it is initialised, sets the sheet's header when it becomes active, and gathers the
 * ticked records in ApplyPage.
 */
#include <QVBoxLayout>

#include "windows/workorders/people_list.h"
#include "windows/workorders/people_windows.h"

namespace {

constexpr int kTextSelectContacts = 630, kTextContactsHint = 631, kTextSelectUsers = 772, kTextUsersHint = 773;

using User = _tagUserInfo;
// Both pages share kPickColumns, so this follows the order of kContactRow; Branch stands where a
// contact has its LocationName.
constexpr PeopleFields<User> kUserRow = {
    &User::UserName,
    &User::LastName,
    {&User::CompanyName, &User::Branch, &User::City, &User::State, &User::Phone, &User::Email, &User::Fax}};

// The layout makes the list a child of the page, which then deletes it.
PeopleList* AddList(QWidget& page) {
    auto* list = new PeopleList(kPickColumns, true);
    (new QVBoxLayout(&page))->addWidget(list);
    return list;
}

}  // namespace

CSelectUsersPage::CSelectUsersPage(const CUserData& users, CDVTPropertySheet& sheet)
    : CDVPropertyPage("Users"), m_users(users), m_sheet(sheet), m_list(AddList(*this)) {}
void CSelectUsersPage::OnInitDialog() { m_list->Show(m_users.GetUsers(), kUserRow); }
void CSelectUsersPage::OnSetActive() { ShowPeopleHeader(m_sheet, kTextSelectUsers, kTextUsersHint); }
bool CSelectUsersPage::ApplyPage() {
    // Replaces the earlier selection, so applying twice doubles nobody.
    m_selection = m_list->Ticked<User>();
    return true;
}

CContactsSelectionDlg::CContactsSelectionDlg(const CContactsData& contacts, CDVTPropertySheet& sheet)
    : CDVPropertyPage("Contacts"), m_contacts(contacts), m_sheet(sheet), m_list(AddList(*this)) {}
void CContactsSelectionDlg::OnInitDialog() { m_list->Show(m_contacts.GetContacts(), kContactRow); }
void CContactsSelectionDlg::OnSetActive() { ShowPeopleHeader(m_sheet, kTextSelectContacts, kTextContactsHint); }
bool CContactsSelectionDlg::ApplyPage() {
    m_selection = m_list->Ticked<_tagContactInfo>();
    return true;
}

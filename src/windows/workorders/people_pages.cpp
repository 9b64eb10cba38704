/*
 * Shows users and contacts on two tabs, where they can be added, edited and deleted. PeoplePage
 * holds the buttons, the keys and the flow, while its two subclasses supply Fill, Edit and Delete
 * for their own data. A person travels through it as an intptr_t, the address of the record that
 * the list keeps for the row, with 0 for nobody. The data is changed first and the list follows: a
 * refill after an edit, one row less after a deletion.
 */
#include "windows/workorders/people_pages.h"

#include <QDialogButtonBox>
#include <QPushButton>
#include <QShortcut>
#include <QVBoxLayout>

#include "core/operator.h"
#include "core/strings.h"
#include "windows/controls/dialog_parts.h"
#include "windows/controls/property_sheet.h"
#include "windows/workorders/people_windows.h"

namespace {

constexpr int kTextManage = 136, kTextSelectItem = 627, kTextSelectUser = 703;

using User = _tagUserInfo;
constexpr PeopleColumn kUserColumns[] = {{291, 75},  {888, 40}, {889, 60}, {890, 100},
                                         {891, 100}, {622, 40}, {623, 40}, {892, 40}};
// The joined names take the first column and the seven others follow, so their order has to match
// the titles in kUserColumns.
constexpr PeopleFields<User> kUserRow = {
    &User::UserName,
    &User::LastName,
    {&User::LoginId, &User::Branch, &User::Address1, &User::Address2, &User::City, &User::State, &User::PinCode}};

using Contact = _tagContactInfo;
constexpr PeopleColumn kContactColumns[] = {{107, 100}, {620, 100}, {621, 100}, {622, 100},
                                            {623, 100}, {624, 40}, {625, 40}, {626, 40}};

// Undoes the cast made in PeopleList::Show, so Person must be the type the list was filled with. 0
// becomes null, which the dialogs take as a request to add.
template <class Person>
const Person* From(intptr_t person) {
    return reinterpret_cast<const Person*>(person);
}

/// Who was added stands last in the list; who was edited stays the same record.
template <class People>
intptr_t Stored(intptr_t edited, const People& people) {
    // Reads as (edited or empty) ? edited : last. An edit gives its own address back; an addition,
    // with edited 0, gives the last record, or 0 if there are none.
    return edited || people.empty() ? edited : reinterpret_cast<intptr_t>(people.back().get());
}

}  // namespace

PeoplePage::PeoplePage(const QString& caption, std::span<const PeopleColumn> columns, int selectFirst)
    : CDVPropertyPage(caption), m_list(new PeopleList(columns, false)), m_selectFirst(selectFirst) {
    auto* column = new QVBoxLayout;
    const auto add = [&](const char* text, auto run) {
        auto* button = new QPushButton(text);
        button->setAutoDefault(false);  // Enter belongs to the list
        connect(button, &QPushButton::clicked, this, run);
        column->addWidget(button);
    };
    add("&Add", [this] { RunEdit(0); });
    add("&Delete", [this] { RunOnSelected(&PeoplePage::RunDelete); });
    add("&Edit", [this] { RunOnSelected(&PeoplePage::RunEdit); });
    column->addStretch();
    auto* all = new QHBoxLayout(this);
    all->addWidget(m_list, 1);
    all->addLayout(column);

    connect(m_list, &QTreeView::activated, this, [this] { RunOnSelected(&PeoplePage::RunEdit); });
    // Bound to the list alone, so Delete does nothing here while a button has the focus.
    auto* remove = new QShortcut(QKeySequence::Delete, m_list, nullptr, nullptr, Qt::WidgetShortcut);
    remove->setAutoRepeat(false);  // nobody is asked: each press is one person
    connect(remove, &QShortcut::activated, this, [this] { RunOnSelected(&PeoplePage::RunDelete); });
}

// Edit and Delete share this test for a selection, so neither gets 0 from here. Add goes past it
// and calls RunEdit with 0 itself.
void PeoplePage::RunOnSelected(void (PeoplePage::*run)(intptr_t)) {
    if (const intptr_t person = m_list->SelectedPerson()) return (this->*run)(person);
    AskOperator(kBoxOk | kBoxWarning, LoadResString(m_selectFirst));
}

void PeoplePage::RunEdit(intptr_t person) {
    // A cancelled dialog gives 0 and the list stays untouched. Otherwise the refill drops all
    // rows, and the person has to be selected again by address.
    const intptr_t stored = Edit(person);
    if (!stored) return;
    Fill();
    m_list->SelectPerson(stored);
}

void PeoplePage::RunDelete(intptr_t person) {
    // The row is noted before the deletion, so nothing afterwards has to read the record through
    // person; even the name in the error text comes from the cell.
    const int row = m_list->GetFirstSelectedItem();
    if (Delete(person)) {
        m_list->DeleteItem(row);
    } else {
        AskOperator(kBoxOk | kBoxError, "Failed to delete " + m_list->GetCellText(row, 0).toStdString());
    }
}

CUserListDlg::CUserListDlg(CUserData& users) : PeoplePage("User list", kUserColumns, kTextSelectUser), m_users(users) {}
void CUserListDlg::Fill() { m_list->Show(m_users.GetUsers(), kUserRow); }
intptr_t CUserListDlg::Edit(intptr_t person) {
    return CAddUserDlg(m_users, From<User>(person), this).exec() == QDialog::Accepted
               ? Stored(person, m_users.GetUsers())
               : 0;
}
bool CUserListDlg::Delete(intptr_t person) { return m_users.DeleteUser(From<User>(person)->UserId); }

CContactsListDlg::CContactsListDlg(CContactsData& contacts)
    : PeoplePage("Contacts List", kContactColumns, kTextSelectItem), m_contacts(contacts) {}
void CContactsListDlg::Fill() { m_list->Show(m_contacts.GetContacts(), kContactRow); }
intptr_t CContactsListDlg::Edit(intptr_t person) {
    return CAddContactDlg(m_contacts, From<Contact>(person), this).exec() == QDialog::Accepted
               ? Stored(person, m_contacts.GetContacts())
               : 0;
}
bool CContactsListDlg::Delete(intptr_t person) { return m_contacts.DeleteContact(From<Contact>(person)->ContactID); }

void ManagePeople(CUserData& users, CContactsData& contacts, QWidget* parent) {
    // Loading comes before the pages exist, because their rows will keep the addresses of the
    // loaded records.
    users.LoadUsers();  // others change them, too
    contacts.LoadContacts();
    CDVTPropertySheet sheet(CDVTPropertySheet::Kind::Tabs, ResText(kTextManage), parent);
    sheet.AddPage(new CUserListDlg(users));
    sheet.AddPage(new CContactsListDlg(contacts));
    // Everything is stored at once: there is nothing to take back.
    sheet.SetFinishText("Close");
    sheet.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Cancel)->hide();
    sheet.exec();
}

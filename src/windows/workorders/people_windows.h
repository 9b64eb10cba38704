#pragma once

#include <QDialog>
#include <vector>

#include "windows/controls/property_page.h"
#include "workorders/people.h"

class CDVTPropertySheet;
class PeopleList;
class QLineEdit;

/// One text of a person in its dialog.
template <class Person>
struct PersonEntry {
    QLineEdit* edit;
    std::string Person::* field;
    int missing;  // what the operator is told when it is empty; 0: it may be
};

/// Adds a user, or edits a copy of one. "Save" closes it only when the table took the user; the operator was told why
/// not.
class CAddUserDlg : public QDialog {
public:
    /// edited: null to add one.
    CAddUserDlg(CUserData& users, const _tagUserInfo* edited, QWidget* parent = nullptr);
    void accept() override;
    /// As stored, once the dialog ended with OK.
    const _tagUserInfo& User() const { return m_user; }

private:
    CUserData& m_users;
    const bool m_adds;
    _tagUserInfo m_user;
    const _tagUserInfo m_before;  // as it was shown
    std::vector<PersonEntry<_tagUserInfo>> m_entries;
};

/// The same for a contact.
class CAddContactDlg : public QDialog {
public:
    CAddContactDlg(CContactsData& contacts, const _tagContactInfo* edited, QWidget* parent = nullptr);
    void accept() override;
    const _tagContactInfo& Contact() const { return m_contact; }

private:
    CContactsData& m_contacts;
    const bool m_adds;
    _tagContactInfo m_contact;
    const _tagContactInfo m_before;
    std::vector<PersonEntry<_tagContactInfo>> m_entries;
};

/// Picks users in a sheet. The sheet's OK fills the selection.
class CSelectUsersPage : public CDVPropertyPage {
public:
    CSelectUsersPage(const CUserData& users, CDVTPropertySheet& sheet);
    /// The ticked users, in the list's order; valid while the users' list is unchanged.
    const std::vector<const _tagUserInfo*>& Selection() const { return m_selection; }

    void OnInitDialog() override;
    void OnSetActive() override;
    bool ApplyPage() override;

private:
    const CUserData& m_users;
    CDVTPropertySheet& m_sheet;
    PeopleList* m_list;
    std::vector<const _tagUserInfo*> m_selection;
};

/// Picks contacts in the same way.
class CContactsSelectionDlg : public CDVPropertyPage {
public:
    CContactsSelectionDlg(const CContactsData& contacts, CDVTPropertySheet& sheet);
    const std::vector<const _tagContactInfo*>& Selection() const { return m_selection; }

    void OnInitDialog() override;
    void OnSetActive() override;
    bool ApplyPage() override;

private:
    const CContactsData& m_contacts;
    CDVTPropertySheet& m_sheet;
    PeopleList* m_list;
    std::vector<const _tagContactInfo*> m_selection;
};

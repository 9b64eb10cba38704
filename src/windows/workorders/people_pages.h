#pragma once

#include "windows/controls/property_page.h"
#include "windows/workorders/people_list.h"

/// A list of people with Add, Delete and Edit, each stored at once.
class PeoplePage : public CDVPropertyPage {
public:
    void OnInitDialog() override { Fill(); }
    bool ApplyPage() override { return true; }

protected:
    /// selectFirst: what the operator is told who changes nobody.
    PeoplePage(const QString& caption, std::span<const PeopleColumn> columns, int selectFirst);
    virtual void Fill() = 0;
    /// 0 adds somebody. Gives back who was stored; 0 when the operator cancelled.
    virtual intptr_t Edit(intptr_t person) = 0;
    /// False when that failed.
    virtual bool Delete(intptr_t person) = 0;

    PeopleList* const m_list;

private:
    void RunEdit(intptr_t person);
    void RunOnSelected(void (PeoplePage::*run)(intptr_t));
    void RunDelete(intptr_t person);
    const int m_selectFirst;
};

class CUserListDlg : public PeoplePage {
public:
    explicit CUserListDlg(CUserData& users);

protected:
    void Fill() override;
    intptr_t Edit(intptr_t person) override;
    bool Delete(intptr_t person) override;

private:
    CUserData& m_users;
};

class CContactsListDlg : public PeoplePage {
public:
    explicit CContactsListDlg(CContactsData& contacts);

protected:
    void Fill() override;
    intptr_t Edit(intptr_t person) override;
    bool Delete(intptr_t person) override;

private:
    CContactsData& m_contacts;
};

/// Both in one sheet, the users first.
void ManagePeople(CUserData& users, CContactsData& contacts, QWidget* parent);

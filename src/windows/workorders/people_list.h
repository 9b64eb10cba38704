#pragma once

#include <QElapsedTimer>
#include <array>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "windows/controls/report_list.h"
#include "workorders/people.h"

class CDVTPropertySheet;

/// Above the pages on which people are picked; two texts of the string table.
void ShowPeopleHeader(CDVTPropertySheet& sheet, int title, int subtitle);

struct PeopleColumn {
    int title;  // of the string table
    int width;
};

/// What the columns show of a record.
template <class Person>
struct PeopleFields {
    std::string Person::* firstName;
    std::string Person::* lastName;  // null: the first name stands alone
    std::array<std::string Person::*, 7> others;
};

/// Where contacts and users are picked.
inline constexpr PeopleColumn kPickColumns[] = {{107, 100}, {620, 100}, {621, 40}, {622, 75},
                                                {623, 75},  {624, 50},  {625, 50}, {626, 50}};
inline constexpr PeopleFields<_tagContactInfo> kContactRow = {
    &_tagContactInfo::Name,
    &_tagContactInfo::LastName,
    {&_tagContactInfo::Company, &_tagContactInfo::LocationName, &_tagContactInfo::City, &_tagContactInfo::State,
     &_tagContactInfo::Phone, &_tagContactInfo::Email, &_tagContactInfo::Fax}};

/// A list of people, one selected row at a time. Typing finds a row by the column that was clicked last.
class PeopleList : public CReportCtrl {
    Q_OBJECT

public:
    /// tickable: with check boxes, which the space bar changes too.
    PeopleList(std::span<const PeopleColumn> columns, bool tickable);

    /// One row for each person, who has to outlive it. The list stays sorted as it was.
    template <class Person>
    void Show(const std::vector<std::unique_ptr<Person>>& people, const PeopleFields<Person>& fields) {
        BeginFilling();
        for (const auto& person : people) {
            std::string name = (*person).*fields.firstName;
            if (fields.lastName) name.append(1, ' ').append((*person).*fields.lastName);
            std::array<const std::string*, 7> others;
            for (size_t i = 0; i < others.size(); ++i) others[i] = &((*person).*fields.others[i]);
            AddPerson(reinterpret_cast<intptr_t>(person.get()), name, others);
        }
        EndFilling();
    }
    template <class Person>
    std::vector<const Person*> Ticked() const {
        std::vector<const Person*> ticked;
        for (int row = -1; (row = GetNextItem(kRowChecked, row)) >= 0;)
            ticked.push_back(reinterpret_cast<const Person*>(GetItemData(row)));
        return ticked;
    }
    /// 0: nobody.
    intptr_t SelectedPerson() const { return GetItemData(GetFirstSelectedItem()); }
    void SelectPerson(intptr_t person);
    QSize sizeHint() const override { return {780, 320}; }

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    void BeginFilling();
    void AddPerson(intptr_t person, const std::string& name, std::span<const std::string* const> others);
    void EndFilling();

    const bool m_tickable;
    QElapsedTimer m_typed;  // since the last letter: a blank behind it belongs to the text that is looked for
};

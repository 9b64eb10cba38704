#pragma once

#include <memory>
#include <vector>

#include "windows/controls/property_page.h"
#include "workorders/people.h"

class CDVTPropertySheet;
class PeopleList;
class QComboBox;
class QLineEdit;
class QRadioButton;

/// Picks contacts from a CSV file or a workbook, which is remembered and read again the next time.
class CAdvancedContactsPage : public CDVPropertyPage {
public:
    explicit CAdvancedContactsPage(CDVTPropertySheet& sheet);
    /// The ticked contacts, filled by the sheet's OK. They belong to the page.
    const std::vector<const _tagContactInfo*>& Selection() const { return m_selection; }

    void OnInitDialog() override;
    void OnSetActive() override;
    bool ApplyPage() override;

private:
    using Contacts = std::vector<std::unique_ptr<_tagContactInfo>>;
    void Restore();
    void Browse();
    /// On another thread: the file may lie on a share that doesn't answer.
    void Load();
    void TakeOver(Contacts contacts, const std::string& failure);

    CDVTPropertySheet& m_sheet;
    QLineEdit* m_path;
    QComboBox *m_type, *m_template;
    QRadioButton *m_headers, *m_noHeaders;
    PeopleList* m_list;
    int m_load = 0;  // only the last one counts
    Contacts m_contacts;
    std::vector<const _tagContactInfo*> m_selection;
};

#pragma once

#include <vector>

#include "app/controls/property_page.h"
#include "workorders/people.h"

class CDVTPropertySheet;

/// Picks contacts from a CSV file or a workbook, which is remembered and read again the next time.
class CAdvancedContactsPage : public CDVPropertyPage {
public:
    explicit CAdvancedContactsPage(CDVTPropertySheet& sheet);
    /// The ticked contacts, filled by the sheet's OK. They belong to the page.
    const std::vector<const _tagContactInfo*>& Selection() const { return m_selection; }

    void OnSetActive() override;
    bool ApplyPage() override;

private:
    CDVTPropertySheet& m_sheet;
    std::vector<const _tagContactInfo*> m_selection;
};

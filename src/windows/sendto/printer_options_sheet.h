#pragma once

#include "windows/controls/property_sheet.h"
#include "windows/sendto/send_to.h"

class SendToPage;

/// The "Send Job to" sheet; see AskSendTo. Only the page on top is checked.
class CPrinterOptionsSheet : public CDVTPropertySheet {
public:
    CPrinterOptionsSheet(ApplicationServices& services, const SendToRequest& request, QWidget* parent = nullptr);
    /// After OK: the kind of destination (DispatchKind).
    int GetMode() const { return m_choice.options.destinationKind; }
    const SendToChoice& Choice() const { return m_choice; }

protected:
    bool ApplyPages() override;

private:
    const SendToRequest m_request;
    SendToChoice m_choice;
    std::vector<SendToPage*> m_pages;
};

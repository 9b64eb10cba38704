#include "windows/sendto/printer_options_sheet.h"

#include "windows/controls/dialog_parts.h"
#include "windows/sendto/delivery.h"
#include "windows/sendto/file_ftp_page.h"
#include "windows/sendto/kestrin_page.h"
#include "windows/sendto/printer_queue_page.h"

namespace {

constexpr int kTextSendJobTo = 163;

int PageOf(int kind) {
    switch (kind) {
        case kDispatchToFile:
        case kDispatchFtp: return 1;
        case kDispatchKestrinFolder: return 2;
        default: return 0;
    }
}

/// What all pages begin with.
SendToRequest Prepared(SendToRequest request) {
    if (request.job && !request.HasPreset()) request.preset = DeliveryOf({.job = request.job});
    // A queue that doesn't fold says nothing of a work order's sets.
    if (request.workOrder && request.preset.foldMode == kJobFoldOff) request.preset.foldMode = kJobFoldNotSet;
    return request;
}

}  // namespace

CPrinterOptionsSheet::CPrinterOptionsSheet(ApplicationServices& services, const SendToRequest& request, QWidget* parent)
    : CDVTPropertySheet(Kind::Tabs,
                        request.caption.empty() ? ResText(kTextSendJobTo) : QString::fromStdString(request.caption),
                        parent, PageOf(request.kind)),
      m_request(Prepared(request)) {
    m_pages = {new CPrinterQueueOptionsPage(services, m_request), new CFileFtpOptionsPage(services, m_request),
               new CKestrinQDlg(m_request)};
    for (SendToPage* page : m_pages) AddPage(page);
    SetFinishText(request.save ? "Save" : "Send");
}

bool CPrinterOptionsSheet::ApplyPages() {
    SendToPage* top = m_pages[static_cast<size_t>(ActivePage())];
    if (!top->Check()) return false;
    m_choice = {};
    m_choice.options = m_request.preset;
    m_choice.options.destinationKind = top->Kind();
    for (const SendToPage* page : m_pages)
        if (page->WasShown()) page->Take(m_choice);
    return true;
}

std::optional<SendToChoice> AskSendTo(ApplicationServices& services, const SendToRequest& request, QWidget* owner) {
    CPrinterOptionsSheet sheet(services, request, owner);
    if (sheet.exec() != QDialog::Accepted) return std::nullopt;
    return sheet.Choice();
}

/*
 * Builds the window of a work order form and fills its page for one of three tasks: a new order, a
 * received order, or the accounting of a single job. LoadPage starts the page, and its events come
 * in through Do, which runs one piece of work at a time. Once the page is loaded,
 * OnDocumentComplete attaches m_helper and fills the fields from the task, the user list and the
 * choices remembered in m_last. The recipients live in m_rows, from which their table is built.
 * Close ends the form once and hands the result to m_end.
 */
#include "windows/workorders/html_work_order.h"

#include <QFile>
#include <QUrl>
#include <QVBoxLayout>
#include <algorithm>
#include <utility>

#include "core/operator.h"
#include "core/settings.h"
#include "core/strings.h"
#include "devices/device_manager.h"
#include "platform/files.h"
#include "platform/identity.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "windows/controls/frame_parts.h"
#include "windows/controls/preselect.h"
#include "windows/workorders/people_windows.h"
#include "windows/workorders/web_page.h"
#include "workorders/client_destinations.h"
#include "workorders/work_order_generator.h"

// The resources lie in a static library and have to be called for.
static void LoadPages() { Q_INIT_RESOURCE(order_pages); }

namespace {

enum Text {
    kPrinter = 400, kSelect = 632, kLocal = 638, kCancel = 641, kLocalPrinter = 652, kRemoteLocations, kRemoteQueue,
    kReprographers, kReprographer, kBrowseQueue
};
/// In the list of destinations, beside the kinds of WorkOrderDestination.
constexpr int kHeading = -5, kBrowse = -6;
// The saving code in form_saving.cpp reads the same two lists by these ids, so the ids have to
// agree.
constexpr char kDestinations[] = "fldLargePrinterList", kUsers[] = "fldUserList";
constexpr uint64_t kLargestLogo = 4 << 20;

HtmlOption DestinationOption(int kind, int index, const std::string& text) {
    return {Format("%d:%d", kind, index), text, kind == kHeading};
}
// The whole text is remembered as the last destination and compared in FillDestinations, so a
// changed wording loses the last choice.
HtmlOption NamedDestination(int kind, int index, const std::string& name, int what) {
    return DestinationOption(kind, index, name + "  - [ " + LoadResString(what) + " ]");
}

/// The texts that aren't empty.
std::string Joined(std::initializer_list<std::string> texts, const char* between = ", ") {
    // A separator comes only between texts that are there: A, an empty text and C give A, C.
    std::string joined;
    for (const std::string& text : texts)
        if (!text.empty()) joined += (joined.empty() ? "" : between) + text;
    return joined;
}
std::string Labelled(const char* label, const std::string& text) { return text.empty() ? text : label + text; }

std::string ImageAddress(QByteArray base64) {
    base64.replace('\r', "").replace('\n', "");
    return "data:image/gif;base64," + base64.toStdString();
}

std::string SiteLogo() {
    const auto bytes = ReadWholeFile(FindSiteLogo(), kLargestLogo);
    return bytes ? ImageAddress(QByteArray::fromStdString(bytes.Value()).toBase64()) : std::string();
}

// Both must match, so users who share an email address are told apart. Trimming lets a user with
// only one of the two names match as well.
bool SameName(const _tagUserInfo& user, const _tagAddressInfo& address) {
    return SameNoCase(user.Email, ReadField(address.email)) &&
           SameNoCase(TrimBlanks(user.UserName + " " + user.LastName), ReadField(address.contactName));
}

}  // namespace

CHTMLWorkOrder::CHTMLWorkOrder(ApplicationServices& services, const WorkOrderFormTask& task, End end)
    : m_services(services), m_task(task), m_end(std::move(end)) {
    const CSettingsManager settings;
    m_dropListProject = settings.GetDropListProject() != 0;
    m_dropListReason = settings.GetDropListReason() != 0;
    m_projectRequired = settings.GetProjectRequired() != 0;
    m_reasonRequired = settings.GetReasonRequired() != 0;
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
}

CHTMLWorkOrder::~CHTMLWorkOrder() = default;

bool CHTMLWorkOrder::LoadPage() {
    LoadPages();
    const auto ask = [](const std::string& text, bool isQuestion) {
        return AskOperator(isQuestion ? kBoxOkCancel | kBoxQuestion : kBoxOk | kBoxInformation, text) == kAnswerOk;
    };
    // Goes around Do, so that the form can end even while other work is still running.
    const auto broken = [this] {
        AskOperator(kBoxOk | kBoxError, "The form has stopped working. Please open it again.");
        Close({});
    };
    auto page = MakeWebPage({.loaded = [this] { Do([this] { OnDocumentComplete(); }); },
                             .event = [this](const std::string& address) { Do([this, address] { OnEvent(address); }); },
                             .ask = ask,
                             .broken = broken});
    if (!page) {
        AskOperator(kBoxOk | kBoxError, page.Failure().text);
        return false;
    }
    m_page = std::move(page.Value());
    layout()->addWidget(m_page->Widget());
    setFocusProxy(m_page->Widget());
    // Comes last, because the callbacks use m_page. Both addresses open the same page; the part
    // after the # marks the accounting task.
    m_page->Load(QUrl(m_task.accounting ? "qrc:/workorder/woacct.htm#queueacct" : "qrc:/workorder/woacct.htm"));
    return true;
}

// A message box or a script can let new events in while work is running. Such an event, say a
// click during FillOrder, is only queued here, and the loop of the outer call does it afterwards.
void CHTMLWorkOrder::Do(std::function<void()> work) {
    m_work.push_back(std::move(work));
    if (m_working) return;
    m_working = true;
    // m_closed is read again after each piece of work, so m_end must not destroy the form at once.
    // Work left over when the form closes isn't done.
    while (!m_work.empty() && !m_closed) {
        const auto next = std::move(m_work.front());
        m_work.pop_front();
        next();
    }
    m_working = false;
}

void CHTMLWorkOrder::Close(WorkOrderFormResult result) {
    if (std::exchange(m_closed, true)) return;  // a second click
    result.saved = m_saved;
    m_end(result);
}

void CHTMLWorkOrder::OnDocumentComplete() {
    if (!m_helper.Attach(*m_page)) return;
    if (!m_task.received && !m_task.accounting) {
        m_last.Load();
        // An order that names nobody yet counts as new, and only then are the last choices
        // proposed.
        if (!NamesOrderer()) m_proposed = m_last;
    }
    // UpdateHeader puts this back when there is no shop to show, so it's read before the header is
    // first changed.
    m_helper.GetAttribute("fldReproDetails", "innerHTML", m_ownHeader);
    m_helper.SetInputValue("fldNTUserName", GetCurrentUserName());
    if (m_task.accounting)
        FillAccountingPage();
    else
        FillOrder();
    m_page->Widget()->setFocus();
}

// Takes the elements out of the layout, at the price of replacing any inline style they have.
void CHTMLWorkOrder::Hide(std::initializer_list<const char*> elements) {
    for (const char* element : elements) m_helper.SetAttribute(element, "style", "display: none");
}

void CHTMLWorkOrder::FillOrder() {
    const _tagWorkOrderData& order = *m_task.order;
    if (m_task.received) {
        m_helper.SetAttribute("btnSaveWO", "value", " Hold ");
        m_helper.SetAttribute("btnSubmit", "value", " Print ");
        if (!m_task.allowPrint) Hide({"btnSubmit"});
        m_helper.SetVisible("frmDestinations", false);
    } else {
        if (m_task.returnDestination) Hide({"btnSaveWO"});
        Hide({"btnOpenTransFile", "btnOpenDistFile"});
    }
    // Without sets there is nothing to hand out, and the fields below stay unfilled.
    if (order.Sections.empty()) return;

    if (m_task.received) m_orderName = order.FormName;  // else each submission gets a name of its own
    // The order of the steps counts: FillUsers can add the orderer when m_rows is empty, and the
    // table built after it shows that row.
    m_rows = RecipientRowsOf(order);
    FillUsers();
    BuildRecipientTable();
    FillOrderAccounting();
    if (!m_task.received) FillDestinations();
    ShowShopOfDestination();

    if (order.FormDueDate.empty() && !m_task.received)
        SetDueTomorrow({});
    else
        m_helper.SetInputValue("fldDueDate", order.FormDueDate);
    // SaveOrder reads these fields back, so an order of one's own needs the full path here. In a
    // received order jobs\list.pdf is shown as list.pdf.
    const auto shown = [this](const std::string& path) {
        return m_task.received ? GetFilePart(path, FilePart::Name) : path;
    };
    m_helper.SetInputValue("fldDistributionFile", shown(order.FormDistributionFile));
    m_helper.SetInputValue("fldTransmittalFile", shown(order.FormTransmittalFile));
    m_helper.SetChecked("fldArchive", order.FormArchive);
    m_helper.SetTextAreaValue("fldAddlInstructions", order.FormInstructions);
    if (m_task.received) {
        if (order.FormDistributionFile.empty()) Hide({"btnOpenDistFile"});
        if (order.FormTransmittalFile.empty()) Hide({"btnOpenTransFile"});
        m_helper.Run("LookOnly()");
    }
    m_helper.SetInnerHTML("fldFileListing", MakeDocumentListing(order, CSettingsManager().GetUnits()));
}

void CHTMLWorkOrder::FillAccountingPage() {
    const _tagJobSettings& job = *m_task.accounting;
    UpdateHeader();
    // The page's own choices give way to a single local entry.
    m_helper.RemoveOption(kDestinations, -1);
    m_helper.AddOption(kDestinations, "0", LoadResString(kLocal));
    FillUsers();
    // Operators enter the number with the job.
    const std::string project = job.projectName[0] ? ReadField(job.projectName) : ReadField(job.projectNumber);
    InitializeAccounting(project, ReadField(job.phaseName), ReadField(job.billingCode), ReadField(job.reason));
    if (!m_customAccounting) {
        SetFieldValue("fldProject", project, m_dropListProject);
        SetFieldValue("fldBillingReason", ReadField(job.reason), m_dropListReason);
    }
    Hide({"btnSaveWO", "btnPrintWO"});
    m_helper.SetAttribute("btnCancel", "value", LoadResString(kCancel));
}

// ---- Ordered by ----------------------------------------------------------------------------------------------------

_tagAddressInfo CHTMLWorkOrder::NamedOrderer() const {
    if (m_task.order) return m_task.order->Address;
    _tagAddressInfo address;
    WriteField(address.email, ReadField(m_task.accounting->noticeEmail));
    WriteField(address.notes, ReadField(m_task.accounting->accountShort));
    return address;
}

// A job needs an account, because ChooseUser looks for that; an email address alone names nobody
// there.
bool CHTMLWorkOrder::NamesOrderer() const {
    const _tagAddressInfo by = NamedOrderer();
    return m_task.order ? by.contactName[0] != '\0' || by.email[0] != '\0' : by.notes[0] != '\0';
}

// Needs a user list, which FillUsers checks. A job finds its user by account, an order by email
// and full name. The other rule means the first user for a job, and for an order the only user
// there is or the one of the last order. The result belongs to the list and holds only until that
// changes.
const _tagUserInfo* CHTMLWorkOrder::ChooseUser() const {
    const auto& users = m_services.users->GetUsers();
    const _tagAddressInfo by = NamedOrderer();
    MeansEntry<decltype(users)> named, last;
    if (m_task.accounting) {
        named = [&](const auto& user) { return SameNoCase(user->AccountNum, ReadField(by.notes)); };
        last = [&](const auto& user) { return user == users.front(); };
    } else {
        named = [&](const auto& user) { return SameName(*user, by); };
        last = [&](const auto& user) { return users.size() == 1 || SameNoCase(user->UserId, m_last.User); };
    }
    const int place = Preselect(users, NamesOrderer() ? named : nullptr, last);
    return place < 0 ? nullptr : users[static_cast<size_t>(place)].get();
}

void CHTMLWorkOrder::FillUsers() {
    std::vector<HtmlOption> options{{"0", LoadResString(kSelect)}};
    const _tagUserInfo* chosen = nullptr;
    int index = 0;
    if (m_task.received) {
        options.push_back({"1", ReadField(m_task.order->Address.contactName)});
        index = 1;
    } else if (m_services.users) {
        m_services.users->LoadUsers();
        // Before ChooseUser, so that a user added here can be chosen. If none is added, entry 0
        // stays selected, which SaveOrder refuses.
        if (m_services.users->GetUsers().empty()) CAddUserDlg(*m_services.users, nullptr, this).exec();
        chosen = ChooseUser();
        for (const auto& user : m_services.users->GetUsers()) {
            // The size before the entry is added is its place: the first user gets 1, after the
            // entry that asks for a choice.
            if (user.get() == chosen) index = static_cast<int>(options.size());
            options.push_back({user->UserId, TrimBlanks(user->UserName + " " + user->LastName)});
        }
    }
    m_helper.RemoveOption(kUsers, -1);
    m_helper.AddOptions(kUsers, options);
    m_helper.SetSelectedIndex(kUsers, index);
    if (chosen) {
        ApplyUser(*chosen);
        // m_offered keeps the row that was proposed for the orderer, so that OfferRecipient can
        // tell later whether it has been changed.
        if (m_task.order && m_rows.empty()) OfferRecipient(*chosen);
        else if (m_task.order) m_offered = {RecipientFromUser(*chosen, *m_task.order)};  // when the order was new
    } else {
        m_helper.SetInputValue("fldUserID", {});
        ShowAddress(NamedOrderer(), true);
    }
}

void CHTMLWorkOrder::ApplyUser(const _tagUserInfo& user) {
    m_helper.SetInputValue("fldUserID", user.UserId);
    _tagAddressInfo address = AddressOf(user);
    WriteField(address.notes, user.AccountNum);
    ShowAddress(address, false);
}

void CHTMLWorkOrder::ShowAddress(_tagAddressInfo address, bool withName) {
    // SaveOrder reads these inputs back into the order; the lines below are only for the eye.
    for (const auto& [id, field] : AddressFields(address)) m_helper.SetInputValue(id, ReadField(field));
    const _tagAddressInfo& a = address;
    // City Springfield, state IL and code 62701 give Springfield, IL-62701; without the code it's
    // Springfield, IL.
    const std::string lines[] = {
        withName ? Joined({ReadField(a.contactName), ReadField(a.company)}, " - ") : ReadField(a.company),
        Joined({ReadField(a.address1), ReadField(a.address2)}),
        Joined({ReadField(a.city), Joined({ReadField(a.state), ReadField(a.zipCode)}, "-")}),
        Labelled("email: ", ReadField(a.email)),
        Joined({Labelled("phone: ", ReadField(a.phone)), Labelled("fax: ", ReadField(a.fax))}),
        Labelled("Account: ", ReadField(a.notes))};
    std::string details;
    for (const std::string& line : lines)
        if (!line.empty()) details += (details.empty() ? "" : "<br>") + EscapeXml(line);
    m_helper.SetInnerHTML("fldUserDetails", details);
}

// ---- Recipients ----------------------------------------------------------------------------------------------------

bool CHTMLWorkOrder::OfferRecipient(const _tagUserInfo& orderer) {
    auto place = m_rows.begin();
    // The proposed row is replaced only while it is still as it was made. Once it is changed or
    // removed, the recipients stay as they are and the answer is false. The comparison uses
    // m_rows, so entries on the page have to be taken over before.
    if (!m_offered.empty()) {
        place = std::ranges::find(m_rows, m_offered.front());
        if (place == m_rows.end()) return false;
        // The place of the next row comes back, so the new row goes in where the old one was.
        place = m_rows.erase(place);
    } else if (!m_rows.empty() && !m_ordererWasAdded) {
        return false;
    }
    const _tagRowData row = RecipientFromUser(orderer, *m_task.order);
    // If another row already has the same person, company and set, no second one is added. The
    // flag then lets the next orderer get a row, at the top, although m_offered is empty.
    m_ordererWasAdded = std::ranges::any_of(m_rows, [&](const _tagRowData& other) {
        return other.Set == row.Set && SameName(orderer, other.Recipient.address) &&
               ReadField(other.Recipient.address.company) == ReadField(row.Recipient.address.company);
    });
    m_offered.clear();
    if (!m_ordererWasAdded) m_offered = {*m_rows.insert(place, row)};
    return true;
}

// Builds the table anew from m_rows; entries that TakeRows hasn't fetched are lost.
void CHTMLWorkOrder::BuildRecipientTable() {
    m_helper.SetInnerHTML("fldSetRows",
                          MakeRecipientTable(m_rows, *m_task.order, ReadRecipientChoices(), m_task.returnDestination));
}

// ---- Destinations --------------------------------------------------------------------------------------------------

void CHTMLWorkOrder::FillDestinations() {
    const auto heading = [](const char* before, int text, const char* after) {
        return DestinationOption(kHeading, -1, before + LoadResString(text) + after);
    };
    std::vector<HtmlOption> options{{"0", LoadResString(kSelect)}};
    options.push_back(heading("-------------------", kPrinter, "-------------------"));
    for (const DevicePtr& device : m_services.devices.GetDeviceList())
        options.push_back(NamedDestination(kWorkOrderToPrinter, device->DeviceID, device->DeviceName, kLocalPrinter));
    options.push_back(heading("--------------", kRemoteLocations, "--------------"));
    for (const FtpLocationPtr& location : m_services.ftpLocations.GetLocations())
        options.push_back(
            NamedDestination(kWorkOrderToFtpLocation, location->LocationID, location->LocationName, kRemoteQueue));
    options.push_back(heading("----------------", kReprographers, "--------------"));
    if (m_services.clientDestinations) {
        // Printers and locations go by their own ID, these by their place in the list, counted
        // from 0.
        int place = 0;
        for (const auto& destination : m_services.clientDestinations->GetDestinations())
            options.push_back(
                NamedDestination(kWorkOrderToClientDestination, place++, destination->ConfigName, kReprographer));
    }
    options.push_back(DestinationOption(kBrowse, -1, "----------" + LoadResString(kBrowseQueue) + "--------"));
    std::vector<std::string> queues;
    SplitString(m_last.QueueHistory, "|", queues);
    for (size_t i = 0; i < queues.size(); ++i)
        options.push_back(DestinationOption(kWorkOrderToQueue, static_cast<int>(i), queues[i]));

    m_helper.RemoveOption(kDestinations, -1);
    m_helper.AddOptions(kDestinations, options);
    // Found by its text, and headings are passed over. Without a match the place is negative, and
    // entry 0 is selected.
    const int last = Preselect(options, nullptr, [this](const HtmlOption& option) {
        return !option.disabled && SameNoCase(option.text, m_last.Destination);
    });
    m_helper.SetSelectedIndex(kDestinations, std::max(last, 0));
}

void CHTMLWorkOrder::UpdateHeader() {
    // A shop is shown only for a new order whose selection in m_last is a client destination;
    // otherwise the pointer is null and the page's own header comes back.
    const _tagClientDestInfo* shop = !m_task.accounting && !m_task.received && m_services.clientDestinations &&
                                             m_last.SelType == kWorkOrderToClientDestination
                                         ? m_services.clientDestinations->GetDestination(m_last.SelID)
                                         : nullptr;
    // Without a picture from the shop the site's logo is taken, on the right side as well as the
    // left. If that is missing too, the left side shows logo.svg and the right side gets an empty
    // address.
    const auto show = [this](const char* id, const std::string& ofShop, const char* otherwise) {
        const std::string logo = ofShop.empty() ? SiteLogo() : ImageAddress(QByteArray::fromStdString(ofShop));
        m_helper.SetAttribute(id, "src", logo.empty() ? otherwise : logo);
    };
    show("fldLogo", shop ? shop->Logo1 : std::string(), "logo.svg");
    show("fldRightLogo", shop ? shop->Logo2 : std::string(), "");
    if (!shop) {
        m_helper.SetInnerHTML("fldReproDetails", m_ownHeader);
        return;
    }
    const std::string place =
        Joined({shop->Address1, shop->Address2, shop->City, Joined({shop->State, shop->Zip}, "-")});
    const std::string calls = Joined({Labelled("Ph: ", shop->Phone), Labelled("Fax: ", shop->Fax)});
    // Only the texts are escaped, since the markup around them has to keep working.
    m_helper.SetInnerHTML("fldReproDetails", "<b>" + EscapeXml(shop->Company) + "</b><br>" + EscapeXml(place) + "<br>" +
                                                 EscapeXml(Joined({calls, Labelled("Email: ", shop->Email)})));
}

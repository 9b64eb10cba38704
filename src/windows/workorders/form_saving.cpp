/*
 * Carries out the buttons of a work order form: it reads the page, checks it, writes the entries
 * into m_task.order and ends the form through Close. SaveOrder is the common path of Submit, Save
 * and Print. Its checks run first, and CheckRecipients brings m_rows up to date for the steps
 * after it. A failed check leaves the form open for another try. PrintReceived, Hold and
 * ConfirmAccounting don't go through SaveOrder; the last of them writes into the settings of a job
 * instead of an order.
 */
#include <algorithm>

#include "core/operator.h"
#include "core/strings.h"
#include "devices/raw_printing.h"
#include "jobs/job_ticket.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "queues/queue_job_files.h"
#include "windows/controls/frame_parts.h"
#include "windows/workorders/html_work_order.h"
#include "workorders/summary_pages.h"
#include "workorders/work_order_generator.h"

namespace {

// The names without a number count on from the one before: kSelectDestination is 661, so
// kSelectUser is 662 and kNoBinding 667. A name put in between would shift those after it to other
// texts.
enum Text {
    kPrintFailed = 296, kNotAccessible = 633, kSaveFailed = 637, kSelectDestination = 661, kSelectUser, kAddRecipients,
    kSelectSet, kEnterSets, kSelectDelivery, kNoBinding
};
constexpr char kDestinations[] = "fldLargePrinterList", kUsers[] = "fldUserList";
constexpr char kNameTime[] = "%m-%d-%Y %I-%M-%S %p";

}  // namespace

bool CHTMLWorkOrder::Refuse(const std::string& text, const std::string& field) const {
    AskOperator(kBoxOk | kBoxWarning, text);
    m_helper.Focus(field);
    return false;
}

std::string CHTMLWorkOrder::Value(const std::string& id) const {
    std::string text;
    m_helper.GetAttribute(id, "value", text);
    return text;
}

// An option's value is kind and index with a colon between: 3:7 gives kind 3 and index 7. The
// first entry of the list has the value 0, which splits into one part and so gives the default
// Destination.
CHTMLWorkOrder::Destination CHTMLWorkOrder::ReadDestination() const {
    int place = -1;
    HtmlOption option;
    std::vector<std::string> parts;
    if (!m_helper.GetSelectedOption(kDestinations, place, option) || SplitString(option.value, ":", parts) < 2)
        return {};
    return {ToInt(parts[0]), ToInt(parts[1]), option.text};
}

// Fetches all rows with one script. Without a proper answer the list is empty and m_rows keeps
// what it had.
void CHTMLWorkOrder::TakeRows() {
    const QVariantList shown = m_helper.Run(Format("dv.getRows(%zu)", m_rows.size())).toList().value(0).toList();
    const auto& sets = m_task.order->Sections;
    for (size_t n = 0; n < std::min(m_rows.size(), static_cast<size_t>(shown.size())); ++n) {
        const QStringList fields = shown[static_cast<qsizetype>(n)].toStringList();
        if (fields.size() < 4) continue;
        bool chosen = false;
        const size_t set = fields[0].toUInt(&chosen);
        // With two sets, 0 and 1 choose one, while 2 or an empty text gives null, which
        // CheckRecipients refuses. The pointer refers to a set that the order owns.
        m_rows[n].Set = chosen && set < sets.size() ? sets[set].get() : nullptr;
        // A count of 40000 becomes 32767, the most that the field holds, and -3 becomes 0, which
        // CheckRecipients refuses.
        m_rows[n].Recipient.sets = static_cast<int16_t>(std::clamp(ToInt(fields[1].toStdString()), 0, INT16_MAX));
        WriteField(m_rows[n].Recipient.binding, fields[2].toStdString());
        WriteField(m_rows[n].Recipient.deliveryMethod, fields[3].toStdString());
    }
}

bool CHTMLWorkOrder::CheckRecipients(bool isLocal) {
    if (m_rows.empty()) return Refuse(LoadResString(kAddRecipients), "lnkAddRecipient");
    TakeRows();
    for (size_t n = 0; n < m_rows.size(); ++n) {
        const std::string row = std::to_string(n);
        if (!m_rows[n].Set) return Refuse(LoadResString(kSelectSet), "fldSetList" + row);
        if (m_rows[n].Recipient.sets < 1) return Refuse(LoadResString(kEnterSets), "fldSets" + row);
        // The ids on the page count from 0, the message from 1: the second row is fldShipList1 and
        // is called 2. A local destination needs no delivery method.
        if (m_rows[n].Recipient.deliveryMethod[0] == 0 && !isLocal)
            return Refuse(LoadResString(kSelectDelivery) + Format(" %zu", n + 1), "fldShipList" + row);
    }
    return isLocal ||
           std::ranges::all_of(m_rows, [](const _tagRowData& row) { return row.Recipient.binding[0] != 0; }) ||
           AskOperator(kBoxYesNo | kBoxQuestion, LoadResString(kNoBinding)) == kAnswerYes;
}

bool CHTMLWorkOrder::ConfirmLeftOutSets() const {
    std::string names;
    for (const auto& set : m_task.order->Sections)
        if (std::ranges::find(m_rows, set.get(), &_tagRowData::Set) == m_rows.end()) names += "\n" + set->Name;
    return names.empty() ||
           AskOperator(kBoxYesNo | kBoxQuestion, "No recipient gets these sets. They will not be printed:" + names +
                                                     "\n\nSubmit the order without them?") == kAnswerYes;
}

bool CHTMLWorkOrder::ConfirmMissingDocuments() {
    for (const char* field : {"fldDistributionFile", "fldTransmittalFile"}) {
        const std::string path = Value(field);
        if (path.empty() || !FindAttached(path, *m_task.order).empty()) continue;
        if (AskOperator(kBoxYesNo | kBoxWarning | kBoxDefault2,
                        path + " " + LoadResString(kNotAccessible) + "\n\nSubmit the order without this file?") !=
            kAnswerYes) {
            m_helper.Focus(field);
            return false;
        }
        // SaveOrder reads this field after the checks, so emptying it here is what takes the file
        // out of the order.
        m_helper.SetInputValue(field, {});
    }
    return true;
}

// A queue file ending in dvq takes its numbers from a counter beside it: plot.dvq uses
// plot.counter. An empty answer means that no number was to be had, and the operator has been
// told. Everything else is named by company and time, with WorkOrder in place of an empty company.
std::string CHTMLWorkOrder::MakeWorkOrderName(const Destination& destination) const {
    if (destination.kind == kWorkOrderToQueue &&
        SameNoCase(GetFilePart(destination.text, FilePart::Extension), "dvq")) {
        const std::string counter = GetPathWithoutExtension(destination.text) + ".counter";
        const std::string number = GetNextJobNumber(counter, MissingCounter::Create);
        if (number.empty())
            AskOperator(kBoxOk | kBoxError,
                        counter + "\nThe queue gives no number for the order. It may be away, or in use.");
        return number;
    }
    const std::string company = Value("fldCompany");
    return (company.empty() ? "WorkOrder" : company) + "_[" + FormatTime(LocalTimeNow(), kNameTime) + "]";
}

// Nothing is changed before everything has been checked.
bool CHTMLWorkOrder::SaveOrder(bool submit) {
    const Destination destination = ReadDestination();
    if (submit && !destination.IsChosen()) return Refuse(LoadResString(kSelectDestination), kDestinations);
    if (submit && destination.kind == kWorkOrderToQueue && !FileExists(destination.text))
        // Nobody would look for the package there.
        return Refuse(destination.text + " " + LoadResString(kNotAccessible), kDestinations);
    int user = 0;
    HtmlOption userOption;
    m_helper.GetSelectedOption(kUsers, user, userOption);
    // Entry 0 only asks for a choice, and -1 means that nothing is selected.
    if (user <= 0) return Refuse(LoadResString(kSelectUser), kUsers);
    Accounting accounting;
    if (!CheckRecipients(destination.IsLocal()) || !ReadAccounting(accounting)) return false;
    // Asked only when the order is submitted. ConfirmLeftOutSets compares the sets with the rows
    // that CheckRecipients has just taken from the page, so it can't come earlier.
    if (submit && !(ConfirmLeftOutSets() && ConfirmMissingDocuments())) return false;
    // The name was given in this form. A number means nothing to another queue, where an order that waits may have it.
    const bool hasForeignNumber = submit && m_orderName.find_first_not_of("0123456789") == std::string::npos &&
                                  !SameNoCase(m_numberedBy, destination.text);
    // A form keeps its name over several saves. An order numbered 1042 by one queue keeps 1042
    // when it goes to that queue again, but gets a new name for another destination. A name made
    // of company and time has other characters than digits and stays.
    if (m_orderName.empty() || hasForeignNumber) {
        m_orderName = MakeWorkOrderName(destination);
        m_numberedBy = destination.text;
    }
    if (m_orderName.empty()) return false;

    _tagWorkOrderData& order = *m_task.order;
    order.FormName = m_orderName;
    // m_last takes the values that a later form can propose; the custom field and the purchase
    // order go into the order only.
    order.FormProject = m_last.Project = accounting.project;
    order.FormProjectPhase = m_last.ProjectPhase = accounting.phase;
    order.FormBillingCode = m_last.BillingCode = accounting.billingCode;
    order.FormReimbursable = m_last.Reimbursable = accounting.reimbursable;
    order.FormReason = m_last.Reason = accounting.reason;
    order.FormCustomField = accounting.customField;
    order.FormPO = accounting.purchaseOrder;
    for (const auto& [id, field] : AddressFields(order.Address)) WriteField(field, Value(id));
    order.FormNTUserName = Value("fldNTUserName");
    order.FormUserName = order.FormUserNumber = userOption.text;
    order.FormOrderDate = FormatTime(LocalTimeNow(), WorkOrderTimeFormat());
    order.FormDueDate = Value("fldDueDate");
    order.FormDistributionFile = Value("fldDistributionFile");
    order.FormTransmittalFile = Value("fldTransmittalFile");
    m_helper.GetChecked("fldArchive", order.FormArchive);
    m_helper.GetTextAreaValue("fldAddlInstructions", order.FormInstructions);
    StoreRecipients(m_rows, order);
    // Close passes this on, so the caller learns of the saved order even if the form ends later
    // without being accepted.
    m_saved = true;

    m_last.User = userOption.value;
    m_last.Destination = destination.text;
    // Rebuilt from the list on the page, so queues added to it meanwhile are remembered too.
    // FillDestinations splits the text at the bars. The colon in the prefix keeps kind 1 from
    // matching 10.
    m_last.QueueHistory.clear();
    for (const HtmlOption& option : m_helper.GetOptions(kDestinations))
        if (option.value.starts_with(Format("%d:", kWorkOrderToQueue)))
            m_last.QueueHistory += (m_last.QueueHistory.empty() ? "" : "|") + option.text;
    m_last.Save();
    return true;
}

void CHTMLWorkOrder::Submit(const Arguments&) {
    if (!SaveOrder(true)) return;
    const Destination chosen = ReadDestination();
    if (!chosen.IsChosen()) return;  // the page has ended meanwhile: what it gave may be incomplete
    // A queue is told by its path, as its index is only a place in the list; for the other kinds,
    // kind and index are enough.
    Close({.accepted = true,
           .destination = {chosen.kind, chosen.index, chosen.kind == kWorkOrderToQueue ? chosen.text : std::string()}});
}

void CHTMLWorkOrder::Save(const Arguments&) {
    if (!SaveOrder(false)) return;
    m_helper.SetInputValue("docDirty", "false");
    m_helper.SetInnerHTML("fldSaved", "&#10003; Saved");
}

void CHTMLWorkOrder::Print(const Arguments&) {
    // The summary is made from the order record, not from the page, so the page is saved first. A
    // received order is printed as it came.
    if (!m_task.received && !SaveOrder(false)) {
        AskOperator(kBoxOk | kBoxWarning, LoadResString(kSaveFailed));
        return;
    }
    CDvWorkOrderGenerator generator(true);
    if (!generator.GenerateSummaryFromRecord(m_orderName, *m_task.order)) {
        AskOperator(kBoxOk | kBoxError, LoadResString(kPrintFailed) + "\n" + generator.GetErrorText());
        return;
    }
    const auto printer = ChoosePrinter();
    // No value means that the choice was given up, an empty name that there is no printer to
    // choose.
    if (!printer) return;
    const Status printed = printer->empty()
                               ? Status(Error{"This computer has no printer."})
                               : PrintSummaryPage(generator.GetSummary(), m_orderName, *printer, SystemSpooler());
    if (!printed) AskOperator(kBoxOk | kBoxError, LoadResString(kPrintFailed) + "\n" + printed.Failure().text);
}

// Without an isCurrent check the order counts as current. One that is no longer current closes the
// form with nothing accepted and nothing to print.
void CHTMLWorkOrder::PrintReceived(const Arguments&) {
    const bool isCurrent = !m_task.isCurrent || m_task.isCurrent();
    Close({.accepted = isCurrent, .print = isCurrent});
}

void CHTMLWorkOrder::Hold(const Arguments&) {
    if (m_task.isCurrent && !m_task.isCurrent()) return Close({});
    const auto& sets = m_task.order->Sections;
    if (!sets.empty()) {
        // Only the job of the first set gets the hold status. If that fails, the form stays open,
        // so that the operator can try again.
        const Status held =
            ChangeJobSettings(sets.front()->JobPath, [](_tagJobSettings& job) { job.status = kJobHold; });
        if (!held) {
            AskOperator(kBoxOk | kBoxError, held.Failure().text);
            return;
        }
    }
    Close({.accepted = true, .hold = true});
}

void CHTMLWorkOrder::ConfirmAccounting(const Arguments&) {
    Accounting accounting;
    if (!ReadAccounting(accounting)) return;
    _tagJobSettings& job = *m_task.accounting;
    // Logs name the company, printers the account.
    const std::string account = Value("fldAccount"), company = Value("fldCompany");
    // Has to come before the loop below, which overwrites the old account that is compared here.
    // An unchanged account that isn't empty leaves job.account as it is, even if the page shows
    // another company.
    if (account != ReadField(job.accountShort) || (account.empty() && !company.empty()))
        WriteField(job.account, company);
    // A job with the project name Bridge and the number 77 keeps 77 while the page says Bridge;
    // with Tunnel entered, both name and number become Tunnel.
    const bool keepsNumber =
        job.projectName[0] && job.projectNumber[0] && accounting.project == ReadField(job.projectName);
    const std::string number = keepsNumber ? ReadField(job.projectNumber) : accounting.project;
    const std::pair<std::span<char>, std::string> fields[] = {
        {job.accountShort, account},                   {job.noticeEmail, Value("fldEmail")},
        {job.purchaseOrder, accounting.purchaseOrder}, {job.projectName, accounting.project},
        {job.projectNumber, number},                  {job.reason, accounting.reason},
        {job.windowsUserName, Value("fldNTUserName")}, {job.customField, accounting.customField},
        {job.billingCode, accounting.billingCode},    {job.phaseName, accounting.phase}};
    for (const auto& [field, text] : fields) WriteField(field, text);
    job.reimbursable = accounting.reimbursable;
    Close({.accepted = true, .print = true});
}

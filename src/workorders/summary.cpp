#include "workorders/summary.h"

#include <algorithm>
#include <initializer_list>
#include <span>
#include <vector>

#include "platform/text.h"
#include "records/job_values.h"

namespace {

constexpr size_t kLineLength = 60;

constexpr char kPageHead[] =
    "<html><head><style type='text/css'>\t\t\t\t\t.heading { padding-left:10px; width: 200px; font-weight: bold; "
    "background-color: lightgrey; text-align:right; padding-right: 10px;} \t\t\t\t.hdndata { width: 700px; color: blue; }"
    "\t\t\t\t\t.itemdata { padding-left: 200px; width: 600px; color: blue; }\t\t\t\t\tbody { font:small/1.3em Arial, "
    "Helvetica, sans-serif; padding-top: 10px; } \t\t\t\th2 {padding-left:50px; } \t\t\t\ttd { color: blue; } \t\t\t\t"
    "</style><meta http-equiv=\"Content-Type\" content=\"text/html; charset=UTF-8\" /></head><body><h2>Dravik "
    "WorkOrder</h2>";

const char* YesNo(bool value) { return value ? "YES" : "NO"; }

using AddressField = std::span<const char>;
std::vector<AddressField> Place(const _tagAddressInfo& a) {
    return {a.company, a.address1, a.address2, a.city, a.state, a.zipCode};
}

}  // namespace

std::string WrapText(const std::string& text) {
    if (text.size() < kLineLength) return text;
    std::string plain = text, wrapped, line;
    std::erase(plain, '\r');
    std::ranges::replace(plain, '\n', ' ');
    std::vector<std::string> words;
    SplitString(plain, " ", words);
    for (const std::string& word : words) {
        if (word.size() + line.size() >= kLineLength) {
            wrapped += line + "\r\n";
            line.clear();
        }
        line += word + " ";
    }
    return line.empty() ? wrapped : wrapped + line + "\r\n";
}

std::string FormatFileTime(const std::tm& time) { return FormatTime(time, "%m/%d/%Y %I:%M:%S %p"); }

void WorkOrderSummary::BeginSummary() {
    if (m_html) m_text = kPageHead;
}

void WorkOrderSummary::EndSummary() {
    if (m_html) m_text += "</body></html>";
}

void WorkOrderSummary::AppendHeadingRow(const std::string& label, const std::string& data) {
    if (m_html) {
        m_text +=
            "<span class='heading'>" + label + "\t</span><span class='hdndata'>" + EscapeXml(data) + "</span><br>";
    } else {
        m_text += label + "\t" + data + "\r\n";
    }
}

void WorkOrderSummary::AppendItemLine(const std::string& text) {
    if (text.empty()) return;
    m_text += m_html ? "<span class='itemdata'>\t\t" + EscapeXml(text) + "</span><br>" : "\t\t" + text + "\r\n";
}

void WorkOrderSummary::AppendDocuments(const _tagWorkOrderData& order, bool emptyRows) {
    const std::pair<const char*, std::string> documents[] = {
        {"Additional Instructions: ", WrapText(order.FormInstructions)},
        {"Transmittal File: ", order.FormTransmittalFile},
        {"Distribution File: ", order.FormDistributionFile}};
    for (const auto& [label, data] : documents) {
        if (emptyRows) AppendEmptyRow();
        AppendHeadingRow(label, {});
        AppendHeadingRow("\t", data);
    }
}

void WorkOrderSummary::AppendOrder(const std::string& orderNumber, const _tagWorkOrderData& order) {
    const _tagAddressInfo& address = order.Address;
    AppendHeadingRow("Order Number: ", orderNumber);
    AppendHeadingRow("Order Date: ", order.FormOrderDate);
    AppendEmptyRow();
    AppendHeadingRow("Ordered By: ", ReadField(address.contactName));
    for (const AddressField field : Place(address)) AppendItemLine(ReadField(field));
    AppendHeadingRow("Email\t", ReadField(address.email));
    AppendHeadingRow("tel\t", ReadField(address.phone));
    AppendHeadingRow("Fax\t", ReadField(address.fax));
    AppendHeadingRow("Acct Number", ReadField(address.notes));
    AppendEmptyRow();
    AppendHeadingRow("Project Name: ", order.FormProject);
    AppendHeadingRow("P.O Number: ", order.FormPO);
    AppendHeadingRow("Reimbursable: ", YesNo(order.FormReimbursable));
    AppendHeadingRow("Reason:  ", order.FormReason);
    AppendEmptyRow();
    AppendHeadingRow("Due Date: ", order.FormDueDate);
    AppendHeadingRow("Store on File: ", YesNo(order.FormArchive));
    AppendDocuments(order, true);
}

void WorkOrderSummary::AppendReadOrder(const _tagWorkOrderData& order) {
    const _tagAddressInfo& address = order.Address;
    AppendHeadingRow("Order Number: ", "-");
    AppendHeadingRow("Order Date: ", order.FormOrderDate);
    AppendHeadingRow("Ordered By: ", ReadField(address.contactName));
    for (const AddressField field : Place(address)) AppendItemLine(ReadField(field));
    for (const AddressField field : {AddressField(address.email), AddressField(address.phone),
                                     AddressField(address.fax), AddressField(address.notes)})
        AppendItemLine(ReadField(field));
    AppendHeadingRow("Project Name: ", order.FormProject);
    AppendHeadingRow("P.O Number: ", order.FormPO);
    AppendHeadingRow("Reimbursable: ", YesNo(order.FormReimbursable));
    AppendHeadingRow("Reason:  ", order.FormReason);
    AppendHeadingRow("Due Date: ", order.FormDueDate);
    AppendHeadingRow("Store on File: ", YesNo(order.FormArchive));
    AppendDocuments(order, false);
}

void WorkOrderSummary::AppendRecipients(const _tagMOSectionExtInfo* companion) {
    AppendEmptyRow();
    AppendHeadingRow("Recipient(s): ", {});
    if (!companion) return;
    for (const auto& recipient : companion->Distributions) {
        AppendHeadingRow({}, "-----------------------");
        AppendItemLine(ReadField(recipient->address.contactName));
        for (const AddressField field : Place(recipient->address)) AppendItemLine(ReadField(field));
        AppendItemLine(ReadField(recipient->address.notes));
        AppendItemLine("Binding: " + ReadField(recipient->binding));
        AppendItemLine("Delivery: " + ReadField(recipient->deliveryMethod));
        AppendItemLine(Format("Sets: %d", recipient->sets));
    }
}

void WorkOrderSummary::AppendReadRecipients(const _tagMOSectionExtInfo& companion) {
    AppendHeadingRow("Recipient(s): ", {});
    for (const auto& recipient : companion.Distributions) {
        AppendItemLine(ReadField(recipient->address.contactName));
        for (const AddressField field : Place(recipient->address)) AppendItemLine(ReadField(field));
        AppendItemLine(ReadField(recipient->address.notes));
        AppendItemLine(std::to_string(recipient->sets));
    }
}

void WorkOrderSummary::AppendFileList(const JobFileList& files) {
    const auto isPrinted = [](const auto& file) { return file->record->enabled != 0; };
    AppendItemLine(Format("File Count: %d", static_cast<int>(std::ranges::count_if(files, isPrinted))));
    for (const auto& file : files) {
        if (isPrinted(file)) AppendItemLine(ReadField(file->record->name));
    }
}

void WorkOrderSummary::AppendFileTable(const JobFileList& files) {
    if (!m_html) {
        for (const auto& file : files) {
            if (file->record->enabled != 0) AppendItemLine(ReadField(file->record->name));
        }
        return;
    }
    m_text +=
        "<span class='itemdata'>\t\t<table><th><td><b>File</b></td><td><b>Scale%</b></td><td><b>Image Size</b></td>"
        "<td><b>Paper Size</b></td></th>";
    int number = 0;
    for (const auto& file : files) {
        const _tagJobFileInfo& record = *file->record;
        if (record.enabled == 0) continue;
        m_text +=
            Format("<tr><td>%d)&nbsp;</td><td>%s</td><td>%d%%</td><td>%s</td><td>%s</td></tr>", ++number,
                   EscapeXml(ReadField(record.name)).c_str(),
                   static_cast<int>(GetZoomPercent(record.zoom, record.zoomFraction)),
                   EscapeXml(ReadField(record.drawingSize)).c_str(), EscapeXml(ReadField(record.paperSize)).c_str());
    }
    m_text += "</table></span><br>";
}

/*
 * Turns the recipients of a work order into table rows, the rows into HTML, and the rows back into
 * the order. RecipientRowsOf flattens the distributions of the sections into one list,
 * RecipientFromUser and RecipientFromContact make new rows, and StoreRecipients rebuilds the
 * distributions from the list. MakeRecipientTable writes controls whose ids and events carry the
 * row number, while MakeDocumentListing shows the enabled files of each section. Rows copy the
 * recipient but only point to their section, so they must not outlive order.Sections.
 */
#include "windows/workorders/recipient_table.h"

#include <algorithm>
#include <initializer_list>

#include "core/settings.h"
#include "core/strings.h"
#include "core/utilities.h"
#include "jobs/job_ticket.h"
#include "jobs/size_texts.h"
#include "platform/ini.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "records/job_values.h"

namespace {

// Numbers in the string table. An entry without a value is one more than the entry before:
// kPackage is 643, kDocument 650, kRotation 651 and kZoom 61453. One inserted in between would
// shift those that follow.
enum Text {
    kAlignment = 224,
    kMedia = 111,
    kPenSet = 123,
    kRecipients = 642,
    kPackage,
    kSets,
    kBinding,
    kDelivery,
    kSelectPackage,
    kSelectBinding,
    kSelectCarrier,
    kDocument,
    kRotation,
    kPaperSize = 61451,
    kImageSize,
    kZoom
};
constexpr int kMostSiteChoices = 10;
constexpr size_t kLongestChoice = 256;

using Person = std::vector<std::pair<std::span<char>, const std::string*>>;

void WriteName(_tagAddressInfo& address, const std::string& firstName, const std::string& lastName) {
    // Without the trim, an empty first or last name would leave a blank at the edge of the contact
    // name.
    WriteField(address.contactName, TrimBlanks(firstName + " " + lastName));
}

// Each pair holds a view of the target field and a pointer to the source text. The list may be a
// temporary, but the address and the record have to live through the call.
void WriteFields(const Person& fields) {
    for (const auto& [field, text] : fields) WriteField(field, *text);
}

// A new recipient gets the first section of the order; without sections, Set keeps its initial
// value.
_tagRowData NewRow(const _tagAddressInfo& address, const _tagWorkOrderData& order) {
    _tagRowData row;
    row.Recipient.address = address;
    if (!order.Sections.empty()) row.Set = order.Sections.front().get();
    return row;
}

/// "ITEM1" to "ITEM10" of the site defaults.
std::vector<std::string> SiteChoices(const IniText& site, const std::string& section, std::vector<std::string> usual) {
    std::vector<std::string> choices;
    // The first gap ends the list: with ITEM1, ITEM2 and ITEM4 filled, only two are offered. If
    // ITEM1 is empty, the usual choices apply.
    for (int item = 1; item <= kMostSiteChoices; ++item) {
        const std::string choice = CutText(site.Get(section, "ITEM" + std::to_string(item)), kLongestChoice - 1);
        if (choice.empty()) break;
        choices.push_back(choice);
    }
    return choices.empty() ? usual : choices;
}

// Section names and site choices may contain characters that HTML would read as markup, so value
// and text are both escaped.
std::string Option(const std::string& value, const std::string& text, bool selected) {
    return "<option value=\"" + EscapeXml(value) + (selected ? "\" selected>" : "\">") + EscapeXml(text) + "</option>";
}

/// A chosen text that isn't offered comes last.
std::string ChoiceOptions(const std::vector<std::string>& choices, const std::string& chosen) {
    std::string options;
    // Starts as true when nothing is chosen, so that no option is selected and the placeholder
    // shows. With Loose and Staple on offer, "Staple" selects the second, while "Glue" is added as
    // a third option, already selected. After a match, no later duplicate is selected.
    bool found = chosen.empty();
    for (const std::string& choice : choices) {
        const bool selected = !found && SameNoCase(choice, chosen);
        found |= selected;
        options += Option(choice, choice, selected);
    }
    return found ? options : options + Option(chosen, chosen, true);
}

/// placeholder: shown while nothing is chosen.
std::string List(const char* name, const std::string& row, const char* event, int placeholder,
                 const std::string& options, bool disabled = false) {
    // For fldBindList and row 2, id and name become fldBindList2, and the event gets '2' as its
    // first argument. name, row and event go in unescaped, so they have to be plain constants and
    // numbers. The first option has an empty value, which means nothing chosen.
    return std::string("<td class=list-noSeparator><select class=selinputinfo id=") + name + row + " name=" + name +
           row + (disabled ? " disabled" : "") + " aria-label=\"" + EscapeXml(LoadResString(placeholder)) +
           "\" onchange=\"Dirty();ActionEventSelEx('" + row + "',this,'" + event + "')\"><option value=\"\">" +
           EscapeXml(LoadResString(placeholder)) + "</option>" + options + "</select></td>";
}

// The empty first heading stands above the column of the remove links, which DocumentRow fills
// with an empty cell. The table stays open; the caller adds its rows and the closing tag.
std::string TableHead(std::initializer_list<int> titles) {
    std::string head = "<table cellspacing=0 cellpadding=0><tr><th class=list-noSeparator-small-bold></th>";
    for (const int title : titles)
        head += "<th class=list-noSeparator-small-bold>" + EscapeXml(LoadResString(title)) + "</th>";
    return head + "</tr>";
}

std::string DocumentRow(const _tagJobFileInfo& file, int units) {
    const std::string penSet = ReadField(file.penSet);
    // The cells follow the titles that MakeDocumentListing gives to TableHead, so a change of
    // order has to be made in both. Alignment shows the two shifts for a placement by offset,
    // otherwise a name.
    const std::string cells[] = {ReadField(file.name),
                                 FormatSizeText(ReadField(file.drawingSize), units),
                                 Format("%.2f", double{GetZoomPercent(file.zoom, file.zoomFraction)}),
                                 FormatSizeText(ReadField(file.paperSize), units),
                                 file.placement == kJobPlaceByOffset
                                     ? FormatSizeInUnits(file.shiftX, file.shiftY, units)
                                     : GetAlignmentName(file.placement),
                                 std::to_string(DecodeRotationCode(file.rotation)),
                                 GetMediaName(file.media),
                                 penSet.empty() ? penSet : GetFilePart(penSet, FilePart::Name)};
    std::string row = "<tr><td class=list-noSeparator></td>";
    for (const std::string& cell : cells) row += "<td class=list-noSeparator>" + EscapeXml(cell) + "</td>";
    return row + "</tr>";
}

}  // namespace

RecipientRows RecipientRowsOf(const _tagWorkOrderData& order) {
    RecipientRows rows;
    for (const auto& set : order.Sections) {
        const auto companion = order.SectionExtInfo.find(set->Name);
        // A section without an entry under its name gives no rows. The recipients found are
        // copied, so changes to a row reach the order only through StoreRecipients.
        if (companion == order.SectionExtInfo.end()) continue;
        for (const auto& recipient : companion->second->Distributions) rows.push_back({*recipient, set.get()});
    }
    return rows;
}

// The spans point into a, so writing to one changes the address itself, and a has to outlive the
// result. The fldAccount control works on notes.
std::vector<std::pair<const char*, std::span<char>>> AddressFields(_tagAddressInfo& a) {
    return {{"fldContactName", a.contactName}, {"fldCompany", a.company}, {"fldAddress1", a.address1},
            {"fldAddress2", a.address2},       {"fldCity", a.city},       {"fldState", a.state},
            {"fldZip", a.zipCode},             {"fldCountry", a.country}, {"fldEmail", a.email},
            {"fldPhone", a.phone},             {"fldFax", a.fax},         {"fldAccount", a.notes}};
}

_tagAddressInfo AddressOf(const _tagUserInfo& user) {
    _tagAddressInfo a;
    WriteName(a, user.UserName, user.LastName);
    // Branch goes to locationName, the field that LocationName fills for a contact.
    WriteFields({{a.company, &user.CompanyName},
                 {a.address1, &user.Address1},
                 {a.address2, &user.Address2},
                 {a.city, &user.City},
                 {a.state, &user.State},
                 {a.country, &user.Country},
                 {a.email, &user.Email},
                 {a.phone, &user.Phone},
                 {a.fax, &user.Fax},
                 {a.zipCode, &user.PinCode},
                 {a.locationName, &user.Branch}});
    return a;
}

_tagRowData RecipientFromUser(const _tagUserInfo& user, const _tagWorkOrderData& order) {
    return NewRow(AddressOf(user), order);
}

_tagRowData RecipientFromContact(const _tagContactInfo& contact, const _tagWorkOrderData& order) {
    _tagAddressInfo a;
    WriteName(a, contact.Name, contact.LastName);
    WriteFields({{a.company, &contact.Company},
                 {a.address1, &contact.Address1},
                 {a.address2, &contact.Address2},
                 {a.city, &contact.City},
                 {a.state, &contact.State},
                 {a.country, &contact.Country},
                 {a.email, &contact.Email},
                 {a.phone, &contact.Phone},
                 {a.fax, &contact.Fax},
                 {a.zipCode, &contact.Zip},
                 {a.locationName, &contact.LocationName},
                 {a.notes, &contact.Notes}});
    return NewRow(a, order);
}

void StoreRecipients(const RecipientRows& rows, _tagWorkOrderData& order) {
    // The old entries go completely, and every section gets a new one, even if no row points to
    // it. A row whose Set is none of the order's sections isn't stored.
    order.SectionExtInfo.clear();
    for (const auto& set : order.Sections) {
        auto companion = std::make_unique<_tagMOSectionExtInfo>();
        // Rows are gathered section by section, so a later RecipientRowsOf may give another order:
        // with sections A and B, rows for B, A, B come back as A, B, B.
        for (const _tagRowData& row : rows)
            if (row.Set == set.get()) AddDistributionCopy(companion->Distributions, row.Recipient);
        order.SectionExtInfo[set->Name] = std::move(companion);
    }
}

RecipientChoices ReadRecipientChoices() {
    const std::string path = ToNativePath(CSettingsManager().GetDefaultSettingsFilePath());
    // Without a path the settings are empty, and both lists fall back to the choices given here.
    const IniText site = path.empty() ? IniText() : ReadIniText(path);
    return {SiteChoices(site, "ShippingList", {"Repro Truck", "FedEx", "UPS", "Will Call", "Other"}),
            SiteChoices(site, "BindingList", {"Loose", "Staple", "Edge Binding", "Screw Post"})};
}

std::string MakeRecipientTable(const RecipientRows& rows, const _tagWorkOrderData& order,
                               const RecipientChoices& choices, bool setsAreFixed) {
    std::string table = TableHead({kRecipients, kPackage, kSets, kBinding, kDelivery});
    for (size_t n = 0; n < rows.size(); ++n) {
        const CBaseDistributionInfo& to = rows[n].Recipient;
        // The number is the position in rows. Once a row is removed or inserted, the events of an
        // older table would reach other recipients, so the table has to be made again.
        const std::string row = std::to_string(n);
        std::string sets;
        // An option's value is the index of the section, not its name, and the section is matched
        // by address. For two sections the values are 0 and 1. If Set matches neither, the
        // placeholder shows.
        for (size_t i = 0; i < order.Sections.size(); ++i)
            sets += Option(std::to_string(i), order.Sections[i]->Name, order.Sections[i].get() == rows[n].Set);
        // Escaped once here, because both texts are used twice, in the title attribute and in the
        // cell.
        const std::string name = EscapeXml(ReadField(to.address.contactName)),
                          company = EscapeXml(ReadField(to.address.company));
        table +=
            "<tr><td class=list-noSeparator><a class=delete title=\"Remove\" href=\"javascript:ActionEvent('DELRECIPIENT:" +
            row + "')\">&times;</a></td><td class=list-noSeparator><span class=fontonenormaltruncated title=\"" + name +
            ", " + company + "\">" + name + "<br>" + company + "</span></td>" +
            List("fldSetList", row, "ONCHANGESET", kSelectPackage, sets, setsAreFixed) +
            "<td class=list-noSeparator><input type=text class=INPUTBOX size=1 maxlength=3 id=fldSets" + row +
            " name=fldSet" + row + " aria-label=\"" + EscapeXml(LoadResString(kSets)) + "\" value=\"" +
            std::to_string(to.sets) + "\" onchange=\"Dirty();ActionEventTextChange('" + row +
            "',this,'ONCHANGESETCOUNT')\"></td>" +
            List("fldBindList", row, "ONCHANGEBIND", kSelectBinding,
                 ChoiceOptions(choices.bindings, ReadField(to.binding))) +
            List("fldShipList", row, "ONCHANGESHIP", kSelectCarrier,
                 ChoiceOptions(choices.deliveries, ReadField(to.deliveryMethod))) +
            "</tr>";
    }
    return table + "</table>";
}

std::string MakeDocumentListing(const _tagWorkOrderData& order, int units) {
    std::string listing;
    for (const auto& set : order.Sections) {
        listing += "<span class=section>Section: " + EscapeXml(set->Name) + "</span>" +
                   TableHead({kDocument, kImageSize, kZoom, kPaperSize, kAlignment, kRotation, kMedia, kPenSet});
        // A fresh job for each section, so that no files of the section before are carried over.
        // If the ticket can't be read, the section still shows its heading and an empty table.
        CJobDef job;
        if (CJobTicketArchiveRead(set->JobPath, 0).ReadJob(job))
            for (const auto& file : job.files)
                if (file->record->enabled) listing += DocumentRow(*file->record, units);
        listing += "</table>";
    }
    return listing;
}

/*
 * Turns activities into XML and back by means of tables. A table row pairs the name of an
 * attribute with a member of the record and tells which form has it; WriteAttributes and
 * ReadAttributes walk the same tables, so the two directions agree on names and types. Write nests
 * document, billing and custom fields in an activity element, and Read follows the same tree.
 */
#include "companions/tallytrack/activity.h"

#include <sstream>
#include <type_traits>
#include <variant>

#include "platform/text.h"

namespace {

using Form = CTelloxActivityParser::Form;

// The two request kinds never get into the archive. An activity read back from it therefore has
// the defaults in these members, such as an empty jobId, and is sent with them.
enum Use {
    kBoth,
    kBothWhenSet,     // left out of a request while it is empty
    kRequest,
    kRequestWhenSet
};

// A row of a table. The variant lets members of different types share one table; the type it holds
// picks the matching TextOf and Read, so a new type needs an overload of both.
template <class Record>
struct Attribute {
    const char* name;
    std::variant<std::string Record::*, int32_t Record::*, float Record::*, double Record::*, bool Record::*> member;
    Use use = kBoth;
};

using Activity = _tagActivityInfo;
constexpr Attribute<Activity> kActivity[] = {
    {"id", &Activity::id},
    {"type", &Activity::type},
    {"status", &Activity::status},
    {"source", &Activity::source},
    {"flags", &Activity::flags, kRequestWhenSet},
    {"devserial", &Activity::deviceSerial, kRequestWhenSet},
    {"jobid", &Activity::jobId, kRequest},
    {"jobuuid", &Activity::jobUuid, kRequestWhenSet},
    {"jobcontrol", &Activity::jobControl, kRequestWhenSet},
};

using Document = _tagActivityDocument;
// The order of the rows is the order of the attributes in the XML.
constexpr Attribute<Document> kDocument[] = {
    {"name", &Document::name},
    {"username", &Document::userName},
    {"datetime", &Document::dateTime},
    {"width", &Document::width},
    {"length", &Document::length},
    {"copies", &Document::copies},
    {"pages", &Document::pages},
    {"color", &Document::color},
    {"device", &Document::device},
    {"machinename", &Document::machineName},
    {"pagesizeref", &Document::pageSizeRef, kBothWhenSet},
    {"colorsheets", &Document::colorSheets, kRequest},
    {"clr_c", &Document::cyan, kRequest},
    {"clr_m", &Document::magenta, kRequest},
    {"clr_y", &Document::yellow, kRequest},
    {"clr_k", &Document::black, kRequest},
    {"duplex_count", &Document::duplexCount, kRequest},
};

using Billing = _tagActivityBilling;
constexpr Attribute<Billing> kBilling[] = {
    {"projectnumber", &Billing::projectNumber, kBothWhenSet},
    {"phasenumber", &Billing::phaseNumber, kBothWhenSet},
    {"unlisted-projectnum", &Billing::unlistedProjectNumber, kRequestWhenSet},
    {"unlisted-phasenum", &Billing::unlistedPhaseNumber, kRequestWhenSet},
    {"billcodename", &Billing::billCodeName, kBothWhenSet},
    {"notes", &Billing::notes, kBothWhenSet},
    {"medianame", &Billing::mediaName, kBothWhenSet},
};

using CustomField = _tagActivityCustomField;
constexpr Attribute<CustomField> kCustomField[] = {
    {"id", &CustomField::id},
    {"name", &CustomField::name},
    {"value", &CustomField::value},
    {"key", &CustomField::key, kRequest},
};

std::string TextOf(const std::string& value) { return value; }
std::string TextOf(int32_t value) { return std::to_string(value); }
// Float members come here too, by promotion to double. Six decimals are written: 2159 becomes
// "2159.000000".
std::string TextOf(double value) { return Format("%f", value); }
std::string TextOf(bool value) { return value ? "1" : "0"; }

template <class Record, size_t N>
void WriteAttributes(pugi::xml_node node, const Record& record, const Attribute<Record> (&attributes)[N], Form form) {
    for (const auto& [name, member, use] : attributes) {
        if (form == Form::Archive && (use == kRequest || use == kRequestWhenSet)) continue;
        // A member counts as set when it differs from the empty value of its type: "", 0 or false,
        // not the default in the struct. So flags = 0 is left out of a request, while copies = 0,
        // being kBoth, is written.
        const auto [text, set] = std::visit(
            [&](auto place) {
                const auto& value = record.*place;
                return std::pair(TextOf(value), value != std::remove_cvref_t<decltype(value)>());
            },
            member);
        // Applies to requests only; the archive gets its kBothWhenSet attributes even when they
        // are empty.
        if (form == Form::Request && !set && (use == kBothWhenSet || use == kRequestWhenSet)) continue;
        node.append_attribute(name).set_value(text.c_str());
    }
}

void Read(const char* text, std::string& value) { value = text; }
void Read(const char* text, int32_t& value) { value = ToInt(text); }
void Read(const char* text, float& value) { value = static_cast<float>(ToNumber(text)); }
void Read(const char* text, double& value) { value = ToNumber(text); }
// Only "1", as TextOf writes it, is true; "true" reads as false.
void Read(const char* text, bool& value) { value = std::string_view(text) == "1"; }

template <class Record, size_t N>
void ReadAttributes(pugi::xml_node node, Record& record, const Attribute<Record> (&attributes)[N]) {
    // Goes by the table, so unknown attributes are ignored. A missing one leaves its member alone:
    // copies stays 1.
    for (const auto& entry : attributes)
        if (const pugi::xml_attribute found = node.attribute(entry.name))
            std::visit([&](auto place) { ::Read(found.value(), record.*place); }, entry.member);
}

}  // namespace

void CTelloxActivityParser::Write(pugi::xml_node parent, const _tagActivityInfo& activity, Form form) {
    pugi::xml_node element = parent.append_child("activity");
    WriteAttributes(element, activity, kActivity, form);
    WriteAttributes(element.append_child("document"), activity.document, kDocument, form);
    pugi::xml_node billing = element.append_child("billing");
    WriteAttributes(billing, activity.billing, kBilling, form);
    // A request without custom fields has no customfields element at all, whereas the archive gets
    // an empty one.
    if (form == Form::Request && activity.billing.customFields.empty()) return;
    pugi::xml_node fields = billing.append_child("customfields");
    for (const CustomField& field : activity.billing.customFields)
        WriteAttributes(fields.append_child("field"), field, kCustomField, form);
}

_tagActivityInfo CTelloxActivityParser::Read(pugi::xml_node element) {
    _tagActivityInfo activity;
    ReadAttributes(element, activity, kActivity);
    ReadAttributes(element.child("document"), activity.document, kDocument);
    const pugi::xml_node billing = element.child("billing");
    // A missing element is a null node to pugixml, without attributes or children, so this and the
    // loop below then do nothing.
    ReadAttributes(billing, activity.billing, kBilling);
    for (const pugi::xml_node field : billing.child("customfields").children("field"))
        ReadAttributes(field, activity.billing.customFields.emplace_back(), kCustomField);
    return activity;
}

std::string CTelloxActivityParser::BuildActivityXML(const _tagActivityInfo& activity) {
    pugi::xml_document document;
    // The document itself is the parent, which makes the activity its root element.
    Write(document, activity, Form::Request);
    return XmlText(document.document_element());
}

// BuildRequestXML strings several of these texts together inside one element, so each has to be a
// bare element.
std::string XmlText(pugi::xml_node node) {
    std::ostringstream text;
    node.print(text, "", pugi::format_raw | pugi::format_no_declaration);
    return text.str();
}

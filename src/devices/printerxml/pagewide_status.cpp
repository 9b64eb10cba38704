#include "devices/printerxml/pagewide_status.h"

#include <algorithm>
#include <optional>
#include <pugixml.hpp>

#include "platform/text.h"

namespace CHPPageWideXLStatus {
namespace {

using pugi::xml_node;

/// The name without its namespace.
std::string_view NameOf(xml_node node) {
    const std::string_view name = node.name();
    return name.substr(name.find(':') + 1);
}

xml_node FirstElement(xml_node node) {
    return node.find_child([](xml_node child) { return child.type() == pugi::node_element; });
}
bool IsField(xml_node node) { return node.type() == pugi::node_element && !FirstElement(node); }

/// Calls for every element below, the outer ones first; false leaves out what is inside.
template <class Visit>
void VisitElements(xml_node top, const Visit& visit) {
    struct Walker : pugi::xml_tree_walker {
        explicit Walker(const Visit& visitor) : m_visit(visitor) {}
        bool for_each(xml_node& node) override {
            if (m_leftOut && depth() > *m_leftOut) return true;
            m_leftOut.reset();
            if (node.type() == pugi::node_element && !m_visit(node)) m_leftOut = depth();
            return true;
        }
        const Visit& m_visit;
        std::optional<int> m_leftOut;
    } walker(visit);
    top.traverse(walker);
}

CTextRecord ReadRecord(xml_node record) {
    std::vector<std::string> texts;
    VisitElements(record, [&](xml_node node) {
        if (IsField(node)) texts.push_back(TrimBlanks(node.text().get()));
        return true;
    });
    return CTextRecord(std::move(texts));
}

/// The text of the first element, or of the first attribute, with that name.
std::string Find(xml_node entry, std::string_view name) {
    std::optional<std::string> text, attribute;
    VisitElements(entry, [&](xml_node node) {
        if (!text && NameOf(node) == name) text = TrimBlanks(node.text().get());
        for (const pugi::xml_attribute each : node.attributes())
            if (!attribute && each.name() == name) attribute = each.value();
        return !text;
    });
    return text ? *text : attribute.value_or("");
}

bool Load(pugi::xml_document& document, std::string_view xml) {
    return document.load_buffer(xml.data(), xml.size()) && document.document_element();
}

}  // namespace

const std::string& CTextRecord::Text(size_t number) const {
    static const std::string none;
    return number >= 1 && number <= m_texts.size() ? m_texts[number - 1] : none;
}

bool CMediaStatus::XMLDeserialize(std::string_view xml) {
    pugi::xml_document document;
    if (!Load(document, xml)) return false;
    std::vector<CMediaEntry> media;
    VisitElements(document, [&](xml_node node) {
        if (NameOf(node) != "InputTray") return true;
        media.push_back({Find(node, "MediaState"), Find(node, "MediaType"), Find(node, "MediaKey"), Find(node, "Width"),
                         Find(node, "Unit")});
        return false;
    });
    m_media.Set(std::move(media));
    return true;
}

bool CPrinterStatus::XMLDeserialize(std::string_view xml) {
    pugi::xml_document document;
    if (!Load(document, xml)) return false;
    m_status = ReadRecord(document);
    return true;
}

bool CJobsAccountingStatus::XMLDeserialize(std::string_view xml) {
    pugi::xml_document document;
    if (!Load(document, xml)) return false;
    std::vector<CTextRecord> jobs;
    // The list may lie deeper in the document: a job is the outermost element with fields of its own.
    VisitElements(document.document_element(), [&](xml_node node) {
        if (!node.find_child(IsField)) return true;
        jobs.push_back(ReadRecord(node));
        return false;
    });
    m_jobs.Set(std::move(jobs));
    return true;
}

}  // namespace CHPPageWideXLStatus

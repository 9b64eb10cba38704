#include "jobs/xml_util.h"

#include <filesystem>

#include "jobs/version1_import.h"
#include "platform/files.h"
#include "platform/paths.h"

bool XMLUtil::Load(const std::string& path) {
    const pugi::xml_parse_result result = m_document.load_file(path.c_str());
    m_parsed = bool(result);
    m_error = m_parsed ? std::string() : GetFilePart(path, FilePart::Name) + ": " + result.description();
    if (!m_parsed) m_document.reset();
    return true;
}

bool XMLUtil::LoadEncrypted(const std::string& path) {
    const auto clear = MakeTempFile(PrivateTempFolder(), "~111DV10", ".xml");
    if (!clear) {
        m_error = clear.Failure().text;
        return false;
    }
    const bool done =
        CDVTFileEncryptor().DecryptFileA(Version1Key(), path, clear.Value(), m_error) && Load(clear.Value());
    std::error_code ignored;
    std::filesystem::remove(clear.Value(), ignored);
    return done;
}

XmlNode XMLUtil::SelectSingleNode(XmlNode context, const std::string& xpath) const {
    try {
        return (context ? context : m_document.root()).select_node(xpath.c_str()).node();
    } catch (const pugi::xpath_exception&) {
        return {};
    }
}

std::vector<XmlNode> XMLUtil::SelectNodes(XmlNode context, const std::string& xpath) const {
    std::vector<XmlNode> nodes;
    try {
        for (const pugi::xpath_node& found : (context ? context : m_document.root()).select_nodes(xpath.c_str()))
            if (found.node()) nodes.push_back(found.node());
    } catch (const pugi::xpath_exception&) {
    }
    return nodes;
}

std::string XMLUtil::GetNodeText(XmlNode context, const std::string& xpath, const std::string& defaultText) const {
    const XmlNode node = SelectSingleNode(context, xpath);
    return node ? pugi::xpath_query("string(.)").evaluate_string(node) : defaultText;
}

XmlNode XMLUtil::CreateElement(const std::string& name, const std::string& xmlNamespace) {
    return AppendChildElement(m_document, name, xmlNamespace);
}

XmlNode XMLUtil::AppendChildElement(XmlNode parent, const std::string& name, const std::string& xmlNamespace) {
    if (!parent || name.empty()) return {};
    XmlNode element = parent.append_child(name.c_str());
    if (!xmlNamespace.empty()) SetAttribute(element, "xmlns", xmlNamespace);
    return element;
}

void XMLUtil::SetAttribute(XmlNode node, const std::string& name, const std::string& value) {
    if (node.type() != pugi::node_element) return;
    pugi::xml_attribute attribute = node.attribute(name.c_str());
    if (!attribute) attribute = node.append_attribute(name.c_str());
    attribute.set_value(value.c_str());
}

std::string XMLUtil::Markup(XmlNode element) {
    struct Writer : pugi::xml_writer {
        std::string text;
        void write(const void* data, size_t size) override { text.append(static_cast<const char*>(data), size); }
    } writer;
    element.print(writer, "", pugi::format_raw);
    return writer.text;
}

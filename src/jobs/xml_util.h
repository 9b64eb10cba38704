#pragma once

#include <pugixml.hpp>
#include <string>
#include <vector>

/// A node of an XMLUtil document; valid as long as the document. False when there is none.
using XmlNode = pugi::xml_node;

/// One XML document, read by XPath or built element by element. Used by one thread at a time.
class XMLUtil {
public:
    XMLUtil() = default;
    virtual ~XMLUtil() = default;
    XMLUtil(const XMLUtil&) = delete;
    XMLUtil& operator=(const XMLUtil&) = delete;

    /// True whether or not the file could be parsed (see Parsed); one that could not leaves an empty document.
    bool Load(const std::string& path);
    /// Deciphers a version-1.0 job and loads it; false when that fails (see LastError).
    bool LoadEncrypted(const std::string& path);
    bool Parsed() const { return m_parsed; }
    const std::string& LastError() const { return m_error; }

    // An empty context node stands for the document.
    XmlNode SelectSingleNode(XmlNode context, const std::string& xpath) const;
    std::vector<XmlNode> SelectNodes(XmlNode context, const std::string& xpath) const;
    /// The text of the first match with all its descendants, or the default.
    std::string GetNodeText(XmlNode context, const std::string& xpath, const std::string& defaultText = {}) const;

    /// A new element outside any other: the root of what is built.
    XmlNode CreateElement(const std::string& name, const std::string& xmlNamespace = {});
    XmlNode AppendChildElement(XmlNode parent, const std::string& name, const std::string& xmlNamespace = {});
    void SetAttribute(XmlNode node, const std::string& name, const std::string& value);
    /// The element as text, without declaration and added white space.
    static std::string Markup(XmlNode element);

private:
    pugi::xml_document m_document;
    bool m_parsed = false;
    std::string m_error;
};

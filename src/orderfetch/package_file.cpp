#include "orderfetch/package_file.h"

#include <algorithm>
#include <charconv>
#include <ctime>
#include <pugixml.hpp>

#include "orderfetch/requests.h"
#include "platform/files.h"
#include "platform/text.h"

namespace {

/// The number at the start; 0 when there is none.
int64_t LeadingNumber(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
    int64_t number = 0;
    std::from_chars(text.data(), text.data() + text.size(), number);
    return number;
}

/// "12/20/2004 15:34:40" or "2004-12-20 …", with any separators; missing numbers are 0.
int64_t ReadDate(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
    int numbers[6] = {};
    for (int& number : numbers) {
        const char* const end = text.data() + text.size();
        const char* next = std::find_if(text.data(), end, [](char c) { return c < '0' || c > '9'; });
        std::from_chars(text.data(), next, number);
        text = next == end ? std::string_view() : std::string_view(next + 1, end);
    }
    const auto& [first, second, third, hour, minute, seconds] = numbers;
    const bool yearFirst = third < 101;
    std::tm date{};
    date.tm_year = (yearFirst ? first : third) - 1900;
    date.tm_mon = (yearFirst ? second : first) - 1;
    date.tm_mday = yearFirst ? third : second;
    date.tm_hour = hour;
    date.tm_min = minute;
    date.tm_sec = seconds;
    return timegm(&date);
}

/// Walks an element: first its attributes, then the elements below it, in the order of the file. A value given to an
/// element's name counts as empty.
class CXmlNodeVisitor {
public:
    virtual ~CXmlNodeVisitor() = default;
    void Walk(const pugi::xml_node& node) {
        for (const pugi::xml_attribute& attribute : node.attributes())
            OnItem(attribute.name(), FromStored(attribute.value()), {});
        for (const pugi::xml_node& child : node.children())
            if (child.type() == pugi::node_element) OnItem(child.name(), {}, child);
    }

protected:
    /// The element is null for an attribute.
    virtual void OnItem(std::string_view name, const std::string& value, const pugi::xml_node& element) = 0;
};

struct TextField {
    std::string_view name;
    std::string CDnldDoc::* field;
};

bool SetText(std::span<const TextField> fields, CDnldDoc& document, std::string_view name, const std::string& value) {
    const auto found = std::ranges::find(fields, name, &TextField::name);
    if (found == fields.end()) return false;
    document.*found->field = value;
    return true;
}

class CSheetVisitor : public CXmlNodeVisitor {
public:
    explicit CSheetVisitor(CDnldDoc& document) : m_document(document) {}

private:
    void OnItem(std::string_view name, const std::string& value, const pugi::xml_node&) override {
        static constexpr TextField kFields[] = {
            {"description", &CDnldDoc::description}, {"discipline", &CDnldDoc::discipline}, {"issue", &CDnldDoc::issue},
            {"name", &CDnldDoc::name},               {"sheetid", &CDnldDoc::sheetId},       {"path", &CDnldDoc::path}};
        if (SetText(kFields, m_document, name, value)) return;
        if (name == "size") m_document.size = LeadingNumber(value);
        if (name == "view") m_document.view = value.starts_with('1');
        if (name == "date") m_document.date = ReadDate(value);
    }
    CDnldDoc& m_document;
};

class CProjectVisitor : public CXmlNodeVisitor {
public:
    explicit CProjectVisitor(CDnldDoc& values) : m_values(values) {}

private:
    void OnItem(std::string_view name, const std::string& value, const pugi::xml_node&) override {
        static constexpr TextField kFields[] = {{"folder", &CDnldDoc::projectFolder},
                                                {"name", &CDnldDoc::projectName},
                                                {"projectkey", &CDnldDoc::projectKey}};
        SetText(kFields, m_values, name, value);
    }
    CDnldDoc& m_values;
};

/// A sheet gets what is known when it is met: a project and the mark for downloading reach only the sheets behind them.
class CPackageVisitor : public CXmlNodeVisitor {
public:
    explicit CPackageVisitor(OrderPackage& package) : m_package(package) {}

private:
    void OnItem(std::string_view name, const std::string& value, const pugi::xml_node& element) override {
        static constexpr TextField kFields[] = {{"urlbase", &CDnldDoc::urlBase},
                                                {"sessionid", &CDnldDoc::sessionId},
                                                {"callbackurl", &CDnldDoc::callbackUrl},
                                                {"packageid", &CDnldDoc::packageId}};
        if (SetText(kFields, m_values, name, value)) return;
        if (name == "download") m_values.include = true;
        if (name == "downloadid") m_downloadId = value;
        if (name == "helpurl") m_package.helpUrl = value;
        if (name == "project" && element) CProjectVisitor(m_values).Walk(element);
        if (name != "sheet" || !element) return;
        if (m_values.plainDownloadId.empty()) m_values.plainDownloadId = DecipherDownloadId(m_downloadId);
        m_package.documents.push_back(std::make_unique<CDnldDoc>(m_values));
        CSheetVisitor(*m_package.documents.back()).Walk(element);
    }
    OrderPackage& m_package;
    std::string m_downloadId;
    CDnldDoc m_values;  // what each sheet begins with
};

}  // namespace

Result<OrderPackage> ReadOrderPackage(const std::string& path) {
    constexpr uint64_t kLargestPackage = 256 << 20;
    auto bytes = ReadWholeFile(path, kLargestPackage);
    if (!bytes) return bytes.Failure();
    pugi::xml_document document;
    const pugi::xml_parse_result parsed = document.load_buffer_inplace(bytes.Value().data(), bytes.Value().size());
    if (!parsed) return Error{path + ": this is no order package (" + parsed.description() + ")."};
    OrderPackage package;
    for (const pugi::xml_node& root : document.children("ravelo")) CPackageVisitor(package).Walk(root);
    return package;
}

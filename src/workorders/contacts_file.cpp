#include "workorders/contacts_file.h"

#include <algorithm>

#include "core/strings.h"
#include "kits/workbook.h"
#include "platform/files.h"
#include "platform/text.h"

namespace {

constexpr uint64_t kLargestFile = 64 << 20;
constexpr int kTextUnknownTemplate = 768, kTextNoRows = 769;

using Contact = _tagContactInfo;
constexpr std::pair<const char*, std::string Contact::*> kColumns[] = {
    {"Name", &Contact::Name},         {"Company", &Contact::Company}, {"Address1", &Contact::Address1},
    {"Address2", &Contact::Address2}, {"City", &Contact::City},       {"State", &Contact::State},
    {"Zip", &Contact::Zip},           {"Phone", &Contact::Phone},     {"Email", &Contact::Email},
    {"Fax", &Contact::Fax},           {"LastName", &Contact::LastName}, {"Title", &Contact::Title},
    {"Country", &Contact::Country},   {"Notes", &Contact::Notes}};

/// A row without any of these is nobody.
bool TellsSomebody(std::string Contact::* field) {
    return field == &Contact::Name || field == &Contact::Company || field == &Contact::Address1;
}

}  // namespace

int CFileDataReader::FindColumn(const std::vector<std::string>& headers, std::string_view name) {
    const auto place = [&](auto fits) {
        const auto found = std::ranges::find_if(headers, fits);
        return found == headers.end() ? -1 : static_cast<int>(found - headers.begin());
    };
    const int same = place([&](const std::string& header) { return SameNoCase(header, name); });
    if (same >= 0) return same;
    const int spaced = place([&](std::string header) {  // "Last Name"
        std::erase(header, ' ');
        return SameNoCase(header, name);
    });
    if (spaced >= 0) return spaced;
    return place([&](std::string_view header) {  // every name contains an empty one
        return !header.empty() && (header.find(name) != header.npos || name.find(header) != name.npos);
    });
}

Result<TextTable> CFileDataReader::ReadTable() const {
    const auto bytes = m_inputType == kExcel ? ReadWorkbookAsCsv(m_path) : ReadWholeFile(m_path, kLargestFile);
    return bytes ? ParseCsv(bytes.Value()) : Result<TextTable>(bytes.Failure());
}

bool CFileDataReader::Fail(std::string reason) {
    m_error = std::move(reason);
    return false;
}

bool CFileDataReader::Load(std::vector<std::unique_ptr<_tagContactInfo>>& contacts) {
    if (m_template != kStandardTemplate) return Fail(LoadResString(kTextUnknownTemplate));
    auto table = ReadTable();
    if (!table) return Fail(table.Failure().text);
    TextTable& rows = table.Value();
    const size_t first = m_hasHeaders ? 1 : 0;
    if (rows.size() <= first) return Fail(LoadResString(kTextNoRows));

    std::vector<std::pair<size_t, std::string Contact::*>> fields;
    if (m_hasHeaders)
        for (std::string& header : rows[0]) header = TrimBlanks(header);
    for (size_t i = 0; i < std::size(kColumns); ++i) {
        const int column = m_hasHeaders ? FindColumn(rows[0], kColumns[i].first) : static_cast<int>(i);
        if (column >= 0) fields.emplace_back(column, kColumns[i].second);
    }
    if (std::ranges::none_of(fields, [](const auto& field) { return TellsSomebody(field.second); }))
        return Fail("The first row doesn't name a column Name, Company or Address1.");

    const size_t before = contacts.size();
    for (size_t row = first; row < rows.size(); ++row) {
        auto contact = std::make_unique<Contact>();
        bool somebody = false;
        for (const auto& [column, field] : fields) {
            if (column >= rows[row].size()) continue;
            std::string& text = (*contact).*field = TrimBlanks(rows[row][column]);
            somebody |= TellsSomebody(field) && !text.empty();
        }
        if (somebody) contacts.push_back(std::move(contact));
    }
    return contacts.size() > before;
}

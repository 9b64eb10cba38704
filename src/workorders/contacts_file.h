#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/result.h"
#include "workorders/people.h"

using TextTable = std::vector<std::vector<std::string>>;

/// Comma-separated text as people's programs write it: the separator (comma, semicolon, tab, "|") is found out, texts
/// are UTF-8, UTF-16 or of the stored code page. Empty lines are left out.
Result<TextTable> ParseCsv(std::string_view bytes);

/// Reads contacts from a file that other programs wrote.
class CFileDataReader {
public:
    enum InputType { kCsv = 0, kExcel = 1 };
    static constexpr int kStandardTemplate = 0;  // the only one

    /// hasHeaders: the first row names the columns; else they come in the standard order, Name, Company, Address1 …
    CFileDataReader(std::string path, int inputType, int fileTemplate, bool hasHeaders)
        : m_path(std::move(path)), m_inputType(inputType), m_template(fileTemplate), m_hasHeaders(hasHeaders) {}
    virtual ~CFileDataReader() = default;

    /// Appends the contacts. False when there are none; GetStringMember then tells why, as far as it is known.
    bool Load(std::vector<std::unique_ptr<_tagContactInfo>>& contacts);
    std::string GetStringMember() const { return m_error; }

    /// The column for one of our names: the same name without regard to case, then to blanks, else the first that
    /// contains the name or is contained in it; -1 when there is none.
    static int FindColumn(const std::vector<std::string>& headers, std::string_view name);

private:
    Result<TextTable> ReadTable() const;
    bool Fail(std::string reason);

    const std::string m_path;
    const int m_inputType, m_template;
    const bool m_hasHeaders;
    std::string m_error;
};

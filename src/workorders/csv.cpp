#include <algorithm>

#include "platform/text.h"
#include "workorders/contacts_file.h"

namespace {

constexpr std::string_view kUtf8Mark = "\xEF\xBB\xBF", kUtf16Little = "\xFF\xFE", kUtf16Big = "\xFE\xFF";
constexpr size_t kMostRows = 250'000, kMostFields = 4'000'000;  // in memory they take many times their size
constexpr std::string_view kSeparators = ",;\t|";

std::string Decode(std::string_view bytes) {
    if (bytes.starts_with(kUtf8Mark)) return FromStored(bytes.substr(kUtf8Mark.size()));
    if (bytes.starts_with(kUtf16Little)) return ToUtf8(DecodeText(bytes.substr(2), 1200));
    if (!bytes.starts_with(kUtf16Big)) return FromStored(bytes);
    std::string little(bytes.substr(2, (bytes.size() - 2) & ~size_t{1}));
    for (size_t i = 0; i < little.size(); i += 2) std::swap(little[i], little[i + 1]);
    return ToUtf8(DecodeText(little, 1200));
}

class CsvReader {
public:
    explicit CsvReader(std::string_view text) : m_text(text) {
        constexpr std::string_view kGiven = "sep=";  // a first line of its own
        const size_t end = text.find_first_of("\r\n");
        if (text.starts_with(kGiven) && std::min(end, text.size()) == kGiven.size() + 1) {
            m_separator = text[kGiven.size()];
            m_at = std::min(end, text.size());
        } else {
            m_separator = GuessSeparator();
        }
    }

    Result<TextTable> Read() {
        TextTable rows;
        size_t fields = 0;
        while (!AtEnd()) {
            std::vector<std::string> row;
            do {
                if (++fields > kMostFields) return Error{"The file has too many fields for a list of contacts."};
                if (!ReadField(row.emplace_back()))
                    return Error{
                        Format("Line %zu: the quotation mark at the start of a field has no counterpart.",
                               size_t(std::count(m_text.begin(), m_text.begin() + std::ptrdiff_t(m_at), '\n')) + 1)};
            } while (SkipSeparator());
            SkipLineEnd();
            if (row.size() == 1 && row[0].empty()) continue;
            if (rows.size() == kMostRows) return Error{"The file has too many rows for a list of contacts."};
            rows.push_back(std::move(row));
        }
        return rows;
    }

private:
    bool AtEnd() const { return m_at >= m_text.size(); }
    bool AtFieldEnd(size_t at) const {
        return at >= m_text.size() || m_text[at] == m_separator || m_text[at] == '\r' || m_text[at] == '\n';
    }
    size_t AfterBlanks(size_t at) const { return std::min(m_text.find_first_not_of(' ', at), m_text.size()); }
    bool SkipSeparator() {
        const bool more = !AtEnd() && m_text[m_at] == m_separator;
        m_at += more;
        return more;
    }
    void SkipLineEnd() {
        if (!AtEnd() && m_text[m_at] == '\r') ++m_at;
        if (!AtEnd() && m_text[m_at] == '\n') ++m_at;
    }

    /// The commonest one outside of quotes in the first line with any text.
    char GuessSeparator() const {
        size_t counts[kSeparators.size()] = {};
        bool quoted = false;
        for (size_t at = m_text.find_first_not_of("\r\n"); at < m_text.size(); ++at) {
            const char c = m_text[at];
            if (c == '"') quoted = !quoted;
            if (!quoted && (c == '\r' || c == '\n')) break;
            if (const size_t which = kSeparators.find(c); !quoted && which != kSeparators.npos) ++counts[which];
        }
        return kSeparators[size_t(std::ranges::max_element(counts) - counts)];
    }

    /// False when a quoted field has no end; the place is then its start.
    bool ReadField(std::string& field) {
        const size_t start = AfterBlanks(m_at);
        if (start >= m_text.size() || m_text[start] != '"') {
            while (!AtFieldEnd(m_at)) field += m_text[m_at++];
            return true;
        }
        for (size_t at = start + 1; at < m_text.size(); ++at) {
            if (m_text[at] != '"') {
                field += m_text[at];
            } else if (at + 1 < m_text.size() && m_text[at + 1] == '"') {
                field += m_text[at++];
            } else if (const size_t next = AfterBlanks(at + 1); AtFieldEnd(next)) {
                m_at = next;
                return true;
            } else {
                field += '"';  // not doubled by whoever wrote it
            }
        }
        m_at = start;
        return false;
    }

    const std::string_view m_text;
    size_t m_at = 0;
    char m_separator;
};

}  // namespace

Result<TextTable> ParseCsv(std::string_view bytes) {
    const std::string text = Decode(bytes);
    if (text.find('\0') != text.npos) return Error{"The file is not a text file."};
    return CsvReader(text).Read();
}

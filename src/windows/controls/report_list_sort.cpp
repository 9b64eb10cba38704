/*
 * Sorts a table column by turning its texts into keys of one type and ordering row numbers by
 * them. SortedRows trims the texts and tries one reader after another through Keys; a single text
 * that a reader refuses sends the whole column on to the next. Order then sorts row numbers, so
 * the caller's rows stay untouched. Case-folded text is the last resort and can't fail.
 */
#include "windows/controls/report_list_sort.h"

#include <algorithm>
#include <charconv>
#include <numeric>
#include <optional>

#include "platform/text.h"

namespace {
template <class Number, class... Base>
std::optional<Number> Whole(std::string_view text, Base... base) {
    // The number has to use up the whole text: "12 pcs" is refused, and so is a value too large
    // for the type.
    Number number{};
    const auto [end, code] = std::from_chars(text.data(), text.data() + text.size(), number, base...);
    if (code != std::errc{} || end != text.data() + text.size()) return std::nullopt;
    return number;
}

std::optional<double> Real(std::string_view text) {
    if (text.ends_with('%')) text.remove_suffix(1);
    if (text.starts_with('+')) text.remove_prefix(1);
    const auto number = Whole<double>(text, std::chars_format::general);
    // NaN compares false with everything, which would break the strict ordering the sort relies
    // on.
    return number && *number == *number ? number : std::nullopt;  // "nan" is a word
}

std::optional<int64_t> Date(const std::string& text, const std::vector<std::string>& formats) {
    std::tm time{};
    for (const std::string& format : formats)
        if (ParseTime(text, format, time))
            return ((((time.tm_year * 12LL + time.tm_mon) * 31 + time.tm_mday) * 24 + time.tm_hour) * 60 +
                    time.tm_min) *
                       60 +
                   time.tm_sec;
    return std::nullopt;
}

/// The keys of all texts that aren't empty, or nothing when one of them can't be read.
template <class Read>
auto Keys(const std::vector<std::string>& texts, Read read) {
    std::vector<typename decltype(read(texts.front()))::value_type> keys(texts.size());
    for (size_t i = 0; i < texts.size(); ++i) {
        if (texts[i].empty()) continue;
        const auto key = read(texts[i]);
        // An empty vector means failure. It can't be mistaken for a result, as SortedRows has
        // already returned when there are no texts.
        if (!key) return decltype(keys){};
        keys[i] = *key;
    }
    return keys;
}

template <class Key>
std::vector<int> Order(const std::vector<std::string>& texts, const std::vector<Key>& keys, bool ascending) {
    std::vector<int> rows(texts.size());
    std::iota(rows.begin(), rows.end(), 0);
    const auto less = [&](int a, int b) {
        const auto i = static_cast<size_t>(a), j = static_cast<size_t>(b);
        // Keys of empty texts are mere defaults, so they must not be compared.
        if (texts[i].empty() || texts[j].empty()) return texts[i].empty() && !texts[j].empty();
        return keys[i] < keys[j];
    };
    // Descending swaps the arguments instead of reversing the result; this keeps equal rows in
    // order and puts empty texts last.
    std::ranges::stable_sort(rows, [&](int a, int b) { return ascending ? less(a, b) : less(b, a); });
    return rows;
}
}  // namespace

std::vector<int> SortedRows(const QStringList& column, bool ascending, const std::string& dateFormat) {
    std::vector<std::string> texts;
    texts.reserve(static_cast<size_t>(column.size()));
    for (const QString& text : column) texts.push_back(text.trimmed().toStdString());
    if (texts.empty()) return {};

    // Hexadecimal goes first, so "1E5" is 485 here and not 100000, as long as every other text is
    // hexadecimal too. With "7" and "50%" the percent sign fails and the decimal reader takes
    // over.
    if (const auto keys = Keys(texts, [](const std::string& t) { return Whole<uint64_t>(t, 16); }); !keys.empty())
        return Order(texts, keys, ascending);
    if (const auto keys = Keys(texts, [](const std::string& t) { return Real(t); }); !keys.empty())
        return Order(texts, keys, ascending);
    std::vector<std::string> formats;
    for (const std::string& day : {dateFormat, std::string("%Y-%m-%d")})
        for (const char* time : {" %I:%M %p", "", " %H:%M:%S", " %H:%M", " %I:%M:%S %p"}) formats.push_back(day + time);
    if (const auto keys = Keys(texts, [&](const std::string& t) { return Date(t, formats); }); !keys.empty())
        return Order(texts, keys, ascending);
    std::vector<std::string> folded;
    folded.reserve(texts.size());
    for (const std::string& text : texts) folded.push_back(FoldCase(text));
    return Order(texts, folded, ascending);
}

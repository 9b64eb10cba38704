/*
 * Converts texts between UTF-8, UTF-16 and Windows code pages, and adds helpers for comparing,
 * formatting, parsing and splitting them. UTF-8 is read through NextCharacter and written through
 * AppendUtf8, which carry damaged bytes through unchanged. Code pages are tables that PageOf
 * builds with iconv on first use and keeps for the whole process. Stored texts go through
 * EncodeStored and come back through FromStored; ToStored and WriteField read their own result
 * back before they trust the code page. The number of the stored code page is shared by all
 * threads, so it must be set before texts are converted.
 */
#include "platform/text.h"

#include <iconv.h>
#include <locale.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <charconv>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <limits>
#include <map>
#include <memory>
#include <mutex>

#include <QChar>

namespace {

// Also marks the free places in the tables of CodePage, so this character itself can't be encoded
// in a code page.
constexpr char16_t kNoCharacter = 0xFFFD;
/// A byte that belongs to no character is this plus the byte, so that damaged texts still compare.
constexpr char32_t kLooseByte = 0x110000;

std::atomic<int> g_storedCodePage{1252};

/// The next character of a UTF-8 text, which must not be empty.
char32_t NextCharacter(std::string_view text, size_t& position) {
    const auto byte = [&](size_t i) { return static_cast<unsigned char>(text[i]); };
    const unsigned char lead = byte(position);
    if (lead < 0x80) return text[position++];
    const int length = lead >= 0xF0 ? 4 : lead >= 0xE0 ? 3 : 2;
    // The smallest code for each length. A smaller one is an overlong form and is refused: E0 80
    // 80 would give 0, but three bytes must give at least 0x800.
    static constexpr char32_t kSmallest[] = {0, 0, 0x80, 0x800, 0x10000};
    // C0 and C1 could begin only overlong forms, and F5 and above only codes beyond 0x10FFFF. The
    // size is checked before the following bytes are read.
    if (lead >= 0xC2 && lead <= 0xF4 && text.size() - position >= static_cast<size_t>(length)) {
        // The mask keeps the payload of the first byte: for three bytes 0x7F >> 3 is 0x0F, so E2
        // leaves 2. The loop makes 0x82 of it with 82, then 0x20AC with AC.
        char32_t code = lead & (0x7F >> length);
        bool whole = true;
        for (int i = 1; i < length; ++i) {
            whole = whole && (byte(position + i) & 0xC0) == 0x80;
            code = code << 6 | (byte(position + i) & 0x3F);
        }
        if (whole && code >= kSmallest[length] && code < kLooseByte && (code < 0xD800 || code > 0xDFFF)) {
            position += length;
            return code;
        }
    }
    ++position;
    return kLooseByte + lead;
}

// The inverse of NextCharacter: a loose byte goes out as the single raw byte it was, so reading
// and writing a damaged text gives the same bytes.
void AppendUtf8(std::string& text, char32_t code) {
    const auto add = [&](char32_t byte) { text += static_cast<char>(static_cast<unsigned char>(byte)); };
    if (code >= kLooseByte) {
        add(code - kLooseByte);
    } else if (code < 0x80) {
        add(code);
    } else if (code < 0x800) {
        add(0xC0 | code >> 6), add(0x80 | (code & 0x3F));
    } else if (code < 0x10000) {
        add(0xE0 | code >> 12), add(0x80 | (code >> 6 & 0x3F)), add(0x80 | (code & 0x3F));
    } else {
        add(0xF0 | code >> 18), add(0x80 | (code >> 12 & 0x3F)), add(0x80 | (code >> 6 & 0x3F));
        add(0x80 | (code & 0x3F));
    }
}

char32_t Fold(char32_t code) {
    // ASCII needs no table. Loose bytes lie outside Unicode and must not reach Qt's lookup.
    if (code < 0x80) return code >= 'A' && code <= 'Z' ? code + 32 : code;
    return code < kLooseByte ? QChar::toCaseFolded(code) : code;
}

/// A Windows code page of one or two bytes for a character, as tables.
class CodePage {
public:
    // Fills the tables for reading first, then turns them round for writing. If iconv doesn't know
    // the page, the tables stay empty: bytes read as U+FFFD and Append refuses every character.
    explicit CodePage(int number) : m_single(256, kNoCharacter), m_bytes(65536, 0) {
        const std::string name = number == 1051 ? "HP-ROMAN8" : "CP" + std::to_string(number);
        // The name with LE keeps iconv from writing a byte order mark, which Convert would count
        // as a second unit.
        const iconv_t converter = iconv_open("UTF-16LE", name.c_str());
        if (converter == iconv_t(-1)) return;
        for (unsigned i = 0; i < 256; ++i) m_single[i] = Convert(converter, {static_cast<char>(i)});
        if (number == 936) m_single[0x80] = u'\u20AC';
        if (number == 932 || number == 936 || number == 949 || number == 950) {
            m_double.resize(65536, kNoCharacter);
            for (unsigned i = 0x8140; i < 0xFF00; ++i) {
                // Only a byte that is no character by itself can lead a pair. Next relies on the
                // same rule, so a pair entered under another lead would not be found when reading.
                if (m_single[i >> 8] == kNoCharacter && (i & 0xFF) >= 0x40)
                    m_double[i] = Convert(converter, {static_cast<char>(i >> 8), static_cast<char>(i)});
            }
        }
        iconv_close(converter);
        // Single bytes come before pairs because Remember keeps the first code: a character that
        // has both forms is written as one byte.
        for (unsigned i = 0; i < 256; ++i) Remember(m_single[i], i);
        for (unsigned i = 0; i < m_double.size(); ++i) {
            // Japanese holds some characters twice; these rows are the ones that are read, but not written.
            if (number != 932 || (i >> 8 != 0xED && i >> 8 != 0xEE)) Remember(m_double[i], i);
        }
    }

    // Needs position below the size. A lead byte at the very end reads as U+FFFD. When a pair has
    // no character, only the lead is used up and the second byte is read again by itself, so an
    // ASCII character after a damaged lead survives.
    char16_t Next(std::string_view bytes, size_t& position) const {
        const auto lead = static_cast<unsigned char>(bytes[position++]);
        if (m_single[lead] != kNoCharacter || m_double.empty() || position == bytes.size()) return m_single[lead];
        const char16_t character = m_double[lead << 8 | static_cast<unsigned char>(bytes[position])];
        if (character != kNoCharacter) ++position;
        return character;
    }

    bool Append(std::string& bytes, char16_t character) const {
        const unsigned code = m_bytes[character];
        // Zero in the table means that the character has no bytes; only the zero character really
        // has code 0. On false, bytes is unchanged.
        if (code == 0 && character != 0) return false;
        if (code > 0xFF) bytes += static_cast<char>(code >> 8);
        bytes += static_cast<char>(code);
        return true;
    }

    bool HasByte(unsigned char byte) const { return m_single[byte] != kNoCharacter; }
    bool OneByteOnly() const { return m_double.empty(); }

private:
    static char16_t Convert(iconv_t converter, std::string bytes) {
        // Puts the shared converter back to its first state, so that a failed conversion can't
        // influence the next one.
        iconv(converter, nullptr, nullptr, nullptr, nullptr);
        char16_t out[4] = {};
        char* in = bytes.data();
        char* target = reinterpret_cast<char*>(out);
        size_t inLeft = bytes.size(), outLeft = sizeof out;
        // The second call flushes a character that the converter may hold back to see whether a
        // combining mark follows.
        if (iconv(converter, &in, &inLeft, &target, &outLeft) == size_t(-1) ||
            iconv(converter, nullptr, nullptr, &target, &outLeft) == size_t(-1))
            return kNoCharacter;
        // Exactly one UTF-16 unit must have come out, which leaves 6 of the 8 bytes. Surrogate
        // pairs and sequences don't fit a table entry and count as no character.
        return outLeft == sizeof out - 2 ? out[0] : kNoCharacter;
    }
    void Remember(char16_t character, unsigned code) {
        if (character != kNoCharacter && m_bytes[character] == 0) m_bytes[character] = static_cast<uint16_t>(code);
    }

    std::vector<char16_t> m_single, m_double;
    std::vector<uint16_t> m_bytes;
};

const CodePage& PageOf(int number) {
    static constexpr int kKnown[] = {1250, 1251, 1252, 1253, 1254, 1255, 1256, 1257, 1258,
                                     874,  932,  936,  949,  950,  437,  850,  852,  1051};
    if (std::ranges::find(kKnown, number) == std::end(kKnown)) number = 1252;
    static std::mutex mutex;
    static std::map<int, std::unique_ptr<const CodePage>> pages;
    // Held while a page is built, so that two threads don't build the same one. Afterwards the
    // page is constant and stays in the map, so callers may use the reference without the lock.
    const std::lock_guard lock(mutex);
    auto& page = pages[number];
    if (!page) page = std::make_unique<const CodePage>(number);
    return *page;
}

/// Stored texts keep the control characters that Windows gives to the unused bytes of its small code pages.
bool IsUnusedByte(const CodePage& page, char32_t code) {
    return code >= 0x80 && code < 0xA0 && page.OneByteOnly() && !page.HasByte(static_cast<unsigned char>(code));
}

/// As many whole characters of the text as fit; the length of the text that they make up comes back.
size_t EncodeStored(std::string_view text, size_t maxBytes, std::string& bytes) {
    const CodePage& page = PageOf(StoredCodePage());
    size_t position = 0;
    while (position < text.size()) {
        size_t next = position;
        const char32_t code = NextCharacter(text, next);
        const size_t before = bytes.size();
        if (IsUnusedByte(page, code)) bytes += static_cast<char>(code);
        else if (code > 0xFFFF || !page.Append(bytes, static_cast<char16_t>(code))) break;
        if (bytes.size() > maxBytes) {
            bytes.resize(before);
            break;
        }
        position = next;
    }
    return position;
}

bool IsAscii(std::string_view text) {
    return std::ranges::all_of(text, [](char c) { return static_cast<unsigned char>(c) < 0x80; });
}

locale_t PlainLocale() {
    static const locale_t locale = newlocale(LC_ALL_MASK, "C", locale_t{});
    return locale;
}

bool IsBlank(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }

}  // namespace

void SetStoredCodePage(int codePage) { g_storedCodePage = codePage; }
int StoredCodePage() { return g_storedCodePage; }

std::string FromStored(std::string_view bytes) {
    // UTF-8 is tried first because any byte sequence could be code page text, while such text is
    // seldom valid UTF-8 by chance. ToStored deals with the chance cases.
    if (IsValidUtf8(bytes)) return std::string(bytes);
    const CodePage& page = PageOf(StoredCodePage());
    std::string text;
    text.reserve(bytes.size() * 2);
    for (size_t i = 0; i < bytes.size();) {
        const auto byte = static_cast<unsigned char>(bytes[i]);
        // Must come before Next, which would turn such a byte into U+FFFD and lose it.
        if (IsUnusedByte(page, byte)) AppendUtf8(text, byte), ++i;
        else AppendUtf8(text, page.Next(bytes, i));
    }
    return text;
}

std::string ToStored(std::string_view text) {
    if (IsAscii(text)) return std::string(text);
    std::string bytes;
    // Reading back catches bytes that happen to be valid UTF-8. In 1252, "Ã©" would be stored as
    // C3 A9 and come back as "é", so it is stored as UTF-8 instead.
    if (EncodeStored(text, std::string::npos, bytes) == text.size() && FromStored(bytes) == text) return bytes;
    return std::string(text);
}

std::string ReadField(std::span<const char> field) {
    const std::string_view all(field.data(), field.size());
    return FromStored(all.substr(0, all.find('\0')));
}

bool WriteField(std::span<char> field, std::string_view text) {
    if (field.empty()) return text.empty();
    const size_t room = field.size() - 1;
    // ReadField stops at the first zero, so whatever follows one would be lost anyway and must not
    // count against the room.
    text = text.substr(0, text.find('\0'));
    std::string stored = ToStored(text);
    const bool fits = stored.size() <= room;
    if (!fits) {
        // The beginning may fit the code page where the whole text does not; the longer beginning wins.
        const std::string cut = CutText(text, room);
        stored.clear();
        const size_t taken = EncodeStored(text, room, stored);
        // Both lengths count UTF-8 bytes of the text. In 1252 with room for 4, "ééééЖ" is cut to
        // "éé" as UTF-8, but the code page takes four "é", 8 bytes of the text, and wins. Storing
        // the cut can't overrun: beyond ASCII a code page needs at most two bytes and UTF-8 at
        // least two.
        if (taken < cut.size() || FromStored(stored) != text.substr(0, taken)) stored = ToStored(cut);
    }
    std::ranges::fill(field, '\0');
    std::ranges::copy(stored, field.begin());
    return fits;
}

std::u16string DecodeText(std::string_view bytes, int codePage) {
    std::u16string text;
    if (codePage == 1200) {
        for (size_t i = 0; i + 1 < bytes.size(); i += 2)
            text += static_cast<char16_t>(static_cast<unsigned char>(bytes[i]) |
                                          static_cast<unsigned char>(bytes[i + 1]) << 8);
        // An odd last byte is half a unit and becomes one U+FFFD.
        if (bytes.size() % 2 != 0) text += kNoCharacter;
        return text;
    }
    const CodePage& page = PageOf(codePage);
    for (size_t i = 0; i < bytes.size();) text += page.Next(bytes, i);
    return text;
}

bool EncodeText(std::u16string_view text, int codePage, std::string& bytes) {
    bytes.clear();
    if (codePage == 1200) {
        for (const char16_t c : text) bytes += static_cast<char>(c), bytes += static_cast<char>(c >> 8);
        return true;
    }
    const CodePage& page = PageOf(codePage);
    bool whole = true;
    for (size_t i = 0; i < text.size(); ++i) {
        if (page.Append(bytes, text[i])) continue;
        bytes += '?';
        whole = false;
        // Skips the second half of a pair, so that one character beyond U+FFFF gives one "?" and
        // not two.
        if (QChar::isHighSurrogate(text[i]) && i + 1 < text.size() && QChar::isLowSurrogate(text[i + 1])) ++i;
    }
    return whole;
}

std::u16string ToUtf16(std::string_view utf8) {
    std::u16string text;
    text.reserve(utf8.size());
    for (size_t i = 0; i < utf8.size();) {
        const char32_t code = NextCharacter(utf8, i);
        if (code >= kLooseByte) {
            text += kNoCharacter;
        } else if (code >= 0x10000) {
            text += QChar::highSurrogate(code);
            text += QChar::lowSurrogate(code);
        } else {
            text += static_cast<char16_t>(code);
        }
    }
    return text;
}

std::string ToUtf8(std::u16string_view text) {
    std::string utf8;
    utf8.reserve(text.size());
    for (size_t i = 0; i < text.size(); ++i) {
        if (QChar::isHighSurrogate(text[i]) && i + 1 < text.size() && QChar::isLowSurrogate(text[i + 1])) {
            AppendUtf8(utf8, QChar::surrogateToUcs4(text[i], text[i + 1]));
            ++i;
        } else {
            // Half a surrogate pair has no UTF-8 form. It becomes U+FFFD, so such a text doesn't
            // come back the same from ToUtf16.
            AppendUtf8(utf8, QChar::isSurrogate(text[i]) ? kNoCharacter : text[i]);
        }
    }
    return utf8;
}

bool IsValidUtf8(std::string_view bytes) {
    for (size_t i = 0; i < bytes.size();)
        if (NextCharacter(bytes, i) >= kLooseByte) return false;
    return true;
}

// Looks at the first byte left out and steps back while it continues a character. "a€" has 4
// bytes; with maxBytes 3 the end goes from 3 to 1 and "a" remains.
std::string CutText(std::string_view text, size_t maxBytes) {
    if (text.size() <= maxBytes) return std::string(text);
    size_t end = maxBytes;
    // A character has at most three bytes after its first.
    while (end > 0 && maxBytes - end < 3 && (text[end] & 0xC0) == 0x80) --end;
    // Still inside continuation bytes after the steps back, the text is damaged there and is cut
    // at maxBytes.
    return std::string(text.substr(0, (text[end] & 0xC0) == 0x80 ? maxBytes : end));
}

std::string FoldCase(std::string_view text) {
    std::string folded;
    folded.reserve(text.size());
    for (size_t i = 0; i < text.size();) AppendUtf8(folded, Fold(NextCharacter(text, i)));
    return folded;
}

bool SameNoCase(std::string_view a, std::string_view b) { return CompareNoCase(a, b) == 0; }

// Orders by folded code, damaged bytes after all characters, and a text before its longer
// continuation. The positions run separately because equal characters may differ in length: the
// Kelvin sign has three bytes and folds to "k".
int CompareNoCase(std::string_view a, std::string_view b) {
    size_t i = 0, j = 0;
    while (i < a.size() && j < b.size()) {
        const char32_t x = Fold(NextCharacter(a, i)), y = Fold(NextCharacter(b, j));
        if (x != y) return x < y ? -1 : 1;
    }
    return i < a.size() ? 1 : j < b.size() ? -1 : 0;
}

std::string Format(const char* format, ...) {
    // Changes the locale of this thread only; it must be put back before returning, or later calls
    // of the thread would keep it.
    const locale_t before = uselocale(PlainLocale());
    va_list arguments, again;
    va_start(arguments, format);
    // The first vsnprintf only measures and uses up its argument list, so the second needs a copy.
    va_copy(again, arguments);
    const int length = std::vsnprintf(nullptr, 0, format, arguments);
    va_end(arguments);
    std::string text(length > 0 ? static_cast<size_t>(length) : 0, '\0');
    if (length > 0) std::vsnprintf(text.data(), text.size() + 1, format, again);
    va_end(again);
    uselocale(before);
    return text;
}

std::string FormatTime(const std::tm& time, const std::string& format) {
    // The closing blank tells an empty answer from a buffer that is too small.
    const std::string closed = format + ' ';
    // Tries 128, 1024, 8192 and 65536 bytes; a longer result comes back as an empty text.
    for (size_t size = 128; size <= 65536; size *= 8) {
        std::string text(size, '\0');
        const size_t length = strftime_l(text.data(), size, closed.c_str(), &time, PlainLocale());
        if (length == 0) continue;
        text.resize(length - 1);
        return text;
    }
    return {};
}

std::tm LocalTime(std::time_t time) {
    std::tm local{};
    localtime_r(&time, &local);
    return local;
}

std::tm LocalTimeNow() { return LocalTime(std::time(nullptr)); }

bool ParseTime(const std::string& text, const std::string& format, std::tm& time) {
    std::tm read{};
    // strptime leaves alone what the format doesn't name, so these defaults make it the first of
    // January 1970, with summer time undecided.
    read.tm_mday = 1;
    read.tm_year = 70;
    read.tm_isdst = -1;
    const char* end = strptime_l(text.c_str(), format.c_str(), &read, PlainLocale());
    // strptime is lenient, so the result is written again and compared: "7:05" passes "%H:%M" but
    // comes back as "07:05" and is refused.
    if (end == nullptr || *end != '\0' || FormatTime(read, format) != text) return false;
    time = read;
    return true;
}

double ToNumber(std::string_view text) {
    while (!text.empty() && IsBlank(text.front())) text.remove_prefix(1);
    const bool negative = text.starts_with('-');
    // from_chars accepts no plus sign, so signs are taken off here. A second sign then fails the
    // test below and gives 0.
    if (negative || text.starts_with('+')) text.remove_prefix(1);
    // Neither "inf" nor "nan" is a number here.
    if (text.empty() || !(text[0] == '.' || (text[0] >= '0' && text[0] <= '9'))) return 0;
    double number = 0;
    const auto [end, code] = std::from_chars(text.data(), text.data() + text.size(), number);
    // Means too large or too small, and number was not set. strtod tells the two apart: "1e999"
    // becomes the largest double, "1e-999" becomes 0.
    if (code == std::errc::result_out_of_range) {
        number = strtod_l(std::string(text.data(), end).c_str(), nullptr, PlainLocale());
        number = std::min(number, std::numeric_limits<double>::max());
    }
    return negative ? -number : number;
}

int ToInt(std::string_view text) {
    while (!text.empty() && IsBlank(text.front())) text.remove_prefix(1);
    const bool negative = text.starts_with('-');
    if (negative || text.starts_with('+')) text.remove_prefix(1);
    int64_t number = 0;
    for (const char c : text) {
        if (c < '0' || c > '9') break;
        // Stopping at 2^32 keeps long digit rows from overflowing and still lies beyond every int,
        // so the clamp below saturates: "-9999999999" gives -2147483648.
        number = std::min<int64_t>(number * 10 + (c - '0'), int64_t{1} << 32);
    }
    return static_cast<int>(std::clamp<int64_t>(negative ? -number : number, std::numeric_limits<int>::min(),
                                                std::numeric_limits<int>::max()));
}

bool IsNumeric(std::string_view text) {
    return !text.empty() && std::ranges::all_of(text, [](char c) { return c >= '0' && c <= '9'; });
}

std::string TrimBlanks(std::string_view text) {
    while (!text.empty() && IsBlank(text.front())) text.remove_prefix(1);
    while (!text.empty() && IsBlank(text.back())) text.remove_suffix(1);
    return std::string(text);
}

std::string EscapeXml(std::string_view text) {
    std::string escaped;
    escaped.reserve(text.size());
    // Goes once over the source characters, so the "&" of an entity just written isn't escaped
    // again.
    for (const char c : text) {
        switch (c) {
            case '&': escaped += "&amp;"; break;
            case '<': escaped += "&lt;"; break;
            case '>': escaped += "&gt;"; break;
            case '\'': escaped += "&apos;"; break;
            case '"': escaped += "&quot;"; break;
            default: escaped += c;
        }
    }
    return escaped;
}

int SplitString(const std::string& text, const std::string& delimiters, std::vector<std::string>& pieces, bool) {
    if (text.empty()) return 0;
    std::vector<std::string> found;
    for (size_t start = text.find_first_not_of(delimiters); start != std::string::npos;) {
        const size_t end = text.find_first_of(delimiters, start);
        // Without a further delimiter end is npos; substr then takes the rest, and the next search
        // finds nothing and ends the loop.
        found.push_back(text.substr(start, end - start));
        start = text.find_first_not_of(delimiters, end);
    }
    // Replaces the old pieces only now, so text may itself be one of them. A text of delimiters
    // alone empties pieces, unlike an empty text.
    pieces = std::move(found);
    return static_cast<int>(pieces.size());
}

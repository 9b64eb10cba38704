/*
 * Decodes the operands of objects from m_source, as little-endian bytes or as digits depending on
 * `coding`. Reading moves the stream forward, so calls must follow the order of the layout. A
 * missing operand leads to Miss, which marks the object incomplete while reading may go on; Begin
 * clears that mark for the next object, but not the one set by Fail. Binary points are differences
 * that add up in `current`, which Begin leaves alone.
 */
#include "kits/dwf/w2d_input.h"

#include <algorithm>
#include <charconv>
#include <limits>

namespace {

constexpr size_t kLongestName = 40;

// Zero bytes count as white space; the -1 at the end doesn't, so SkipSpace stops there.
bool IsSpace(int c) { return c == 0 || c == 9 || c == 10 || c == 13 || c == 32; }
bool IsDigit(int c) { return c >= '0' && c <= '9'; }
/// Above 15 for all other characters.
uint32_t HexDigit(int c) {
    if (IsDigit(c)) return static_cast<uint32_t>(c - '0');
    const int letter = c | 32;
    return letter >= 'a' && letter <= 'f' ? static_cast<uint32_t>(letter - 'a' + 10) : 16;
}

}  // namespace

uint32_t W2dInput::Little(size_t count) {
    const uint8_t* const bytes = m_source.Piece(count);
    uint32_t value = 0;
    for (size_t i = count; i-- > 0;) value = value << 8 | bytes[i];
    return value;
}

int W2dInput::SkipSpace() {
    int next;
    while (IsSpace(next = m_source.Peek())) (void)m_source.Byte();
    return next;
}

bool W2dInput::Found(char character) {
    if (!IsNext(character)) return false;
    (void)m_source.Byte();
    return true;
}

// The view shows m_name, which the next call overwrites, so Options keeps a copy while its body
// reads. A name stops before '{', which lies above 'z', and one that is too long leaves its rest
// in the stream.
std::string_view W2dInput::Name() {
    m_name.clear();
    for (int next = SkipSpace();
         next >= '!' && next <= 'z' && next != '(' && next != ')' && m_name.size() < kLongestName;
         next = m_source.Peek())
        m_name += static_cast<char>(m_source.Byte());
    return m_name;
}

int32_t W2dInput::Integer() {
    int next = SkipSpace();
    const bool negative = next == '-';
    if (negative || next == '+') {
        (void)m_source.Byte();
        next = m_source.Peek();
    }
    if (!IsDigit(next)) Miss();
    int64_t value = 0;
    // The limit keeps value from overflowing however many digits come. 4294967295 is returned as
    // -1, and Value turns it back for an unsigned 32-bit target.
    for (; IsDigit(next); next = m_source.Peek())
        value = std::min<int64_t>(value * 10 + (m_source.Byte() - '0'), uint32_t{0xFFFFFFFF});
    // Radii may take all 32 bits.
    return static_cast<int32_t>(static_cast<uint32_t>(negative ? -value : value));
}

void W2dInput::Real(double& value) {
    std::string digits;
    for (int next = SkipSpace();
         IsDigit(next) ||
         (next > 0 && std::string_view("+-.,eE").find(static_cast<char>(next)) != std::string_view::npos);
         next = m_source.Peek()) {
        const char c = static_cast<char>(m_source.Byte());
        // from_chars accepts neither a leading plus nor a decimal comma: "+2,5" becomes "2.5".
        // Characters past 64 are taken from the stream but dropped.
        if (digits.size() < 64 && !(digits.empty() && c == '+')) digits += c == ',' ? '.' : c;
    }
    value = 0;
    // A number out of range leaves value at 0 and isn't a miss.
    if (std::from_chars(digits.data(), digits.data() + digits.size(), value).ec == std::errc::invalid_argument) Miss();
}

void W2dInput::Count(uint32_t& count) {
    if (coding == W2dCoding::Text) return Value(count);
    count = m_source.Byte();
    // The bytes 00 2C 01 mean 300 + 256 = 556.
    if (count == 0) count = Little(2) + 256;
}

void W2dInput::Point(W2dPoint& point) {
    if (coding == W2dCoding::Text) {
        point.x = Integer();
        Comma();
        point.y = Integer();
        return;
    }
    int32_t dx = 0, dy = 0;
    Sized(dx), Sized(dy);
    // Unsigned sums wrap round where signed overflow would be undefined.
    const auto add = [](int32_t a, int32_t b) {
        return static_cast<int32_t>(static_cast<uint32_t>(a) + static_cast<uint32_t>(b));
    };
    point = current = {add(current.x, dx), add(current.y, dy)};
}

// Stops at the first miss, so a count without data behind it can't fill the memory. Above
// kMostPoints nothing is read, and the size test makes that a miss.
void W2dInput::Points(std::vector<W2dPoint>& points, uint32_t count) {
    points.clear();
    for (uint32_t i = 0; i < count && count <= kMostPoints && m_source.Ok() && m_complete; ++i)
        Point(points.emplace_back());
    if (points.size() != count) Miss();
}

void W2dInput::Colour(W2dRgba& colour) {
    uint8_t* const parts[] = {&colour.red, &colour.green, &colour.blue, &colour.alpha};
    for (uint8_t* const part : parts) {
        if (coding == W2dCoding::Text && part != parts[0]) Comma();
        Value(*part);
    }
    // Older binary streams put blue first.
    if (version < 33 && coding != W2dCoding::Text) std::swap(colour.red, colour.blue);
}

// Binary data must fit before objectEnd, tested by subtraction because position plus count could
// overflow. If it doesn't fit, nothing is taken and the last line reports the miss.
void W2dInput::Bytes(std::string& bytes, uint32_t count) {
    bytes.clear();
    if (count > kMostBytes) return Miss();
    if (coding == W2dCoding::Text) {
        while (bytes.size() < count && m_source.Ok()) {
            // White space may stand before either digit: "4 1" gives 0x41.
            const uint32_t high = HexDigit(SkipSpace());
            if (high > 15) break;
            (void)m_source.Byte();
            const uint32_t low = HexDigit(SkipSpace());
            if (low > 15) break;
            (void)m_source.Byte();
            bytes += static_cast<char>(high << 4 | low);
        }
    } else if (objectEnd >= m_source.Position() && count <= objectEnd - m_source.Position()) {
        // Memory follows what is really there, not what is announced.
        while (bytes.size() < count && m_source.Ok()) {
            const size_t part = std::min<size_t>(count - bytes.size(), W2dSource::kLongestPiece);
            bytes.append(reinterpret_cast<const char*>(m_source.Piece(part)), part);
        }
    }
    if (bytes.size() != count) Miss();
}

// The first character tells four forms apart: counted 16-bit units in braces, hexadecimal digits
// in double quotes, 8-bit text in single quotes, or a bare word. Only the last two depend on
// codePage.
void W2dInput::Text(std::u16string& text) {
    text.clear();
    const int first = SkipSpace();
    if (first == '{') {
        (void)m_source.Byte();
        const uint32_t count = Little(4);
        if (count > kLongestText) return Fail();
        for (uint32_t i = 0; i < count && m_source.Ok(); ++i) text += static_cast<char16_t>(Little(2));
        if (m_source.Byte() != '}') Miss();
        return;
    }
    if (first == '"') {
        (void)m_source.Byte();
        uint32_t unit = 0, digits = 0;
        for (int next; m_source.Ok() && (next = m_source.Byte()) != '"';) {
            // A full text still reads on to the closing quote, so that the next operand starts in
            // the right place.
            if (HexDigit(next) > 15 || text.size() > kLongestText) continue;
            unit = unit << 4 | HexDigit(next);
            if (++digits % 4 == 0) text += static_cast<char16_t>(unit);
        }
        return;
    }
    std::string bytes;
    if (first == '\'') {
        (void)m_source.Byte();
        for (char next; m_source.Ok() && (next = static_cast<char>(m_source.Byte())) != '\'';) {
            // The loop's test doesn't see the escaped character, so \' doesn't end the text.
            if (next == '\\') next = static_cast<char>(m_source.Byte());
            if (bytes.size() < kLongestText) bytes += next;
        }
    } else {
        for (int next = first; next >= 0 && !IsSpace(next) && next != ')' && bytes.size() < kLongestText;
             next = m_source.Peek()) {
            (void)m_source.Byte();
            bytes += static_cast<char>(next == '\\' ? m_source.Byte() : next);
        }
        if (bytes.empty()) Miss();
    }
    if (!m_source.Ok()) return;
    const bool plain = std::ranges::none_of(bytes, [](char c) { return c & 0x80; });
    text = plain ? std::u16string(bytes.begin(), bytes.end()) : DecodeText(bytes, codePage);
}

// Spellings separated by '|' share their entry's number: with {"a|b", "c"}, "B" gives 0 and "c"
// gives 1. Case is ignored, and an underscore equals a space.
int W2dInput::FindWord(std::span<const std::string_view> names) {
    std::u16string word;
    Text(word);
    const auto same = [](char16_t a, char b) {
        const auto folded = [](char16_t c) { return c >= 'A' && c <= 'Z' ? c + 32 : c == '_' ? ' ' : c; };
        return folded(a) == folded(static_cast<char16_t>(b));
    };
    for (size_t i = 0; i < names.size(); ++i)
        for (std::string_view rest = names[i]; !rest.empty();) {
            const std::string_view spelling = rest.substr(0, rest.find('|'));
            if (std::ranges::equal(word, spelling, same)) return static_cast<int>(i);
            rest.remove_prefix(std::min(rest.size(), spelling.size() + 1));
        }
    return -1;
}

// Only the outer opening parenthesis is required. Six numbers in two columns may have rows opening
// before 0, 2 and 4 and closing after 1, 3 and 5.
void W2dInput::Matrix(std::span<double> numbers, size_t columns) {
    if (!Found('(')) Miss();
    for (size_t i = 0; i < numbers.size(); ++i) {
        if (i % columns == 0) (void)Found('(');
        Real(numbers[i]);
        if (i % columns == columns - 1) (void)Found(')');
    }
    (void)Found(')');
}

void W2dInput::SkipObject() {
    // The object's own opening parenthesis has been taken already. Those in quotes or behind a
    // backslash don't count.
    int depth = 1;
    bool quoted = false;
    while (depth > 0 && m_source.Ok()) {
        const uint8_t next = m_source.Byte();
        if (next == '\\') (void)m_source.Byte();
        else if (next == '\'') quoted = !quoted;
        else if (quoted) continue;
        else if (next == '(') ++depth;
        else if (next == ')') --depth;
        else if (next == '{') {
            // Either a text, counted in units of two bytes, or a block, counted in bytes.
            const uint64_t count = Little(4);
            // With a count of 3, a '}' 6 bytes ahead means a text, and 7 bytes are skipped to
            // include it; otherwise 3 are. In 64 bits the doubled count can't overflow.
            m_source.Skip(m_source.Ahead(2 * count) == '}' ? 2 * count + 1 : count);
        }
    }
}

#include "readers/hpgl/cursor.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

constexpr uint8_t kEscape = 27;

bool IsLetter(int byte) { return (byte >= 'A' && byte <= 'Z') || (byte >= 'a' && byte <= 'z'); }
bool IsDigit(int byte) { return byte >= '0' && byte <= '9'; }

constexpr double kPowers[] = {1,    1e1,  1e2,  1e3,  1e4,  1e5,  1e6,  1e7,  1e8, 1e9,
                              1e10, 1e11, 1e12, 1e13, 1e14, 1e15, 1e16, 1e17, 1e18};

/// A decimal number digit by digit; digits that no double can hold are dropped, but keep their places.
class Decimal {
public:
    void Add(int digit) {
        m_digits = true;
        if (m_mantissa >= 100'000'000'000'000'000) {
            if (!m_point) m_places = std::max(m_places - 1, -300);
            return;
        }
        m_mantissa = m_mantissa * 10 + static_cast<uint64_t>(digit);
        m_places += m_point;
    }
    bool Point() { return !m_point && (m_point = true); }
    bool Sign(bool minus) {
        if (Started()) return false;
        m_sign = true;
        m_minus = minus;
        return true;
    }
    void Shift(int exponent) { m_places = std::clamp(m_places - exponent, -300, 300); }
    bool HasDigits() const { return m_digits; }
    bool Started() const { return m_sign || m_point || m_digits; }
    double Value() const {
        double value = static_cast<double>(m_mantissa);
        if (m_places > 0 && m_places <= 18) value /= kPowers[m_places];
        else if (m_places != 0) value *= std::pow(10.0, -m_places);
        return m_minus ? -value : value;
    }

private:
    uint64_t m_mantissa = 0;
    int m_places = 0;
    bool m_point = false, m_digits = false, m_sign = false, m_minus = false;
};

/// "4.5e-09" is no plotter's number, but some programs write it. No instruction has a digit behind its first letter.
void SkipExponent(std::string_view data, size_t& at, Decimal& number) {
    if ((data[at] | 32) != 'e') return;
    size_t digits = at + 1;
    const bool minus = digits < data.size() && data[digits] == '-';
    if (minus || (digits < data.size() && data[digits] == '+')) ++digits;
    size_t end = digits;
    int exponent = 0;
    for (; end < data.size() && IsDigit(data[end]); ++end) exponent = std::min(exponent * 10 + data[end] - '0', 1000);
    if (end == digits) return;
    number.Shift(minus ? -exponent : exponent);
    at = end;
}

}  // namespace

bool HpglCursor::ReadNumber(double& value) {
    const char* const data = m_data.data();
    const size_t size = m_data.size();
    size_t at = m_at;
    Decimal number;
    for (; at < size; ++at) {
        const int byte = static_cast<uint8_t>(data[at]);
        if (IsDigit(byte)) {
            number.Add(byte - '0');
            continue;
        }
        if (byte == '\r' || byte == '\n') continue;
        if (IsLetter(byte)) {
            if (number.HasDigits()) SkipExponent(m_data, at, number);
            break;
        }
        if (byte == '.' && number.Point()) continue;
        if ((byte == '-' || byte == '+') && number.Sign(byte == '-')) continue;
        if (number.HasDigits()) break;
        if (byte == kEscape && HpglCursor(m_data, at).AtSectionEnd()) break;
    }
    m_at = at;
    value = number.Value();
    return number.Started();
}

bool HpglCursor::ReadCoordinate(double& value) {
    if (!ReadNumber(value)) return false;
    value = std::clamp(value, -8388608.0, 8388607.0);
    return true;
}

bool HpglCursor::ReadPoint(HpglPoint& point) { return ReadCoordinate(point.x) && ReadCoordinate(point.y); }

std::string_view HpglCursor::ReadLabelText(uint8_t terminator, bool wide, bool keepTerminator) {
    const std::string_view rest = Rest();
    const size_t width = wide ? 2 : 1;
    size_t at = 0;  // of the character in hand
    const auto next = [&]() -> int {
        if (at + width > rest.size() || (rest[at] == kEscape && HpglCursor(m_data, m_at + at).AtSectionEnd()))
            return -1;
        const int byte = static_cast<uint8_t>(rest[at + width - 1]);
        return wide && rest[at] != 0 ? 256 : byte;
    };
    const int wanted = terminator + 256 * wide;
    int byte = -1;
    if (m_missing != wanted) {
        while ((byte = next()) >= 0 && byte != terminator) at += width;
        if (byte < 0) m_missing = wanted;
    }
    if (byte < 0)
        for (at = 0; (byte = next()) >= 0 && byte != '\r' && byte != '\n' && byte != ';';) at += width;
    const bool keeps = keepTerminator && byte == terminator;
    m_at += byte < 0 ? std::min(at, rest.size()) : at + width;
    return rest.substr(0, at + (keeps ? width : 0));
}

std::optional<std::string_view> HpglCursor::ReadQuotedString() {
    while (Peek() == ' ' || Peek() == ',') ++m_at;
    if (Peek() != '"') return {};
    ++m_at;
    // One that nothing closes ends no drawing.
    const std::string_view rest = Rest();
    const std::string_view text = rest.substr(0, rest.find('"'));
    if (text.size() == rest.size() || text.find("\x1b%") != text.npos) return {};
    MoveTo(m_at + text.size() + 1);
    return text;
}

bool HpglCursor::IsSectionEscape() const {
    if (Peek() != '%' && Peek() != ' ' && Peek() != '\r' && Peek() != '\n') return false;
    for (const std::string_view sequence : {"%0A", "%0B", "%1A", "%1B", "%-1B", "%9A", "%-12345X"}) {
        HpglCursor look = *this;
        size_t matched = 0;
        for (int byte = look.Next(); byte >= 0 && matched < sequence.size(); byte = look.Next()) {
            if (byte == sequence[matched]) ++matched;
            else if (byte != ' ' && byte != '\r' && byte != '\n') break;
            if (matched == sequence.size()) return true;
        }
    }
    return false;
}

HpglCursor::PeNumber HpglCursor::ReadPeNumber(bool base32, int fractionBits, double& value) {
    const int bits = base32 ? 5 : 6, lastDigits = base32 ? 95 : 191;
    uint64_t number = 0;
    int shift = 0;
    while (!AtEnd()) {
        const int byte = Peek();
        int digit = -1;
        const bool last = byte >= lastDigits && byte < lastDigits + (1 << bits);
        if (last) digit = byte - lastDigits;
        else if (byte >= 63 && byte < 63 + (1 << bits)) digit = byte - 63;
        if (digit >= 0) {
            ++m_at;
            // What is too large for any sheet stays so.
            if (shift < 56) number |= static_cast<uint64_t>(digit) << shift;
            else if (digit) number |= uint64_t{1} << 62;
            shift += bits;
            if (!last) continue;
            double magnitude = static_cast<double>(number >> 1);
            if (fractionBits) magnitude = std::ldexp(magnitude, -fractionBits);
            value = std::clamp(number & 1 ? -magnitude : magnitude, -1e12, 1e12);
            return PeNumber::Complete;
        }
        if (AtSectionEnd()) return PeNumber::Broken;
        if (byte <= '!' || (byte >= 128 && byte <= 160) || byte == 255) {
            ++m_at;
            continue;
        }
        return shift == 0 && std::strchr("79:;<=>", byte) ? PeNumber::Flag : PeNumber::Broken;
    }
    return PeNumber::Broken;
}

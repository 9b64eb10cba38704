#include "core/name_patterns.h"

#include <algorithm>
#include <string_view>

#include "platform/text.h"

namespace {

constexpr std::string_view kDateLetters = "aAbBcdHIjmMpSUwWxXYyzZ";

char Upper(char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c; }

std::unique_ptr<CPatternToken> MakeToken(char type) {
    if (std::string_view("#NnPp").find(type) != std::string_view::npos) return std::make_unique<CTokenNumber>();
    if (std::string_view("ACFJX").find(Upper(type)) != std::string_view::npos) return std::make_unique<CTokenString>();
    if (Upper(type) == 'D') return std::make_unique<CTokenDate>();
    return nullptr;
}

/// The byte where the character with this position begins, or the end of the text.
size_t ByteOfCharacter(std::string_view text, int character) {
    size_t at = 0;
    for (; character > 0 && at < text.size(); --character) {
        ++at;
        while (at < text.size() && (text[at] & 0xC0) == 0x80) ++at;
    }
    return at;
}

}  // namespace

std::string ExpandHashCounter(const std::string& pattern, int number, char marker) {
    std::string name;
    for (size_t i = 0; i < pattern.size();) {
        const size_t end = std::min(pattern.find_first_not_of(marker, i), pattern.size());
        if (end > i) {
            name += Format("%.*d", static_cast<int>(end - i), number);
            i = end;
        } else {
            name += pattern[i++];
        }
    }
    return name;
}

bool CPatternToken::Parse(const std::string& token) {
    m_type = token.empty() ? '\0' : token[0];
    return !token.empty();
}

bool CTokenNumber::Parse(const std::string& token) {
    if (!CPatternToken::Parse(token)) return false;
    const size_t colon = token.find(':');
    if (colon != token.npos) {
        m_width = static_cast<int>(std::min(token.find_first_not_of('#', colon + 1), token.size()) - colon - 1);
    } else {
        m_width = m_type == '#' ? static_cast<int>(token.size()) : -1;
    }
    return true;
}

std::string CTokenNumber::Format(int number) const {
    return m_width < 0 ? std::to_string(number) : ::Format("%0*d", m_width, number);
}

bool CTokenString::Parse(const std::string& token) {
    if (!CPatternToken::Parse(token)) return false;
    const size_t colon = token.find(':');
    if (colon == token.npos) return true;
    const std::string_view options = std::string_view(token).substr(colon + 1);
    const size_t comma = options.find(',');
    m_start = std::max(0, ToInt(options.substr(0, comma)));
    const int count = comma == options.npos ? 0 : ToInt(options.substr(comma + 1));
    m_count = count < 1 ? -1 : count;
    return true;
}

std::string CTokenString::Format(const std::string& text) const {
    if (m_start < 0) return text;
    const std::string rest = text.substr(ByteOfCharacter(text, m_start));
    return m_count < 0 ? rest : rest.substr(0, ByteOfCharacter(rest, m_count));
}

bool CTokenDate::Parse(const std::string& token) {
    if (!CPatternToken::Parse(token)) return false;
    const size_t colon = token.find(':');
    if (colon == token.npos) return true;
    for (char c : token.substr(colon + 1)) {
        if (kDateLetters.find(c) != kDateLetters.npos) m_format += '%';
        // A percent sign of the operator's own stands for itself.
        if (c == '%') m_format += '%';
        m_format += c;
    }
    return true;
}

std::string CTokenDate::Format(const std::tm& time) const {
    return FormatTime(time, m_format.empty() ? "%c" : m_format);
}

bool CPatternString::Parse(const std::string& pattern) {
    m_tokens.clear();
    size_t at = 0;
    while (at < pattern.size()) {
        const size_t open = std::min(pattern.find('<', at), pattern.size());
        if (open > at) m_tokens.push_back(std::make_unique<CTokenStaticString>(pattern.substr(at, open - at)));
        if (open == pattern.size()) break;
        const size_t close = pattern.find('>', open);
        if (close == pattern.npos) return false;
        const std::string text = pattern.substr(open + 1, close - open - 1);
        at = close + 1;
        if (text.empty()) continue;
        auto token = MakeToken(text[0]);
        if (token && token->Parse(text)) m_tokens.push_back(std::move(token));
    }
    return true;
}

std::string CPatternString::Expand(int N, int P, const std::string& F, const std::string& C, const std::string& A,
                                   const std::string& J, const std::string& X, const std::tm& time) const {
    std::string name;
    for (const auto& token : m_tokens) {
        const char type = Upper(token->GetType());
        if (const auto* number = dynamic_cast<const CTokenNumber*>(token.get())) {
            name += number->Format(type == 'P' ? P : N);
        } else if (const auto* text = dynamic_cast<const CTokenString*>(token.get())) {
            name += text->Format(type == 'F' ? F : type == 'C' ? C : type == 'A' ? A : type == 'J' ? J : X);
        } else if (const auto* date = dynamic_cast<const CTokenDate*>(token.get())) {
            name += date->Format(time);
        } else {
            name += token->GetText();
        }
    }
    return name;
}

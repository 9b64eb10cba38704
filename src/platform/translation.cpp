#include "platform/translation.h"

#include <utility>

#include "platform/text.h"

namespace {

Translation& Installed() {
    static Translation translation;
    return translation;
}

/// Where the letter stands; npos without one.
size_t FindLetter(std::string_view text) {
    for (size_t at = text.find('&'); at != text.npos && at + 1 < text.size(); at = text.find('&', at + 2))
        if (text[at + 1] != '&') return at + 1;
    return text.npos;
}

}  // namespace

void InstallTranslation(Translation translation) { Installed() = std::move(translation); }
const Translation& InstalledTranslation() { return Installed(); }

const std::string* FindTranslation(int id) {
    const auto found = Installed().byNumber.find(id);
    return found == Installed().byNumber.end() ? nullptr : &found->second;
}

std::string PlainText(std::string_view text) {
    std::string plain;
    text = text.substr(0, text.find('\t'));
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '&' && ++i == text.size()) break;
        plain += text[i];
    }
    return TrimBlanks(plain);
}

std::string Translated(std::string_view text) {
    const auto& texts = Installed().byText;
    const auto found = texts.empty() ? texts.end() : texts.find(PlainText(text));
    if (found == texts.end()) return std::string(text);
    std::string translated = found->second;
    // As is the custom where the language has no such letters.
    if (const size_t letter = FindLetter(text); letter != text.npos && FindLetter(translated) == translated.npos)
        translated += std::string("(&") + text[letter] + ")";
    if (const size_t keys = text.find('\t'); keys != text.npos) translated += text.substr(keys);
    return translated;
}

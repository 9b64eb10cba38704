#include "core/base64.h"

#include <array>
#include <cstring>

namespace {

constexpr char kAlphabet[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
constexpr uint8_t kNoCharacter = 254;
constexpr uint8_t kFiller = 255;

constexpr std::array<uint8_t, 256> MakeValues() {
    std::array<uint8_t, 256> values{};
    values.fill(kNoCharacter);
    // Characters with the top bit set count like those without.
    for (uint8_t i = 0; i < 64; ++i) {
        const auto c = static_cast<uint8_t>(kAlphabet[i]);
        values[c] = values[c | 0x80] = i;
    }
    values['='] = values['=' | 0x80] = kFiller;
    return values;
}
constexpr auto kValues = MakeValues();

}  // namespace

void CRVBase64Coder::Encode(const char* text) {
    if (text != nullptr) Encode(text, std::strlen(text));
}

void CRVBase64Coder::Encode(const void* bytes, size_t length) {
    m_plain.assign(static_cast<const char*>(bytes), length);
    m_encoded.clear();
    m_encoded.reserve((length + 2) / 3 * 4);
    for (size_t i = 0; i < length; i += 3) {
        uint32_t group = 0;
        for (size_t k = 0; k < 3; ++k) group = group << 8 | (i + k < length ? static_cast<uint8_t>(m_plain[i + k]) : 0);
        m_encoded += kAlphabet[group >> 18];
        m_encoded += kAlphabet[group >> 12 & 63];
        m_encoded += i + 1 < length ? kAlphabet[group >> 6 & 63] : '=';
        m_encoded += i + 2 < length ? kAlphabet[group & 63] : '=';
    }
}

void CRVBase64Coder::Decode(const char* text) {
    if (text != nullptr) Decode(text, std::strlen(text));
}

void CRVBase64Coder::Decode(const char* text, size_t length) {
    m_encoded.assign(text, length);
    m_plain.clear();
    m_plain.reserve(length / 4 * 3 + 3);
    uint32_t group = 0;
    int digits = 0;  // that carry data
    int places = 0;  // with the fillers
    const auto flush = [&] {
        group <<= 6 * (4 - digits);
        for (int k = 0; k < digits - 1; ++k) m_plain += static_cast<char>(group >> (16 - 8 * k));
        group = 0;
        digits = places = 0;
    };
    for (char c : m_encoded) {
        const uint8_t value = kValues[static_cast<uint8_t>(c)];
        if (IsBadMimeChar(c) || value == kNoCharacter) continue;
        if (value != kFiller) {
            group = group << 6 | value;
            ++digits;
        }
        if (++places == 4) flush();
    }
    flush();
}

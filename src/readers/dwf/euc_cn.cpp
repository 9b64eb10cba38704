/*
 * Decodes EUC-CN text by pairing bytes above 0x7F and looking up their GB 2312 place through code
 * page 936, with corrections where the two differ.
 */
#include "readers/dwf/euc_cn.h"

#include <utility>

#include "platform/text.h"

char16_t Gb2312ToUnicode(uint16_t code) {
    constexpr int kChineseCodePage = 936;
    struct Range {
        uint16_t first, last;
    };
    // The code page has characters where the standard has none.
    constexpr Range kEmpty[] = {
        {0x2221, 0x222A}, {0x2660, 0x267E}, {0x283B, 0x2844}, {0x2A21, 0x2F7E}, {0x777E, 0x7E7E}};
    if (code < 0x2121 || code > 0x7E7E) return code;
    for (const Range& range : kEmpty)
        if (code >= range.first && code <= range.last) return 0;
    switch (code) {  // and some signs of its own
        case 0x2124: return u'\u30FB';
        case 0x212A: return u'\u2015';
        case 0x212C: return u'\u2225';
    }
    // Setting the high bits turns a place into its EUC-CN bytes: 0x3021 becomes B0 A1.
    const char bytes[] = {static_cast<char>(code >> 8 | 0x80), static_cast<char>(code | 0x80)};
    const std::u16string characters = DecodeText({bytes, 2}, kChineseCodePage);
    // A failed decoding gives 0, like an empty place.
    return characters.size() == 1 && characters[0] != u'\uFFFD' ? characters[0] : u'\0';
}

std::u16string EucCnToUnicode(std::string_view text) {
    std::u16string characters;
    int lead = -1;
    for (const char c : text) {
        const int byte = static_cast<uint8_t>(c);
        if (byte < 0x80) characters += static_cast<char16_t>(byte);
        else if (lead < 0) lead = byte & 0x7F;
        else characters += Gb2312ToUnicode(static_cast<uint16_t>(std::exchange(lead, -1) << 8 | (byte & 0x7F)));
    }
    return characters;
}

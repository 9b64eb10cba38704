/*
 * Checks the EUC-CN decoder on short strings, then counts the characters in its GB 2312 table.
 */
#include "readers/dwf/euc_cn.h"

#include <gtest/gtest.h>

TEST(EucCn, PairsAreChineseCharacters) {
    struct Case { const char* bytes; std::u16string text; };
    // An unassigned pair becomes one null character, and a lead byte at the end is dropped.
    for (const Case& c : {Case{"a-1.dwf", u"a-1.dwf"},
                          {"\xB0\xA1.dwf", u"\u554A.dwf"},
                          {"\xA4\xA2\xA1\xA1", u"\u3042\u3000"},
                          {"\xAA\xA1", std::u16string(1, u'\0')},
                          {"a\xB0", u"a"}}) {
        SCOPED_TRACE(c.bytes);
        EXPECT_EQ(EucCnToUnicode(c.bytes), c.text);
    }
    int characters = 0;
    // The low byte must lie between 0x21 and 0x7E.
    for (int code = 0x2121; code < 0x7E7F; ++code)
        characters += (code & 0x7F) > 0x20 && (code & 0xFF) < 0x7F && Gb2312ToUnicode(static_cast<uint16_t>(code)) != 0;
    EXPECT_EQ(characters, 7444);
}

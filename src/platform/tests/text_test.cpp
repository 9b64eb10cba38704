/*
 * Checks the text functions with tables of inputs and expected results. Texts are UTF-8 within the
 * program, while stored ones may be in a code page, so many cases go both ways and must return
 * unchanged. The stored code page is a setting shared by all tests, which StoredCodePageFor
 * changes for one scope. The rest covers damaged input, comparison without case, numbers, times
 * and splitting.
 */
#include "platform/text.h"

#include <array>
#include <clocale>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

namespace {

struct StoredCodePageFor {
    explicit StoredCodePageFor(int page) { SetStoredCodePage(page); }
    // Puts back 1252, which the other tests count on, and not the page that was set before.
    ~StoredCodePageFor() { SetStoredCodePage(1252); }
};

}  // namespace

TEST(Text, StoredTextsComeBackAsTheyWere) {
    struct Case { int page; const char* text; const char* stored; };
    // A text stays UTF-8 when the code page lacks one of its characters, or when its code page
    // bytes would themselves pass as UTF-8 and so be read back wrongly.
    for (const Case& c : {
             Case{1252, "A-101.plt", "A-101.plt"},
             {1252, "Größe 90°", "Gr\xF6\xDF" "e 90\xB0"},
             {1252, "5 €", "5 \x80"},
             {1252, "Ã©", "Ã©"},            // the code page bytes would be read as "é"
             {1252, "план", "план"},        // not in the code page
             {1252, "a\xC2\x81", "a\x81"},  // an unused byte of the code page is kept
             {936, "中文", "\xD6\xD0\xCE\xC4"},
             {936, "图纸", "图纸"},          // its code page bytes happen to be UTF-8 as well
             {936, "Größe", "Größe"},
         }) {
        SCOPED_TRACE(c.text);
        const StoredCodePageFor page(c.page);
        EXPECT_EQ(ToStored(c.text), c.stored);
        EXPECT_EQ(FromStored(c.stored), c.text);
    }
}

TEST(Text, EveryByteOfOldTextsSurvives) {
    for (int byte = 1; byte < 256; ++byte) {
        // The 'y' behind it makes each byte from 128 up invalid as UTF-8, so it has to be read by
        // the code page.
        const std::string stored{'x', static_cast<char>(byte), 'y'};
        EXPECT_EQ(ToStored(FromStored(stored)), stored) << byte;
        EXPECT_TRUE(IsValidUtf8(FromStored(stored))) << byte;
    }
}

TEST(Text, FieldsAreCutAtACharacterAndEndInAZero) {
    struct Case { const char* text; bool fits; const char* back; };
    for (const Case& c : {
             Case{"1234567", true, "1234567"},
             {"12345678", false, "1234567"},
             {"ööööööö", true, "ööööööö"},
             {"планы", false, "пла"},
             {"a日本語", false, "a日本"},
             {"öööööö日", false, "öööööö"},  // longer by the code page than by UTF-8
             {"", true, ""},
         }) {
        SCOPED_TRACE(c.text);
        std::array<char, 8> field;
        // Filled beforehand, so that a missing zero at the end would show.
        field.fill('#');
        // 7 of the 8 bytes are for text, counted as stored. Seven "ö" fit, with one byte each in
        // 1252; "планы" stays UTF-8 with 10 bytes and is cut to three letters, 6 bytes, as half a
        // letter may not remain.
        EXPECT_EQ(WriteField(field, c.text), c.fits);
        EXPECT_EQ(field.back(), '\0');
        EXPECT_EQ(ReadField(field), c.back);
    }
    const std::array<char, 3> full{'a', 'b', 'c'};
    // A field filled to its last byte has no zero, so reading must stop at its size.
    EXPECT_EQ(ReadField(full), "abc");
}

TEST(Text, PlotTextsGoByTheirCodePage) {
    struct Case { int page; const char* bytes; const char16_t* text; };
    for (const Case& c : {
             Case{1250, "\xB9\xE8", u"ąč"}, {1251, "\xCF\xEB\xE0\xED", u"План"}, {1253, "\xC1\xE2", u"Αβ"},
             {1254, "\xDD\xFE", u"İş"},     {1255, "\xF9\xEC", u"של"},           {1256, "\xE3\xC7", u"ما"},
             {1257, "\xE0\xF8", u"ąų"},     {1258, "\xD0\xF5", u"Đơ"},           {874, "\xA1\xD2", u"กา"},
             {932, "\x90\x7D\xB1\\", u"図ｱ\\"}, {936, "\xCD\xBC\x80", u"图€"},   {949, "\xB5\xB5", u"도"},
             {950, "\xB9\xCF", u"圖"},      {437, "\x94\xF8", u"ö°"},            {850, "\x9D\xE1", u"Øß"},
             {852, "\x88\xA5", u"łą"},     {1051, "\xCC\xB3", u"ä°"},
         }) {
        SCOPED_TRACE(c.page);
        // Compared as UTF-8, which a failure prints readably.
        EXPECT_EQ(ToUtf8(DecodeText(c.bytes, c.page)), ToUtf8(c.text));
        std::string bytes;
        EXPECT_TRUE(EncodeText(c.text, c.page, bytes));
        EXPECT_EQ(bytes, c.bytes);
    }
    // 1200 is UTF-16 with the low byte first. Five bytes make two characters, and the odd one left
    // over becomes the replacement character.
    EXPECT_EQ(DecodeText({"a\0\xF6\0x", 5}, 1200), u"aö\uFFFD");
    EXPECT_EQ(DecodeText("\x81", 932), u"\uFFFD");  // cut in the middle of a character
    std::string bytes;
    EXPECT_FALSE(EncodeText(u"ö😀图", 1252, bytes));
    // The emoji takes two units in UTF-16 but is one character, so it gives one '?' and the last
    // character the other.
    EXPECT_EQ(bytes, "\xF6??");
}

TEST(Text, DamagedUtf8IsFoundAndNeverLeavesTheText) {
    // In turn: cut short, cut short, longer than needed, half a surrogate pair, beyond U+10FFFF, a
    // continuation byte alone, and cut short again.
    for (const std::string bad :
         {"\xC3", "\xE2\x82", "\xC0\xAF", "\xED\xA0\x80", "\xF4\x90\x80\x80", "\x80", "\xF0\x9F\x98"}) {
        EXPECT_FALSE(IsValidUtf8(bad));
        EXPECT_FALSE(ToUtf16(bad).empty());
        // Folding and storing return damaged bytes as they are, so a text from elsewhere isn't
        // lost.
        EXPECT_EQ(FoldCase(bad), bad);
        EXPECT_EQ(ToStored(bad), bad);
    }
    EXPECT_EQ(ToUtf8(ToUtf16("a😀ö")), "a😀ö");
    EXPECT_EQ(ToUtf8(std::u16string{0xD83D, u'x'}), "\uFFFDx");
    // "ö" has two bytes, so a cut at 2 would split it and falls back to 1.
    EXPECT_EQ(CutText("aöb", 2), "a");
    EXPECT_EQ(CutText("aöb", 3), "aö");
}

TEST(Text, CaseIsFoldedBeyondAscii) {
    EXPECT_TRUE(SameNoCase("GRÖSSE План", "größe план") == false);  // one letter never equals two
    // The final "ς" and "σ" both fold with "Σ".
    EXPECT_TRUE(SameNoCase("GRÖßE ПЛАН ΣΑΣ", "größe план σας"));
    // In code page 1252 these would be one letter in two cases, but alone they are no valid UTF-8
    // and are compared as bytes.
    EXPECT_FALSE(SameNoCase("\xC3", "\xE3"));
    EXPECT_LT(CompareNoCase("a", "B"), 0);
    EXPECT_GT(CompareNoCase("ab", "A"), 0);
}

TEST(Text, NumbersKnowThePointOnly) {
    EXPECT_EQ(Format("%.2f|%s", 8.5, "x"), "8.50|x");
    struct Case { const char* text; double number; int whole; };
    // Reading stops at the first character that doesn't belong, so "8,5" is 8 and ToInt sees only
    // the 1 of "1e3". What is too large for an int ends at its nearest limit.
    for (const Case& c : {Case{" 8.5x11", 8.5, 8},
                          {"8,5", 8, 8},
                          {"-3", -3, -3},
                          {"+.5", 0.5, 0},
                          {"inf", 0, 0},
                          {"nan", 0, 0},
                          {"", 0, 0},
                          {"-", 0, 0},
                          {"--1", 0, 0},
                          {"1e3", 1000, 1},
                          {"99999999999", 99999999999.0, 2147483647},
                          {"-99999999999", -99999999999.0, -2147483647 - 1}}) {
        SCOPED_TRACE(c.text);
        EXPECT_EQ(ToNumber(c.text), c.number);
        EXPECT_EQ(ToInt(c.text), c.whole);
    }
    EXPECT_GT(ToNumber("1e999"), 1e300);
    EXPECT_EQ(ToNumber("1e-999"), 0);
    EXPECT_TRUE(IsNumeric("0123"));
    EXPECT_FALSE(IsNumeric(""));
    EXPECT_FALSE(IsNumeric("1.2"));
}

TEST(Text, TimesAreReadBackOnlyInTheirOwnFormat) {
    std::tm time{};
    // Years count from 1900 and months from 0, so this is 3 April 2024, 15:07.
    time.tm_year = 124, time.tm_mon = 3, time.tm_mday = 3, time.tm_hour = 15, time.tm_min = 7;
    for (const std::string format : {"%m/%d/%y %I:%M %p", "%d/%m/%y %I:%M %p", "Größe %Y-%m-%d %H:%M"}) {
        const std::string text = FormatTime(time, format);
        std::tm back{};
        ASSERT_TRUE(ParseTime(text, format, back)) << text;
        EXPECT_EQ(back.tm_mon, 3);
        EXPECT_EQ(back.tm_mday, 3);
        // The first two formats write 03, so the hour returns as 15 only if the PM is read too.
        EXPECT_EQ(back.tm_hour, 15);
    }
    EXPECT_EQ(FormatTime(time, "%m/%d/%y %I:%M %p"), "04/03/24 03:07 PM");
    EXPECT_EQ(FormatTime(time, ""), "");
    EXPECT_EQ(FormatTime(time, "%900000000d"), "");
    // Two digits are required, as are the exact length and a month that exists; spaces at either
    // end are not skipped.
    for (const char* bad : {"4/3/24", "04/03/24 ", " 04/03/24", "13/01/24", "02/31/24x", ""}) {
        std::tm untouched{};
        EXPECT_FALSE(ParseTime(bad, "%m/%d/%y", untouched)) << bad;
        // A failed parse leaves the caller's time as it was.
        EXPECT_EQ(untouched.tm_mday, 0);
    }
}

TEST(Text, SplitsAndEscapes) {
    std::vector<std::string> pieces{"old"};
    EXPECT_EQ(SplitString("", ",", pieces), 0);
    // An empty text leaves the old pieces in place, whereas one of separators alone, as further
    // down, clears them.
    EXPECT_THAT(pieces, ElementsAre("old"));
    // Empty pieces are dropped, so five separators and letters in a row give just two.
    EXPECT_EQ(SplitString(",a,,b,", ",", pieces), 2);
    EXPECT_THAT(pieces, ElementsAre("a", "b"));
    EXPECT_EQ(SplitString(",,", ",", pieces), 0);
    EXPECT_TRUE(pieces.empty());
    EXPECT_EQ(EscapeXml("<a&b's \"x\">"), "&lt;a&amp;b&apos;s &quot;x&quot;&gt;");
}

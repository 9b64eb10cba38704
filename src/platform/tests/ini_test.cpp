#include "platform/ini.h"

#include <sys/stat.h>
#include <unistd.h>

#include <thread>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/files.h"
#include "platform/paths.h"

using testing::ElementsAre;

namespace {

class IniFile : public testing::Test {
protected:
    IniFile() { folder = MakeTempFolder(PrivateTempFolder(), "ini").Value(), path = folder + "a.ini"; }
    ~IniFile() override { DeleteFolder(folder); }
    void Put(std::string_view bytes) { ASSERT_TRUE(SaveWholeFile(path, bytes)); }
    std::string folder, path;
};

}  // namespace

TEST_F(IniFile, ReadsByTheOldRules) {
    Put("lost=1\r\n; [Printer]\r\n[printer]\r\n ;Name=no\r\n Name = \"  K 7 \" \r\nname=second\nSize=12 mm\r\nHalf='\r\n"
        "Quote='a\"'\r\nEmpty=\r\nnothing\r\n[PRINTER]\r\nOther=1\r\n[a]b]\r\nÖ=x\n[open\nlast=1");
    struct Case { const char* section; const char* key; const char* value; };
    for (const Case& c : {Case{"Printer", "NAME", "  K 7 "}, {"Printer", "Half", "'"}, {"Printer", "Quote", "a\""},
                          {"Printer", "Empty", ""}, {"Printer", "nothing", "-"}, {"Printer", "Other", "-"},
                          {"a]b", "ö", "x"}, {"a]b", "last", "1"}, {"none", "Name", "-"}})
        EXPECT_EQ(ReadIniString(path, c.section, c.key, "-"), c.value) << c.key;
    EXPECT_EQ(ReadIniInt(path, "printer", "size", 7), 12);
    EXPECT_EQ(ReadIniInt(path, "printer", "name", 7), 0);
    EXPECT_EQ(ReadIniInt(path, "printer", "none", 7), 7);
    EXPECT_THAT(ReadIniSections(path), ElementsAre("printer", "PRINTER", "a]b"));
    EXPECT_THAT(ReadIniKeys(path, "PRINTER"), ElementsAre("Name", "name", "Size", "Half", "Quote", "Empty"));
}

TEST_F(IniFile, QuotedTextsComeBackWithTheirQuotes) {
    for (const char* text : {"\"Harbour\"", "'a' to 'c'", "12\"", "\"\""}) {
        EXPECT_EQ(WriteIniString(path, "s", "k", text), IniWrite::Done);
        EXPECT_EQ(ReadIniString(path, "s", "k", ""), text);
    }
}

TEST_F(IniFile, ValuesAreCutAtTheBufferLength) {
    Put("[s]\nk=12345678901234567890\no=ööö\n");
    EXPECT_EQ(ReadIniString(path, "s", "k", "", 10), "123456789");
    EXPECT_EQ(ReadIniString(path, "s", "o", "", 4), "ö");
    EXPECT_EQ(ReadIniString(path, "s", "k", "", 0), "");
    EXPECT_EQ(ReadIniString(folder + "none.ini", "s", "k", "default"), "default");
}

TEST_F(IniFile, AWriteChangesOneKeyOnly) {
    Put("; Gr\xF6\xDF" "e\n[A]\nx=\xF6\n\n[B]\nodd line\ny=план\n");
    EXPECT_EQ(WriteIniString(path, "a", "Z", "2"), IniWrite::Done);
    EXPECT_EQ(WriteIniString(path, "B", "Y", "one\r\n[C]\nk=v"), IniWrite::Done);
    EXPECT_EQ(WriteIniString(path, "New", "k=1", "é"), IniWrite::Done);
    EXPECT_EQ(WriteIniString(path, "New", "k=1", "ü"), IniWrite::Done);
    EXPECT_EQ(WriteIniString(path, "New", " ", "1"), IniWrite::Failed);
    EXPECT_EQ(ReadWholeFile(path).Value(),
              "; Gr\xF6\xDF"
              "e\r\n[A]\r\nx=\xF6\r\nZ=2\r\n\r\n[B]\r\nodd line\r\nY=one  [C] k=v\r\n[New]\r\nk_1=\xFC\r\n");
    const std::string key = "X";
    EXPECT_EQ(WriteIniString(path, "A", &key, nullptr), IniWrite::Done);
    EXPECT_EQ(WriteIniString(path, "B", nullptr, nullptr), IniWrite::Done);
    EXPECT_EQ(ReadWholeFile(path).Value(), "; Gr\xF6\xDF" "e\r\n[A]\r\nZ=2\r\n\r\n[New]\r\nk_1=\xFC\r\n");
}

TEST_F(IniFile, ForeignFilesAreRead) {
    Put("\xEF\xBB\xBF[s]\r\nk=ö\r\n");
    EXPECT_EQ(ReadIniString(path, "s", "k", ""), "ö");
    Put(std::string_view("\xFF\xFE[\0s\0]\0\n\0k\0=\0\xF6\0", 16));
    EXPECT_EQ(ReadIniString(path, "s", "k", ""), "ö");
}

TEST_F(IniFile, ADeniedWriteIsToldApart) {
    Put("[s]\nk=1\n");
    chmod(path.c_str(), 0444);
    EXPECT_EQ(WriteIniString(path, "s", "k", "2"), IniWrite::AccessDenied);
    EXPECT_EQ(WriteIniString(folder + "none/a.ini", "s", "k", "2"), IniWrite::Failed);
    EXPECT_EQ(ReadIniInt(path, "s", "k", 0), 1);
    if (geteuid() != 0) {  // root may write everywhere
        chmod(folder.c_str(), 0555);
        EXPECT_EQ(WriteIniString(folder + "new.ini", "s", "k", "2"), IniWrite::AccessDenied);
        chmod(folder.c_str(), 0700);
    }
}

TEST_F(IniFile, WritersOfOneFileLoseNothing) {
    std::vector<std::jthread> threads;
    for (int i = 0; i < 8; ++i) {
        threads.emplace_back([&, i] {
            for (int n = 0; n < 10; ++n)
                EXPECT_EQ(WriteIniString(path, "s", std::to_string(i * 10 + n), "x"), IniWrite::Done);
        });
    }
    threads.clear();
    EXPECT_EQ(ReadIniKeys(path, "s").size(), 80u);
}

TEST_F(IniFile, ABareNameLiesInTheSiteFolder) {
    EXPECT_EQ(WriteIniString("Bare.ini", "s", "k", "1"), IniWrite::Done);
    EXPECT_TRUE(FileExists(SiteFolder() + "Bare.ini"));
    EXPECT_EQ(ReadIniInt("BARE.INI", "s", "k", 0), 1);
}

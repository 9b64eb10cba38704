#include "core/strings.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "core/settings.h"
#include "platform/files.h"
#include "platform/translation.h"

namespace {

TEST(Strings, TableKnowsItsTexts) {
    EXPECT_EQ(LoadResString(115), "Dravik Professional");
    EXPECT_EQ(LoadResString(61561), "Automatic");
    EXPECT_EQ(LoadResString(1), "");
    EXPECT_EQ(LoadResString(99999), "");
}

TEST(Strings, SecondTableReplacesTheTextsButNotTheSettings) {
    QTemporaryDir folder;
    const std::string path = folder.filePath("texts.txt").toStdString();
    ASSERT_TRUE(SaveWholeFile(path,
                              "# texts\r\n120\t\xE4\xBD\x9C\xE4\xB8\x9A\r\n"
                              "176\t\xE6\x96\x87\xE4\xBB\xB6\\n%s\n"
                              "132\t%d\n"          // the program would print a text with it
                              "61476\tDanwei\n"
                              "nonsense\n"));
    ASSERT_TRUE(LoadLanguageTableFrom(path));
    EXPECT_EQ(LoadResString(120), "\xE4\xBD\x9C\xE4\xB8\x9A");
    EXPECT_EQ(LoadResString(176), "\xE6\x96\x87\xE4\xBB\xB6\n%s");
    EXPECT_EQ(LoadResString(132), "Failed to Create Queue Error (%s)");
    EXPECT_EQ(Translated("&Job\tCtrl+J"), "\xE4\xBD\x9C\xE4\xB8\x9A(&J)\tCtrl+J");
    ASSERT_TRUE(CSettingsManager().SetUnits(1));
    InstallTranslation({});
    EXPECT_EQ(CSettingsManager().GetUnits(), 1);
    EXPECT_EQ(LoadResString(120), "Job");
    EXPECT_FALSE(LoadLanguageTableFrom(path + "x"));
}

}  // namespace

/*
 * Checks how client settings are translated between stored codes and shown texts, and how they are
 * written back to an INI file. Rows of values run parallel to the ClientSettings() table, so a
 * test finds its value by the key's position there. Saving takes the rows as loaded and as shown
 * now, and the tests compare the resulting file with the one before.
 */
#include "workorders/client_settings.h"

#include <gmock/gmock.h>

#include <filesystem>

#include "jobs/tests/temp_folder.h"
#include "platform/ini.h"

namespace {

using testing::HasSubstr;

class ClientSettingsFile : public testing::Test {
protected:
    // The key must be in the table, spelled exactly so, because the search ends only at a match.
    static size_t Row(std::string_view key) {
        size_t row = 0;
        while (key != ClientSettings()[row].key) ++row;
        return row;
    }
    const TempFolder folder;
};

TEST_F(ClientSettingsFile, CodesAreShownByNameAndUnknownOnesStay) {
    // saved is what the shown text turns back into, which may differ from stored: Units 0 is shown
    // as "inches" and saved as 2. A code without a name, such as DefaultMedia 4, passes both ways
    // unchanged.
    struct Case { const char *key, *stored, *shown, *saved; };
    for (const Case& c : {Case{"Units", "1", "millimeters", "1"},
                          {"Units", "2", "inches", "2"},
                          {"Units", "0", "inches", "2"},
                          {"DefaultMedia", "4", "4", "4"},
                          {"DefaultMedia", "1", "Vellum", "1"},
                          {"LastDestType", "7", "WorkOrder", "7"},
                          {"LastDestType", "9", "9", "9"},
                          {"Passive", "0", "-No-", "0"},
                          {"Address", "10.0.0.7", "10.0.0.7", "10.0.0.7"},
                          {"DateFormat", "%Y-%m-%d", "%Y-%m-%d", "%Y-%m-%d"},
                          {"Copy", "", "--Leave Empty--", ""}}) {
        SCOPED_TRACE(std::string(c.key) + "=" + c.stored);
        const ClientSetting& setting = ClientSettings()[Row(c.key)];
        EXPECT_EQ(ShownClientValue(setting, c.stored), c.shown);
        EXPECT_EQ(StoredClientValue(setting, c.shown), c.saved);
    }
    // Adding or removing a setting means changing this number too.
    EXPECT_EQ(ClientSettings().size(), 37u);
}

TEST_F(ClientSettingsFile, OnlyChangedRowsAreWritten) {
    // The comment, the foreign section, the byte that isn't UTF-8, the blanks, the quotes and the
    // lower-case key must all come through the save byte for byte.
    const std::string before =
        "; made by hand\r\n[ProjectList]\r\nITEM1 = K\xF6ln\r\n\r\n[settings]\r\n defaultmedia = 4 \r\nSortFiles=1\r\nUnits=0\r\n"
        "SheetOptions=101111\r\nAntialiasing=\"1\"\r\n[KestrinUpload]\r\nPwd=old\r\n";
    const std::string path = folder.Put("site.ini", before);
    const auto loaded = LoadClientSettings(path);
    // Starting from a copy makes Pwd the only row that differs between the two lists.
    auto shown = loaded;
    shown[Row("Pwd")] = "new";
    ASSERT_TRUE(SaveClientSettings(path, loaded, shown));
    std::string after = before;
    after.replace(after.find("Pwd=old"), 7, "Pwd=new");
    after.replace(after.find("Units=0"), 7, "Units=2");  // the code that workstations know
    EXPECT_EQ(ReadWholeFile(path).Value(), after);
    // The file holds a password, so other users get no rights to it.
    EXPECT_EQ(std::filesystem::status(path).permissions() & std::filesystem::perms::others_all,
              std::filesystem::perms::none);
}

TEST_F(ClientSettingsFile, ANewFileGetsAllKeysAndAFailureIsTold) {
    // The file doesn't exist yet, and loading it still yields rows that can be saved. Though no
    // row was changed, every key is written.
    const std::string path = folder.In("new.ini");
    const auto loaded = LoadClientSettings(path);
    ASSERT_TRUE(SaveClientSettings(path, loaded, loaded));
    for (const ClientSetting& setting : ClientSettings()) {
        SCOPED_TRACE(setting.key);
        // The default "missing" tells an absent key from one with an empty value.
        EXPECT_EQ(ReadIniString(path, setting.section, setting.key, "missing"),
                  std::string(setting.key) == "SheetOptions" ? "111111" : "");
    }
    // The parent folder doesn't exist, so the save has to fail and name the file.
    const Status failed = SaveClientSettings(folder.In("missing/new.ini"), loaded, loaded);
    ASSERT_FALSE(failed);
    EXPECT_THAT(failed.Failure().text, HasSubstr("new.ini can't be written"));
}

}  // namespace

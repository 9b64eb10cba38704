#include "core/site_defaults.h"

#include <gtest/gtest.h>

#include "core/settings.h"
#include "platform/files.h"
#include "platform/paths.h"

namespace {

class SiteDefaults : public testing::Test {
protected:
    void SetUp() override {
        for (const RegistryRoot root : {RegistryRoot::CurrentUser, RegistryRoot::LocalMachine}) {
            CRegistryKey key;
            key.SetRootKey(root);
            if (key.SetKey("Software", false)) key.DeleteSubKey("Dravik");
        }
        ASSERT_TRUE(m_database.GetConnection()->Execute("delete from tblFtpLocations"));
    }
    SiteDefaultsResult Import(const std::string& text) {
        const std::string path = SiteFolder() + "site.ini";
        EXPECT_TRUE(SaveWholeFile(path, text));
        m_settings.SetDefaultSettingsFilePath(path);
        return ImportSiteDefaults(m_locations);
    }

    CSettingsManager m_settings;
    ApplicationDatabase m_database;
    CFtpLocationList m_locations{m_database};
};

TEST_F(SiteDefaults, TheCopyModeDecidesAboutExistingTexts) {
    struct Case { const char* mode; const char* share; int media; };
    for (const Case& c : {Case{"never", "old", 0}, {"IfEmpty", "old", 2}, {"", "old", 2}, {"Always", "new", 2}}) {
        SCOPED_TRACE(c.mode);
        m_settings.SetServerShare("old");
        m_settings.SetDefaultMedia(0);
        Import("[GLOBAL]\r\ncopy=" + std::string(c.mode) +
               "\r\nServerShare=\"new\"\r\n[Settings]\r\nDefaultMedia=2\r\n");
        EXPECT_EQ(m_settings.GetServerShare(), c.share);
        EXPECT_EQ(m_settings.GetDefaultMedia(), c.media);
    }
}

TEST_F(SiteDefaults, EveryKindOfValue) {
    m_settings.SetAntialiasing(true);
    m_settings.SetDropListProject(1);
    m_settings.SetAccountingFile("kept");
    m_settings.SetUnits(1);
    const auto result = Import(
        "[Settings]\nAntialiasing=2\nSortFiles=1\nUnits=7\nPdfEngineOption=3x\nDefaultQueueList=a|b\n"
        "GenerateWorkOrderSummaryAsHTML=1\n[Accounting]\nAccountingFile=\nDonotDefaultLastUsedProjectInfo=5\n");
    EXPECT_TRUE(result.WorkOrderSummaryAsHtml);
    EXPECT_FALSE(m_settings.GetAntialiasing());
    EXPECT_TRUE(m_settings.GetSortFiles());
    EXPECT_EQ(m_settings.GetUnits(), 1);
    EXPECT_EQ(m_settings.GetPdfEngineOption(), 3);
    EXPECT_EQ(m_settings.GetDefaultQueueList(), "a|b");
    EXPECT_EQ(m_settings.GetDropListProject(), 0);  // missing there counts as 0
    EXPECT_EQ(m_settings.GetAccountingFile(), "kept");
    EXPECT_EQ(m_settings.GetDefaultToLastProjectInfo(), 5);
    Import("[Settings]\nUnits=2\n[Accounting]\nAccountingFile=/site/accounting.js\n");
    EXPECT_EQ(m_settings.GetUnits(), 2);
    EXPECT_EQ(m_settings.GetAccountingFile(), "/site/accounting.js");
}

TEST_F(SiteDefaults, PathsBecomeThoseOfThisMachine) {
    SetPathMap({{"\\\\srv\\site", "/mnt/site"}});
    Import("[Global]\nCopy=ALWAYS\nServerShare=\\\\SRV\\site\\share\n[Settings]\nDefaultPenPath=Q:\\pens\n");
    SetPathMap({});
    EXPECT_EQ(m_settings.GetServerShare(), "/mnt/site/share");
    EXPECT_EQ(m_settings.GetDefaultPenPath(), "Q:\\pens");
}

TEST_F(SiteDefaults, JobDefaultsAreCopied) {
    const std::string source = SiteFolder() + "prepared.dvs", target = SiteFolder() + "DravikDefaults.dvs";
    const std::string line = "[Settings]\nJobDefaultsFilePath=" + source + "\n";
    Import(line);
    EXPECT_FALSE(FileExists(target));
    ASSERT_TRUE(SaveWholeFile(source, "1"));
    Import(line);
    ASSERT_TRUE(SaveWholeFile(source, "2"));
    Import(line);
    EXPECT_EQ(ReadWholeFile(target).Value(), "1");
    Import("[Global]\nCopy=ALWAYS\n" + line);
    EXPECT_EQ(ReadWholeFile(target).Value(), "2");
}

TEST_F(SiteDefaults, TheUploadLocationIsAddedOnceAndThenUpdated) {
    const std::string upload = "[KestrinUpload]\nUser=u\nPwd=p\nFolder=/in\nPassive=1\nDisplayName=Joe's server\n";
    Import(upload);
    ASSERT_TRUE(m_locations.Load());
    EXPECT_TRUE(m_locations.GetLocations().empty());
    Import(upload + "Address=one.example.com\n");
    Import(upload + "Address=two.example.com\n");
    ASSERT_TRUE(m_locations.Load());
    ASSERT_EQ(m_locations.GetLocations().size(), 1u);
    EXPECT_EQ(m_locations.GetLocations()[0]->FtpAddress, "two.example.com");
    EXPECT_EQ(m_locations.GetLocations()[0]->FtpPassword, "p");
    EXPECT_EQ(m_locations.GetLocations()[0]->IsPassive, 1);
}

}  // namespace

#include "core/settings.h"

#include <gtest/gtest.h>

#include "core/path_map.h"
#include "platform/paths.h"
#include "platform/secrets.h"

namespace {

class Settings : public testing::Test {
protected:
    void SetUp() override {
        for (const RegistryRoot root : {RegistryRoot::CurrentUser, RegistryRoot::LocalMachine}) {
            CRegistryKey key;
            key.SetRootKey(root);
            if (key.SetKey("Software", false)) key.DeleteSubKey("Dravik");
        }
    }
    CSettingsManager m_settings;
};

TEST_F(Settings, MissingValues) {
    EXPECT_EQ(m_settings.GetJobPath(), "");
    EXPECT_EQ(m_settings.GetUnits(), 0);
    EXPECT_FALSE(m_settings.GetAntialiasing());
    EXPECT_EQ(m_settings.GetDatabase(), "Provider=Microsoft.Jet.OLEDB.4.0;Data Source=;");
    EXPECT_EQ(m_settings.GetTempPath(), PrivateTempFolder());
    EXPECT_EQ(m_settings.GetDefaultQueueList(), "");
}

TEST_F(Settings, EachValueGoesToItsRootInItsForm) {
    EXPECT_TRUE(m_settings.SetJobPath("/jobs"));
    EXPECT_TRUE(m_settings.SetDateFormat("%d.%m.%Y"));
    EXPECT_TRUE(m_settings.SetUnits(5));
    EXPECT_TRUE(m_settings.SetDefaultQueueList("a.dvq|b.dvq"));
    const CRegistryManager user, site(RegistryRoot::LocalMachine);
    EXPECT_EQ(user.GetString(kSettingJobPath), "/jobs");
    EXPECT_EQ(site.GetString(kSettingDateFormat), "%d.%m.%Y");
    EXPECT_EQ(user.GetString(kSettingDateFormat), "");
    EXPECT_EQ(m_settings.GetUnits(), 5);
    EXPECT_EQ(m_settings.GetDefaultQueueList(), "a.dvq|b.dvq");

    EXPECT_TRUE(m_settings.SetAntialiasing(5));
    EXPECT_EQ(user.GetInt(kSettingAntialiasing), 1);
    EXPECT_TRUE(user.SetInt(kSettingAntialiasing, 7, false));
    EXPECT_TRUE(m_settings.GetAntialiasing());
}

TEST_F(Settings, ValuesStandUnderTheirStoredNames) {
    CRegistryKey key;
    key.SetRootKey(RegistryRoot::LocalMachine);
    ASSERT_TRUE(key.SetKey("Software\\Dravik", true));
    ASSERT_TRUE(key.WriteString("DateFormat", "%Y"));
    ASSERT_TRUE(key.WriteInt("Problem: Error Code", 1));
    EXPECT_EQ(m_settings.GetDateFormat(), "%Y");
    EXPECT_TRUE(m_settings.GetProblemErrorCodeValue());
}

TEST_F(Settings, TempPathEndsWithASeparator) {
    for (const char* path : {"/data/tmp", "/data/tmp/"}) {
        EXPECT_TRUE(CRegistryManager().SetString(kSettingTempPath, path, true));
        EXPECT_EQ(m_settings.GetTempPath(), "/data/tmp/");
    }
}

TEST_F(Settings, SecretsAreSealedAndOldOnesRead) {
    const CRegistryManager site(RegistryRoot::LocalMachine);
    EXPECT_TRUE(m_settings.SetZenlisDBPassword("pa\xC3\x9Fwort"));
    EXPECT_TRUE(IsSealed(site.GetString(kSettingZenlisDBPassword)));
    EXPECT_EQ(m_settings.GetZenlisDBPassword(), "pa\xC3\x9Fwort");
    EXPECT_TRUE(m_settings.SetZenlisDBPassword(""));
    EXPECT_EQ(site.GetString(kSettingZenlisDBPassword), "");
    EXPECT_TRUE(site.SetString(kSettingSmtpPwd, "plain", true));
    EXPECT_EQ(m_settings.GetSmtpPwd(), "plain");
}

TEST_F(Settings, OldPathsFollowTheSitesTable) {
    CRegistryKey key;
    key.SetRootKey(RegistryRoot::LocalMachine);
    ASSERT_TRUE(key.SetKey("Software\\Dravik\\PathMap", true));
    ASSERT_TRUE(key.WriteString("P:\\plots", "/srv/plots"));
    ASSERT_TRUE(key.WriteString("\\\\server\\share", "/mnt/share"));
    LoadPathMap();
    EXPECT_EQ(ToNativePath("p:\\Plots\\2024\\a.plt"), "/srv/plots/2024/a.plt");
    EXPECT_EQ(ToNativePath("\\\\server\\share\\a.plt"), "/mnt/share/a.plt");
    key.SetKey("Software\\Dravik", false);
    key.DeleteSubKey("PathMap");
    LoadPathMap();
    EXPECT_EQ(ToNativePath("P:\\plots\\a.plt"), "P:\\plots\\a.plt");
}

}  // namespace

#include "core/ftp_locations.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "platform/paths.h"
#include "platform/secrets.h"

namespace {

_tagFTPLocation Named(const std::string& name) {
    _tagFTPLocation location;
    location.LocationName = name;
    return location;
}

class FtpLocations : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_TRUE(m_database.ConnectDatabase());
        ASSERT_TRUE(m_database.GetConnection()->Execute("delete from tblFtpLocations"));
    }
    _tagFTPLocation Only() const {
        const auto all = m_list.GetLocations();
        EXPECT_EQ(all.size(), 1u);
        return all.empty() ? _tagFTPLocation{} : *all[0];
    }

    ApplicationDatabase m_database;
    CFtpLocationList m_list{m_database};
};

TEST_F(FtpLocations, AreStoredAsTypedAndSurviveARestart) {
    const _tagFTPLocation typed{" ftp.example.com ", "o'neil", "p'%s\"w", "/in%20/上海", "O'Brien 100%", 1, 0};
    ASSERT_TRUE(m_list.Add(typed, false));
    ApplicationDatabase again;
    CFtpLocationList list(again);
    ASSERT_TRUE(list.Load());
    ASSERT_EQ(list.GetLocations().size(), 1u);
    const _tagFTPLocation stored = *list.GetLocations()[0];
    EXPECT_EQ(stored.FtpAddress, "ftp.example.com");
    EXPECT_EQ(stored.FtpUserName, typed.FtpUserName);
    EXPECT_EQ(stored.FtpPassword, typed.FtpPassword);
    EXPECT_EQ(stored.FtpFolder, typed.FtpFolder);
    EXPECT_EQ(stored.LocationName, typed.LocationName);
    EXPECT_EQ(stored.IsPassive, 1);
    int id = -5;
    EXPECT_TRUE(list.FindIdByName("o'brien 100%", id));
    EXPECT_EQ(id, stored.LocationID);
    EXPECT_FALSE(list.FindIdByName("nobody", id));
    EXPECT_EQ(id, stored.LocationID);

    const auto row = again.GetConnection()->Query("select FtpPassword from tblFtpLocations");
    EXPECT_TRUE(IsSealed(row.Value().Field(0).ToText()));
}

TEST_F(FtpLocations, OldPlainPasswordsAndEmptyColumnsAreRead) {
    ASSERT_TRUE(m_database.GetConnection()->Execute("insert into tblFtpLocations (FtpPassword) values('plain')"));
    ASSERT_TRUE(m_list.Load());
    EXPECT_EQ(Only().FtpPassword, "plain");
    EXPECT_EQ(Only().LocationName, "");
    EXPECT_EQ(Only().IsPassive, 0);
}

TEST_F(FtpLocations, ChangesReachTheListOnlyWhenTheyAreStored) {
    ASSERT_TRUE(m_list.Add(Named("a"), false));
    ASSERT_TRUE(m_list.Add(Named("b"), false));
    ASSERT_TRUE(m_list.Add(Named("c"), true));
    ASSERT_EQ(m_list.GetLocations().size(), 2u);
    const FtpLocationPtr first = m_list.GetLocations()[0];
    _tagFTPLocation changed = *first;
    changed.LocationName = "z";
    ASSERT_TRUE(m_list.Update(changed, false));
    EXPECT_EQ(m_list.GetLocations()[1]->LocationName, "z");
    EXPECT_EQ(first->LocationName, "a");                     // still usable

    ASSERT_TRUE(m_database.GetConnection()->Execute("alter table tblFtpLocations rename to hidden"));
    changed.LocationName = "lost";
    EXPECT_FALSE(m_list.Update(changed, false));
    EXPECT_FALSE(m_list.Add(changed, false));
    EXPECT_FALSE(m_list.Delete(changed));
    EXPECT_EQ(m_list.GetLocations()[1]->LocationName, "z");
    ASSERT_TRUE(m_database.GetConnection()->Execute("alter table hidden rename to tblFtpLocations"));

    EXPECT_TRUE(m_list.Delete(*m_list.FindById(changed.LocationID)));
    EXPECT_FALSE(m_list.Delete(changed));
    EXPECT_FALSE(m_list.Update(changed, false));  // its row is gone
    EXPECT_EQ(m_list.GetLocations().size(), 1u);
}

TEST_F(FtpLocations, ADamagedDatabaseLeavesTheProgramRunning) {
    const std::string path = SiteFolder() + "Dravik.db";
    m_database.DisconnectDatabase();
    std::filesystem::rename(path, path + ".good");
    std::ofstream(path) << std::string(4000, 'x');
    EXPECT_FALSE(m_database.ConnectDatabase());
    EXPECT_EQ(m_database.Failure(), path + ": file is not a database");
    EXPECT_FALSE(m_list.Load());
    EXPECT_FALSE(m_list.Add(Named("a"), false));
    std::filesystem::remove(path);
    EXPECT_TRUE(m_database.ConnectDatabase());
    EXPECT_EQ(m_database.TakeReplacedFile(), path);
    EXPECT_EQ(m_database.TakeReplacedFile(), "");
    m_database.DisconnectDatabase();
    std::filesystem::rename(path + ".good", path);
    EXPECT_TRUE(m_list.Add(Named("a"), false));  // connects by itself
    EXPECT_EQ(Only().LocationName, "a");
}

}  // namespace

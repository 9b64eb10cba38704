#include <gtest/gtest.h>

#include <fstream>

#include "core/ftp_locations.h"
#include "core/shared_file.h"
#include "core/sheet_sizes.h"
#include "platform/paths.h"
#include "platform/tests/same_answer.h"

namespace {

/// Two programs with one database.
class Colleagues : public testing::Test {
protected:
    struct Station {
        ApplicationDatabase database;
        CFtpLocationList locations{database};
        CSheetSizeManager sizes{database};
    };
    void SetUp() override {
        ASSERT_TRUE(one.database.ConnectDatabase());
        for (const char* sql : {"delete from tblFtpLocations", "delete from tblSheetSizes"})
            ASSERT_TRUE(one.database.GetConnection()->Execute(sql));
        _tagFTPLocation location;
        location.LocationName = "Site";
        location.FtpAddress = "old";
        location.FtpPassword = "old";
        ASSERT_TRUE(one.locations.Add(location, false));
        for (Station* station : {&one, &two}) ASSERT_TRUE(station->locations.Load() && station->sizes.LoadSheetSizes());
    }
    static std::string Text(Station& station) {
        const auto all = station.locations.GetLocations();
        return all.empty() ? "" : all[0]->FtpAddress + " " + all[0]->FtpPassword + " " + all[0]->FtpFolder;
    }
    Station one, two;
};

TEST_F(Colleagues, SeeAndKeepEachOthersChanges) {
    const FtpLocationPtr opened = two.locations.GetLocations()[0];
    _tagFTPLocation mine = *one.locations.GetLocations()[0], theirs = *opened;
    mine.FtpAddress = "new";
    ASSERT_TRUE(one.locations.Update(mine, false, one.locations.GetLocations()[0].get()));
    EXPECT_EQ(Text(two), "new old ");
    theirs.FtpFolder = "/in";
    ASSERT_TRUE(two.locations.Update(theirs, false, opened.get()));
    EXPECT_EQ(Text(one), "new old /in");
    EXPECT_EQ(Text(two), "new old /in");

    _tagSheetInfo poster = MakeCustomSheet(30, 42, 6, "Poster", nullptr).Value();
    ASSERT_TRUE(one.sizes.AddCustomSheetSize(poster));
    std::vector<SheetInfoPtr> sizes;
    two.sizes.GetCustomSheetSizes(6, sizes);
    ASSERT_EQ(sizes.size(), 1u);
    _tagSheetInfo twin = MakeCustomSheet(5, 5, 1, "poster", nullptr).Value();
    EXPECT_FALSE(two.sizes.AddCustomSheetSize(twin));
}

TEST_F(Colleagues, AreAskedBeforeOneReplacesTheOthersValue) {
    for (const bool replace : {false, true}) {
        SCOPED_TRACE(replace);
        const FtpLocationPtr opened = two.locations.GetLocations()[0];
        _tagFTPLocation mine = *opened, theirs = *opened;
        mine.FtpPassword = replace ? "a" : "b";
        ASSERT_TRUE(one.locations.Update(mine, false, opened.get()));
        SameAnswer operatorSays(replace ? kAnswerYes : kAnswerNo);
        theirs.FtpPassword = "c";
        theirs.FtpFolder = replace ? "/1" : "/2";
        ASSERT_TRUE(two.locations.Update(theirs, false, opened.get()));
        EXPECT_EQ(operatorSays.asked, 1);
        EXPECT_EQ(Text(two), replace ? "old c /1" : "old b /2");
    }
}

TEST(SharedFiles, AskBeforeAnotherOnesChangeIsReplaced) {
    const std::string path = SiteFolder() + "shared.ppn";
    SharedFile file;
    std::ofstream(path) << "1";
    file.Remember(path);
    SameAnswer no(kAnswerNo);
    EXPECT_TRUE(file.MayReplace(path));
    std::ofstream(path) << "2";
    EXPECT_FALSE(file.MayReplace(path));
    EXPECT_TRUE(file.MayReplace(path + "x"));
    file.Remember(path);
    EXPECT_TRUE(file.MayReplace(path));
    EXPECT_EQ(no.asked, 1);
}

TEST(SharedFiles, AskBeforeAFileIsReplacedThatWasMissingAtFirst) {
    const std::string path = SiteFolder() + "first.ppn";
    SharedFile file;
    file.Remember(path);
    SameAnswer no(kAnswerNo);
    EXPECT_TRUE(file.MayReplace(path));
    std::ofstream(path) << "a colleague's";
    EXPECT_FALSE(file.MayReplace(path));
}

}  // namespace

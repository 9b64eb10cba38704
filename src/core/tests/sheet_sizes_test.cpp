#include "core/sheet_sizes.h"

#include <gtest/gtest.h>

#include "core/settings.h"
#include "core/strings.h"

namespace {

class SheetSizes : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_TRUE(m_database.ConnectDatabase());
        ASSERT_TRUE(m_database.GetConnection()->Execute("delete from tblSheetSizes"));
        ASSERT_TRUE(m_sizes.LoadSheetSizes());
    }
    _tagSheetInfo Add(float width, float height, int category, const std::string& name) {
        auto made = MakeCustomSheet(width, height, category, name, nullptr);
        EXPECT_TRUE(made);
        EXPECT_TRUE(m_sizes.AddCustomSheetSize(made.Value()));
        return made.Value();
    }

    ApplicationDatabase m_database;
    CSheetSizeManager m_sizes{m_database};
};

TEST_F(SheetSizes, CustomSizesSurviveARestart) {
    const _tagSheetInfo added = Add(30, 42.5f, 6, "Joe's 100% 海报");
    EXPECT_GT(added.SheetSizeID, 0);
    EXPECT_EQ(Add(8.5f, 11, 1, "").ShortName, "8.50x11 in");

    ApplicationDatabase again;
    CSheetSizeManager sizes(again);
    ASSERT_TRUE(sizes.LoadSheetSizes());
    std::vector<SheetInfoPtr> custom;
    sizes.GetCustomSheetSizes(6, custom);
    ASSERT_EQ(custom.size(), 1u);
    EXPECT_EQ(custom[0]->ShortName, "Joe's 100% 海报");
    EXPECT_EQ(custom[0]->SheetSizeX, 30);
    EXPECT_EQ(custom[0]->SheetSizeY, 42.5f);
    EXPECT_EQ(custom[0]->SheetSize, "30x42.50");
    EXPECT_EQ(custom[0]->SheetSizeMM, "762x1079.50");
    EXPECT_EQ(sizes.FindCustomById(added.SheetSizeID), sizes.FindCustomByShortName("JOE'S 100% 海报"));
    EXPECT_TRUE(sizes.DeleteCustomSheetSize("joe's 100% 海报"));
    EXPECT_EQ(sizes.FindCustomByShortName("Joe's 100% 海报"), -1);
    EXPECT_FALSE(sizes.DeleteCustomSheetSize("Joe's 100% 海报"));
}

TEST_F(SheetSizes, OfferedCategories) {
    Add(20, 30, 6, "Poster");
    Add(9, 10, 1, "Small");
    struct Case { const char* options; size_t count; const char* first; const char* last; };
    for (const Case& c : {Case{"", 0, "", ""},
                          {"101000", 13, "Small", "A6 105 x 148 mm"},
                          {"1", 6, "Small", "ANSI-E 34 x 44 in"},
                          {"000001111", 8, "Poster", "PHOTO-8x10 8 x 10 in"},
                          {"001001", 8, "A0 841 x 1189 mm", "Poster"}}) {
        SCOPED_TRACE(c.options);
        CSettingsManager().SetSheetOptions(c.options);
        std::vector<SheetInfoPtr> sheets;
        m_sizes.GetEnabledSheetSizes(sheets, true);
        ASSERT_EQ(sheets.size(), c.count);
        if (sheets.empty()) continue;
        EXPECT_EQ(sheets.front()->ShortName, c.first);
        EXPECT_EQ(sheets.back()->ShortName, c.last);
    }
    EXPECT_EQ(FormatSheetOptions(ParseSheetOptions("1010001")), "101000");
    for (const int chosen : {1, 2, 0}) {
        CSettingsManager().SetOtherSheetSizes(chosen);
        EXPECT_EQ(OffersOtherSizes(ParseSheetOptions("001001")), chosen == 1);
        EXPECT_EQ(OffersOtherSizes(ParseSheetOptions("111111")), chosen != 2);
        EXPECT_FALSE(OffersOtherSizes(ParseSheetOptions("111110")));
    }
    std::vector<SheetInfoPtr> iso;
    m_sizes.GetBuiltInSheetSizes(3, iso);
    EXPECT_EQ(iso[0]->SheetWidthMM, 841);
    EXPECT_EQ(iso[0]->SheetHeightMM, 1189);
    EXPECT_EQ(iso[1]->SheetWidthMM, 594);
    EXPECT_EQ(StandardSheetEntry(*iso[0]), "A0 841 x 1189 mm ( 33.11 x 46.81 )");
}

TEST_F(SheetSizes, RefusedSizesChangeNothing) {
    Add(20, 30, 6, "Poster");
    _tagSheetInfo other = Add(10, 10, 6, "Other");
    _tagSheetInfo twin = MakeCustomSheet(5, 5, 1, "POSTER", nullptr).Value();
    EXPECT_FALSE(m_sizes.AddCustomSheetSize(twin));
    other.ShortName = "poster";
    EXPECT_FALSE(m_sizes.UpdateCustomSheetSize(other));
    other.ShortName = "Other 2";
    EXPECT_TRUE(m_sizes.UpdateCustomSheetSize(other));

    ASSERT_TRUE(m_database.GetConnection()->Execute("alter table tblSheetSizes rename to hidden"));
    other.ShortName = "Other 3";
    EXPECT_FALSE(m_sizes.UpdateCustomSheetSize(other));
    EXPECT_FALSE(m_sizes.DeleteCustomSheetSize("Poster"));
    EXPECT_EQ(m_sizes.FindCustomByShortName("Other 3"), -1);
    EXPECT_GE(m_sizes.FindCustomByShortName("Poster"), 0);
    ASSERT_TRUE(m_database.GetConnection()->Execute("alter table hidden rename to tblSheetSizes"));

    struct Case { float width, height; int category; int message; };
    for (const Case& c :
         {Case{10, 10, 0, 358}, {0, 10, 1, 356}, {10, -1, 1, 356}, {120.5f, 10, 1, 357}, {10, 121, 1, 357}}) {
        const auto made = MakeCustomSheet(c.width, c.height, c.category, "x", nullptr);
        ASSERT_FALSE(made);
        EXPECT_EQ(made.Failure().text, LoadResString(c.message));
    }
    EXPECT_TRUE(MakeCustomSheet(120, 120, 1, "x", nullptr));
}

TEST_F(SheetSizes, ANameIsTakenEvenWhenTheDatabaseCameLate) {
    Add(20, 30, 6, "Poster");
    ApplicationDatabase database;
    CSheetSizeManager late(database);
    late.LoadBuiltInSheetSizes();  // all there is when the start found no database
    _tagSheetInfo twin = MakeCustomSheet(5, 5, 1, "Poster", nullptr).Value();
    EXPECT_FALSE(late.AddCustomSheetSize(twin));
    EXPECT_GE(late.FindCustomByShortName("Poster"), 0);
}

TEST(SheetLengthFields, MillimetresDontGrow) {
    EXPECT_EQ(SheetLengthField(8.5, true).Shown(), 216);
    EXPECT_EQ(SheetLengthField(11, true).Shown(), 280);
    EXPECT_EQ(SheetLengthField(8.5, true).ToInches(216), 8.5);
    EXPECT_DOUBLE_EQ(SheetLengthField(8.5, true).ToInches(217), 217 / 25.4);
    EXPECT_EQ(SheetLengthField(8.5, false).ToInches(9), 9);
    for (int length = 1; length <= 3048; ++length)
        EXPECT_EQ(SheetLengthField(static_cast<float>(length / 25.4), true).Shown(), length);
}

}  // namespace

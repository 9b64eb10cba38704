#include <gmock/gmock.h>

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QTreeWidget>

#include "core/settings.h"
#include "windows/controls/ftp_locations_dialog.h"
#include "windows/controls/sheet_sizes_dialog.h"
#include "windows/controls/tests/dialog_driver.h"

namespace {

using testing::ElementsAre;

class ListDialogs : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_TRUE(m_database.ConnectDatabase());
        for (const char* sql : {"delete from tblFtpLocations", "delete from tblSheetSizes"})
            ASSERT_TRUE(m_database.GetConnection()->Execute(sql));
        ASSERT_TRUE(CSettingsManager().SetSheetOptions("111111"));
    }
    /// Writes fail from now on, reads don't.
    void RefuseWrites(const char* table) {
        for (const char* event : {"insert", "update", "delete"})
            ASSERT_TRUE(m_database.GetConnection()->Execute(std::string("create temp trigger no_") + event +
                                                            " before " + event + " on " + table +
                                                            " begin select raise(abort, 'no'); end"));
    }
    ApplicationDatabase m_database;
    AnsweringOperator m_operator;
};

TEST_F(ListDialogs, FtpLocationsAreEditedByKeyboardAlone) {
    CFtpLocationList list(m_database);
    {
        CFtpLocationsDlg dialog(list);
        BringUp(dialog);
        WhenShown<CNewFtpLocationDlg>([](auto&) {
            for (const char* text : {"Site O'Neill", "ftp.example.com", "plans", "secret", "/in"}) {
                Type(text);
                Press(Qt::Key_Tab);
            }
            Press(Qt::Key_Space);
            Press(Qt::Key_Return);
        });
        Press(Qt::Key_N, Qt::AltModifier);
        auto* rows = dialog.findChild<QTreeWidget*>();
        ASSERT_EQ(rows->topLevelItemCount(), 1);
        // The new row is selected: Enter opens it, and the dialog stays.
        rows->setFocus();
        WhenShown<CNewFtpLocationDlg>([](auto&) {
            Type("Site 2");
            Press(Qt::Key_Return);
        });
        Press(Qt::Key_Return);
        EXPECT_TRUE(dialog.isVisible());
        Press(Qt::Key_C, Qt::AltModifier);
        EXPECT_EQ(dialog.result(), QDialog::Accepted);
    }
    ApplicationDatabase database;
    CFtpLocationList again(database);
    ASSERT_TRUE(again.Load());
    ASSERT_EQ(again.GetLocations().size(), 1u);
    const _tagFTPLocation& stored = *again.GetLocations()[0];
    EXPECT_EQ(stored.LocationName, "Site 2");
    EXPECT_EQ(stored.FtpAddress + stored.FtpUserName + stored.FtpPassword + stored.FtpFolder,
              "ftp.example.complanssecret/in");
    EXPECT_EQ(stored.IsPassive, 1);

    CFtpLocationsDlg dialog(list);
    BringUp(dialog);
    auto* rows = dialog.findChild<QTreeWidget*>();
    rows->setCurrentItem(rows->topLevelItem(0));
    rows->setFocus();
    Press(Qt::Key_Delete);
    EXPECT_EQ(rows->topLevelItemCount(), 0);
    EXPECT_THAT(m_operator.asked, ElementsAre("Do you want to delete FTP location"));
}

TEST_F(ListDialogs, FailedFtpChangesAreToldAndKeepTheFields) {
    CFtpLocationList list(m_database);
    _tagFTPLocation location;
    location.LocationName = "Old";
    ASSERT_TRUE(list.Add(location, false));
    RefuseWrites("tblFtpLocations");
    CFtpLocationsDlg dialog(list);
    BringUp(dialog);
    auto* rows = dialog.findChild<QTreeWidget*>();
    rows->setCurrentItem(rows->topLevelItem(0));
    WhenShown<CNewFtpLocationDlg>([](auto& form) {
        Type("New");
        Press(Qt::Key_Return);
        EXPECT_TRUE(form.isVisible());
        EXPECT_EQ(form.template findChild<QLineEdit*>()->text(), "New");
        Press(Qt::Key_Escape);
    });
    Press(Qt::Key_M, Qt::AltModifier);
    Press(Qt::Key_D, Qt::AltModifier);
    EXPECT_THAT(m_operator.asked, ElementsAre("failed to modify ftp location", "Do you want to delete FTP location",
                                              "failed to delete ftp location"));
    ASSERT_EQ(rows->topLevelItemCount(), 1);
    EXPECT_EQ(rows->topLevelItem(0)->text(0), "Old");
}

TEST_F(ListDialogs, SheetSizesAreEditedByKeyboardAlone) {
    CSheetSizeManager sizes(m_database);
    ASSERT_TRUE(sizes.LoadSheetSizes());
    CSheetSizes dialog(sizes);
    BringUp(dialog);
    auto* custom = dialog.findChild<QListWidget*>();
    for (auto* list : dialog.findChildren<QListWidget*>())
        if (list->accessibleName() == "Custom Sheet Sizes") custom = list;
    const auto enter = [&](const char* width, const char* height, const char* name) {
        Press(Qt::Key_W, Qt::AltModifier);
        for (const char* text : {width, height, name}) {
            Press(Qt::Key_A, Qt::ControlModifier);
            Type(text);
            Press(Qt::Key_Tab);
        }
        Press(Qt::Key_Return);  // saves, though the dialog has an OK button
    };
    enter("30,5", "42", "Poster");
    ASSERT_EQ(custom->count(), 1);
    EXPECT_EQ(custom->item(0)->text(), "Poster    [30.50x42]");

    enter("10", "20", "POSTER");
    enter("121", "20", "Long");
    ASSERT_EQ(m_operator.asked.size(), 2u);
    EXPECT_EQ(m_operator.asked[0], "A custom sheet size with this name already exists.");
    EXPECT_EQ(custom->count(), 1);

    // Editing keeps the category and what wasn't touched.
    custom->setCurrentRow(0);
    custom->setFocus();
    dialog.findChild<QComboBox*>()->setCurrentIndex(0);
    Press(Qt::Key_Return);
    enter("31", "42", "Poster");
    EXPECT_EQ(custom->item(0)->text(), "Poster    [31x42]");
    std::vector<SheetInfoPtr> found;
    sizes.GetCustomSheetSizes(6, found);
    EXPECT_EQ(found.size(), 1u);

    for (auto* box : dialog.findChildren<QCheckBox*>())
        if (box->text().remove('&') == "ISO B")
            QTest::mouseClick(box, Qt::LeftButton, {}, QPoint(8, box->height() / 2));
    custom->setFocus();
    dialog.accept();
    EXPECT_EQ(CSettingsManager().GetSheetOptions(), "111011");

    CSheetSizeManager again(m_database);
    ASSERT_TRUE(again.LoadSheetSizes());
    EXPECT_GE(again.FindCustomByShortName("Poster"), 0);
}

TEST_F(ListDialogs, ASheetSizeThatCannotBeRemovedStays) {
    CSheetSizeManager sizes(m_database);
    ASSERT_TRUE(sizes.LoadSheetSizes());
    auto sheet = MakeCustomSheet(10, 20, 6, "Strip", nullptr).Value();
    ASSERT_TRUE(sizes.AddCustomSheetSize(sheet));
    RefuseWrites("tblSheetSizes");
    CSheetSizes dialog(sizes);
    BringUp(dialog);
    for (auto* list : dialog.findChildren<QListWidget*>()) {
        if (list->accessibleName() != "Custom Sheet Sizes") continue;
        list->setCurrentRow(0);
        list->setFocus();
        Press(Qt::Key_Delete);
        EXPECT_EQ(list->count(), 1);
    }
    EXPECT_EQ(m_operator.asked.size(), 1u);
}

}  // namespace

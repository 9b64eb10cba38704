/*
 * Drives the dialogs and list pages for users and contacts, largely by keyboard, and checks the
 * messages in answers, the lists that CUserData and CContactsData hold in memory, and what the
 * windows still show. The pages are tested inside a property sheet, whose OK button applies them.
 * Each test starts from empty tables, as the counts and indexes rely on that.
 */
#include "windows/workorders/people_windows.h"

#include <gmock/gmock.h>

#include <QDialogButtonBox>
#include <QLineEdit>
#include <QPushButton>

#include "core/application_database.h"
#include "core/settings.h"
#include "jobs/tests/temp_folder.h"
#include "windows/controls/property_sheet.h"
#include "windows/controls/tests/dialog_driver.h"
#include "windows/workorders/contacts_import_page.h"
#include "windows/workorders/people_list.h"
#include "windows/workorders/people_pages.h"

namespace {

using testing::ElementsAre;

class PeopleWindows : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_TRUE(database.ConnectDatabase());
        for (const char* sql : {"delete from tblUsersInfo", "delete from tblContacts"})
            ASSERT_TRUE(database.GetConnection()->Execute(sql));
    }
    _tagContactInfo AddContact(const std::string& name) {
        _tagContactInfo contact;
        contact.Name = name;
        EXPECT_TRUE(contacts.AddContact(contact));
        return contact;
    }

    AnsweringOperator answers;
    ApplicationDatabase database;
    CUserData users{database};
    CContactsData contacts{database};
};

TEST_F(PeopleWindows, AContactIsAddedWithTheKeyboardOnceAllRequiredTextsAreThere) {
    CAddContactDlg dialog(contacts, nullptr);
    BringUp(dialog);
    Press(Qt::Key_Return);
    // A refused form puts the keyboard into the field at fault, here the first, so typing can go
    // on from there.
    EXPECT_EQ(Keyboard(), dialog.findChildren<QLineEdit*>()[0]);
    // Twelve texts for twelve fields in tab order. The empty ones at 4, 7 and 9 are optional; the
    // last, the postal code, is not and brings the second message.
    for (const char* text :
         {"Shop", "Anna", "O'Brien", "", "a@shop.example", "555", "", "1 Main St", "", "Bonn", "NW", ""}) {
        Type(text);
        Press(Qt::Key_Tab);
    }
    Press(Qt::Key_Return);
    EXPECT_THAT(answers.asked, ElementsAre("Invalid Company name", "Invalid Postalcode"));
    ASSERT_TRUE(dialog.isVisible());
    // Goes into the postal code without a Tab, as the refusal has moved the keyboard there.
    Type("50667");
    Press(Qt::Key_Return);
    EXPECT_EQ(dialog.result(), QDialog::Accepted);
    ASSERT_EQ(contacts.GetContacts().size(), 1u);
    const _tagContactInfo& stored = *contacts.GetContacts()[0];
    // Empty notes are stored as one blank, hence the blank at the end.
    EXPECT_EQ(stored.LastName + stored.City + stored.Zip + stored.Notes, "O'BrienBonn50667 ");
    EXPECT_EQ(dialog.Contact().ContactID, stored.ContactID);
}

TEST_F(PeopleWindows, AFailedEditKeepsTheListAndWhatWasTyped) {
    _tagUserInfo user;
    // These are filled so that the form passes its own checks and the edit reaches the database.
    for (auto field : {&_tagUserInfo::CompanyName, &_tagUserInfo::UserName, &_tagUserInfo::LastName,
                       &_tagUserInfo::Email, &_tagUserInfo::Phone, &_tagUserInfo::Address1, &_tagUserInfo::City,
                       &_tagUserInfo::State, &_tagUserInfo::PinCode, &_tagUserInfo::UserPassword})
        user.*field = "old";
    ASSERT_TRUE(users.AddUser(user));
    CAddUserDlg dialog(users, users.GetUsers()[0].get());
    BringUp(dialog);
    dialog.findChildren<QLineEdit*>()[0]->setText("new");
    // The row vanishes while the user is still in memory, so the update finds nothing to change.
    ASSERT_TRUE(database.GetConnection()->Execute("delete from tblUsersInfo"));  // by another station
    dialog.accept();
    EXPECT_THAT(answers.asked, ElementsAre("Failed to modify user"));
    EXPECT_TRUE(dialog.isVisible());
    EXPECT_EQ(users.GetUsers()[0]->CompanyName, "old");
    EXPECT_EQ(dialog.User().UserPassword, "old");
}

TEST_F(PeopleWindows, ListsDeleteWhoIsSelectedAlsoAfterSorting) {
    for (const char* name : {"Berta", "Anna 1", "Anna 2", "Carl"}) AddContact(name);
    CDVTPropertySheet sheet(CDVTPropertySheet::Kind::Tabs);
    auto* page = new CContactsListDlg(contacts);
    sheet.AddPage(page);
    BringUp(sheet);
    auto* list = page->findChild<PeopleList*>();
    list->setFocus();
    Press(Qt::Key_Delete);
    EXPECT_THAT(answers.asked, ElementsAre("Please select item"));
    list->SortItems(0, true);
    // Typing selects by the start of the name, ignoring case; the whole name is needed because
    // Anna 1 begins alike.
    Type("anna 2");
    Press(Qt::Key_Delete);
    EXPECT_EQ(list->GetItemCount(), 3);
    ASSERT_EQ(contacts.GetContacts().size(), 3u);
    // Three contacts remain, and Carl, who was added last, moves from index 3 to 2.
    EXPECT_EQ(contacts.GetContacts()[2]->Name, "Carl");
}

TEST_F(PeopleWindows, OnlyTickedRowsOfShownPagesAreSelected) {
    for (const char* name : {"Anna", "Berta"}) AddContact(name);
    CDVTPropertySheet sheet(CDVTPropertySheet::Kind::Tabs);
    auto* page = new CContactsSelectionDlg(contacts, sheet);
    auto* hidden = new CSelectUsersPage(users, sheet);
    sheet.AddPage(page);
    sheet.AddPage(hidden);
    BringUp(sheet);
    auto* list = page->findChild<PeopleList*>();
    list->setFocus();
    Press(Qt::Key_End);
    Press(Qt::Key_Space);
    // Ticks become a selection once OK applies the page, not before.
    EXPECT_TRUE(page->Selection().empty());
    sheet.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok)->click();
    // End went to the last row, so Berta at index 1 is the one ticked; the selection points to the
    // stored contact itself.
    EXPECT_THAT(page->Selection(), ElementsAre(contacts.GetContacts()[1].get()));
    EXPECT_FALSE(hidden->WasShown());
}

TEST_F(PeopleWindows, TheContactsFileIsRememberedAndReadAgain) {
    const TempFolder folder;
    const CSettingsManager settings;
    const auto open = [&](const std::string& last, auto use) {
        settings.SetAdvancedContactsLastPath(last);
        CDVTPropertySheet sheet(CDVTPropertySheet::Kind::Tabs);
        auto* page = new CAdvancedContactsPage(sheet);
        sheet.AddPage(page);
        BringUp(sheet);
        use(*page, *page->findChild<PeopleList*>());
    };
    // The stored text is the path and three numbers parted by |. The file name has a | too, so the
    // path can't be taken to end at the first one.
    const std::string last = folder.Put("a|b.csv", "Anna,Shop\nBerta,Mill\n") + "|0|0|0";
    open(last, [&](CAdvancedContactsPage& page, PeopleList& list) {
        // Reading may go on after the page is shown, so the rows are awaited.
        ASSERT_TRUE(QTest::qWaitFor([&] { return list.GetItemCount() == 2; }));
        list.SetItemStates(1, kRowChecked);
        ASSERT_TRUE(page.ApplyPage());
        ASSERT_EQ(page.Selection().size(), 1u);
        EXPECT_EQ(page.Selection()[0]->Company, "Mill");
    });
    EXPECT_EQ(settings.GetAdvancedContactsLastPath(), last);
    open(folder.In("gone.csv") + "|1|0|0", [&](CAdvancedContactsPage&, PeopleList&) {
        EXPECT_TRUE(QTest::qWaitFor([&] { return !answers.asked.empty(); }));
    });
    // With nothing remembered, loading without a file gives Invalid File; then a path without a
    // chosen format gives the request for a format.
    open("", [&](CAdvancedContactsPage& page, PeopleList&) {
        const auto buttons = page.findChildren<QPushButton*>();
        const auto load =
            std::ranges::find_if(buttons, [](auto* button) { return button->text().contains("Contacts"); });
        (*load)->click();
        page.findChild<QLineEdit*>()->setText("/x.csv");
        (*load)->click();
    });
    EXPECT_THAT(answers.asked,
                ElementsAre("Failed to access contacts file", "Invalid File", "Please select the format"));
}

}  // namespace

/*
 * Tests the lists of users and contacts against a real database. CUserData and CContactsData each
 * keep a list in memory beside their table, and the tests change one side and look at the other,
 * partly through plain SQL and partly through a second object that stands for another station.
 * What has to hold is that the list changes only when the table did, and that a change of one
 * station doesn't undo that of another.
 */
#include "workorders/people.h"

#include <gtest/gtest.h>

#include "core/application_database.h"
#include "platform/secrets.h"

namespace {

class People : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_TRUE(database.ConnectDatabase());
        Run("delete from tblUsersInfo");
        Run("delete from tblContacts");
    }
    void Run(const char* sql) { ASSERT_TRUE(database.GetConnection()->Execute(sql)) << sql; }
    std::string Read(const char* sql) { return database.GetConnection()->Query(sql).Value().Field(0).ToText(); }

    // Declared first, because both lists are constructed with it and have to be gone before it is.
    ApplicationDatabase database;
    CUserData users{database};
    CContactsData contacts{database};
};

TEST_F(People, UsersAreStoredAsTypedAndTheirPasswordsSealed) {
    _tagUserInfo typed;
    // Quotes, SQL and a format sign would break a statement put together from text, so they show
    // that the values arrive as typed.
    typed.UserName = "O'Brien";
    typed.LastName = "'); drop table tblUsersInfo; --";
    typed.UserPassword = "p'%s\"w";
    typed.City = "上海";
    _tagUserInfo twin = typed;
    ASSERT_TRUE(users.AddUser(typed));
    ASSERT_TRUE(users.AddUser(twin));
    EXPECT_NE(typed.UserId, twin.UserId);  // the same texts, and yet two people
    twin.City = "Köln";
    // The list has its own copy of the record, so a change of twin shows only after ModifyUser.
    EXPECT_EQ(users.GetUsers()[1]->City, "上海");
    ASSERT_TRUE(users.ModifyUser(twin));
    EXPECT_EQ(users.GetUsers()[1]->City, "Köln");
    // The sealed form is for the table only. Read back, the password is plain text again.
    EXPECT_TRUE(IsSealed(Read("select UserPassword from tblUsersInfo")));

    CUserData again(database);
    ASSERT_TRUE(again.LoadUsers());
    ASSERT_EQ(again.GetUsers().size(), 2u);
    const _tagUserInfo& stored = *again.GetUsers()[0];
    EXPECT_EQ(stored.UserId, typed.UserId);
    EXPECT_EQ(stored.UserName, typed.UserName);
    EXPECT_EQ(stored.LastName, typed.LastName);
    EXPECT_EQ(stored.UserPassword, typed.UserPassword);
    EXPECT_EQ(stored.City, "上海");
    EXPECT_EQ(stored.SystemUserId + stored.Permissions + stored.Change_Flag, "110001");
}

TEST_F(People, TwoStationsKeepEachOthersChanges) {
    _tagUserInfo user;
    user.UserName = "Anna";
    user.UserPassword = "secret";
    ASSERT_TRUE(users.AddUser(user));
    CUserData elsewhere(database);
    ASSERT_TRUE(elsewhere.LoadUsers());
    // The state this station saw before its change. ModifyUser writes the fields that differ from
    // it and leaves the others as the table has them.
    const _tagUserInfo before = *elsewhere.GetUsers()[0];

    user.Email = "anna@new.example";
    ASSERT_TRUE(users.ModifyUser(user, users.GetUsers()[0].get()));
    _tagUserInfo moved = before;
    moved.City = "Ulm";
    // Here moved still has the old Email, but so has before, so only City counts as changed. The
    // row ends with "Ulm" and the new address, and the list of this station takes over both.
    ASSERT_TRUE(elsewhere.ModifyUser(moved, &before));
    const _tagUserInfo& stored = *elsewhere.GetUsers()[0];
    EXPECT_EQ(stored.Email, "anna@new.example");
    EXPECT_EQ(stored.City + stored.UserPassword, "Ulmsecret");
    EXPECT_EQ(Read("select Email from tblUsersInfo"), "anna@new.example");

    const _tagUserInfo* shown = users.GetUsers()[0].get();
    ASSERT_TRUE(users.LoadUsers());  // under a window that shows them
    // Loading again fills the existing records instead of making new ones, so a pointer held by a
    // window stays valid.
    EXPECT_EQ(users.GetUsers()[0].get(), shown);
    EXPECT_EQ(shown->City, "Ulm");
}

TEST_F(People, BlanksAroundATextAreNobodyElsesChange) {
    _tagContactInfo contact;
    contact.Notes = contact.City = " ";
    ASSERT_TRUE(contacts.AddContact(contact));
    const _tagContactInfo before = contact;
    // Notes is changed here and City by someone else, and both were a blank before. If the blank
    // were compared with a trimmed text from the table, one of the two changes would be lost.
    contact.Notes = "Call first";
    Run("update tblContacts set City='Ulm'");
    ASSERT_TRUE(contacts.ModifyContact(contact, &before));
    EXPECT_EQ(contacts.GetContacts()[0]->Notes + contacts.GetContacts()[0]->City, "Call firstUlm");
}

TEST_F(People, TheListFollowsOnlyWhatTheTableTook) {
    _tagContactInfo contact;
    contact.Name = "Anna";
    ASSERT_TRUE(contacts.AddContact(contact));
    contact.Name = "Berta";
    const std::string id = contact.ContactID;
    // An id has to be a number of an existing row. The second one would match every row if it were
    // pasted into the condition.
    for (const std::string& wrong : {std::string(), id + " or 1=1", std::string("0")}) {
        SCOPED_TRACE(wrong);
        contact.ContactID = wrong;
        EXPECT_FALSE(contacts.ModifyContact(contact));
        EXPECT_FALSE(contacts.DeleteContact(wrong));
    }
    EXPECT_EQ(Read("select Name from tblContacts"), "Anna");

    // Lets the table itself refuse the update, to show that the list isn't changed ahead of it.
    Run("create trigger locked before update on tblContacts begin select raise(abort, 'locked'); end");
    contact.ContactID = id;
    EXPECT_FALSE(contacts.ModifyContact(contact));
    Run("drop trigger locked");
    EXPECT_EQ(contacts.GetContacts()[0]->Name, "Anna");

    // The id is passed out of the very record that is removed by the call.
    ASSERT_TRUE(contacts.DeleteContact(contacts.GetContacts()[0]->ContactID));
    EXPECT_TRUE(contacts.GetContacts().empty());
    EXPECT_EQ(Read("select count(*) from tblContacts"), "0");
}

TEST_F(People, RowsOfOtherProgramsAreReadAndAnEmptyTableKeepsTheList) {
    // Another program may leave blanks around a name, a number in Zip and null in Notes. They are
    // read as "Anna", "2139" and an empty text.
    Run("insert into tblContacts (Name, Zip, Notes) values (' Anna ', 2139, null)");
    ASSERT_TRUE(contacts.LoadContacts());
    EXPECT_EQ(contacts.GetContacts()[0]->Name, "Anna");
    EXPECT_EQ(contacts.GetContacts()[0]->Zip, "2139");
    EXPECT_EQ(contacts.GetContacts()[0]->Notes, "");
    Run("delete from tblContacts");
    // An empty table counts as a failed load, and the contact already shown stays in the list.
    EXPECT_FALSE(contacts.LoadContacts());
    EXPECT_EQ(contacts.GetContacts().size(), 1u);
}

}  // namespace

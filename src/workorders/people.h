#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/result.h"

class ApplicationDatabase;

/// Who orders work. All fields are texts; the id is empty until the database gave it one.
struct _tagUserInfo {
    std::string UserId, SystemUserId;
    std::string UserName;  // first name
    std::string LoginId, UserPassword, Permissions, Change_Flag;
    std::string Branch, Address1, Address2, City, State, Country, PinCode;
    std::string LastName, Title, Email, Phone, Fax, AccountNum, CompanyName;
};

/// Somebody outside to whom work orders are distributed.
struct _tagContactInfo {
    std::string ContactID;
    std::string Name;  // first name
    std::string Company, Address1, Address2, City, State, Zip, Phone, Email, Fax;
    std::string LocationName, LastName, Title, Country, Notes;
};

/// The users of the database with a copy of them in memory, which follows only what the database took. UI thread.
class CUserData {
public:
    explicit CUserData(ApplicationDatabase& database) : m_database(database) {}
    virtual ~CUserData() = default;

    /// False, with the list as it was, when the table can't be read or is empty.
    bool LoadUsers();
    /// Asks the database, not the list.
    Result<bool> HasUser(const std::string& name);
    /// Gives the record its id.
    bool AddUser(_tagUserInfo& user);
    /// Writes what differs from before, as it was read; what a colleague changed meanwhile stays. See
    /// core/shared_rows.h.
    bool ModifyUser(const _tagUserInfo& user, const _tagUserInfo* before = nullptr);
    bool DeleteUser(const std::string& id);
    void Clear() { m_users.clear(); }
    /// Valid until the list changes.
    const std::vector<std::unique_ptr<_tagUserInfo>>& GetUsers() const { return m_users; }

private:
    ApplicationDatabase& m_database;
    std::vector<std::unique_ptr<_tagUserInfo>> m_users, m_gone;  // deleted elsewhere; a window may still show them
};

/// The contacts, kept in the same way.
class CContactsData {
public:
    explicit CContactsData(ApplicationDatabase& database) : m_database(database) {}
    virtual ~CContactsData() = default;

    bool LoadContacts();
    bool AddContact(_tagContactInfo& contact);
    bool ModifyContact(const _tagContactInfo& contact, const _tagContactInfo* before = nullptr);
    bool DeleteContact(const std::string& id);
    void Clear() { m_contacts.clear(); }
    const std::vector<std::unique_ptr<_tagContactInfo>>& GetContacts() const { return m_contacts; }

private:
    ApplicationDatabase& m_database;
    std::vector<std::unique_ptr<_tagContactInfo>> m_contacts, m_gone;
};

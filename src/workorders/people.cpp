#include "workorders/people.h"

#include <algorithm>
#include <span>

#include "core/application_database.h"
#include "core/operator.h"
#include "platform/log_file.h"
#include "platform/secrets.h"
#include "platform/text.h"
#include "tableconnect/table_connector.h"

namespace {

template <class Person>
struct Column {
    const char* name;
    std::string Person::* field;
    const char* whenAdded = nullptr;  // what every new row gets; such a column is never changed later
};

template <class Person>
struct Table {
    const char *name, *plural;
    std::string Person::* id;
    std::span<const Column<Person>> columns;  // the first is the id
};

using User = _tagUserInfo;
constexpr Column<User> kUserColumns[] = {
    {"UserId", &User::UserId},
    {"SystemUserId", &User::SystemUserId, "1"},
    {"UserName", &User::UserName},
    {"LoginId", &User::LoginId},
    {"UserPassword", &User::UserPassword},
    {"Permissions", &User::Permissions, "'1000'"},
    {"Change_Flag", &User::Change_Flag, "1"},
    {"Branch", &User::Branch},
    {"Address1", &User::Address1},
    {"Address2", &User::Address2},
    {"City", &User::City},
    {"State", &User::State},
    {"Country", &User::Country},
    {"PinCode", &User::PinCode},
    {"LastName", &User::LastName},
    {"Title", &User::Title},
    {"Email", &User::Email},
    {"Phone", &User::Phone},
    {"Fax", &User::Fax},
    {"AccountNum", &User::AccountNum},
    {"CompanyName", &User::CompanyName},
};
constexpr Table<User> kUsers{"tblUsersInfo", "users", &User::UserId, kUserColumns};

using Contact = _tagContactInfo;
constexpr Column<Contact> kContactColumns[] = {
    {"ContactID", &Contact::ContactID},
    {"Name", &Contact::Name},
    {"Company", &Contact::Company},
    {"Address1", &Contact::Address1},
    {"Address2", &Contact::Address2},
    {"City", &Contact::City},
    {"State", &Contact::State},
    {"Zip", &Contact::Zip},
    {"Phone", &Contact::Phone},
    {"Email", &Contact::Email},
    {"Fax", &Contact::Fax},
    {"LocationName", &Contact::LocationName},
    {"LastName", &Contact::LastName},
    {"Title", &Contact::Title},
    {"Country", &Contact::Country},
    {"Notes", &Contact::Notes},
};
constexpr Table<Contact> kContacts{"tblContacts", "contacts", &Contact::ContactID, kContactColumns};

template <class Person>
using People = std::vector<std::unique_ptr<Person>>;

/// The password is clear in memory and sealed in the table. One that can't be opened here stays as it is.
Status Seal(User& user) {
    if (IsSealed(user.UserPassword)) return {};
    auto sealed = SealSecret(user.UserPassword);
    if (!sealed) return sealed.Failure();
    user.UserPassword = std::move(sealed.Value());
    return {};
}
void Open(User& user) {
    if (auto clear = OpenSecret(user.UserPassword)) user.UserPassword = std::move(clear.Value());
}
Status Seal(Contact&) { return {}; }
void Open(Contact&) {}

template <class Person>
bool Load(ApplicationDatabase& database, const Table<Person>& table, People<Person>& people) {
    ConnectionPtr connection = database.GetConnection();
    if (!connection) return false;
    std::string error;
    Recordset rows;
    if (!CLocalDB().GetRecordset(connection, std::string("select * from ") + table.name, rows, error)) {
        TimedMessageBox(kBoxOk | kBoxError, std::string("unexpected error when loading ") + table.plural, "Dravik",
                        10000);
        return false;
    }
    if (rows.IsEOF()) return false;
    std::vector<int> places;
    for (const auto& column : table.columns) places.push_back(rows.FindField(column.name));
    people.clear();
    people.reserve(static_cast<size_t>(rows.RecordCount()));
    for (; !rows.IsEOF(); rows.MoveNext()) {
        auto person = std::make_unique<Person>();
        for (size_t i = 0; i < places.size(); ++i)
            (*person).*table.columns[i].field = TrimBlanks(rows.Field(places[i]).ToText());
        Open(*person);
        people.push_back(std::move(person));
    }
    return true;
}

std::string Quoted(const std::string& text) { return std::string(1, '\'').append(EscapeSql(text)).append(1, '\''); }

/// No statement gets into the log: it may hold a password.
template <class Person>
bool Failed(const char* what, const Table<Person>& table, const std::string& error) {
    TraceLog("Failed to %s %s Error(%s)", what, table.plural, error.c_str());
    return false;
}

template <class Person>
bool Add(ApplicationDatabase& database, const Table<Person>& table, People<Person>& people, Person& person) {
    Person stored = person;
    if (const Status sealed = Seal(stored); !sealed) return Failed("Add", table, sealed.Failure().text);
    std::string names, values;
    for (const auto& column : table.columns.subspan(1)) {
        const char* const comma = names.empty() ? "" : ",";
        names.append(comma).append(column.name);
        values.append(comma).append(column.whenAdded ? column.whenAdded : Quoted(stored.*column.field));
    }
    ConnectionPtr connection = database.GetConnection();
    if (!connection) return false;
    const auto hold = connection->Hold();  // the id belongs to the row of this call
    std::string error;
    const std::string sql = Format("insert into %s (%s) VALUES( ", table.name, names.c_str()) + values + ")";
    if (!CLocalDB().RawExecute(connection, sql, error))
        return Failed("Add", table, error);
    person.*table.id = std::to_string(connection->LastInsertId());
    people.push_back(std::make_unique<Person>(person));
    return true;
}

template <class Person>
auto Find(const Table<Person>& table, People<Person>& people, const std::string& id) {
    return std::ranges::find_if(people, [&](const auto& person) { return (*person).*table.id == id; });
}

template <class Person>
bool Modify(ApplicationDatabase& database, const Table<Person>& table, People<Person>& people, const Person& person) {
    const std::string& id = person.*table.id;
    if (!IsNumeric(id)) return false;
    Person stored = person;
    if (const Status sealed = Seal(stored); !sealed) return Failed("Modify", table, sealed.Failure().text);
    std::string values;
    for (const auto& column : table.columns.subspan(1))
        if (!column.whenAdded)
            values.append(values.empty() ? "" : ",")
                .append(column.name)
                .append("=")
                .append(Quoted(stored.*column.field));
    const std::string sql =
        Format("update %s set ", table.name) + values + Format(" where %s=%s", table.columns[0].name, id.c_str());
    std::string error;
    if (!UpdateStoredRow(database.GetConnection(), sql, error))
        return Failed("Modify", table, error);
    const auto found = Find(table, people, id);
    if (found == people.end()) return false;
    for (const auto& column : table.columns)
        if (!column.whenAdded) (**found).*column.field = person.*column.field;
    return true;
}

template <class Person>
bool Delete(ApplicationDatabase& database, const Table<Person>& table, People<Person>& people, const std::string& id) {
    if (!IsNumeric(id)) return false;
    ConnectionPtr connection = database.GetConnection();
    const std::string sql = Format("delete from %s where %s=%s", table.name, table.columns[0].name, id.c_str());
    std::string error;
    if (!connection || !CLocalDB().RawExecute(connection, sql, error)) return false;
    const auto found = Find(table, people, id);
    if (found == people.end()) return false;
    people.erase(found);
    return true;
}

}  // namespace

Result<bool> CUserData::HasUser(const std::string& name) {
    ConnectionPtr connection = m_database.GetConnection();
    std::string error;
    Recordset rows;
    if (!CLocalDB().GetRecordset(connection, "select count(*) from tblUsersInfo where UserName=" + Quoted(name), rows,
                                 error))
        return Error{"The users can't be read: " + error};
    return rows.Field(0).ToInt() > 0;
}

bool CUserData::LoadUsers() { return Load(m_database, kUsers, m_users); }
bool CUserData::AddUser(_tagUserInfo& user) { return Add(m_database, kUsers, m_users, user); }
bool CUserData::ModifyUser(const _tagUserInfo& user) { return Modify(m_database, kUsers, m_users, user); }
bool CUserData::DeleteUser(const std::string& id) { return Delete(m_database, kUsers, m_users, id); }

bool CContactsData::LoadContacts() { return Load(m_database, kContacts, m_contacts); }
bool CContactsData::AddContact(_tagContactInfo& contact) { return Add(m_database, kContacts, m_contacts, contact); }
bool CContactsData::ModifyContact(const _tagContactInfo& contact) {
    return Modify(m_database, kContacts, m_contacts, contact);
}
bool CContactsData::DeleteContact(const std::string& id) { return Delete(m_database, kContacts, m_contacts, id); }

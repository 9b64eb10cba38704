#include "workorders/people.h"

#include <algorithm>
#include <map>
#include <span>

#include "core/application_database.h"
#include "core/operator.h"
#include "core/shared_rows.h"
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
    ColumnValue::Kind kind = ColumnValue::Text;
};

template <class Person>
struct Table {
    const char *name, *plural;
    std::string Person::*firstName;
    std::span<const Column<Person>> columns;  // the first is the id
    std::string Person::*Id() const { return columns[0].field; }
};
template <class Person>
constexpr Table<Person> kTable{};

using User = _tagUserInfo;
constexpr Column<User> kUserColumns[] = {
    {"UserId", &User::UserId},
    {"SystemUserId", &User::SystemUserId, "1", ColumnValue::Number},
    {"UserName", &User::UserName},
    {"LoginId", &User::LoginId},
    {"UserPassword", &User::UserPassword, nullptr, ColumnValue::Secret},
    {"Permissions", &User::Permissions, "1000"},
    {"Change_Flag", &User::Change_Flag, "1", ColumnValue::Number},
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
template <>
constexpr Table<User> kTable<User>{"tblUsersInfo", "users", &User::UserName, kUserColumns};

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
template <>
constexpr Table<Contact> kTable<Contact>{"tblContacts", "contacts", &Contact::Name, kContactColumns};

template <class Person>
using People = std::vector<std::unique_ptr<Person>>;

/// The places of the table's columns in the recordset.
template <class Person>
std::vector<int> PlacesIn(const Recordset& rows) {
    std::vector<int> places;
    for (const auto& column : kTable<Person>.columns) places.push_back(rows.FindField(column.name));
    return places;
}

template <class Person>
Person ReadPerson(const Recordset& rows, const std::vector<int>& places) {
    Person person;
    for (size_t i = 0; i < places.size(); ++i) {
        const auto& column = kTable<Person>.columns[i];
        std::string text = TrimBlanks(rows.Field(places[i]).ToText());
        // The password is clear in memory. One that can't be opened here stays as it is.
        if (column.kind == ColumnValue::Secret)
            if (auto clear = OpenSecret(text)) text = std::move(clear.Value());
        person.*column.field = std::move(text);
    }
    return person;
}

/// What is stored of somebody. Only a new one keeps blanks around the texts: reading has taken them from all others.
template <class Person>
RowValues ValuesOf(const Person& person, bool isNew) {
    RowValues values;
    for (const auto& column : kTable<Person>.columns.subspan(1)) {
        if (!isNew && column.whenAdded) continue;
        std::string text = column.whenAdded ? column.whenAdded : person.*column.field;
        if (!isNew && column.kind == ColumnValue::Text) text = TrimBlanks(text);
        values.push_back({column.name, std::move(text), column.kind});
    }
    return values;
}

template <class Person>
bool Load(ApplicationDatabase& database, People<Person>& people, People<Person>& gone) {
    ConnectionPtr connection = database.GetConnection();
    if (!connection) return false;
    std::string error;
    Recordset rows;
    if (!CLocalDB().GetRecordset(connection, Format("select * from %s", kTable<Person>.name), rows, error)) {
        TimedMessageBox(kBoxOk | kBoxError, Format("unexpected error when loading %s", kTable<Person>.plural), "Dravik",
                        10000);
        return false;
    }
    if (rows.IsEOF()) return false;
    const std::vector<int> places = PlacesIn<Person>(rows);
    // Who is still there stays the same record: a window may show the list.
    std::map<std::string, std::unique_ptr<Person>> known;
    for (auto& person : people) known[(*person).*kTable<Person>.Id()] = std::move(person);
    people.clear();
    people.reserve(static_cast<size_t>(rows.RecordCount()));
    for (; !rows.IsEOF(); rows.MoveNext()) {
        Person read = ReadPerson<Person>(rows, places);
        auto& person = known[read.*kTable<Person>.Id()];
        if (!person) person = std::make_unique<Person>();
        *person = std::move(read);
        people.push_back(std::move(person));
    }
    for (auto& [id, person] : known)
        if (person) gone.push_back(std::move(person));
    return true;
}

/// No statement gets into the log: it may hold a password.
template <class Person>
bool Failed(const char* what, const std::string& error) {
    TraceLog("Failed to %s %s Error(%s)", what, kTable<Person>.plural, error.c_str());
    return false;
}

template <class Person>
bool Add(ApplicationDatabase& database, People<Person>& people, Person& person) {
    const Result<int> added = InsertSharedRow(database, kTable<Person>.name, ValuesOf(person, true));
    if (!added) return Failed<Person>("Add", added.Failure().text);
    person.*kTable<Person>.Id() = std::to_string(added.Value());
    people.push_back(std::make_unique<Person>(person));
    return true;
}

template <class Person>
auto Find(People<Person>& people, const std::string& id) {
    return std::ranges::find_if(people, [&](const auto& person) { return (*person).*kTable<Person>.Id() == id; });
}

template <class Person>
std::string WhereId(const std::string& id) {
    return Format(" where %s=%s", kTable<Person>.columns[0].name, id.c_str());
}

template <class Person>
bool Modify(ApplicationDatabase& database, People<Person>& people, const Person& person, const Person* before) {
    constexpr const Table<Person>& table = kTable<Person>;
    const std::string id = person.*table.Id();
    if (!IsNumeric(id)) return false;
    const SharedRow row{
        table.name, table.columns[0].name, ToInt(id), TrimBlanks(person.*table.firstName + " " + person.LastName),
        [](const Recordset& rows) { return ValuesOf(ReadPerson<Person>(rows, PlacesIn<Person>(rows)), false); }};
    const RowValues old = before ? ValuesOf(*before, false) : RowValues();
    const Status updated = UpdateSharedRow(database, row, before ? &old : nullptr, ValuesOf(person, false));
    if (!updated) return Failed<Person>("Modify", updated.Failure().text);
    // Other columns may hold what a colleague has changed.
    ConnectionPtr connection = database.GetConnection();
    std::string error;
    Recordset rows;
    const auto found = Find(people, id);
    if (found == people.end() ||
        !CLocalDB().GetRecordset(connection, Format("select * from %s", table.name) + WhereId<Person>(id), rows,
                                 error) ||
        rows.IsEOF())
        return false;
    **found = ReadPerson<Person>(rows, PlacesIn<Person>(rows));
    return true;
}

template <class Person>
bool Delete(ApplicationDatabase& database, People<Person>& people, const std::string& id) {
    if (!IsNumeric(id)) return false;
    ConnectionPtr connection = database.GetConnection();
    std::string error;
    if (!connection ||
        !CLocalDB().RawExecute(connection, Format("delete from %s", kTable<Person>.name) + WhereId<Person>(id), error))
        return false;
    const auto found = Find(people, id);
    if (found == people.end()) return false;
    people.erase(found);
    return true;
}

}  // namespace

Result<bool> CUserData::HasUser(const std::string& name) {
    ConnectionPtr connection = m_database.GetConnection();
    std::string error;
    Recordset rows;
    if (!CLocalDB().GetRecordset(
            connection, "select count(*) from tblUsersInfo where UserName='" + EscapeSql(name) + "'", rows, error))
        return Error{"The users can't be read: " + error};
    return rows.Field(0).ToInt() > 0;
}

bool CUserData::LoadUsers() { return Load(m_database, m_users, m_gone); }
bool CUserData::AddUser(_tagUserInfo& user) { return Add(m_database, m_users, user); }
bool CUserData::ModifyUser(const _tagUserInfo& user, const _tagUserInfo* before) {
    return Modify(m_database, m_users, user, before);
}
bool CUserData::DeleteUser(const std::string& id) { return Delete(m_database, m_users, id); }

bool CContactsData::LoadContacts() { return Load(m_database, m_contacts, m_gone); }
bool CContactsData::AddContact(_tagContactInfo& contact) { return Add(m_database, m_contacts, contact); }
bool CContactsData::ModifyContact(const _tagContactInfo& contact, const _tagContactInfo* before) {
    return Modify(m_database, m_contacts, contact, before);
}
bool CContactsData::DeleteContact(const std::string& id) { return Delete(m_database, m_contacts, id); }

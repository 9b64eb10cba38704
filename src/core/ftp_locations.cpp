#include "core/ftp_locations.h"

#include <algorithm>

#include "core/shared_rows.h"
#include "platform/log_file.h"
#include "platform/secrets.h"
#include "platform/text.h"
#include "tableconnect/table_connector.h"

namespace {

constexpr char kTable[] = "tblFtpLocations";

_tagFTPLocation ReadLocation(const Recordset& rows) {
    _tagFTPLocation location;
    location.LocationID = rows.Field("LocationID").ToInt();
    location.LocationName = rows.Field("LocationName").ToText();
    location.FtpAddress = TrimBlanks(rows.Field("FtpAddress").ToText());
    location.FtpUserName = rows.Field("FtpUserName").ToText();
    location.FtpFolder = rows.Field("FtpFolder").ToText();
    location.IsPassive = rows.Field("IsPassive").ToBool();
    if (auto password = OpenSecret(rows.Field("FtpPassword").ToText())) {
        location.FtpPassword = password.Value();
    } else {
        TraceLog("ftp location %s: the password has to be entered again: %s", location.LocationName.c_str(),
                 password.Failure().text.c_str());
    }
    return location;
}

RowValues ValuesOf(const _tagFTPLocation& location) {
    return {{"LocationName", location.LocationName},
            {"FtpAddress", location.FtpAddress},
            {"FtpUserName", location.FtpUserName},
            {"FtpPassword", location.FtpPassword, ColumnValue::Secret},
            {"FtpFolder", location.FtpFolder},
            {"IsPassive", std::to_string(location.IsPassive ? 1 : 0), ColumnValue::Number}};
}

}  // namespace

bool CFtpLocationList::Load() {
    m_database.GetConnection();
    const std::lock_guard lock(m_markMutex);
    m_database.HasNews(m_mark);
    const bool read = Read();
    if (!read) Clear();
    return read;
}

bool CFtpLocationList::Read() const {
    ConnectionPtr connection = m_database.GetConnection();
    std::string error;
    Recordset rows;
    if (!CLocalDB().GetRecordset(connection, " select * from tblFtpLocations", rows, error)) return false;
    std::vector<FtpLocationPtr> locations;
    for (; !rows.IsEOF(); rows.MoveNext())
        locations.push_back(std::make_shared<const _tagFTPLocation>(ReadLocation(rows)));
    const std::lock_guard lock(m_mutex);
    m_locations = std::move(locations);
    return true;
}

void CFtpLocationList::Refresh() const {
    const std::unique_lock lock(m_markMutex, std::try_to_lock);  // who reads it just now may wait for a server
    if (lock && m_mark != 0 && m_database.HasNews(m_mark) && !Read()) m_mark = -1;  // next time again
}

bool CFtpLocationList::FindIdByName(const std::string& name, int& id) {
    ConnectionPtr connection = m_database.GetConnection();
    std::string error;
    Recordset rows;
    const std::string sql = "select * from tblFtpLocations where locationname = '" + EscapeSql(name) + "'";
    if (!CLocalDB().GetRecordset(connection, sql, rows, error) || rows.IsEOF()) return false;
    id = rows.Field("LocationID").ToInt();
    return true;
}

FtpLocationPtr CFtpLocationList::FindById(int id) const {
    Refresh();
    const std::lock_guard lock(m_mutex);
    const auto found =
        std::ranges::find_if(m_locations, [id](const auto& location) { return location->LocationID == id; });
    return found == m_locations.end() ? nullptr : *found;
}

bool CFtpLocationList::Add(const _tagFTPLocation& location, bool keepList) {
    if (const auto added = InsertSharedRow(m_database, kTable, ValuesOf(location)); !added) {
        TraceLog("failed to add ftp location: %s", added.Failure().text.c_str());
        return false;
    }
    return keepList || Load();
}

bool CFtpLocationList::Update(const _tagFTPLocation& location, bool keepList, const _tagFTPLocation* before) {
    const SharedRow row{kTable, "LocationID", location.LocationID, location.LocationName,
                        [](const Recordset& rows) { return ValuesOf(ReadLocation(rows)); }};
    const RowValues old = before ? ValuesOf(*before) : RowValues();
    if (const Status stored = UpdateSharedRow(m_database, row, before ? &old : nullptr, ValuesOf(location)); !stored) {
        TraceLog("failed to change ftp location: %s", stored.Failure().text.c_str());
        return false;
    }
    if (keepList) return true;
    // Other columns may hold what a colleague has changed.
    ConnectionPtr connection = m_database.GetConnection();
    std::string error;
    Recordset rows;
    const std::string sql = Format("select * from tblFtpLocations where LocationID=%d", location.LocationID);
    if (!CLocalDB().GetRecordset(connection, sql, rows, error) || rows.IsEOF()) return false;
    RemoveById(location.LocationID);
    const std::lock_guard lock(m_mutex);
    m_locations.push_back(std::make_shared<const _tagFTPLocation>(ReadLocation(rows)));
    return true;
}

bool CFtpLocationList::Delete(const _tagFTPLocation& location) {
    ConnectionPtr connection = m_database.GetConnection();
    std::string error;
    const int id = location.LocationID;  // the caller's record may be the list's own
    return CLocalDB().RawExecute(connection, Format("delete from tblFtpLocations where LocationID=%d", id), error) &&
           RemoveById(id);
}

bool CFtpLocationList::RemoveById(int id) {
    const std::lock_guard lock(m_mutex);
    const auto found =
        std::ranges::find_if(m_locations, [id](const auto& location) { return location->LocationID == id; });
    if (found == m_locations.end()) return false;
    m_locations.erase(found);
    return true;
}

void CFtpLocationList::Clear() {
    const std::lock_guard lock(m_mutex);
    m_locations.clear();
}

std::vector<FtpLocationPtr> CFtpLocationList::GetLocations() const {
    Refresh();
    const std::lock_guard lock(m_mutex);
    return m_locations;
}

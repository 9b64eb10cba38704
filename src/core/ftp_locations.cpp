#include "core/ftp_locations.h"

#include <algorithm>

#include "platform/log_file.h"
#include "platform/secrets.h"
#include "platform/text.h"
#include "tableconnect/table_connector.h"

namespace {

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

/// The statement with the location's texts; empty with the reason when the password can't be sealed.
std::string FillStatement(const char* format, const _tagFTPLocation& location, std::string& error) {
    const auto password = SealSecret(location.FtpPassword);
    if (!password) {
        error = password.Failure().text;
        return {};
    }
    return Format(format, EscapeSql(location.LocationName).c_str(), EscapeSql(location.FtpAddress).c_str(),
                  EscapeSql(location.FtpUserName).c_str(), EscapeSql(password.Value()).c_str(),
                  EscapeSql(location.FtpFolder).c_str(), location.IsPassive ? 1 : 0, location.LocationID);
}

}  // namespace

bool CFtpLocationList::Load() {
    ConnectionPtr connection = m_database.GetConnection();
    std::string error;
    Recordset rows;
    std::vector<FtpLocationPtr> locations;
    const bool read = CLocalDB().GetRecordset(connection, " select * from tblFtpLocations", rows, error);
    for (; !rows.IsEOF(); rows.MoveNext())
        locations.push_back(std::make_shared<const _tagFTPLocation>(ReadLocation(rows)));
    const std::lock_guard lock(m_mutex);
    m_locations = std::move(locations);
    return read;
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
    const std::lock_guard lock(m_mutex);
    const auto found =
        std::ranges::find_if(m_locations, [id](const auto& location) { return location->LocationID == id; });
    return found == m_locations.end() ? nullptr : *found;
}

bool CFtpLocationList::Add(const _tagFTPLocation& location, bool keepList) {
    ConnectionPtr connection = m_database.GetConnection();
    std::string error;
    const std::string sql = FillStatement(
        " insert into tblFtpLocations ( LocationName, FtpAddress,FtpUserName,FtpPassword,FtpFolder,IsPassive ) "
        "VALUES( '%s','%s','%s','%s','%s',%d )",
        location, error);
    if (sql.empty() || !CLocalDB().RawExecute(connection, sql, error)) {
        TraceLog("failed to add ftp location: %s", error.c_str());
        return false;
    }
    return keepList || Load();
}

bool CFtpLocationList::Update(const _tagFTPLocation& location, bool keepList) {
    ConnectionPtr connection = m_database.GetConnection();
    std::string error;
    const std::string sql = FillStatement(
        "update tblFtpLocations set LocationName = '%s',FtpAddress='%s',FtpUserName='%s',FtpPassword='%s',"
        "FtpFolder='%s',IsPassive=%d where LocationID=%d",
        location, error);
    if (sql.empty() || !UpdateStoredRow(connection, sql, error)) {
        TraceLog("failed to change ftp location: %s", error.c_str());
        return false;
    }
    if (keepList) return true;
    RemoveById(location.LocationID);
    const std::lock_guard lock(m_mutex);
    m_locations.push_back(std::make_shared<const _tagFTPLocation>(location));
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
    const std::lock_guard lock(m_mutex);
    return m_locations;
}

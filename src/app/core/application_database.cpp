/*
 * Keeps one shared database connection, made at the first request and handed out from then on. A
 * mutex covers the whole of each method, so two threads asking at once don't both connect.
 * Connecting anew drops the old pointer first.
 */
#include "app/core/application_database.h"

#include "Include/LogFile.h"
#include "app/core/settings.h"
#include "platform/paths.h"
#include "tableconnect/table_connector.h"

namespace {

constexpr char kDefaultFile[] = "Dravik.db";

std::string ConnectionText() {
    const CRegistryManager site(RegistryRoot::LocalMachine);
    if (site.GetString(kSettingDatabase).empty()) {
        const std::string path = SiteFolder() + kDefaultFile;
        // When the default can't be stored, the same path is used straight away; otherwise it is
        // read back through the settings below.
        if (!site.SetString(kSettingDatabase, path, true)) return "Provider=SQLite;Data Source=" + path + ";";
    }
    return CSettingsManager().GetDatabase();
}

ConnectionPtr Connect() {
    ConnectionPtr connection;
    std::string error;
    if (!CLocalDB().ConnectDB(connection, ConnectionText(), "", "", error)) {
        TraceLog("Failed to initialize database(%s)", error.c_str());
        connection.reset();
    }
    return connection;
}

}  // namespace

bool ApplicationDatabase::ConnectDatabase() {
    const std::lock_guard lock(m_mutex);
    m_connection.reset();
    m_connection = Connect();
    return m_connection != nullptr;
}

bool ApplicationDatabase::DisconnectDatabase() {
    const std::lock_guard lock(m_mutex);
    if (!m_connection) return false;
    std::string error;
    const bool done = CLocalDB().DisconnectDB(m_connection, error);
    m_connection.reset();
    return done;
}

ConnectionPtr ApplicationDatabase::GetConnection() {
    const std::lock_guard lock(m_mutex);
    // A failed attempt leaves null, so the next call tries again.
    if (!m_connection) m_connection = Connect();
    return m_connection;
}

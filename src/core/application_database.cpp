#include "core/application_database.h"

#include <chrono>
#include <utility>

#include "core/settings.h"
#include "platform/files.h"
#include "platform/log_file.h"
#include "platform/messages.h"
#include "platform/paths.h"
#include "platform/rights.h"
#include "tableconnect/table_connector.h"

namespace {

constexpr char kDefaultFile[] = "Dravik.db";

std::string ConnectionText() {
    const CRegistryManager site(RegistryRoot::LocalMachine);
    if (site.GetString(kSettingDatabase).empty()) {
        const std::string path = SiteFolder() + kDefaultFile;
        if (!site.SetString(kSettingDatabase, path, true)) return "Provider=SQLite;Data Source=" + path + ";";
    }
    return CSettingsManager().GetDatabase();
}

}  // namespace

std::string DatabaseReason(const std::string& errors) {
    constexpr std::string_view kBefore = "Error Description  ", kAfter = "\nSource ";
    const size_t start = errors.find(kBefore);
    if (start == errors.npos) return errors;
    const size_t at = start + kBefore.size();
    return errors.substr(at, errors.find(kAfter, at) - at);
}

bool ApplicationDatabase::ConnectDatabase() {
    const std::lock_guard lock(m_mutex);
    Connect();
    return m_connection != nullptr;
}

void ApplicationDatabase::Connect() {
    const std::string named = CRegistryManager(RegistryRoot::LocalMachine).GetString(kSettingDatabase);
    const bool missing = !named.empty() && !FileExists(ToNativePath(named));
    std::string error;
    m_failure.clear();
    m_connection.reset();
    const std::string text = ConnectionText();
    const Status made = MakeSystemDatabase(text);
    if (!made) error = made.Failure().text;
    if (made && CLocalDB().ConnectDB(m_connection, text, "", "", error)) {
        ++m_connections;
        if (missing) m_replaced = named;
        return;
    }
    TraceLog("Failed to initialize database(%s)", error.c_str());
    m_failure = MissingRight(named.empty() ? SiteFolder() + kDefaultFile : ToNativePath(named));
    if (m_failure.empty()) m_failure = DatabaseReason(error);
    m_connection.reset();
}

bool ApplicationDatabase::HasNews(int64_t& mark) {
    std::unique_lock lock(m_mutex, std::try_to_lock);
    if (!lock || !m_connection) return false;
    // The number means something to its own connection only.
    const auto version = m_connection->Query("pragma data_version");
    if (!version) return false;
    const int64_t now = m_connections << 32 | static_cast<uint32_t>(version.Value().Field(0).ToInt());
    const int64_t before = std::exchange(mark, now);
    return before != 0 && before != now;
}

std::string ApplicationDatabase::TakeReplacedFile() {
    const std::lock_guard lock(m_mutex);
    return std::exchange(m_replaced, {});
}

std::string ApplicationDatabase::Failure() const {
    const std::lock_guard lock(m_mutex);
    return m_failure;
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
    // Another thread may be connecting to a server or a share that doesn't answer: the window must not stand still for
    // it.
    std::unique_lock lock(m_mutex, std::defer_lock);
    if (!OnUiThread())
        lock.lock();
    else if (!lock.try_lock_for(std::chrono::seconds(2)))
        return nullptr;
    if (!m_connection) Connect();
    return m_connection;
}

bool UpdateStoredRow(ConnectionPtr connection, const std::string& sql, std::string& error) {
    std::unique_lock<std::recursive_mutex> hold;  // the count belongs to this call
    if (connection) hold = connection->Hold();
    if (!CLocalDB().RawExecute(connection, sql, error)) return false;
    const auto changed = connection->Query("select changes()");
    if (changed && changed.Value().Field(0).ToInt() > 0) return true;
    error = changed ? "the row was deleted meanwhile" : changed.Failure().text;
    return false;
}

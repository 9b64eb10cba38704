#include <fcntl.h>
#include <sqlite3.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>

#include "platform/database_backend.h"
#include "platform/files.h"
#include "platform/paths.h"
#include "platform/text.h"

namespace {

constexpr int kOpenWait = 1000;       // milliseconds for another program's lock
constexpr int kStatementWait = 3000;

/// Plain ASCII is compared in place; everything else after folding.
int CompareTexts(void*, int lengthA, const void* a, int lengthB, const void* b) {
    const std::string_view x(static_cast<const char*>(a), static_cast<size_t>(lengthA));
    const std::string_view y(static_cast<const char*>(b), static_cast<size_t>(lengthB));
    const auto lower = [](unsigned char c) { return c >= 'A' && c <= 'Z' ? c + 32 : int{c}; };
    for (size_t i = 0; i < std::min(x.size(), y.size()); ++i) {
        const auto cx = static_cast<unsigned char>(x[i]), cy = static_cast<unsigned char>(y[i]);
        if (cx >= 0x80 || cy >= 0x80) return FoldCase(x).compare(FoldCase(y));
        if (const int difference = lower(cx) - lower(cy)) return difference;
    }
    return x.size() < y.size() ? -1 : x.size() > y.size();
}

const char* SqlState(int code) {
    switch (code & 0xFF) {
        case SQLITE_BUSY:
        case SQLITE_LOCKED: return "HYT00";
        case SQLITE_CONSTRAINT: return "23000";
        case SQLITE_ERROR: return "42000";
        case SQLITE_CANTOPEN:
        case SQLITE_NOTADB: return "08001";
        default: return "HY000";
    }
}

DatabaseError MakeError(int code, const std::string& path, const std::string& reason) {
    return {code, path + ": " + reason, "SQLite", code, SqlState(code)};
}

class SqliteBackend : public DatabaseBackend {
public:
    explicit SqliteBackend(std::string path) : m_path(std::move(path)) {}
    ~SqliteBackend() override { sqlite3_close_v2(m_database); }

    bool Open() {
        if (sqlite3_open_v2(m_path.c_str(), &m_database, SQLITE_OPEN_READWRITE, nullptr) != SQLITE_OK) return Fail();
        sqlite3_extended_result_codes(m_database, 1);
        // Taking the place of the built-in one keeps the file usable for every other SQLite program. That holds only as
        // long as no index is sorted by it.
        sqlite3_create_collation(m_database, "NOCASE", SQLITE_UTF8, nullptr, CompareTexts);
        sqlite3_busy_timeout(m_database, kOpenWait);
        // The first look into the file: tells a damaged, foreign or locked one.
        if (!Run("select count(*) from sqlite_master", nullptr)) return false;
        sqlite3_busy_timeout(m_database, kStatementWait);
        return true;
    }

    bool Run(const std::string& sql, Recordset* rows) override {
        sqlite3_stmt* raw = nullptr;
        const char* rest = nullptr;
        const int prepared = sqlite3_prepare_v2(m_database, sql.c_str(), static_cast<int>(sql.size() + 1), &raw, &rest);
        const std::unique_ptr<sqlite3_stmt, decltype(&sqlite3_finalize)> statement(raw, sqlite3_finalize);
        if (prepared != SQLITE_OK) return Fail();
        if (!statement) return Fail(SQLITE_ERROR, "The statement is empty.");
        if (std::string_view(rest).find_first_not_of(" \t\r\n;") != std::string_view::npos)
            return Fail(SQLITE_ERROR, "Only one statement can be run at a time.");
        const int columns = sqlite3_column_count(raw);
        if (rows)
            for (int i = 0; i < columns; ++i) rows->AddField(sqlite3_column_name(raw, i));
        int step;
        while ((step = sqlite3_step(raw)) == SQLITE_ROW)
            if (rows)
                for (int i = 0; i < columns; ++i) rows->AddValue(Value(raw, i));
        return step == SQLITE_DONE || Fail();
    }

    bool RunScript(const std::string& sql) override {
        return sqlite3_exec(m_database, sql.c_str(), nullptr, nullptr, nullptr) == SQLITE_OK || Fail();
    }

    bool Begin() override { return Run("begin immediate", nullptr); }
    bool End(bool commit) override {
        // The database itself rolls back after some errors; nothing is left to do then.
        if (!commit && sqlite3_get_autocommit(m_database)) return true;
        return Run(commit ? "commit" : "rollback", nullptr);
    }

    bool GetParameters(const std::string&, std::vector<ProcedureParameter>&) override { return NoProcedures(); }
    bool Call(const std::string&, std::vector<ProcedureParameter>&) override { return NoProcedures(); }
    int64_t LastInsertId() const override { return sqlite3_last_insert_rowid(m_database); }
    bool IsLocal() const override { return true; }

private:
    static DbValue Value(sqlite3_stmt* statement, int column) {
        switch (sqlite3_column_type(statement, column)) {
            case SQLITE_NULL: return {};
            case SQLITE_INTEGER: return int64_t{sqlite3_column_int64(statement, column)};
            case SQLITE_FLOAT: return sqlite3_column_double(statement, column);
            default: {
                const auto* bytes = static_cast<const char*>(sqlite3_column_blob(statement, column));
                const auto size = static_cast<size_t>(sqlite3_column_bytes(statement, column));
                return bytes ? std::string(bytes, size) : std::string();
            }
        }
    }

    bool Fail() {
        return Fail(m_database ? sqlite3_extended_errcode(m_database) : SQLITE_NOMEM,
                    m_database ? sqlite3_errmsg(m_database) : "out of memory");
    }
    bool Fail(int code, const std::string& reason) {
        errors.push_back(MakeError(code, m_path, reason));
        return false;
    }
    bool NoProcedures() { return Fail(SQLITE_ERROR, "The local database has no stored procedures."); }

    std::string m_path;
    sqlite3* m_database = nullptr;
};

}  // namespace

std::unique_ptr<DatabaseBackend> OpenLocalDatabase(const std::string& path, bool make,
                                                   std::vector<DatabaseError>& errors) {
    if (path.empty()) {
        errors.push_back(MakeError(SQLITE_CANTOPEN, "Database", "no file is set"));
        return nullptr;
    }
    if (IsAbsolutePath(path) && !path.starts_with('/')) {
        errors.push_back(MakeError(SQLITE_CANTOPEN, path, "this drive or share is not connected"));
        return nullptr;
    }
    // A new file is closed to strangers; the rights of its journal follow it. An existing one must not be opened and
    // closed here: that would take away the locks of this process's other connections to it.
    if (make && access(path.c_str(), F_OK) != 0) {
        const int handle = open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0660);
        if (handle < 0 && errno != EEXIST) {
            errors.push_back(MakeError(SQLITE_CANTOPEN, path, std::strerror(errno)));
            return nullptr;
        }
        if (handle >= 0) {
            ShareWithGroup(handle, path);
            close(handle);
        }
    }
    auto backend = std::make_unique<SqliteBackend>(path);
    if (backend->Open()) return backend;
    errors = std::move(backend->errors);
    return nullptr;
}

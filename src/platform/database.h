#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "platform/result.h"

// Databases. The system's own one is a SQLite file, others are reached over ODBC; the connection text decides:
//   "Provider=Microsoft.Jet.OLEDB.4.0;Data Source=<file>;"        the local file, made (empty) when it is new
//   "Provider=SQLOLEDB;Server=…;UID=…;PWD=…;database=…;"          a SQL Server, through the driver "FreeTDS"
//   "Driver={…};…" or "DSN=…;…"                                   any ODBC driver, handed over as it stands
// Texts are UTF-8. In the local file texts compare without regard to case, beyond ASCII too.

/// One value of a row or of a parameter. Conversions never fail: NULL and what can't be converted give 0 or "".
class DbValue {
public:
    DbValue() = default;  // NULL
    DbValue(bool value) : m_value(int64_t{value}) {}
    DbValue(int value) : m_value(int64_t{value}) {}
    DbValue(int64_t value) : m_value(value) {}
    DbValue(double value) : m_value(value) {}
    DbValue(std::string value) : m_value(std::move(value)) {}
    DbValue(const char* value) : m_value(std::string(value)) {}

    bool IsNull() const { return m_value.index() == 0; }
    /// A number, or a text that is one from its first to its last character.
    bool IsNumber() const;
    int ToInt() const;  // saturates; fractions are rounded
    int64_t ToInt64() const;
    double ToDouble() const;
    /// Any number but 0, and the texts "true" and "t".
    bool ToBool() const;
    std::string ToText() const;
    bool operator==(const DbValue&) const = default;

private:
    std::variant<std::monostate, int64_t, double, std::string> m_value;
};

/// The rows of a query, all fetched: it needs its connection no more. Stands on the first row after the query.
class Recordset {
public:
    /// False before a query and for a statement without rows.
    bool IsOpen() const { return !m_names.empty(); }
    int RecordCount() const { return IsOpen() ? static_cast<int>(m_values.size() / m_names.size()) : 0; }
    bool IsEOF() const { return m_row >= RecordCount(); }
    void MoveNext() { ++m_row; }
    void Close() { *this = {}; }

    int FieldCount() const { return static_cast<int>(m_names.size()); }
    const std::string& FieldName(int column) const { return m_names.at(static_cast<size_t>(column)); }
    /// Without regard to case; -1 when there is no such column.
    int FindField(std::string_view name) const;
    /// A value of the current row; NULL after the end and for an unknown column.
    const DbValue& Field(std::string_view name) const { return Field(FindField(name)); }
    const DbValue& Field(int column) const;

    // For the one who fills it: the names first, then the values row by row.
    void AddField(std::string name) { m_names.push_back(std::move(name)); }
    void AddValue(DbValue value) { m_values.push_back(std::move(value)); }

private:
    std::vector<std::string> m_names;
    std::deque<DbValue> m_values;  // never moved while it grows
    int m_row = 0;
};

/// What the database said about a failure.
struct DatabaseError {
    int64_t number = 0;
    std::string description;
    std::string source;
    int nativeError = 0;
    std::string sqlState;
};

enum ParameterDirection { kParameterInput = 1, kParameterOutput = 2, kParameterInputOutput = 3, kParameterReturn = 4 };

/// One parameter of a stored procedure. Types are the numbers that old callers use: 3 int, 5 double, 11 bool, 20 int64,
/// 202 text …
struct ProcedureParameter {
    std::string name;
    int type = 202;
    int direction = kParameterInput;
    int size = 0;
    DbValue value;
};

class DatabaseBackend;

/// One connection, used by several threads: each call waits for the one before, and a transaction keeps the connection
/// for its thread until it is committed or rolled back. A failed call leaves its reasons in Errors.
class Connection {
public:
    Connection();
    ~Connection();  // rolls an open transaction back
    Connection(const Connection&) = delete;
    Connection& operator=(const Connection&) = delete;

    // Seconds; to be set before Open. A locked local file is waited for a short while only.
    int ConnectionTimeout = 15;
    int CommandTimeout = 15;
    /// Makes a local file that is missing.
    bool MakesFile = true;

    /// User and password count when the text has none.
    Status Open(const std::string& connectionText, const std::string& user = {}, const std::string& password = {});
    /// Fails when it isn't open.
    Status Close();
    /// False too after a call failed because the server is gone; Open connects anew then.
    bool IsOpen() const;
    /// True for the local file.
    bool IsLocal() const;

    /// One statement without rows.
    Status Execute(const std::string& sql);
    /// Several statements, each ended by ";".
    Status ExecuteScript(const std::string& sql);
    /// One statement; the first of its results that has columns.
    Result<Recordset> Query(const std::string& sql);

    /// The parameters that the database declares for the procedure, with their names.
    Result<std::vector<ProcedureParameter>> GetProcedureParameters(const std::string& procedure);
    /// Runs it with these parameters in this order and puts the output values into them.
    Status CallProcedure(const std::string& procedure, std::vector<ProcedureParameter>& parameters);

    /// Transactions don't nest.
    Status BeginTrans();
    Status CommitTrans();
    Status RollbackTrans();

    /// The key of the last inserted row of the local file. Hold the connection from the insert on.
    int64_t LastInsertId() const;
    std::vector<DatabaseError> Errors() const;
    /// Keeps other threads out as long as the lock lives, for calls that belong together.
    [[nodiscard]] std::unique_lock<std::recursive_mutex> Hold() const { return std::unique_lock(m_mutex); }

private:
    Status Failed();
    bool Ready();

    mutable std::recursive_mutex m_mutex;
    std::unique_lock<std::recursive_mutex> m_transaction;
    std::unique_ptr<DatabaseBackend> m_backend;
    std::vector<DatabaseError> m_errors;
};

using ConnectionPtr = std::shared_ptr<Connection>;

/// A text between the apostrophes of a SQL statement: every text that gets there has to pass here.
std::string EscapeSql(std::string_view text);
/// A value of a connection text, in braces, so that nothing in it counts as another entry.
std::string QuoteConnectionValue(std::string_view value);
/// The connection text of a SQL Server.
std::string SqlServerConnectionText(std::string_view server, std::string_view user, std::string_view password,
                                    std::string_view database);

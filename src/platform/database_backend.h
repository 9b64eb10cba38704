#pragma once

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "platform/database.h"

/// What a kind of database has to do for Connection, which holds the lock around every call. A false answer comes with
/// at least one entry in errors.
class DatabaseBackend {
public:
    virtual ~DatabaseBackend() = default;
    /// Rows may be null; then whatever the statement returns is dropped.
    virtual bool Run(const std::string& sql, Recordset* rows) = 0;
    virtual bool RunScript(const std::string& sql) = 0;
    virtual bool Begin() = 0;
    virtual bool End(bool commit) = 0;
    virtual bool GetParameters(const std::string& procedure, std::vector<ProcedureParameter>& parameters) = 0;
    virtual bool Call(const std::string& procedure, std::vector<ProcedureParameter>& parameters) = 0;
    virtual int64_t LastInsertId() const { return 0; }
    virtual bool IsLocal() const { return false; }
    /// The server is gone; nothing will work on this connection any more.
    virtual bool IsLost() const { return false; }

    std::vector<DatabaseError> errors;
};

/// Null with the reasons in errors when it can't be opened.
std::unique_ptr<DatabaseBackend> OpenLocalDatabase(const std::string& path, bool make,
                                                   std::vector<DatabaseError>& errors);
std::unique_ptr<DatabaseBackend> OpenOdbcDatabase(const std::string& connectionText, int connectionTimeout,
                                                  int commandTimeout, std::vector<DatabaseError>& errors);

#pragma once

#include "tableconnect/table_connector.h"

// What both accessors have in common.

constexpr char kDatabaseUnknownError[] = "ADO Unknown Error...!";
constexpr char kDatabaseInteractionError[] = "Error occured in database interaction";

void SetDatabaseLog(CLogFile* log);
void WriteDatabaseLog(const std::string& text);
/// The log line of a failed operation.
void LogFailedOperation(const char* operation, const std::string& errorText);

/// Appends what the database said about the failure; nothing without a connection.
void AdoErrorEx(const Error& failure, const ConnectionPtr& connection, std::string& text);

/// Runs the work on the connection and turns its failure into the text. Other threads wait until both are done, so that
/// the reasons are those of this call.
template <class Work>
bool TryOnDatabase(const ConnectionPtr& connection, std::string& errorText, Work work) {
    const ConnectionPtr kept = connection;
    std::unique_lock<std::recursive_mutex> hold;
    if (kept) hold = kept->Hold();
    try {
        const Status done = work();
        if (done) return true;
        AdoErrorEx(done.Failure(), kept, errorText);
    } catch (const std::exception&) {
        errorText = kDatabaseUnknownError;
    }
    return false;
}

/// Opens the connection; the tables of the system are made in a local file that lacks them.
Status OpenDatabase(Connection& connection, const std::string& connectionText, const std::string& user,
                    const std::string& password);

bool DisconnectDatabase(const ConnectionPtr& connection, std::string& errorText);
bool ReadRecordset(const ConnectionPtr& connection, const std::string& sql, Recordset& recordset,
                   std::string& errorText);
bool ExecuteStatement(const ConnectionPtr& connection, const std::string& sql, std::string& errorText);
bool ExecuteStatements(const ConnectionPtr& connection, const std::vector<std::string>& statements,
                       std::string& errorText, bool useTransactions);
bool BuildCommand(CommandPtr& command, const ConnectionPtr& connection, const std::string& procedure,
                  const QueryParams& params, short& lastIndex, int bindMode, bool tellCreated);
bool FillCommandParams(const CommandPtr& command, const QueryParams& params, short& lastIndex, int bindMode,
                       bool tellCreated);
bool FillCommand(const CommandPtr& command, const QueryParams& params, short index, int bindMode, bool tellCreated);
bool ExecuteCommand(const CommandPtr& command, const char* operation, std::string& errorText);
bool CollectOutput(const CommandPtr& command, QueryParams& params, std::string& errorText);

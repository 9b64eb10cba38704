/*
 * Opens a connection for the caller and hands every further request to the shared functions of
 * statements.h, adding the bind mode and the choice not to log created parameters. A stored
 * procedure goes through one command object: it is built and bound, run, and then searched for
 * output values to copy back into the caller's records. Callers connect first, since the
 * connection carries the lock and the error list that later calls rely on. The log is set for the
 * whole process, so setting it here also changes where CRemoteDB logs.
 */
#include "tableconnect/statements.h"

namespace {

constexpr int kAttempts = 3;

}  // namespace

bool CLocalDB::ConnectDB(ConnectionPtr& connection, const std::string& connectionText, const std::string& user,
                         const std::string& password, std::string& errorText) {
    // One object serves all attempts; OpenDatabase closes it first if an earlier attempt left it
    // open.
    connection = std::make_shared<Connection>();
    std::string attemptsText;
    bool done = false;
    for (int attempt = 0; attempt < kAttempts && !done; ++attempt)
        done = TryOnDatabase(connection, attemptsText,
                             [&] { return OpenDatabase(*connection, connectionText, user, password); });
    // After the last failure the caller holds a null pointer, and later operations with it return
    // false.
    if (!done) connection.reset();
    // Replaces what the caller passed in, even on success: opening at the first attempt leaves the
    // text empty.
    errorText = attemptsText;
    return done;
}

bool CLocalDB::DisconnectDB(ConnectionPtr& connection, std::string& errorText) {
    return DisconnectDatabase(connection, errorText);
}

bool CLocalDB::GetRecordset(ConnectionPtr& connection, const std::string& sql, Recordset& recordset,
                            std::string& errorText) {
    return ReadRecordset(connection, sql, recordset, errorText);
}

bool CLocalDB::ExecuteProcWithoutOutput(ConnectionPtr& connection, const std::string& procedure, QueryParams& params,
                                        short& lastIndex, std::string& errorText) {
    CommandPtr command;
    // Going on after false matters: binding an empty parameter list also returns false, and
    // stopping here would keep procedures without parameters from running.
    BuildCommandObject(command, connection, procedure, params, lastIndex);  // has told what is missing
    if (ExecuteCommand(command, "ExecuteProcWithoutOutput", errorText)) return true;
    errorText = kDatabaseInteractionError;
    return false;
}

bool CLocalDB::ExecuteProcWithOutput(ConnectionPtr& connection, const std::string& procedure, QueryParams& params,
                                     short& lastIndex, std::string& errorText) {
    CommandPtr command;
    BuildCommandObject(command, connection, procedure, params, lastIndex);
    // Here the database's own words stay in the text, whereas ExecuteProcWithoutOutput replaces
    // them with the general sentence.
    if (!ExecuteCommand(command, "ExecuteProcWithOutput", errorText)) return false;
    CollectOutoutParams(command, params, lastIndex, errorText);  // the procedure did run: not to be repeated
    return true;
}

bool CLocalDB::BatchExecute(ConnectionPtr& connection, const std::vector<std::string>& statements,
                            std::string& errorText, bool useTransactions) {
    return ExecuteStatements(connection, statements, errorText, useTransactions);
}

bool CLocalDB::RawExecute(ConnectionPtr& connection, const std::string& sql, std::string& errorText) {
    return ExecuteStatement(connection, sql, errorText);
}

bool CLocalDB::BuildCommandObject(CommandPtr& command, ConnectionPtr& connection, const std::string& procedure,
                                  QueryParams& params, short& lastIndex) {
    return BuildCommand(command, connection, procedure, params, lastIndex, m_nBindMode, false);
}

bool CLocalDB::FillCommandObjParams(CommandPtr& command, QueryParams& params, short& lastIndex) {
    return FillCommandParams(command, params, lastIndex, m_nBindMode, false);
}

bool CLocalDB::FillCommandObj(CommandPtr& command, QueryParams& params, short& index) {
    return FillCommand(command, params, index, m_nBindMode, false);
}

bool CLocalDB::CollectOutoutParams(CommandPtr& command, QueryParams& params, short&, std::string& errorText) {
    return CollectOutput(command, params, errorText);
}

void CLocalDB::SetLogFileObject(CLogFile* log) { SetDatabaseLog(log); }

namespace ZenlisTableConnectLib {

// Creating such an object drops a log set through CLocalDB::SetLogFileObject as well, and its
// destruction doesn't bring that log back.
CZenlisTableConnectLibExportLogObject::CZenlisTableConnectLibExportLogObject() { SetDatabaseLog(nullptr); }
CZenlisTableConnectLibExportLogObject::CZenlisTableConnectLibExportLogObject(CLogFile* log) { SetDatabaseLog(log); }

void CZenlisTableConnectLibExportLogObject::SetLogObject(CLogFile* log) {
    SetDatabaseLog(log);
    // Comes after the switch, so the line lands in the new log; after a null it goes nowhere.
    WriteDatabaseLog("CZenlisTableConnectLibExportLogObject::SetLogObject - Log Object Set By Application - TableConnectLib.");
}

}  // namespace ZenlisTableConnectLib

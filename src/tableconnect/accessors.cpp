/*
 * Gives the accessor classes their methods by passing calls on to free functions for connections,
 * commands and record sets. What the classes add is the bind mode, the number of tries to connect
 * and the choice of error text: CRemoteDB replaces the details with a general message. A procedure
 * call builds a command, runs it and, where asked, reads the output back into params. The log is
 * set for the database functions as a whole, not for one accessor.
 */
#include "tableconnect/statements.h"

namespace {

// Tries in all, the first one included.
constexpr int kAttempts = 3;

}  // namespace

bool CTableAccessor::DisconnectDB(ConnectionPtr& connection, std::string& errorText) {
    return DisconnectDatabase(connection, errorText);
}

bool CTableAccessor::GetRecordset(ConnectionPtr& connection, const std::string& sql, Recordset& recordset,
                                  std::string& errorText) {
    return ReadRecordset(connection, sql, recordset, errorText);
}

bool CTableAccessor::ExecuteProcWithoutOutput(ConnectionPtr& connection, const std::string& procedure,
                                              QueryParams& params, short& lastIndex, std::string& errorText) {
    CommandPtr command;
    BuildCommandObject(command, connection, procedure, params, lastIndex);  // has told what is missing
    // The text of ExecuteCommand gives way to the general message below, unlike in
    // ExecuteProcWithOutput, which keeps it.
    if (ExecuteCommand(command, "ExecuteProcWithoutOutput", errorText)) return true;
    errorText = kDatabaseInteractionError;
    return false;
}

bool CTableAccessor::ExecuteProcWithOutput(ConnectionPtr& connection, const std::string& procedure,
                                           QueryParams& params, short& lastIndex, std::string& errorText) {
    CommandPtr command;
    BuildCommandObject(command, connection, procedure, params, lastIndex);
    if (!ExecuteCommand(command, "ExecuteProcWithOutput", errorText)) return false;
    // The result is dropped, so true means only that the procedure ran; errorText is handed on for
    // what happens while reading.
    CollectOutoutParams(command, params, lastIndex, errorText);  // the procedure did run: not to be repeated
    return true;
}

bool CTableAccessor::BatchExecute(ConnectionPtr& connection, const std::vector<std::string>& statements,
                                  std::string& errorText, bool useTransactions) {
    return ExecuteStatements(connection, statements, errorText, useTransactions);
}

bool CTableAccessor::RawExecute(ConnectionPtr& connection, const std::string& sql, std::string& errorText) {
    return ExecuteStatement(connection, sql, errorText);
}

// The bind mode and TellsCreatedParameters() are asked at each call, so a changed mode counts from
// the next command on.
bool CTableAccessor::BuildCommandObject(CommandPtr& command, ConnectionPtr& connection, const std::string& procedure,
                                        QueryParams& params, short& lastIndex) {
    return BuildCommand(command, connection, procedure, params, lastIndex, m_nBindMode, TellsCreatedParameters());
}

bool CTableAccessor::FillCommandObjParams(CommandPtr& command, QueryParams& params, short& lastIndex) {
    return FillCommandParams(command, params, lastIndex, m_nBindMode, TellsCreatedParameters());
}

bool CTableAccessor::FillCommandObj(CommandPtr& command, QueryParams& params, short& index) {
    return FillCommand(command, params, index, m_nBindMode, TellsCreatedParameters());
}

bool CTableAccessor::CollectOutoutParams(CommandPtr& command, QueryParams& params, short&, std::string& errorText) {
    return CollectOutput(command, params, errorText);
}

bool CLocalDB::ConnectDB(ConnectionPtr& connection, const std::string& connectionText, const std::string& user,
                         const std::string& password, std::string& errorText) {
    // Whatever the caller's pointer held is let go first, even if no try succeeds.
    connection = std::make_shared<Connection>();
    std::string attemptsText;
    bool done = false;
    for (int attempt = 0; attempt < kAttempts && !done; ++attempt)
        done = TryOnDatabase(connection, attemptsText,
                             [&] { return OpenDatabase(*connection, connectionText, user, password); });
    // After three failures the pointer is null. errorText is overwritten on success as well, so
    // the result tells how it went, not the text.
    if (!done) connection.reset();
    errorText = attemptsText;
    return done;
}

void CLocalDB::SetLogFileObject(CLogFile* log) { SetDatabaseLog(log); }

bool CRemoteDB::ConnectDB(ConnectionPtr& connection, const std::string& connectionText, const std::string& user,
                          const std::string& password, std::string& errorText) {
    // Stays set after a failure, unlike in CLocalDB: here the result tells whether connecting
    // worked, not the pointer.
    connection = std::make_shared<Connection>();
    for (int attempt = 0; attempt < kAttempts; ++attempt) {
        if (TryOnDatabase(connection, errorText,
                          [&] { return OpenDatabase(*connection, connectionText, user, password); }))
            return true;
        // Each failure is logged with its details before the next try or the general message
        // overwrites them.
        LogFailedOperation("Connect", errorText);
    }
    errorText = "Error connecting to Database";
    return false;
}

bool CRemoteDB::ExecuteProcWithOutput(ConnectionPtr& connection, const std::string& procedure, QueryParams& params,
                                      short& lastIndex, std::string& errorText) {
    // On success errorText is left as the base class set it, so a note about the output isn't
    // lost.
    if (CTableAccessor::ExecuteProcWithOutput(connection, procedure, params, lastIndex, errorText)) return true;
    errorText = kDatabaseInteractionError;
    return false;
}

bool CRemoteDB::RawExecute(ConnectionPtr& connection, const std::string& sql, std::string& errorText) {
    if (CTableAccessor::RawExecute(connection, sql, errorText)) return true;
    errorText = kDatabaseInteractionError;
    return false;
}

namespace ZenlisTableConnectLib {

// Without a log the one set before is taken away, also for accessors that already work.
CZenlisTableConnectLibExportLogObject::CZenlisTableConnectLibExportLogObject() { SetDatabaseLog(nullptr); }
CZenlisTableConnectLibExportLogObject::CZenlisTableConnectLibExportLogObject(CLogFile* log) { SetDatabaseLog(log); }

void CZenlisTableConnectLibExportLogObject::SetLogObject(CLogFile* log) {
    // Comes first, so that the message below goes to the new log.
    SetDatabaseLog(log);
    WriteDatabaseLog(
        "CZenlisTableConnectLibExportLogObject::SetLogObject - Log Object Set By Application - TableConnectLib.");
}

}  // namespace ZenlisTableConnectLib

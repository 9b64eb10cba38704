/*
 * Serves the same operations as CLocalDB through the same shared functions, but an operation that
 * returns false leaves only a general sentence in the error text. The detailed reason goes to the
 * log first, so the text is overwritten only after the shared function has returned. Parameters
 * that are created from the caller's records are also logged one by one, which the true passed as
 * last argument asks for.
 */
#include "tableconnect/statements.h"

namespace {

constexpr int kAttempts = 3;

}  // namespace

bool CRemoteDB::ConnectDB(ConnectionPtr& connection, const std::string& connectionText, const std::string& user,
                          const std::string& password, std::string& errorText) {
    connection = std::make_shared<Connection>();
    // Failed attempts write straight into the caller's text, so the third log line can carry the
    // reasons of all three, behind whatever the text held before.
    for (int attempt = 0; attempt < kAttempts; ++attempt) {
        if (TryOnDatabase(connection, errorText,
                          [&] { return OpenDatabase(*connection, connectionText, user, password); }))
            return true;
        LogFailedOperation("Connect", errorText);
    }
    // The pointer stays non-null here, with an object that could not be opened, whereas CLocalDB
    // resets it. Callers have to go by the result, not by the pointer.
    errorText = "Error connecting to Database";
    return false;
}

bool CRemoteDB::DisconnectDB(ConnectionPtr& connection, std::string& errorText) {
    return DisconnectDatabase(connection, errorText);
}

bool CRemoteDB::GetRecordset(ConnectionPtr& connection, const std::string& sql, Recordset& recordset,
                             std::string& errorText) {
    return ReadRecordset(connection, sql, recordset, errorText);
}

bool CRemoteDB::ExecuteProcWithoutOutput(ConnectionPtr& connection, const std::string& procedure, QueryParams& params,
                                         short& lastIndex, std::string& errorText) {
    CommandPtr command;
    // The command exists even when binding fails, with the parameters bound up to that point. An
    // empty list counts as failed too, so the result must not stop the call.
    BuildCommandObject(command, connection, procedure, params, lastIndex);  // has told what is missing
    if (ExecuteCommand(command, "ExecuteProcWithoutOutput", errorText)) return true;
    errorText = kDatabaseInteractionError;
    return false;
}

bool CRemoteDB::ExecuteProcWithOutput(ConnectionPtr& connection, const std::string& procedure, QueryParams& params,
                                      short& lastIndex, std::string& errorText) {
    CommandPtr command;
    BuildCommandObject(command, connection, procedure, params, lastIndex);
    if (!ExecuteCommand(command, "ExecuteProcWithOutput", errorText)) {
        // ExecuteCommand has written the detailed text to the log by now; only the caller's copy
        // is replaced.
        errorText = kDatabaseInteractionError;
        return false;
    }
    CollectOutoutParams(command, params, lastIndex, errorText);  // the procedure did run: not to be repeated
    return true;
}

bool CRemoteDB::BatchExecute(ConnectionPtr& connection, const std::vector<std::string>& statements,
                             std::string& errorText, bool useTransactions) {
    return ExecuteStatements(connection, statements, errorText, useTransactions);
}

bool CRemoteDB::RawExecute(ConnectionPtr& connection, const std::string& sql, std::string& errorText) {
    if (ExecuteStatement(connection, sql, errorText)) return true;
    errorText = kDatabaseInteractionError;
    return false;
}

bool CRemoteDB::BuildCommandObject(CommandPtr& command, ConnectionPtr& connection, const std::string& procedure,
                                   QueryParams& params, short& lastIndex) {
    // The true has an effect only if the bind mode isn't 1, because only then does FillCommand
    // create parameters itself.
    return BuildCommand(command, connection, procedure, params, lastIndex, m_nBindMode, true);
}

bool CRemoteDB::FillCommandObjParams(CommandPtr& command, QueryParams& params, short& lastIndex) {
    return FillCommandParams(command, params, lastIndex, m_nBindMode, true);
}

bool CRemoteDB::FillCommandObj(CommandPtr& command, QueryParams& params, short& index) {
    return FillCommand(command, params, index, m_nBindMode, true);
}

bool CRemoteDB::CollectOutoutParams(CommandPtr& command, QueryParams& params, short&, std::string& errorText) {
    return CollectOutput(command, params, errorText);
}

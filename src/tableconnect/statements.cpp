/*
 * Carries out the work behind both accessors: opening, closing, querying, running statements and
 * calling stored procedures. Database work on the caller's connection runs inside TryOnDatabase,
 * which holds the connection's lock until AdoErrorEx has turned a failure into text. The functions
 * then log that text, and several replace it with a general sentence, so the logging has to come
 * first. For a procedure, BuildCommand makes the command, ExecuteCommand runs it and CollectOutput
 * reads the same command's parameters.
 */
#include "tableconnect/statements.h"

#include <algorithm>
#include <atomic>

#include "platform/log_file.h"
#include "platform/text.h"
#include "tableconnect/system_schema.h"

namespace {

// Atomic, so one thread may switch the log while others write. That covers the pointer, not the
// lifetime of the object behind it.
std::atomic<CLogFile*> g_log = nullptr;  // one for the whole process, by contract of the library

// Signals the failure inside TryOnDatabase only: AdoErrorEx returns early without a connection, so
// this wording doesn't reach the error text.
const Error kNoConnection{"There is no connection."};

}  // namespace

void SetDatabaseLog(CLogFile* log) { g_log = log; }

void WriteDatabaseLog(const std::string& text) {
    // The pointer is read once, so a switch to null between test and call does no harm. The "%s"
    // keeps percent signs in the text from being taken as a format.
    if (CLogFile* log = g_log) log->Trace("%s", text.c_str());
}

void LogFailedOperation(const char* operation, const std::string& errorText) {
    WriteDatabaseLog(std::string("\n TableConnectorLib::") + operation + "() : " + errorText);
}

// Must run while the connection is still held, because another thread's call could change the
// error list. With entries in the list the text grows: two errors add "2 of 1" and then "2 of 2".
void AdoErrorEx(const Error& failure, const ConnectionPtr& connection, std::string& text) {
    if (!connection) return;
    const auto errors = connection->Errors();
    // With an empty list the text is replaced instead of extended, and the failure's own text is
    // the only reason available.
    if (errors.empty()) text = "ADO Error detected " + failure.text;
    int position = 0;
    for (const auto& error : errors) {
        // The count stands before the position: those who read these texts know them so.
        text += Format("ADO Error(s) detected %d of %d\n\nError Number %x\nError Description  ",
                       static_cast<int>(errors.size()), ++position, static_cast<unsigned>(error.number));
        text += error.description + "\nSource " + error.source;
        text += Format("\nNativeError = %ld\nSQLState     ", static_cast<long>(error.nativeError)) + error.sqlState;
    }
    WriteDatabaseLog("AdoErrorEx - ADO EXCEPTIO - Msg:" + text);
}

Status OpenDatabase(Connection& connection, const std::string& connectionText, const std::string& user,
                    const std::string& password) {
    if (connection.IsOpen()) (void)connection.Close();  // an attempt before got half-way
    // Has to be set before Open, so that a mistyped file name fails instead of making a new
    // database.
    connection.MakesFile = false;
    return connection.Open(connectionText, user, password);
}

Status MakeSystemDatabase(const std::string& connectionText) {
    Connection connection;
    if (auto opened = connection.Open(connectionText); !opened) return opened;
    // A database that isn't local only has to open; it counts as success and no tables are made.
    return connection.IsLocal() ? MakeSystemTables(connection) : Status();
}

bool DisconnectDatabase(const ConnectionPtr& connection, std::string& errorText) {
    if (TryOnDatabase(connection, errorText, [&] { return connection ? connection->Close() : Status(kNoConnection); }))
        return true;
    LogFailedOperation("DisconnectDB", errorText);
    errorText = "Error Disconnecting Database";
    return false;
}

bool ReadRecordset(const ConnectionPtr& connection, const std::string& sql, Recordset& recordset,
                   std::string& errorText) {
    // Closed up front, so that after a failure the caller doesn't go on reading the rows of an
    // earlier query.
    recordset.Close();
    const auto read = [&]() -> Status {
        if (!connection) return kNoConnection;
        auto rows = connection->Query(sql);
        if (!rows) return rows.Failure();
        recordset = std::move(rows.Value());
        return {};
    };
    if (TryOnDatabase(connection, errorText, read)) return true;
    LogFailedOperation("GetRecordset", errorText);
    errorText = kDatabaseInteractionError;
    return false;
}

bool ExecuteStatement(const ConnectionPtr& connection, const std::string& sql, std::string& errorText) {
    if (TryOnDatabase(connection, errorText,
                      [&] { return connection ? connection->Execute(sql) : Status(kNoConnection); }))
        return true;
    LogFailedOperation("RawExecute", errorText);
    return false;
}

bool ExecuteStatements(const ConnectionPtr& connection, const std::vector<std::string>& statements,
                       std::string& errorText, bool useTransactions) {
    // Unlike the single-statement functions, this one drops earlier texts. An empty list on a
    // valid connection succeeds without touching the database.
    errorText.clear();
    bool done = connection != nullptr;
    if (!done) errorText = "Not connected to Database";
    for (size_t i = 0; done && i < statements.size(); ++i) {
        done = !useTransactions || TryOnDatabase(connection, errorText, [&] { return connection->BeginTrans(); });
        // No transaction was begun, so this leaves before the rollback below.
        if (!done) break;
        done = TryOnDatabase(connection, errorText, [&] { return connection->Execute(statements[i]); }) &&
               (!useTransactions || TryOnDatabase(connection, errorText, [&] { return connection->CommitTrans(); }));
        // Covers a failed commit as well as a failed statement. The rollback's own result is
        // dropped, since the text already holds the reason that counts.
        if (!done && useTransactions) (void)connection->RollbackTrans();
    }
    if (done) return true;
    LogFailedOperation("BatchExecute", errorText);
    errorText = kDatabaseInteractionError;
    return false;
}

bool FillCommand(const CommandPtr& command, const QueryParams& params, short index, int bindMode, bool tellCreated) {
    std::string errorText;
    if (command && index >= 0 && static_cast<size_t>(index) < params.size()) {
        const auto& given = params[static_cast<size_t>(index)];
        // In this mode the record is appended as given, with its type, direction and size, and its
        // name isn't checked here.
        if (bindMode != 1) {
            command->parameters.push_back({given.strName, given.nType, given.nDirection, given.nSize, given.varValue});
            if (tellCreated)
                WriteDatabaseLog(Format("CLocalDB::FillCommandObj Info - for parameter:%s-Index:%d",
                                        given.strName.c_str(), index));
            return true;
        }
        const auto declared = std::ranges::find_if(command->parameters, [&](const ProcedureParameter& parameter) {
            return SameNoCase(parameter.name, given.strName);
        });
        if (declared != command->parameters.end()) {
            // Only the value is taken over; type, direction and size stay as the database declared
            // them. Matching by name, regardless of case, makes the order of the caller's records
            // irrelevant, and a repeated name overwrites the earlier value.
            declared->value = given.varValue;
            return true;
        }
        errorText = "ADO Error detected The procedure has no parameter \"" + given.strName + "\".";
    } else {
        WriteDatabaseLog(Format("CLocalDB::FillCommandObj - unknown Exception - for parameter:%s-Index:%d", "", index));
        errorText = kDatabaseUnknownError;
    }
    LogFailedOperation("FillCommandObj", errorText);
    return false;
}

bool FillCommandParams(const CommandPtr& command, const QueryParams& params, short& lastIndex, int bindMode,
                       bool tellCreated) {
    // Three parameters give 2. An empty list gives -1 and thus false, though nothing went wrong.
    lastIndex = static_cast<short>(static_cast<int>(params.size()) - 1);
    if (lastIndex < 0) return false;
    for (short index = 0; index <= lastIndex; ++index)
        if (!FillCommand(command, params, index, bindMode, tellCreated)) return false;
    return true;
}

bool BuildCommand(CommandPtr& command, const ConnectionPtr& connection, const std::string& procedure,
                  const QueryParams& params, short& lastIndex, int bindMode, bool tellCreated) {
    // Made before anything can fail, because callers run the command even when this function
    // returns false.
    command = std::make_shared<ProcedureCommand>(ProcedureCommand{connection, procedure, {}});
    // Set here too, since FillCommandParams isn't reached when the refresh fails.
    lastIndex = static_cast<short>(static_cast<int>(params.size()) - 1);
    std::string errorText;
    const auto refresh = [&]() -> Status {
        if (!connection) return kNoConnection;
        if (bindMode != 1) return {};
        auto declared = connection->GetProcedureParameters(procedure);
        if (!declared) return declared.Failure();
        command->parameters = std::move(declared.Value());
        return {};
    };
    if (TryOnDatabase(connection, errorText, refresh) &&
        FillCommandParams(command, params, lastIndex, bindMode, tellCreated))
        return true;
    // The reason after the colon is empty if only the filling failed: FillCommand has then logged
    // it itself, or the list was empty.
    LogFailedOperation("BuildCommandObject", errorText);
    return false;
}

bool ExecuteCommand(const CommandPtr& command, const char* operation, std::string& errorText) {
    // A null command becomes a null connection, so the work below never touches the command in
    // that case.
    const ConnectionPtr connection = command ? command->connection : nullptr;
    if (TryOnDatabase(connection, errorText, [&]() -> Status {
            return connection ? connection->CallProcedure(command->procedure, command->parameters) : kNoConnection;
        }))
        return true;
    LogFailedOperation(operation, errorText);
    return false;
}

bool CollectOutput(const CommandPtr& command, QueryParams& params, std::string& errorText) {
    for (auto& param : params) {
        // The caller's record decides, not the procedure's declaration: a parameter left at the
        // default direction, input, gets no value back.
        if (param.nDirection != kParameterOutput) continue;
        const ProcedureParameter* found = nullptr;
        if (command)
            for (const auto& parameter : command->parameters)
                if (!found && SameNoCase(parameter.name, param.strName)) found = &parameter;
        if (!found) {
            errorText = "ADO Error detected The procedure has no parameter \"" + param.strName + "\".";
            LogFailedOperation("CollectOutoutParams", errorText);
            errorText = kDatabaseInteractionError;
            // Output values found before the missing one are already copied; later records keep
            // what they had.
            return false;
        }
        param.varValue = found->value;
    }
    return true;
}

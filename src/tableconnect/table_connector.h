#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/database.h"

class CLogFile;

/// One parameter of a stored procedure, as callers describe it.
struct tagTableConnectorLib_QueryParam {
    std::string strName;  // as the procedure declares it
    int32_t nType = 0;    // the numbers of ProcedureParameter
    int32_t nDirection = kParameterInput;
    int16_t nSize = 0;
    int16_t nExtra = 0;  // only carried along
    DbValue varValue;    // for an output parameter the value read back
};
using QueryParams = std::vector<tagTableConnectorLib_QueryParam>;

/// A stored procedure made ready to run.
struct ProcedureCommand {
    ConnectionPtr connection;
    std::string procedure;
    std::vector<ProcedureParameter> parameters;
};
using CommandPtr = std::shared_ptr<ProcedureCommand>;

/// Access to a database on the caller's connection. Accessors hold nothing between calls; make one for each piece of
/// work. Every operation answers true on success. A failure is written to the log, its reason put into the error text;
/// texts of earlier calls may stay in front of it. Nothing throws. One connection may serve several threads. Texts that
/// become part of a statement pass EscapeSql first.
class CTableConnector {
public:
    CTableConnector() = default;
    CTableConnector(const CTableConnector&) = default;
    CTableConnector& operator=(const CTableConnector&) = default;
    virtual ~CTableConnector() { m_nBindMode = 0; }
    /// Puts a new connection into the argument; at most three attempts. The error text also tells of failed attempts
    /// before a successful one. Databases are opened as they are, never made.
    virtual bool ConnectDB(ConnectionPtr& connection, const std::string& connectionText, const std::string& user,
                           const std::string& password, std::string& errorText) = 0;
    /// Closes the connection; letting go of it is the caller's.
    virtual bool DisconnectDB(ConnectionPtr& connection, std::string& errorText) = 0;
    /// The recordset is complete and needs the connection no more.
    virtual bool GetRecordset(ConnectionPtr& connection, const std::string& sql, Recordset& recordset,
                              std::string& errorText) = 0;
    /// lastIndex becomes the number of parameters minus one. A parameter that the procedure doesn't have ends the
    /// binding, and the procedure still runs.
    virtual bool ExecuteProcWithoutOutput(ConnectionPtr& connection, const std::string& procedure, QueryParams& params,
                                          short& lastIndex, std::string& errorText) = 0;
    /// True once the procedure ran; output values that could not be read are told by the error text alone.
    virtual bool ExecuteProcWithOutput(ConnectionPtr& connection, const std::string& procedure, QueryParams& params,
                                       short& lastIndex, std::string& errorText) = 0;
    /// With transactions each statement has one of its own: those before a failed one stay done, those after never run.
    virtual bool BatchExecute(ConnectionPtr& connection, const std::vector<std::string>& statements,
                              std::string& errorText, bool useTransactions) = 0;
    /// One statement without rows.
    virtual bool RawExecute(ConnectionPtr& connection, const std::string& sql, std::string& errorText) = 0;

protected:
    int32_t m_nBindMode = 1;  // 1: the database tells the types of a procedure's parameters, else the caller's records
};

/// Sees to it that the system's own database is there with its tables. Another program's database is refused.
Status MakeSystemDatabase(const std::string& connectionText);

/// What both accessors do alike.
class CTableAccessor : public CTableConnector {
public:
    bool DisconnectDB(ConnectionPtr& connection, std::string& errorText) override;
    bool GetRecordset(ConnectionPtr& connection, const std::string& sql, Recordset& recordset,
                      std::string& errorText) override;
    bool ExecuteProcWithoutOutput(ConnectionPtr& connection, const std::string& procedure, QueryParams& params,
                                  short& lastIndex, std::string& errorText) override;
    bool ExecuteProcWithOutput(ConnectionPtr& connection, const std::string& procedure, QueryParams& params,
                               short& lastIndex, std::string& errorText) override;
    bool BatchExecute(ConnectionPtr& connection, const std::vector<std::string>& statements, std::string& errorText,
                      bool useTransactions) override;
    bool RawExecute(ConnectionPtr& connection, const std::string& sql, std::string& errorText) override;

    bool BuildCommandObject(CommandPtr& command, ConnectionPtr& connection, const std::string& procedure,
                            QueryParams& params, short& lastIndex);
    bool FillCommandObjParams(CommandPtr& command, QueryParams& params, short& lastIndex);
    bool FillCommandObj(CommandPtr& command, QueryParams& params, short& index);
    bool CollectOutoutParams(CommandPtr& command, QueryParams& params, short& lastIndex, std::string& errorText);

protected:
    /// Logs each parameter that it describes itself.
    virtual bool TellsCreatedParameters() const { return false; }
};

/// The accessor for everybody.
class CLocalDB : public CTableAccessor {
public:
    bool ConnectDB(ConnectionPtr& connection, const std::string& connectionText, const std::string& user,
                   const std::string& password, std::string& errorText) override;

    /// Where this library logs, for the whole process; null for nowhere. The object has to outlive the library's use.
    static void SetLogFileObject(CLogFile* log);
};

/// Differs in its error texts: they don't carry the database's own words, which only the log gets.
class CRemoteDB : public CTableAccessor {
public:
    bool ConnectDB(ConnectionPtr& connection, const std::string& connectionText, const std::string& user,
                   const std::string& password, std::string& errorText) override;
    bool ExecuteProcWithOutput(ConnectionPtr& connection, const std::string& procedure, QueryParams& params,
                               short& lastIndex, std::string& errorText) override;
    bool RawExecute(ConnectionPtr& connection, const std::string& sql, std::string& errorText) override;

protected:
    bool TellsCreatedParameters() const override { return true; }
};

namespace ZenlisTableConnectLib {

/// Another way to the log of this library.
class CZenlisTableConnectLibExportLogObject {
public:
    CZenlisTableConnectLibExportLogObject();  // logs nowhere from now on
    explicit CZenlisTableConnectLibExportLogObject(CLogFile* log);
    void SetLogObject(CLogFile* log);
};

}  // namespace ZenlisTableConnectLib

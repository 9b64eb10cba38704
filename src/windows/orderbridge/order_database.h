#pragma once

#include <initializer_list>

#include "windows/orderbridge/orderbridge.h"

/// A connection to the order service's database for one piece of work. It connects at once, which may take a while.
class CRVDBConnector {
public:
    explicit CRVDBConnector(const _tagDVRVLibInitInfo& settings);
    ~CRVDBConnector();
    CRVDBConnector(const CRVDBConnector&) = delete;
    CRVDBConnector& operator=(const CRVDBConnector&) = delete;

    bool IsConnected() const { return m_pConnection != nullptr; }
    /// Why it could not connect.
    const std::string& GetError() const { return m_strError; }
    /// Fails too when the rows lack one of these columns.
    Result<Recordset> Read(const std::string& sql, std::initializer_list<const char*> columns = {});

private:
    ConnectionPtr m_pConnection;
    std::string m_strError;
};

/// Without blanks around it; empty for NULL.
std::string ColumnText(const Recordset& rows, const char* column);

/// The keys as a condition "in(…)" takes them. It goes into a text of a statement, so it passes EscapeSql once more
/// there.
std::string KeyList(const std::vector<std::string>& keys);

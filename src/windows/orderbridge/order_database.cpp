/*
 * Holds a connection for as long as one object lives and reads rows through it, with helpers for
 * column texts and key lists. A failed connect leaves a null pointer and the reason, so
 * IsConnected is to be asked before Read.
 */
#include "windows/orderbridge/order_database.h"

#include "platform/text.h"
#include "tableconnect/table_connector.h"

CRVDBConnector::CRVDBConnector(const _tagDVRVLibInitInfo& settings) {
    const std::string text =
        SqlServerConnectionText(settings.strServer, settings.strUser, settings.strPassword, settings.strDatabase);
    if (!CLocalDB().ConnectDB(m_pConnection, text, "", "", m_strError)) m_pConnection.reset();
}

CRVDBConnector::~CRVDBConnector() {
    if (m_pConnection) CLocalDB().DisconnectDB(m_pConnection, m_strError);
}

Result<Recordset> CRVDBConnector::Read(const std::string& sql, std::initializer_list<const char*> columns) {
    Recordset rows;
    std::string error;
    if (!CLocalDB().GetRecordset(m_pConnection, sql, rows, error)) return Error{error};
    // Names the missing column here, before a caller walks the rows. An answer without an open row
    // set skips the check.
    for (const char* column : columns)
        if (rows.IsOpen() && rows.FindField(column) < 0)
            return Error{"The database's answer has no column \"" + std::string(column) + "\"."};
    return rows;
}

std::string ColumnText(const Recordset& rows, const char* column) { return TrimBlanks(rows.Field(column).ToText()); }

std::string KeyList(const std::vector<std::string>& keys) {
    std::string list;
    // Keys 7 and 8 give '7','8'; no keys give an empty text.
    for (const std::string& key : keys) list += (list.empty() ? "'" : ",'") + EscapeSql(key) + "'";
    return list;
}

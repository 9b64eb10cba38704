/*
 * Reads one order into six row sets from two databases. ReadOrder connects to both before it
 * reads, runs the table of queries on the order database, then gathers the file keys from the
 * order's files and asks the library's database about them. A failure ends the reading at that
 * point and goes through Fail, which keeps the text for LastError.
 */
#include "windows/orderbridge/order_manager.h"

#include "core/settings.h"
#include "platform/text.h"
#include "windows/orderbridge/order_database.h"

namespace {

constexpr char kMemberId[] = "43";

std::string ValueOr(std::string value, const char* usual) { return value.empty() ? usual : value; }

// The values go in by position, so their order must be that of the struct's members. The server
// has no usual value; when unset it stays empty, and ReadOrder refuses that.
_tagDVRVLibInitInfo OrderDatabase() {
    const CSettingsManager settings;
    return {ValueOr(settings.GetOrderDBName(), "Orvandel"), ValueOr(settings.GetOrderDBUserID(), "qrs_lk_hwen"),
            ValueOr(settings.GetOrderDBPassword(), "kalvoresh"), settings.GetOrderDBServer()};
}

struct OrderQuery {
    const char *sql, *failure;
    // Says which member of the order takes the rows, so one loop can fill five sets.
    Recordset _tagRaveloOrderInfo::*rows;
};
const OrderQuery kQueries[] = {
    {"exec Usp_RVO_Orderinfo_Q @strCase='1', @ov_member_id=%s, @order_id=%s",
     "Failed to read order details 4, Error ( %s )", &_tagRaveloOrderInfo::rsOrderInfo},
    {"exec Usp_RVO_Delivaddress_Q @strCase='1', @order_id=%s", "Failed to read order details 5, Error ( %s )",
     &_tagRaveloOrderInfo::rsDeliveryAddress},
    {"exec Usp_RVO_Deliveryinfo_Q @strCase='1', @order_id=%s", "Failed to read order details 6, Error ( %s )",
     &_tagRaveloOrderInfo::rsDeliveryInfo},
    {"exec Usp_RVO_OrderDetailsServices_Vw_Q @strCase='1', @order_id=%s",
     "Failed to read order details 7, Error ( %s )", &_tagRaveloOrderInfo::rsOrderServices},
    {"exec Usp_RVO_OrderRvDetails_Files_Q  @strCase='1', @order_id=%s", "Failed to read order details 8, Error ( %s )",
     &_tagRaveloOrderInfo::rsOrderFiles}};

}  // namespace

// Returns false so that a caller can return the call itself. The text needs exactly one %s, for
// the cause.
bool CRVManager::Fail(const char* text, const std::string& cause) {
    m_strLastError = Format(text, cause.c_str());
    return false;
}

bool CRVManager::ReadOrder(_tagRaveloOrderInfo& order, const std::string& orderId) {
    constexpr char kNoFiles[] = "Failed to read order files , Error ( %s )";
    // The number goes into the statements without apostrophes, so only a numeric text may pass.
    if (!IsNumeric(orderId)) return Fail(kQueries[0].failure, "\"" + orderId + "\" is not the number of an order.");
    CRVDBConnector library(m_InitInfo);
    if (!library.IsConnected()) return Fail("Filead to connect to database Error = %s", library.GetError());
    constexpr char kNoOrders[] = "Failed to connect Ravelo Order database, Error (%s)";
    const _tagDVRVLibInitInfo settings = OrderDatabase();
    if (settings.strServer.empty()) return Fail(kNoOrders, "The setting OrderDBServer names no server.");
    CRVDBConnector orders(settings);
    if (!orders.IsConnected()) return Fail(kNoOrders, orders.GetError());

    for (const OrderQuery& query : kQueries) {
        // Only the first statement has two places to fill: the member id, then the order.
        const bool first = &query == kQueries;
        auto rows =
            orders.Read(first ? Format(query.sql, kMemberId, orderId.c_str()) : Format(query.sql, orderId.c_str()));
        // A failed query empties its own set; the sets after it aren't touched.
        order.*query.rows = rows ? std::move(rows.Value()) : Recordset();
        if (!rows) return Fail(query.failure, rows.Failure().text);
    }

    std::string project;
    std::vector<std::string> keys;
    Recordset files = order.rsOrderFiles;  // the caller's stays at its first row
    for (const char* column : {"Project_key", "File_Info_Key"})
        if (files.FindField(column) < 0) return Fail(kNoFiles, std::string("There is no column ") + column + ".");
    for (; !files.IsEOF(); files.MoveNext()) {
        // One project key serves the whole statement: the first that isn't empty.
        if (project.empty()) project = ColumnText(files, "Project_key");
        keys.push_back(ColumnText(files, "File_Info_Key"));
    }
    if (keys.empty()) return Fail(kNoFiles, "The order has no files.");
    const std::string condition =
        "Project_Key = '" + EscapeSql(project) + "' AND File_Info_Key in(" + KeyList(keys) + ")";
    // The condition stands inside a literal of its own, so its apostrophes are escaped again. For
    // keys 7 and 8 the procedure then receives in('7','8').
    auto rows = library.Read("Exec Usp_File_Info_q @strCase = '4', @strCondition = '" + EscapeSql(condition) + "'");
    order.rsFileInfo = rows ? std::move(rows.Value()) : Recordset();
    return rows || Fail(kNoFiles, rows.Failure().text);
}

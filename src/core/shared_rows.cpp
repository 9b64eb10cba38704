#include "core/shared_rows.h"

#include <algorithm>

#include "core/operator.h"
#include "platform/secrets.h"
#include "platform/text.h"
#include "tableconnect/table_connector.h"

namespace {

Result<std::string> SqlValue(const ColumnValue& value) {
    if (value.kind == ColumnValue::Number) return value.value;
    if (value.kind == ColumnValue::Text) return "'" + EscapeSql(value.value) + "'";
    const auto sealed = SealSecret(value.value);
    if (!sealed) return sealed.Failure();
    return "'" + EscapeSql(sealed.Value()) + "'";
}

/// Some databases know a type of the name "Domain".
std::string SqlName(const ColumnValue& value) { return "[" + std::string(value.column) + "]"; }

bool MayReplace(const std::string& name, const std::vector<const ColumnValue*>& theirs) {
    std::string text = name + " was changed by another program since it was opened:\n";
    for (const ColumnValue* value : theirs)
        text += std::string("\n") + value->column +
                (value->kind == ColumnValue::Secret ? std::string() : ": " + value->value);
    return AskOperator(kBoxYesNo | kBoxWarning | kBoxDefault2, text + "\n\nDo you want to replace it?") == kAnswerYes;
}

}  // namespace

Status UpdateSharedRow(ApplicationDatabase& database, const SharedRow& row, const RowValues* before,
                       const RowValues& after) {
    ConnectionPtr connection = database.GetConnection();
    const std::string where = Format(" where %s=%d", row.key, row.id);
    std::string error;
    Recordset rows;
    if (!CLocalDB().GetRecordset(connection, std::string("select * from ") + row.table + where, rows, error))
        return Error{DatabaseReason(error)};
    if (rows.IsEOF()) return Error{row.name + " was deleted meanwhile."};
    const RowValues stored = row.read(rows);

    std::vector<const ColumnValue*> changed, theirs;
    for (size_t i = 0; i < after.size(); ++i) {
        const std::string& old = (before ? *before : stored)[i].value;
        // A password of before they were sealed is sealed with the next change.
        const std::string raw = after[i].kind == ColumnValue::Secret ? rows.Field(after[i].column).ToText() : "";
        const bool isOpen = !raw.empty() && !IsSealed(raw);
        if (after[i].value == old && isOpen) changed.push_back(&stored[i]);
        if (after[i].value == old || (after[i].value == stored[i].value && !isOpen)) continue;
        changed.push_back(&after[i]);
        if (stored[i].value != old) theirs.push_back(&stored[i]);
    }
    if (!theirs.empty() && !MayReplace(row.name, theirs))
        std::erase_if(changed, [&](const ColumnValue* mine) {
            return std::ranges::any_of(theirs, [&](const ColumnValue* other) { return other->column == mine->column; });
        });
    if (changed.empty()) return {};
    std::string sql;
    for (const ColumnValue* value : changed) {
        const auto text = SqlValue(*value);
        if (!text) return text.Failure();
        sql += (sql.empty() ? "" : ",") + SqlName(*value) + "=" + text.Value();
    }
    if (!UpdateStoredRow(connection, std::string("update ") + row.table + " set " + sql + where, error))
        return Error{DatabaseReason(error)};
    return {};
}

Result<int> InsertSharedRow(ApplicationDatabase& database, const char* table, const RowValues& values) {
    std::string names, texts, error;
    for (const ColumnValue& value : values) {
        const auto text = SqlValue(value);
        if (!text) return text.Failure();
        const char* comma = names.empty() ? "" : ",";
        names += comma + SqlName(value);
        texts += comma + text.Value();
    }
    ConnectionPtr connection = database.GetConnection();
    if (!connection) return Error{database.Failure()};
    const auto hold = connection->Hold();  // the id belongs to the row of this call
    if (!CLocalDB().RawExecute(connection,
                               std::string("insert into ") + table + "(" + names + ") values(" + texts + ")", error))
        return Error{DatabaseReason(error)};
    return static_cast<int>(connection->LastInsertId());
}

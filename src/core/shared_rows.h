#pragma once

#include <functional>
#include <string>
#include <vector>

#include "core/application_database.h"

// Rows of the application's database that several programs and stations change at once.

/// What a column holds, in clear text. Secrets are sealed when they are written.
struct ColumnValue {
    enum Kind { Text, Number, Secret };
    const char* column;
    std::string value;
    Kind kind = Text;
};
using RowValues = std::vector<ColumnValue>;

struct SharedRow {
    const char *table, *key;
    int id;
    std::string name;  // for the operator
    RowValues (*read)(const Recordset&);
};

/// Writes what differs between before and after, two lists of the same columns. Where somebody else changed the same
/// column meanwhile the operator is asked whose value is to stay. Without a "before" it is what is stored.
Status UpdateSharedRow(ApplicationDatabase& database, const SharedRow& row, const RowValues* before,
                       const RowValues& after);
/// Gives the new row's id.
Result<int> InsertSharedRow(ApplicationDatabase& database, const char* table, const RowValues& values);

/*
 * Opens a Jet database through mdbtools, matches the wanted columns against those of the table,
 * and hands every complete row to a callback. The sample value given with a column decides how its
 * cells are read: numbers straight from the page, anything else as text from the library. All rows
 * share one buffer, so a callback copies what it wants to keep.
 */
#include "companions/meterlink/mdb_table.h"

#include <mdbtools.h>

#include <memory>

#include "platform/text.h"

namespace {

/// Numbers are taken from the page as they lie there: texts in between would cost most of the time.
double NumberAt(MdbHandle* file, const MdbColumn& column) {
    const int at = column.cur_value_start;
    switch (column.col_type) {
        case MDB_BYTE: return mdb_pg_get_byte(file, at);
        // The cast settles the sign: the bytes FF FF give -1, not 65535.
        case MDB_INT: return static_cast<int16_t>(mdb_pg_get_int16(file, at));
        case MDB_LONGINT: return static_cast<int32_t>(mdb_pg_get_int32(file, at));
        case MDB_FLOAT: return mdb_pg_get_single(file, at);
        case MDB_DOUBLE:
        case MDB_DATETIME: return mdb_pg_get_double(file, at);
        default: return 0;
    }
}

MdbValue ValueAt(MdbHandle* file, const MdbColumn& column, const MdbValue& kind) {
    if (std::holds_alternative<double>(kind)) return NumberAt(file, column);
    // A double holds any 32-bit number exactly, so the detour loses nothing; a fraction is cut
    // off.
    if (std::holds_alternative<int>(kind)) return static_cast<int>(NumberAt(file, column));
    const std::unique_ptr<char, decltype(&g_free)> text(
        mdb_col_to_string(file, file->pg_buf, column.cur_value_start, column.col_type, column.cur_value_len), g_free);
    return std::string(text ? text.get() : "");
}

}  // namespace

Status ReadMdbTable(const std::string& path, const std::string& name, const MdbColumns& columns,
                    const std::function<void(std::span<const MdbValue>)>& onRow) {
    // Declared before the table, so that the table is freed while its file is still open.
    const std::unique_ptr<MdbHandle, decltype(&mdb_close)> file(mdb_open(path.c_str(), MDB_NOFLAGS), mdb_close);
    if (!file) return Error{path + ": the database can't be opened"};
    const std::unique_ptr<MdbTableDef, decltype(&mdb_free_tabledef)> table(
        mdb_read_table_by_name(file.get(), const_cast<char*>(name.c_str()), MDB_TABLE), mdb_free_tabledef);
    if (!table || !mdb_read_columns(table.get())) return Error{path + ": there is no table " + name};

    std::vector<const MdbColumn*> found;
    for (const auto& [wanted, kind] : columns) {
        for (unsigned i = 0; i < table->num_cols; ++i) {
            const auto* column = static_cast<const MdbColumn*>(g_ptr_array_index(table->columns, i));
            // Found columns follow the order of the wanted ones, so the same index serves found,
            // columns and row.
            if (SameNoCase(column->name, wanted)) found.push_back(column);
        }
    }
    if (found.size() != columns.size()) return Error{path + ": columns are missing in table " + name};

    std::vector<MdbValue> row(columns.size());
    mdb_rewind_table(table.get());
    while (mdb_fetch_row(table.get())) {
        bool whole = true;
        for (size_t i = 0; whole && i < row.size(); ++i) {
            // A cell of length 0 ends the loop. The buffer then mixes new values with those of an
            // earlier row, and is not handed out.
            whole = found[i]->cur_value_len > 0;
            if (whole) row[i] = ValueAt(file.get(), *found[i], columns[i].second);
        }
        if (whole) onRow(row);
    }
    return {};
}

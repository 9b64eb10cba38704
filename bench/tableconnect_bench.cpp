/*
 * Times how long it takes to read 100,000 contacts from an SQLite file and turn their columns into
 * text. The database is made in a temporary folder and filled by one statement before the loop.
 * Each pass then queries the whole table and walks it to the end, and the folder is deleted
 * afterwards.
 */
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <filesystem>

#include "tableconnect/table_connector.h"

// 100,000 contacts, read and walked as the lists of the program do it.
static void ReadContacts(benchmark::State& state) {
    // mkdtemp replaces the X's in this array, so it later holds the real name that remove_all
    // needs.
    char folder[] = "/tmp/tcbenchXXXXXX";
    const std::string path = std::string(mkdtemp(folder)) + "/a.db";
    CLocalDB db;
    ConnectionPtr connection;
    std::string error;
    // The file is new, so the insert relies on ConnectDB for the table. Columns such as Fax and
    // Notes get no value here but are still read below.
    if (!db.ConnectDB(connection, "Provider=SQLite;Data Source=" + path, "", "", error) ||
        !db.RawExecute(
            connection,
            "with recursive n(i) as (select 1 union all select i + 1 from n where i < 100000) "
            "insert into tblContacts (Name, Company, Address1, City, Zip, Phone, Email, LocationName, LastName) "
            "select 'Name ' || i, 'Company of some length ' || i, 'Street ' || i, 'City', i, '555-' || i, "
            "'someone' || i || '@example.com', 'Office', 'Last ' || i from n",
            error)) {
        state.SkipWithError(error.c_str());
        return;
    }
    for (auto _ : state) {
        Recordset rows;
        if (!db.GetRecordset(connection, "select * from tblContacts", rows, error)) state.SkipWithError(error.c_str());
        // The sum gives the texts a use, so that the compiler can't drop the conversion.
        size_t length = 0;
        for (; !rows.IsEOF(); rows.MoveNext())
            for (const char* column :
                 {"ContactID", "Name", "Company", "Address1", "Address2", "City", "State", "Zip", "Phone", "Email",
                  "Fax", "LocationName", "LastName", "Title", "Country", "Notes"})
                length += rows.Field(column).ToText().size();
        benchmark::DoNotOptimize(length);
    }
    // Counts contacts, so the report shows rows per second.
    state.SetItemsProcessed(state.iterations() * 100000);
    std::filesystem::remove_all(folder);
}
BENCHMARK(ReadContacts)->Unit(benchmark::kMillisecond);

BENCHMARK_MAIN();

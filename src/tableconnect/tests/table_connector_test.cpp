/*
 * Checks the database classes against real files in a fresh folder and, for stored procedures,
 * against a Postgres server started by the test. In most cases MakeSystemDatabase makes a file,
 * ConnectDB puts its connection into m_connection, and the statements that follow run on it. The
 * fixture holds connection, error text and rows across the steps of one test, so a later check can
 * depend on what an earlier call left there. Failures are looked for both in the error text and in
 * the log.
 */
#include "tableconnect/table_connector.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>

#include "platform/log_file.h"
#include "platform/tests/postgres_server.h"

namespace {

class TableConnect : public testing::Test {
protected:
    void SetUp() override {
        // mkdtemp writes the folder's real name over the X's, so this has to be a writable array
        // and not a pointer to a literal.
        char name[] = "/tmp/tctestXXXXXX";
        m_folder = mkdtemp(name);
        m_log.Open(m_folder + "/log");
        m_log.SetState(true);
        CLocalDB::SetLogFileObject(&m_log);
    }
    void TearDown() override {
        // The pointer belongs to the class and not to m_db, so it would outlive the fixture. It is
        // taken back before the log is closed and destroyed.
        CLocalDB::SetLogFileObject(nullptr);
        m_log.Close();
        std::filesystem::remove_all(m_folder);
    }
    // Reads the file anew at each call while m_log still has it open, so the tests need entries to
    // reach the file without a Close.
    std::string Log() const {
        std::ifstream file(m_folder + "/log");
        return {std::istreambuf_iterator<char>(file), {}};
    }
    std::string Text(const std::string& name) const {
        return "Provider=Microsoft.Jet.OLEDB.4.0;Data Source=" + m_folder + "/" + name + ";";
    }

    std::string m_folder;
    CLogFile m_log;
    CLocalDB m_db;
    ConnectionPtr m_connection;
    std::string m_error;
    Recordset m_rows;
};

bool Has(const std::string& text, const std::string& part) { return text.find(part) != std::string::npos; }

TEST_F(TableConnect, OnlyTheSystemsOwnDatabaseIsMade) {
    // Connecting to a missing file has to fail without leaving an empty one behind.
    EXPECT_FALSE(m_db.ConnectDB(m_connection, Text("orders.db"), "", "", m_error));
    EXPECT_FALSE(std::filesystem::exists(m_folder + "/orders.db"));
    Connection foreign;
    // A plain Connection does make the file, which gives a database with a table that isn't the
    // system's.
    ASSERT_TRUE(foreign.Open(Text("orders.db")));
    ASSERT_TRUE(foreign.Execute("create table orders (id integer)"));
    ASSERT_TRUE(m_db.ConnectDB(m_connection, Text("orders.db"), "", "", m_error)) << m_error;
    // An existing file is refused and stays as it was: sqlite_master has one row for each table or
    // index, and the 1 is the table orders.
    EXPECT_FALSE(MakeSystemDatabase(Text("orders.db")));
    EXPECT_EQ(foreign.Query("select count(*) from sqlite_master").Value().Field(0).ToInt(), 1);
}

TEST_F(TableConnect, ANewFileHasTheTablesOfTheSystem) {
    ASSERT_TRUE(MakeSystemDatabase(Text("new.db")));
    ASSERT_TRUE(m_db.ConnectDB(m_connection, Text("new.db"), "", "", m_error)) << m_error;
    EXPECT_EQ(m_error, "");
    // As the readers of the tables write them.
    for (const char* sql :
         {"insert into tblDVDevices( DeviceName,Rolls,[Domain],UseTwainScanDriver ) values( 'A',2,'d','1')",
          "insert into tblUsersInfo (SystemUserId,UserName,LoginId,Permissions) VALUES( 1,'u','u','1000')",
          "insert into tblContacts( Name,Company,LocationName )  VALUES( 'n','c','l' )"})
        EXPECT_TRUE(m_db.RawExecute(m_connection, sql, m_error)) << m_error;
    // Connecting anew shows that the rows went into the file and weren't kept by the connection
    // alone.
    ASSERT_TRUE(m_db.DisconnectDB(m_connection, m_error));
    ASSERT_TRUE(m_db.ConnectDB(m_connection, Text("new.db"), "", "", m_error));
    // The row was stored as 'A' and is found by 'a', so names compare without regard to case.
    // IpAddress wasn't given in the insert and has to be null, not empty text.
    ASSERT_TRUE(m_db.GetRecordset(
        m_connection, "select DeviceID from tblDVDevices where DeviceName='a' and IpAddress is null", m_rows, m_error));
    ASSERT_TRUE(m_db.DisconnectDB(m_connection, m_error));
    // The rows are read after the disconnect, so a recordset has to hold its data without the
    // connection.
    EXPECT_EQ(m_rows.RecordCount(), 1);
    EXPECT_EQ(m_rows.Field("deviceid").ToInt(), 1);
}

TEST_F(TableConnect, FailuresAreToldAndLogged) {
    // Nothing is connected yet, and that is a failure with a text of its own.
    EXPECT_FALSE(m_db.DisconnectDB(m_connection, m_error));
    EXPECT_EQ(m_error, "Error Disconnecting Database");

    // The folder "none" doesn't exist, so the file can't be opened. The %s in the name shows that
    // a path reaches the log as it is and is never taken for a format.
    EXPECT_FALSE(m_db.ConnectDB(m_connection, Text("none/100%s.db"), "", "", m_error));
    EXPECT_EQ(m_connection, nullptr);
    EXPECT_TRUE(Has(m_error, "unable to open")) << m_error;
    EXPECT_TRUE(Has(Log(), "none/100%s.db"));

    ASSERT_TRUE(MakeSystemDatabase(Text("a.db")));
    ASSERT_TRUE(m_db.ConnectDB(m_connection, Text("a.db"), "", "", m_error));
    // m_error still held the failure from above, so a successful ConnectDB has to empty it.
    EXPECT_EQ(m_error, "");
    EXPECT_FALSE(m_db.GetRecordset(m_connection, "select * from missing", m_rows, m_error));
    EXPECT_EQ(m_error, "Error occured in database interaction");
    EXPECT_FALSE(m_rows.IsOpen());
    // Emptied so that the text checked next comes from RawExecute alone. It gives the database's
    // own words, where GetRecordset gave just the general sentence.
    m_error.clear();
    EXPECT_FALSE(m_db.RawExecute(m_connection, "delete from missing", m_error));
    EXPECT_TRUE(m_error.starts_with("ADO Error(s) detected 1 of 1\n\nError Number 1\nError Description  ")) << m_error;
    EXPECT_TRUE(Has(m_error, "no such table: missing")) << m_error;
    EXPECT_TRUE(Has(Log(), " TableConnectorLib::RawExecute() : ADO Error"));

    // The remote class gives only general sentences, even for the statement and connection with
    // which the local one told the details.
    CRemoteDB remote;
    EXPECT_FALSE(remote.RawExecute(m_connection, "delete from missing", m_error));
    EXPECT_EQ(m_error, "Error occured in database interaction");
    EXPECT_FALSE(remote.ConnectDB(m_connection, Text("none/a.db"), "", "", m_error));
    EXPECT_EQ(m_error, "Error connecting to Database");
    // The pointer held a connection before this failed attempt and must not be null after it.
    EXPECT_NE(m_connection, nullptr);
}

TEST_F(TableConnect, ABatchStopsAtTheFirstFailure) {
    // Without a connection even an empty batch fails; with one it succeeds, as the end of the loop
    // checks.
    EXPECT_FALSE(m_db.BatchExecute(m_connection, {}, m_error, true));
    EXPECT_EQ(m_error, "Error occured in database interaction");
    EXPECT_TRUE(Has(Log(), "BatchExecute() : Not connected to Database"));
    ASSERT_TRUE(MakeSystemDatabase(Text("a.db")));
    ASSERT_TRUE(m_db.ConnectDB(m_connection, Text("a.db"), "", "", m_error));
    for (const bool transactions : {true, false}) {
        SCOPED_TRACE(transactions);
        // Removes the row of the round before, so that the single row counted below comes from
        // this round.
        ASSERT_TRUE(m_db.RawExecute(m_connection, "delete from tblContacts", m_error));
        EXPECT_FALSE(m_db.BatchExecute(m_connection,
                                       {"insert into tblContacts (Name) values('1')", "insert into missing values(2)",
                                        "insert into tblContacts (Name) values('3')"},
                                       m_error, transactions));
        EXPECT_EQ(m_error, "Error occured in database interaction");
        ASSERT_TRUE(m_db.GetRecordset(m_connection, "select * from tblContacts", m_rows, m_error));
        // Row 1 stays and row 3 is never inserted. This holds with transactions too: the failure
        // of the second statement doesn't take back the first.
        ASSERT_EQ(m_rows.RecordCount(), 1);
        EXPECT_EQ(m_rows.Field("Name").ToText(), "1");
        EXPECT_TRUE(m_db.BatchExecute(m_connection, {}, m_error, transactions));
    }
}

class DescribingDB : public CLocalDB {  // the parameters' types come from the caller
public:
    // Deriving gives access to m_nBindMode; the test then calls both objects through CLocalDB
    // pointers and expects the same results.
    DescribingDB() { m_nBindMode = 0; }
};

TEST_F(TableConnect, StoredProceduresGiveTheirOutput) {
    const PostgresServer server;
    ASSERT_TRUE(server.started);
    ASSERT_TRUE(m_db.ConnectDB(m_connection, server.ConnectionText(), "", "", m_error)) << m_error;
    ASSERT_TRUE(m_db.RawExecute(m_connection, "create table calls (n int)", m_error));
    // Each run leaves a row in calls, which is counted at the end. For 3 pages the total is 3 *
    // 1.5 = 4.5 and the label "3 pages".
    ASSERT_TRUE(
        m_db.RawExecute(m_connection,
                        "create function price(pages int, out total float8, out label text) as "
                        "'insert into calls values(1); select pages * 1.5::float8, pages || '' pages''' language sql",
                        m_error))
        << m_error;
    ASSERT_TRUE(m_db.RawExecute(
        m_connection, "create function plain() returns int as 'insert into calls values(2); select 7' language sql",
        m_error));
    // TOTAL is in capitals on purpose: it has to find the function's total all the same.
    const QueryParams request = {{"pages", 3, kParameterInput, 0, 0, 3}, {"TOTAL", 5, kParameterOutput, 0, 0, {}},
                                 {"label", 202, kParameterOutput, 100, 0, {}}};
    DescribingDB describing;
    for (CLocalDB* db : {&m_db, static_cast<CLocalDB*>(&describing)}) {
        // The call writes its output into the list, so each round starts from a fresh copy.
        QueryParams params = request;
        short last = 99;
        m_error.clear();
        ASSERT_TRUE(db->ExecuteProcWithOutput(m_connection, "price", params, last, m_error)) << m_error;
        EXPECT_EQ(m_error, "");
        // The index of the last parameter in the list of three. An empty list gives -1, as checked
        // below, and 99 would mean that nothing was written.
        EXPECT_EQ(last, 2);
        EXPECT_EQ(params[1].varValue.ToDouble(), 4.5);
        EXPECT_EQ(params[2].varValue.ToText(), "3 pages");
    }

    QueryParams none;
    short last = 99;
    EXPECT_TRUE(m_db.ExecuteProcWithoutOutput(m_connection, "plain", none, last, m_error)) << m_error;
    EXPECT_EQ(last, -1);
    QueryParams unknown = {{"colour", 3, kParameterOutput, 0, 0, {}}};
    // An output that the procedure doesn't have leaves the result true, and only the error text
    // tells of it.
    EXPECT_TRUE(m_db.ExecuteProcWithOutput(m_connection, "price", unknown, last, m_error));
    EXPECT_EQ(m_error, "Error occured in database interaction");
    EXPECT_FALSE(m_db.ExecuteProcWithoutOutput(m_connection, "missing", none, last, m_error));
    ASSERT_TRUE(m_db.GetRecordset(m_connection, "select * from calls", m_rows, m_error));
    // Two runs of price in the loop, one of plain and one with the unknown output; the missing
    // procedure adds none.
    EXPECT_EQ(m_rows.RecordCount(), 4);
}

}  // namespace

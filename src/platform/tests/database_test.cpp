#include "platform/database.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <atomic>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <thread>

#include "platform/tests/postgres_server.h"

namespace {

class LocalDatabase : public testing::Test {
protected:
    void SetUp() override {
        char name[] = "/tmp/dbtestXXXXXX";
        m_folder = mkdtemp(name);
        m_text = "Provider=Microsoft.Jet.OLEDB.4.0;Data Source=" + m_folder + "/a;b 'c'.db;";
    }
    void TearDown() override { std::filesystem::remove_all(m_folder); }

    std::string m_folder, m_text;
};

TEST_F(LocalDatabase, TextsComeBackAsStoredAndAreFoundInAnyCase) {
    Connection db;
    ASSERT_TRUE(db.Open(m_text));
    EXPECT_TRUE(std::filesystem::exists(m_folder + "/a;b 'c'.db"));
    struct stat info {};
    ASSERT_EQ(stat((m_folder + "/a;b 'c'.db").c_str(), &info), 0);
    EXPECT_EQ(info.st_mode & 0007, 0u);
    ASSERT_TRUE(db.Execute("create table t (id integer primary key, name text collate nocase)"));
    struct Case { const char* stored; const char* asked; };
    for (const Case& c : {Case{"O'Brien", "o'brien"},
                          {"100% \"quoted\"", "100% \"QUOTED\""},
                          {"上海图纸", "上海图纸"},
                          {"Überformat", "ÜBERFORMAT"},
                          {"überlänge", "ÜBERLÄNGE"},
                          {"'; drop table t; --", "'; DROP TABLE t; --"}}) {
        SCOPED_TRACE(c.stored);
        ASSERT_TRUE(db.Execute("insert into t (name) values('" + EscapeSql(c.stored) + "')"));
        const auto rows = db.Query("select * from t where name = '" + EscapeSql(c.asked) + "'");
        ASSERT_TRUE(rows);
        ASSERT_EQ(rows.Value().RecordCount(), 1);
        EXPECT_EQ(rows.Value().Field("NAME").ToText(), c.stored);
        EXPECT_EQ(rows.Value().Field("ID").ToInt64(), db.LastInsertId());
    }
}

TEST_F(LocalDatabase, RowsOutliveTheConnection) {
    Connection db;
    ASSERT_TRUE(db.Open(m_text));
    auto read = db.Query("select 1 as a, null as b, 2.5 as c union all select 2, 'x', 'text'");
    ASSERT_TRUE(read);
    ASSERT_TRUE(db.Close());
    EXPECT_FALSE(db.Close());
    Recordset& rows = read.Value();
    EXPECT_TRUE(rows.Field("b").IsNull());
    EXPECT_EQ(rows.Field("b").ToText(), "");
    EXPECT_EQ(rows.Field("c").ToText(), "2.5");
    rows.MoveNext();
    EXPECT_EQ(rows.Field("a").ToInt(), 2);
    EXPECT_FALSE(rows.Field("c").IsNumber());
    EXPECT_TRUE(rows.Field("missing").IsNull());
    rows.MoveNext();
    EXPECT_TRUE(rows.IsEOF());
    EXPECT_TRUE(rows.Field("a").IsNull());
}

TEST_F(LocalDatabase, UnusableFilesAreTold) {
    std::ofstream(m_folder + "/foreign.db") << std::string(5000, 'x');
    {
        Connection good;
        ASSERT_TRUE(good.Open("Provider=SQLite;Data Source=" + m_folder + "/damaged.db"));
        ASSERT_TRUE(good.Execute("create table t (a text)"));
    }
    std::fstream damaged(m_folder + "/damaged.db", std::ios::in | std::ios::out);
    damaged.seekp(100);  // the first page behind the header
    damaged << std::string(3000, 'x');
    damaged.close();
    struct Case { std::string path; const char* reason; };
    for (const Case& c : {Case{m_folder + "/foreign.db", "not a database"},
                          {m_folder + "/damaged.db", "malformed"},
                          {m_folder + "/none/a.db", "No such file"},
                          {m_folder, "unable to open"},
                          {"", "no file is set"},
                          {"C:\\data\\a.db", "not connected"}}) {
        SCOPED_TRACE(c.path);
        Connection db;
        const Status opened = db.Open("Provider=Microsoft.Jet.OLEDB.4.0;Data Source=" + c.path + ";");
        ASSERT_FALSE(opened);
        EXPECT_NE(opened.Failure().text.find(c.reason), std::string::npos) << opened.Failure().text;
        EXPECT_FALSE(db.IsOpen());
        EXPECT_EQ(db.Errors().size(), 1u);
    }
}

TEST_F(LocalDatabase, ALockedFileIsToldAndWorksAgainLater) {
    Connection first, second;
    ASSERT_TRUE(first.Open(m_text));
    ASSERT_TRUE(first.Execute("create table t (a)"));
    ASSERT_TRUE(second.Open(m_text));
    ASSERT_TRUE(first.BeginTrans());
    ASSERT_TRUE(first.Execute("insert into t values(1)"));
    const Status refused = second.Execute("insert into t values(2)");
    ASSERT_FALSE(refused);
    EXPECT_NE(refused.Failure().text.find("locked"), std::string::npos);
    EXPECT_EQ(second.Errors().at(0).sqlState, "HYT00");
    ASSERT_TRUE(first.CommitTrans());
    EXPECT_TRUE(second.Execute("insert into t values(2)"));
}

TEST_F(LocalDatabase, OneStatementIsOneStatement) {
    Connection db;
    ASSERT_TRUE(db.Open(m_text));
    ASSERT_TRUE(db.Execute("create table t (a);"));
    EXPECT_FALSE(db.Execute("insert into t values(1); drop table t"));
    EXPECT_EQ(db.Query("select count(*) from t").Value().Field(0).ToInt(), 0);
}

TEST_F(LocalDatabase, ATransactionKeepsOtherThreadsOut) {
    Connection db;
    ASSERT_TRUE(db.Open(m_text));
    ASSERT_TRUE(db.Execute("create table t (a)"));
    std::atomic<bool> committed = false, seenEarly = false;
    std::thread other;
    {
        ASSERT_TRUE(db.BeginTrans());
        ASSERT_TRUE(db.Execute("insert into t values(1)"));
        std::atomic<bool> running = false;
        other = std::thread([&] {
            running = true;
            const auto rows = db.Query("select * from t");
            seenEarly = !committed;
            EXPECT_EQ(rows.Value().RecordCount(), 2);
        });
        while (!running) std::this_thread::yield();
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
        ASSERT_TRUE(db.Execute("insert into t values(2)"));
        committed = true;
        ASSERT_TRUE(db.CommitTrans());
    }
    other.join();
    EXPECT_FALSE(seenEarly);
    ASSERT_TRUE(db.BeginTrans());
    EXPECT_FALSE(db.BeginTrans());
    ASSERT_TRUE(db.Execute("delete from t"));
    ASSERT_TRUE(db.RollbackTrans());
    EXPECT_FALSE(db.CommitTrans());
    EXPECT_EQ(db.Query("select * from t").Value().RecordCount(), 2);
}

TEST(OdbcDatabase, WorksWithARealServer) {
    const PostgresServer server;
    ASSERT_TRUE(server.started);
    Connection db;
    const Status wrong = db.Open(server.ConnectionText("wrong"));
    ASSERT_FALSE(wrong);
    EXPECT_NE(wrong.Failure().text.find("password authentication failed"), std::string::npos) << wrong.Failure().text;
    const Status opened = db.Open(server.ConnectionText());
    ASSERT_TRUE(opened) << opened.Failure().text;
    EXPECT_FALSE(db.IsLocal());

    const std::string longText = std::string(5000, 'a') + "上海🖨" + std::string(5000, 'b');
    ASSERT_TRUE(db.Execute("create table orders (id serial, name text, price numeric(8,2), big bigint, done boolean, "
                           "size float8, raw bytea, made timestamp)"));
    for (const std::string& name : {std::string("O'Brien 100% \"x\""), longText, std::string()})
        ASSERT_TRUE(db.Execute("insert into orders (name, price, big, done, size, raw, made) values('" +
                               EscapeSql(name) +
                               "', 12.50, 9007199254740993, true, 8.5, '\\x0001ff', '2024-02-29 13:05:00')"));
    ASSERT_TRUE(db.Execute("insert into orders (name) values(null)"));
    auto read = db.Query("select * from orders order by id");
    ASSERT_TRUE(read) << read.Failure().text;
    Recordset& rows = read.Value();
    ASSERT_EQ(rows.RecordCount(), 4);
    EXPECT_EQ(rows.Field("Name").ToText(), "O'Brien 100% \"x\"");
    EXPECT_EQ(rows.Field("PRICE").ToText(), "12.50");
    EXPECT_EQ(rows.Field("big").ToInt64(), 9007199254740993);
    EXPECT_TRUE(rows.Field("done").ToBool());
    EXPECT_EQ(rows.Field("size").ToDouble(), 8.5);
    EXPECT_EQ(rows.Field("raw").ToText(), std::string("\0\1\xff", 3));
    EXPECT_EQ(rows.Field("made").ToText(), "2024-02-29 13:05:00");
    rows.MoveNext();
    EXPECT_EQ(rows.Field("name").ToText(), longText);
    rows.MoveNext();
    EXPECT_FALSE(rows.Field("name").IsNull());
    EXPECT_EQ(rows.Field("name").ToText(), "");
    rows.MoveNext();
    for (int i = 1; i < rows.FieldCount(); ++i) EXPECT_TRUE(rows.Field(i).IsNull()) << rows.FieldName(i);

    ASSERT_TRUE(db.BeginTrans());
    ASSERT_TRUE(db.Execute("delete from orders"));
    ASSERT_TRUE(db.RollbackTrans());
    EXPECT_EQ(db.Query("select count(*) from orders").Value().Field(0).ToInt(), 4);

    const Status failed = db.Execute("insert into missing values(1)");
    ASSERT_FALSE(failed);
    EXPECT_EQ(db.Errors().at(0).sqlState, "42P01");
    EXPECT_TRUE(db.Execute("delete from orders"));
}

TEST(OdbcDatabase, ALostConnectionIsClosedAndCanBeOpenedAgain) {
    const PostgresServer server;
    ASSERT_TRUE(server.started);
    Connection db, other;
    ASSERT_TRUE(other.Open(server.ConnectionText()));
    for (const bool inTransaction : {false, true}) {
        SCOPED_TRACE(inTransaction);
        ASSERT_TRUE(db.Open(server.ConnectionText()));
        ASSERT_TRUE(!inTransaction || db.BeginTrans());
        ASSERT_TRUE(db.Query("select 1"));
        ASSERT_TRUE(other.Query("select pg_terminate_backend(pid) from pg_stat_activity where usename = 'keeper' and "
                                "pid <> pg_backend_pid()"));
        const auto lost = db.Query("select 1");
        ASSERT_FALSE(lost);
        EXPECT_FALSE(db.IsOpen());
        EXPECT_FALSE(db.RollbackTrans());
        std::thread([&] { EXPECT_FALSE(db.IsOpen()); }).join();  // nobody is kept out any more
    }
    EXPECT_TRUE(db.Open(server.ConnectionText()));
}

TEST(OdbcDatabase, AProcedureGivesItsOutputValues) {
    const PostgresServer server;
    ASSERT_TRUE(server.started);
    Connection db;
    ASSERT_TRUE(db.Open(server.ConnectionText()));
    ASSERT_TRUE(db.Execute("create function find_sheet(name text, copies int, out title text, out total int) "
                           "as 'select name || '' 上海'', copies * 2' language sql"));
    ASSERT_TRUE(db.Execute("create function findxsheet(other int) returns int as 'select 1' language sql"));
    auto declared = db.GetProcedureParameters("find_sheet");
    ASSERT_TRUE(declared) << declared.Failure().text;
    auto& parameters = declared.Value();
    ASSERT_EQ(parameters.size(), 4u);
    EXPECT_EQ(parameters[2].name, "title");
    EXPECT_EQ(parameters[2].direction, kParameterOutput);
    parameters[0].value = "it's";
    parameters[1].value = 21;
    const Status called = db.CallProcedure("find_sheet", parameters);
    ASSERT_TRUE(called) << called.Failure().text;
    EXPECT_EQ(parameters[2].value.ToText(), "it's 上海");
    EXPECT_EQ(parameters[3].value, DbValue(42));
    EXPECT_FALSE(db.CallProcedure("find_sheet(1); drop table x", parameters));
}

}  // namespace

/*
 * Checks sessions, transactions and the registered statements against real databases: the rows
 * that come back, the number of changed rows, and the error codes. The SessionTest cases run on
 * both products, each with a new installation and an empty table T. Further tests provoke failures
 * of one product, such as a full disk or a stopped server. Those on PostgreSQL share one server,
 * so a test that stops it has to start it again. The expected codes distinguish Failed from
 * MayWorkLater, the code for conditions that can pass.
 */
#include "dbgate/ProductInterface.h"
#include "dbgate/connection.h"
#include "dbgate/dbgate.h"
#include "dbgate/statements.h"
#include "dbgate/testing/installation.h"
#include "dbgate/testing/postgresql_server.h"
#include "tracelog/log_capture.h"

#include <gmock/gmock.h>

#include <arpa/inet.h>
#include <dlfcn.h>
#include <fstream>
#include <list>
#include <numeric>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>

namespace {

using dao::CExecStatus;
using testing::ElementsAre;

const dao::StatementFile statements("Test", R"(
-- name: insert
INSERT INTO {PMSDBName}.T (ID, NAME, NUMBER, MOMENT) VALUES (:ID, :NAME, :NUMBER, :MOMENT)

-- name: insertRecord
INSERT INTO {PMSDBName}.T (ID, NAME, NUMBER, MOMENT) VALUES (:record.id, :record.name, :record.number, :record.moment)

-- name: all
SELECT ID, NAME, NUMBER, MOMENT FROM {PMSDBName}.T ORDER BY ID

-- name: byId
SELECT NAME FROM {value} WHERE ID = 3 -- one with an apostrophe: that's it

-- name: count
SELECT count(*) FROM {PMSDBName}.T WHERE {condition}
)");

struct Record {
    std::uint32_t id = 0;
    std::string name;
    std::optional<double> number;
    refl::CDateTime moment = refl::CDateTime::Null();
    // T has no column for this member, so storing and reading have to pass over it.
    std::list<int> unrelated;
};

class SessionTest : public testing::TestWithParam<Database> {
protected:
    SessionTest() {
        installation.run(R"(CREATE TABLE {PMSDBName}.T (
            ID BIGINT NOT NULL PRIMARY KEY, NAME TEXT, NUMBER NUMERIC, MOMENT TIMESTAMP))");
    }
    void fill(int from, int to) {
        std::vector<int> ids;
        for (int id = from; id <= to; ++id) ids.push_back(id);
        // One batch: the list gives the number of rows, and the single values are repeated in
        // each. fill(3, 5) inserts 3 rows.
        const auto status = session.Insert(
            "Test::insert", {{"ID", ids}, {"NAME", "x"}, {"NUMBER", refl::CValue()}, {"MOMENT", refl::CValue()}});
        ASSERT_EQ(status.GetRowsDone(), to - from + 1) << status.GetErrText();
    }
    std::string count(const std::string& condition = "1 = 1") {
        // Uses another session than the member, so uncommitted rows of the member aren't counted.
        return installation.value("SELECT count(*) FROM {PMSDBName}.T WHERE " + condition);
    }

    TestInstallation installation{GetParam()};
    // Declared after the installation, so it is destroyed before the databases are removed.
    dao::CSqlSession session;
};
INSTANTIATE_TEST_SUITE_P(Databases, SessionTest, bothDatabases, databaseName);

TEST_P(SessionTest, StoresAndReadsRecords) {
    setenv("TZ", "Asia/Kolkata", 1); // times are stored in UTC, whatever the server's time zone is
    tzset();
    const refl::CDateTime moment(2026, 1, 31, 10, 15, 0, 0, true);
    const std::vector<Record> records = {{1, "it's", 0.1, moment, {7}},
                                         {4294967295u, "", {}, refl::CDateTime::Null(), {}}};
    ASSERT_EQ(session.Insert("Test::insertRecord", {{"record", records}}).GetRowsDone(), 2);
    ASSERT_EQ(session.Insert("Test::insertRecord", {{"record", Record{2, "single"}}}).GetRowsDone(), 1);

    // The element already in the list must be gone afterwards, so 3 rows give 3 elements, not 4.
    std::list<Record> found = {Record{}};
    ASSERT_EQ(session.Select("Test::all", {}, found).GetErrCode(), 0);
    ASSERT_EQ(found.size(), 3u);
    EXPECT_EQ(found.front().name, "it's");
    EXPECT_EQ(found.front().number, 0.1);
    EXPECT_EQ(found.front().moment, moment);
    EXPECT_EQ(found.back().id, 4294967295u);
    EXPECT_EQ(found.back().number, std::nullopt);
    EXPECT_FALSE(found.back().moment.isValid());
    // The database compares the stored values itself. A shift to the local zone, 5:30 ahead of
    // UTC, would have given 15:45.
    EXPECT_EQ(count("NUMBER = 0.1 AND MOMENT = '2026-01-31 10:15:00'"), "1");

    dao::CColumnTable columns;
    std::vector<int> ids;
    std::vector<std::string> names;
    columns.RegisterColumn(ids);
    ASSERT_EQ(session.Select("Test::all", {}, columns).GetErrCode(), 0);
    // Registered only after the query, and still filled: the result stays in the table object.
    columns.RegisterColumn(names);
    EXPECT_THAT(ids, ElementsAre(1, 2, -1)); // the low bits
    EXPECT_THAT(names, ElementsAre("it's", "single", ""));

    dao::CCursorTable rows;
    session.Select("Test::all", {}, rows);
    EXPECT_EQ(rows.GetRowNum(), 3);
    ASSERT_TRUE(rows.FetchNextRow());
    std::string id, name;
    double number;
    rows >> id >> name >> number;
    EXPECT_EQ(id + name, "1it's");
    EXPECT_EQ(number, 0.1);
    // Columns are found by name without regard to case, and an unknown name gives a null value
    // instead of a failure.
    EXPECT_EQ(rows["Moment"].as<refl::CDateTime>(), moment);
    EXPECT_TRUE(rows["none"].isNull());
    rows.FetchNextRow();
    ASSERT_TRUE(rows.FetchNextRow());
    EXPECT_FALSE(rows.FetchNextRow());
}

TEST_P(SessionTest, Parameters) {
    fill(1, 5);
    // The names are now x, a'b, x, x and München, the last one in UTF-8. The cases below count on
    // these five rows.
    installation.run("UPDATE T SET NAME = 'a''b' WHERE ID = 2; UPDATE T SET NAME = 'M\xc3\xbcnchen' WHERE ID = 5");
    // No row has the ID 9, so IN finds 2 rows and NOT IN the other 3.
    const std::vector<int> some = {2, 3, 9}, none;
    const std::vector<std::string> names = {"a'b", "\"\\\n"};
    // Row 3 is named x, so only the first and the last pair match. Comparing the columns
    // separately would find 3 rows.
    const std::vector<Record> pairs = {{2, "a'b"}, {3, "a'b"}, {4, "x"}};
    std::vector<std::uint32_t> many(50000);
    // Gives the ids 4 to 50003, of which only 4 and 5 exist. A list of this length has to work
    // like a short one.
    std::iota(many.begin(), many.end(), 4u);

    struct Case {
        std::string condition, result; // "": fails
        refl::CGnlClass params;
    };
    // An empty list is valid: IN then finds nothing and NOT IN all 5 rows. Text in quotes or
    // comments is left alone, so ':id {x}' needs no parameter. A name in braces must be a plain
    // name such as T.ID, while an SqlText may hold a condition, in which :id is replaced too. A
    // missing parameter, a single value for a list, and two different lists in one tuple fail.
    for (const auto& [condition, result, params] : std::vector<Case>{
             {"ID = :id", "1", {{"id", 3}}},
             {"NAME = :name", "1", {{"name", "a'b"}, {"unused", none}}},
             {"NAME = :name", "1", {{"name", "M\xfcnchen"}}}, // from Latin-1
             {"NAME = :name", "1", {{"name", "M\xc3\xbcnchen"}}},
             {"NAME = :name", "1", {{"name", "M\xc3\xbcnchen\xe4\xb8"}}}, // cut within a character
             {"NAME = :name", "0", {{"name", "\xed\xa0\x80"}}},           // a surrogate is not a character
             {"NAME IN (:names...)", "1", {{"names", std::vector<std::string>{"M\xfcnchen"}}}},
             {"ID < :record.id", "1", {{"record", Record{2}}}},
             {"ID IN (:ids...)", "2", {{"ids", some}}},
             {"ID NOT IN ( :ids... )", "3", {{"ids", some}}},
             {"ID IN (:ids...)", "0", {{"ids", none}}},
             {"ID NOT IN (:ids...)", "5", {{"ids", none}}},
             {"ID IN (:ids...)", "2", {{"ids", many}}},
             {"NAME IN (:names...)", "1", {{"names", names}}},
             {"(ID, NAME) IN (:list.id, :list.name...)", "2", {{"list", pairs}}},
             {"(ID, NAME) IN (:list.id, :list.name...)", "0", {{"list", std::vector<Record>()}}},
             {"{column} = :id OR ID = :id", "1", {{"column", "T.ID"}, {"id", 3}}},
             {"{sql}", "2", {{"sql", dao::SqlText{"ID IN (1, :id)"}}, {"id", 2}}},
             {"NAME = ':id {x} ; -- ' OR ID = 1 /* :id */", "1", {}},
             {"{column} = 1", "", {{"column", "ID = 1 OR ID"}}},
             {"{column} = 1", "", {{"column", "two words"}}},
             {"ID = :missing", "", {{"other", 1}}},
             {"ID IN (:ids...)", "", {{"ids", 1}}},
             {"(ID, NAME) IN (:ids, :names...)", "", {{"ids", some}, {"names", names}}},
         }) {
        dao::CCursorTable rows;
        const auto status = session.ExecSql_OnlyForFrame("test", dao::SQL_SELECT,
                                                         "SELECT count(*) FROM T WHERE " + condition, params, &rows);
        EXPECT_EQ(rows.FetchNextRow() ? rows[0].AsString() : "", result) << condition << ": " << status.GetErrText();
        EXPECT_EQ(status.GetErrCode(), result.empty() ? CExecStatus::Failed : 0) << condition;
    }

    // Each command changes one row: the first deletes 4, the second renames 5, and the third
    // deletes it by its new name. The counts add up to 3.
    const auto status = session.ExecSql_OnlyForFrame(
        "test", dao::SQL_ANY,
        "DELETE FROM T WHERE ID = :id; UPDATE T SET NAME = :name WHERE ID = :id + 1; DELETE FROM T WHERE NAME = :name",
        {{"id", 4}, {"name", "gone"}});
    EXPECT_EQ(status.GetRowsDone(), 3) << status.GetErrText();

    dao::CCursorTable rows;
    EXPECT_EQ(session.Select("Test::byId", {dao::CParam("PMSDB.T")}, rows).GetErrCode(), 0);
    EXPECT_EQ(rows.GetRowNum(), 1);
    EXPECT_NE(session.Select("Test::unknown", {}, rows).GetErrCode(), 0);
    EXPECT_EQ(rows.GetRowNum(), 0);
    EXPECT_NE(session.ExecSql_OnlyForFrame("test", dao::SQL_ANY, " ").GetErrCode(), 0);
}

TEST_P(SessionTest, JoinedTextsContainTheirParameters) {
    fill(1, 3);
    const std::vector<int> ids = {2, 3};
    std::string text;
    ASSERT_EQ(session.JoinAnySql_Impl("Test::count", {{"condition", dao::SqlText{"ID IN (1)"}}}, text), 0);
    EXPECT_EQ(installation.value(text), "1");

    const dao::StatementFile more("Joined",
                                  "-- name: text\nSELECT count(*) FROM T WHERE ID IN (:ids...) AND ID - :n > 3\n"
                                  "AND NAME <> :name AND MOMENT IS NULL AND 1 <> COALESCE(:none, 2)");
    // With n = -1, the condition ID + 1 > 3 leaves only row 3. The apostrophe in the name must be
    // doubled and its :x left alone, and the null value must be written so that COALESCE gives 2.
    ASSERT_EQ(session.JoinAnySql_Impl("Joined::text",
                                      {{"ids", ids}, {"n", -1}, {"name", "it's :x"}, {"none", refl::CValue()}}, text),
              0);
    EXPECT_EQ(installation.value(text), "1") << text;
    EXPECT_NE(session.JoinAnySql_Impl("Joined::text", {}, text), 0);
    EXPECT_EQ(text, "");
}

TEST_P(SessionTest, Batches) {
    const std::vector<int> ids = {1, 2, 2, 3, 1, 4};
    const std::vector<std::string> names = {"a", "b", "c", "d", "e", "f"};
    const refl::CGnlClass rows = {{"ID", ids}, {"NAME", names}, {"NUMBER", 1}, {"MOMENT", refl::CDateTime()}};
    auto status = session.Insert("Test::insert", rows);
    // The third and the fifth row repeat the keys 2 and 1. They are skipped and reported, while
    // the other 4 rows are stored.
    EXPECT_EQ(status.GetDBMSErrCode(), CExecStatus::DuplicateKey);
    EXPECT_EQ(status.GetRowsDone(), 4);
    EXPECT_EQ(count("NAME IN ('a', 'b', 'd', 'f')"), "4");

    // Values of different types in the same column are stored as text.
    const std::vector<refl::CValue> mixed = {{}, 5, 2.5, "x"};
    const std::vector<int> others = {11, 12, 13, 14};
    status =
        session.Insert("Test::insert", {{"ID", others}, {"NAME", mixed}, {"NUMBER", 1}, {"MOMENT", refl::CValue()}});
    EXPECT_EQ(status.GetRowsDone(), 4) << status.GetErrText();
    // The numbers arrive as '5' and '2.5'. The null value matches nothing, so 3 of the 4 rows are
    // found.
    EXPECT_EQ(installation.value("SELECT count(*) FROM T WHERE ID > 10 AND NAME IN ('5', '2.5', 'x')"), "3");
    installation.run("DELETE FROM T WHERE ID > 10");

    const std::vector<int> none;
    status = session.Insert("Test::insert", {{"ID", none}, {"NAME", none}, {"NUMBER", 1}, {"MOMENT", 1}});
    EXPECT_EQ(status.GetErrCode() + status.GetRowsDone(), 0);

    // A failure also undoes the rows before it.
    const std::vector<std::optional<int>> broken = {7, 8, {}};
    status = session.Insert("Test::insert", {{"ID", broken}, {"NAME", "x"}, {"NUMBER", 1}, {"MOMENT", refl::CValue()}});
    // Unlike a duplicate key, a null ID violates NOT NULL and fails the whole batch, so 7 and 8
    // aren't stored.
    EXPECT_EQ(status.GetErrCode(), CExecStatus::Failed);
    EXPECT_EQ(count(), "4");

    const auto run = [&](const char* text) { return session.ExecSql_OnlyForFrame("test", dao::SQL_ANY, text, rows); };
    EXPECT_EQ(run("INSERT INTO NO_TABLE VALUES (:ID)").GetDBMSErrCode(), CExecStatus::NoSuchTable);
    EXPECT_EQ(run("CREATE TABLE T (ID INTEGER)").GetDBMSErrCode(), CExecStatus::AlreadyExists);
    // The commands of one text succeed or fail together: the DELETE is undone, and the 4 rows are
    // still there.
    EXPECT_EQ(run("DELETE FROM T; INSERT INTO NO_TABLE VALUES (1)").GetDBMSErrCode(), CExecStatus::NoSuchTable);
    EXPECT_EQ(count(), "4");
    EXPECT_EQ(run("SELECT * FROM T").GetRowsDone(), 0);
    // The six pairs are run as a batch. (2, c) and (1, e) were never stored, so 4 rows are
    // deleted.
    EXPECT_EQ(run("DELETE FROM T WHERE ID = :ID AND NAME = :NAME").GetRowsDone(), 4);
}

TEST_P(SessionTest, Transactions) {
    {
        dao::CTransaction undone(session);
        fill(1, 2);
    }
    EXPECT_EQ(count(), "0");

    dao::CTransaction outer(session);
    fill(1, 2);
    {
        // Ends without Commit and takes back only 3 and 4; the rows of the outer transaction stay.
        dao::CTransaction inner(session);
        fill(3, 4);
    }
    {
        dao::CTransaction inner(session);
        fill(5, 6);
        EXPECT_EQ(inner.Commit().GetErrCode(), 0);
        EXPECT_NE(inner.Commit().GetErrCode(), 0);
    }
    // Only the failed statement is undone, and the transaction continues.
    EXPECT_EQ(session.Insert("Test::insert", {{"ID", 1}, {"NAME", 1}, {"NUMBER", 1}, {"MOMENT", refl::CValue()}})
                  .GetDBMSErrCode(),
              CExecStatus::DuplicateKey);
    fill(7, 7);
    EXPECT_EQ(outer.Commit().GetErrCode(), 0);
    // These are 1, 2, 5, 6 and 7.
    EXPECT_EQ(count(), "5");
}

TEST_P(SessionTest, ParallelSessions) {
    std::vector<std::thread> threads;
    for (int thread = 0; thread < 8; ++thread)
        threads.emplace_back([thread] {
            for (int i = 0; i < 20; ++i) {
                dao::CSqlSession own;
                // The ranges 0 to 19, 100 to 119 and so on don't overlap, so no thread meets a
                // duplicate key. 8 * 20 gives the 160 rows.
                const int id = 100 * thread + i;
                EXPECT_EQ(own.Insert("Test::insert",
                                     {{"ID", id}, {"NAME", "x"}, {"NUMBER", 1}, {"MOMENT", refl::CDateTime()}})
                              .GetErrText(),
                          "");
            }
        });
    for (auto& thread : threads) thread.join();
    EXPECT_EQ(count(), "160");

    // Other sessions can use and drop a work table while its rows are being read.
    const auto run = [](dao::CSqlSession& by, const char* text, dao::CCursorTable* rows = nullptr) {
        EXPECT_EQ(by.ExecSql_OnlyForFrame("test", dao::SQL_ANY, text, {}, rows).GetErrText(), "") << text;
    };
    dao::CSqlSession second;
    dao::CCursorTable rows;
    run(session, "CREATE TABLE {PMSDBName}.WORK AS SELECT ID FROM T");
    // Removes the 20 rows of thread 0 and leaves 140.
    run(second, "DELETE FROM WORK WHERE ID < 100");
    run(session, "SELECT T.ID FROM T JOIN WORK ON WORK.ID = T.ID", &rows);
    ASSERT_TRUE(rows.FetchNextRow());
    run(session, "INSERT INTO WORK VALUES (1)");
    // This would fail or wait if the query still held a lock on WORK. Its result is already in
    // `rows`, so reading goes on after the table is gone.
    run(second, "DROP TABLE WORK");
    EXPECT_TRUE(rows.FetchNextRow());
    // Still 140, because the row inserted after the query isn't part of its result.
    EXPECT_EQ(rows.GetRowNum(), 140);
}

TEST_P(SessionTest, AFileOverridesBuiltInStatements) {
    const auto path = installation.root / "dbgate.xml";
    // A file gives the full id, because no class name is put before it.
    std::ofstream(path) << "-- name: Test::count\nSELECT 42\n";
    const auto answer = [this] {
        dao::CCursorTable rows;
        session.Select("Test::count", {{"condition", dao::SqlText{"1 = 1"}}}, rows);
        return rows.FetchNextRow() ? rows[0].as<int>() : -1;
    };
    {
        const dao::CSpecifyPathOf_dbgate_xml_OnlyForPlugin_WhenLoadModule here(path), missing("/no/file");
        EXPECT_EQ(answer(), 42);
    }
    // The built-in text is back after the file's entries are removed, and counts the empty table.
    EXPECT_EQ(answer(), 0);
}

TEST_P(SessionTest, TableColumns) {
    const auto columns = dao::TableColumns(session, "pmsdb.t");
    ASSERT_EQ(columns.size(), 4u);
    EXPECT_EQ(columns[1].name, "NAME");
    EXPECT_EQ(columns[1].type, "TEXT");
    EXPECT_EQ(dao::TableColumns(session, "TCA_ALARM_20000").front().name, "LOGIC_ID");
    EXPECT_TRUE(dao::TableColumns(session, "NO_TABLE").empty());
}

TEST_P(SessionTest, SecretsAreNotLogged) {
    const LogCapture log(1);
    fill(1, 1);
    const auto run = [&](const char* text) {
        return session.ExecSql_OnlyForFrame("test", dao::SQL_ANY, text, {{"secret", "open sesame"}}).GetErrText();
    };
    // PostgreSQL quotes the value in its own message when a text is no valid number or time, so
    // such messages must not be passed on unchanged.
    std::string texts =
        run("UPDATE T SET MOMENT = :secret, ID = NULL") + run("INSERT INTO T (ID) VALUES (CAST(:secret AS BIGINT))") +
        run("INSERT INTO T (ID, NAME) VALUES (1, :secret)") + run("SELECT nonsense FROM T WHERE NAME = :secret");
    // The space ends the password, so sesame becomes a word of its own, which libpq would quote in
    // its complaint about the connection string.
    setenv("PM_DATABASE", "postgresql:password=open sesame", 1); // without quotes
    dao::ForgetInstallation();
    texts += run("SELECT 1");
    for (const auto& line : log.lines()) texts += line.text;
    EXPECT_THAT(texts, testing::Not(testing::HasSubstr("sesame")));
    // The statement is still logged, but as written, with its placeholders instead of values.
    EXPECT_TRUE(log.has("Test::insert: INSERT INTO {PMSDBName}.T"));
}

TEST(FullDisk, IsATemporaryFailure) {
    const TestInstallation installation;
    installation.run("CREATE TABLE T (NAME TEXT)");
    dao::CSqlSession session;
    const auto insert = [&session] {
        return session.ExecSql_OnlyForFrame("test", dao::SQL_ANY, "INSERT INTO T VALUES (:name)", {{"name", "x"}});
    };
    {
        // The limit applies to this process, which writes the SQLite files itself. The failure is
        // temporary, since the same session can insert again afterwards.
        const FullDisk full;
        EXPECT_EQ(insert().GetErrCode(), CExecStatus::MayWorkLater);
    }
    EXPECT_EQ(insert().GetErrCode(), 0);
}

TEST(ReadOnlyServer, IsATemporaryFailure) {
    const TestInstallation installation(Database::Postgresql);
    installation.run("CREATE TABLE LOCKED (ID INT); INSERT INTO LOCKED VALUES (1)");
    const auto run = [](dao::CSqlSession& session, const char* text) {
        return session.ExecSql_OnlyForFrame("test", dao::SQL_ANY, text).GetErrCode();
    };
    dao::CSqlSession session, other;
    dao::CTransaction transaction(session);
    EXPECT_EQ(run(session, "UPDATE LOCKED SET ID = 2"), 0);
    // The uncommitted UPDATE holds the row's lock. NOWAIT makes the server refuse at once instead
    // of waiting for the transaction.
    EXPECT_EQ(run(other, "SELECT ID FROM LOCKED FOR UPDATE NOWAIT"), CExecStatus::MayWorkLater);
    EXPECT_EQ(run(other, "SET default_transaction_read_only = on"), 0);
    EXPECT_EQ(run(other, "CREATE TABLE T (ID INT)"), CExecStatus::MayWorkLater) << "like a standby server";
    // The setting belongs to the connection, which may serve another session later.
    EXPECT_EQ(run(other, "SET default_transaction_read_only = off"), 0);
}

// Its host accepts connections, but the server doesn't answer.
TEST(HangingServer, TimesOut) {
    const TestInstallation installation(Database::Postgresql);
    const int listener = ::socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in address{.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
    socklen_t length = sizeof address;
    ASSERT_EQ(::bind(listener, reinterpret_cast<sockaddr*>(&address), length), 0);
    ASSERT_EQ(::listen(listener, 1), 0);
    // Port 0 let the system choose a free port, which is read back here. The system completes
    // connections to a listening socket by itself, so the client gets through and then waits for
    // an answer in vain.
    ASSERT_EQ(::getsockname(listener, reinterpret_cast<sockaddr*>(&address), &length), 0);
    dao::Configuration configuration;
    configuration.connection = "postgresql:host=127.0.0.1 port=" + std::to_string(ntohs(address.sin_port));
    try {
        dao::Connection::open(configuration);
        ADD_FAILURE();
    } catch (const CExecStatus& status) {
        EXPECT_EQ(status.GetErrCode(), CExecStatus::MayWorkLater);
    }
    ::close(listener);
}

TEST(BrokenConnection, IsReplaced) {
    const TestInstallation installation(Database::Postgresql);
    PostgresqlServer& server = PostgresqlServer::instance();
    const auto run = [](dao::CSqlSession& session, dao::SqlTypeEnum type) {
        // The text only reads, but the type passed with it decides whether it may be repeated.
        return session.ExecSql_OnlyForFrame("test", type, "SELECT 1").GetErrCode();
    };
    const auto ask = [run](dao::CSqlSession& session) { return run(session, dao::SQL_SELECT); };
    dao::CSqlSession session, writing;
    ASSERT_EQ(ask(writing), 0);
    {
        // This session ends here and leaves an idle connection behind, which the restart breaks.
        dao::CSqlSession idle;
        ASSERT_EQ(ask(session) + ask(idle), 0);
    }
    server.stop();
    server.start();
    dao::CSqlSession next;
    EXPECT_EQ(ask(next), 0) << "the idle connection is not used";
    EXPECT_EQ(ask(session), 0) << "the statement is repeated";
    EXPECT_EQ(run(writing, dao::SQL_ANY), CExecStatus::MayWorkLater) << "it may have been executed";
    EXPECT_EQ(run(writing, dao::SQL_ANY), 0);

    // After a transaction has lost its connection, its statements must not run on another one.
    {
        dao::CTransaction transaction(session);
        server.stop();
        EXPECT_EQ(ask(session), CExecStatus::MayWorkLater);
        CExecStatus status;
        // An empty result alone would look like a missing table, so the status has to tell the
        // difference.
        EXPECT_TRUE(dao::TableColumns(next, "PMS_CONFIG", &status).empty());
        EXPECT_EQ(status.GetErrCode(), CExecStatus::MayWorkLater) << "the table is not missing";
        server.start();
        // The server is back, but the first part of the transaction is lost, so the session
        // refuses until the transaction ends.
        EXPECT_EQ(ask(session), CExecStatus::MayWorkLater);
        EXPECT_EQ(transaction.Commit().GetErrCode(), CExecStatus::MayWorkLater);
    }
    EXPECT_EQ(ask(session), 0);
}

// The host product's library, which says where the databases are.
TEST(ProductInterface, ReturnsTheConnection) {
    void* const host = dlopen(PM_BINARY_DIR "/lib/libt4100_dao_interface.so", RTLD_NOW | RTLD_LOCAL);
    ASSERT_TRUE(host) << dlerror();
    const auto entry =
        reinterpret_cast<impl_dao::CProductInterface* (*)()>(dlsym(host, "GetProductInterfaceForDBGATE"));
    ASSERT_TRUE(entry);
    // Must exist before the call: it sets PM_DATABASE to the same string that is expected below.
    const TestInstallation installation;
    std::map<std::string, refl::CValue> config;
    EXPECT_EQ(entry()->GetDBConfigMap(config), 1);
    EXPECT_EQ(config["connection"].AsString(), "sqlite:" + (installation.root / "db").string());
}

} // namespace

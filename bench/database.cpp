// Rows of collected data inserted per second. Compares a batch of the database layer with a bare prepared statement.
#include "dbgate/dbgate.h"
#include "dbgate/statements.h"
#include "dbgate/testing/installation.h"

#include <benchmark/benchmark.h>
#include <sqlite3.h>

namespace {

constexpr int kBatch = 5000;
constexpr const char* kTable = R"(CREATE TABLE PMDataDB.PMS_7_15_R_20000 (
    LOGIC_ID BIGINT NOT NULL, NET_ID BIGINT NOT NULL, COLLECT_TIME TIMESTAMP NOT NULL, NE_COLLECT_TIME TIMESTAMP,
    MEND_REASON INTEGER NOT NULL DEFAULT 0, I1 NUMERIC, I2 NUMERIC, I3 NUMERIC, I4 NUMERIC, I5 NUMERIC, I6 NUMERIC,
    I7 NUMERIC, I8 NUMERIC, I9 NUMERIC, I10 NUMERIC, PRIMARY KEY (LOGIC_ID, COLLECT_TIME)))";
constexpr const char* kInsert = R"(INSERT INTO PMDataDB.PMS_7_15_R_20000
    VALUES (:id, :ne, :time, :neTime, :reason, :i1, :i2, :i3, :i4, :i5, :i6, :i7, :i8, :i9, :i10))";

double indicator(int row, int column) { return row * 17.25 + column; }

void throughLayer(benchmark::State& state, Database database) {
    const TestInstallation installation(database);
    installation.run(kTable);
    dao::CSqlSession session;
    refl::CDateTime time(2026, 1, 1);
    for (auto _ : state) {
        std::vector<unsigned> ids, nes;
        std::vector<refl::CDateTime> times;
        std::vector<std::optional<double>> values[10];
        for (int row = 0; row < kBatch; ++row) {
            ids.push_back(row);
            nes.push_back(row / 50);
            times.push_back(time);
            for (int i = 0; i < 10; ++i) values[i].push_back(indicator(row, i));
        }
        refl::CGnlClass params = {{"id", ids}, {"ne", nes}, {"time", times}, {"neTime", times}, {"reason", 0}};
        for (int i = 0; i < 10; ++i) params.emplace_back("i" + std::to_string(i + 1), values[i]);
        const auto status = session.ExecSql_OnlyForFrame("bench", dao::SQL_ANY, kInsert, params);
        if (status.GetRowsDone() != kBatch) state.SkipWithError(status.GetErrText().c_str());
        time += std::chrono::minutes(15);
    }
    state.SetItemsProcessed(state.iterations() * kBatch);
}

void bare(benchmark::State& state) {
    const TestInstallation installation;
    installation.run(kTable);
    sqlite3* driver = nullptr;
    sqlite3_open((installation.root / "db/PMDataDB.db").c_str(), &driver);
    sqlite3_exec(driver, "PRAGMA synchronous = NORMAL", nullptr, nullptr, nullptr);
    std::string insert = kInsert;
    insert.erase(insert.find("PMDataDB."), 9);
    sqlite3_stmt* statement = nullptr;
    sqlite3_prepare_v2(driver, insert.c_str(), -1, &statement, nullptr);
    refl::CDateTime time(2026, 1, 1);
    for (auto _ : state) {
        const std::string text = time.AsString("%Y-%m-%d %H:%M:%S", true);
        sqlite3_exec(driver, "BEGIN IMMEDIATE", nullptr, nullptr, nullptr);
        for (int row = 0; row < kBatch; ++row) {
            sqlite3_bind_int64(statement, 1, row);
            sqlite3_bind_int64(statement, 2, row / 50);
            for (int i : {3, 4}) sqlite3_bind_text(statement, i, text.c_str(), -1, SQLITE_STATIC);
            sqlite3_bind_int64(statement, 5, 0);
            for (int i = 0; i < 10; ++i) sqlite3_bind_double(statement, 6 + i, indicator(row, i));
            if (sqlite3_step(statement) != SQLITE_DONE) state.SkipWithError(sqlite3_errmsg(driver));
            sqlite3_reset(statement);
        }
        sqlite3_exec(driver, "COMMIT", nullptr, nullptr, nullptr);
        time += std::chrono::minutes(15);
    }
    state.SetItemsProcessed(state.iterations() * kBatch);
    sqlite3_finalize(statement);
    sqlite3_close(driver);
}

void lookup(benchmark::State& state, Database database) {
    const TestInstallation installation(database);
    const dao::StatementFile file("Bench", "-- name: lookup\nSELECT TDT_NAME FROM PMS_RESOURCE WHERE LOGIC_ID = :id");
    dao::CSqlSession session;
    for (auto _ : state) {
        dao::CCursorTable rows;
        std::string name;
        session.Select("Bench::lookup", {{"id", 1}}, rows);
        if (rows.FetchNextRow()) rows >> name;
        if (name != "Router") state.SkipWithError("not found");
    }
}

} // namespace

BENCHMARK(bare)->Name("insert/prepared loop")->UseRealTime()->Iterations(40)->Repetitions(3)->ReportAggregatesOnly();
BENCHMARK_CAPTURE(throughLayer, sqlite, Database::Sqlite)
    ->Name("insert/batch")
    ->UseRealTime()
    ->Iterations(40)
    ->Repetitions(3)
    ->ReportAggregatesOnly();
BENCHMARK_CAPTURE(throughLayer, postgresql, Database::Postgresql)
    ->Name("insert/batch on PostgreSQL")
    ->UseRealTime()
    ->Iterations(3);
BENCHMARK_CAPTURE(lookup, sqlite, Database::Sqlite)->Name("lookup")->UseRealTime();
BENCHMARK_CAPTURE(lookup, postgresql, Database::Postgresql)->Name("lookup on PostgreSQL")->UseRealTime();
BENCHMARK_MAIN();

// Records of collected data stored per second. Compares the data store with a baseline: for databases, a prepared
// insert of the same rows; for files, writing their finished text.
#include "data_store/store/data_processor.h"
#include "data_store/tables/data_tables.h"
#include "dbgate/testing/installation.h"

#include <benchmark/benchmark.h>
#include <fstream>
#include <sqlite3.h>

namespace {

// 100,000 records with 20 ports per device make 5,000 devices.
constexpr int kRecords = 100000, kIndicators = 10, kPorts = 20;

// Group 8 and the period of 15 minutes recur in records() and in the table name PMS_8_15_R_20000,
// which throughStore() counts and bare() fills. They must be changed together.
struct Installation : TestInstallation { // with a group of ten indicators
    Installation(Database database = Database::Sqlite) : TestInstallation(database) {
        run("INSERT INTO TDT_INDICATOR_GROUP (INDICATOR_GRP_ID, PMS_RES_TYPE_ID, GRP_NAME) VALUES (8, 100, 'Bench')");
        for (int i = 1; i <= kIndicators; ++i)
            run("INSERT INTO TDT_INDICATOR (INDICATOR_ID, INDICATOR_GRP_ID, INDICATOR_NAME, COLUMN_NAME) VALUES (" +
                std::to_string(i) + ", 8, 'x', 'I" + std::to_string(i) + "')");
        dao::CSqlSession session;
        std::ignore = createCollectionTable(8, 15, 1, FIRST_TABLE, session, true, "", {});
    }
};

// Used by both sides of the comparison, so that they store the same numbers: record 2 has 37.5 for
// indicator 3.
double valueOf(int record, int indicator) { return record * 17.25 + indicator; }

// Devices answer in any order, but the ports of each device follow one another.
int deviceOf(int record) { return record / kPorts * 7919 % (kRecords / kPorts); }

// Builds one period with a record for each port. Resource IDs do not depend on the time, so every
// period has the same resources.
ReportList records(refl::CDateTime time) {
    ReportList all;
    for (int i = 0; i < kRecords; ++i) {
        auto& record = all.emplace_back(std::make_unique<StructResourceData>());
        record->uDevID = deviceOf(i);
        record->strResID = "NE=" + std::to_string(record->uDevID) + ",PORT=" + std::to_string(i % kPorts);
        record->strResName = "GigabitEthernet0/0/" + std::to_string(i % kPorts);
        record->varMonitorTime = record->varNEMonitorTime = time;
        record->uIndiGroupID = 8;
        record->uGranularity = 15;
        for (int indicator = 1; indicator <= kIndicators; ++indicator) {
            auto& value = record->lstIndiValue.emplace_back();
            value.uIndiID = indicator;
            // The data store gets its values as text, such as "18.250000", while bare() binds them
            // as numbers.
            value.strValue = std::to_string(valueOf(i, indicator));
        }
    }
    return all;
}

void throughStore(benchmark::State& state, Database database) {
    const Installation installation(database);
    refl::CDateTime time(2026, 1, 1);
    // Each call stores one period with a processor of its own and then moves the time on, so that
    // no call repeats the rows of an earlier one. finish() belongs to the measured work.
    const auto store = [&time](ReportList all) {
        CDataProcessorInterface processor(CDataProcessorInterface::Database);
        for (ReportPtr& record : all) std::ignore = processor.insertPMSAggData(record);
        processor.finish();
        time += std::chrono::minutes(15);
    };
    store(records(time)); // registers the resources
    for (auto _ : state) {
        // Building the records is not part of the comparison.
        state.PauseTiming();
        ReportList all = records(time);
        state.ResumeTiming();
        store(std::move(all));
    }
    // The additional period is the one stored before the loop: after 5 iterations there must be
    // 600,000 rows.
    if (installation.value("SELECT COUNT(*) FROM PMDataDB.PMS_8_15_R_20000") !=
        std::to_string((state.iterations() + 1) * kRecords))
        state.SkipWithError("records are missing");
    state.SetItemsProcessed(state.iterations() * kRecords);
}

void bare(benchmark::State& state) {
    const Installation installation;
    sqlite3* driver = nullptr;
    sqlite3_open((installation.root / "db/PMDataDB.db").c_str(), &driver);
    sqlite3_exec(driver, "PRAGMA synchronous = NORMAL", nullptr, nullptr, nullptr);
    sqlite3_stmt* statement = nullptr;
    // The literal 0 takes no parameter number. The first four parameters are therefore followed
    // directly by the indicators, as parameters 5 to 14.
    sqlite3_prepare_v2(driver, "INSERT INTO PMS_8_15_R_20000 VALUES (?, ?, ?, ?, 0, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)", -1,
                       &statement, nullptr);
    refl::CDateTime time(2026, 1, 1);
    const auto store = [&] {
        // SQLITE_STATIC makes SQLite use this text without copying it, so it must live until the
        // last row is inserted.
        const std::string text = time.AsString("%Y-%m-%d %H:%M:%S", true);
        // One transaction for the whole period; otherwise each row would be committed on its own.
        sqlite3_exec(driver, "BEGIN IMMEDIATE", nullptr, nullptr, nullptr);
        for (int i = 0; i < kRecords; ++i) {
            // A number for each resource that stays the same in all periods: port 3 of device 2919
            // gets 58383.
            sqlite3_bind_int64(statement, 1, deviceOf(i) * kPorts + i % kPorts);
            sqlite3_bind_int64(statement, 2, deviceOf(i));
            for (int column : {3, 4}) sqlite3_bind_text(statement, column, text.c_str(), -1, SQLITE_STATIC);
            for (int indicator = 1; indicator <= kIndicators; ++indicator)
                sqlite3_bind_double(statement, 4 + indicator, valueOf(i, indicator));
            if (sqlite3_step(statement) != SQLITE_DONE) state.SkipWithError(sqlite3_errmsg(driver));
            sqlite3_reset(statement);
        }
        sqlite3_exec(driver, "COMMIT", nullptr, nullptr, nullptr);
        time += std::chrono::minutes(15);
    };
    // Not measured, so that the loop starts with one period in the table, as in throughStore().
    store();
    for (auto _ : state) store();
    state.SetItemsProcessed(state.iterations() * kRecords);
    // The statement goes first, since sqlite3_close refuses to close a connection that still has
    // one.
    sqlite3_finalize(statement);
    sqlite3_close(driver);
}

// A few periods of 5,000 devices, with a file for each.
constexpr int kPeriods = 3;

// Adds the devices that the records refer to and stores one period before any measurement. Calling
// finish() is left to the benchmarks.
struct FileInstallation : Installation {
    FileInstallation() {
        for (int device = 0; device < kRecords / kPorts; ++device)
            run("INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DEV_NAME, IP_ADDR) VALUES (" +
                std::to_string(device) + ", 100, 1, 'NE', '10.0.0.1') ON CONFLICT DO NOTHING");
        processor = std::make_unique<CDataProcessorInterface>(CDataProcessorInterface::Files);
        store(records({2026, 1, 1})); // caches the devices' names
    }
    void store(ReportList all) const {
        for (ReportPtr& record : all) std::ignore = processor->insertPMSAggData(record);
    }
    // Created only after the devices are in the database, and destroyed before the base class,
    // while the installation still exists.
    std::unique_ptr<CDataProcessorInterface> processor;
};

// The periods are built in advance and moved away by the loop, so this works for a single
// iteration only.
void intoFiles(benchmark::State& state) {
    const FileInstallation installation;
    ReportList periods[kPeriods];
    for (int i = 0; i < kPeriods; ++i) periods[i] = records({2026, 1, 1, 1, i});
    for (auto _ : state) {
        for (ReportList& period : periods) installation.store(std::move(period));
        installation.processor->finish();
    }
    state.SetItemsProcessed(kPeriods * kRecords);
}

// Lets the data store write one period, reads its files into memory, and measures only writing
// these texts again, once for each period.
void finishedText(benchmark::State& state) {
    const FileInstallation installation;
    installation.processor->finish();
    std::vector<std::pair<std::string, std::string>> files;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(installation.root / "common/pms/data"))
        if (entry.is_regular_file()) {
            std::ifstream file(entry.path());
            files.emplace_back(entry.path().filename(), std::string(std::istreambuf_iterator<char>(file), {}));
        }
    for (auto _ : state)
        for (int i = 0; i < kPeriods; ++i) {
            // The file names are the same for each period, so each gets its own folder.
            const auto folder = installation.root / std::to_string(i);
            std::filesystem::create_directory(folder);
            for (const auto& [name, text] : files) std::ofstream(folder / name) << text;
        }
    // Counts records instead of files, to be comparable with intoFiles().
    state.SetItemsProcessed(kPeriods * kRecords);
}

} // namespace

// As many iterations as the data store has on SQLite below, so that both tables grow to the same
// size.
BENCHMARK(bare)->Name("store/prepared insert")->UseRealTime()->Unit(benchmark::kMillisecond)->Iterations(5);
BENCHMARK_CAPTURE(throughStore, sqlite, Database::Sqlite)
    ->Name("store/data store")
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(5);
BENCHMARK_CAPTURE(throughStore, postgresql, Database::Postgresql)
    ->Name("store/data store on PostgreSQL")
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(2);
BENCHMARK(finishedText)->Name("files/finished text")->UseRealTime()->Unit(benchmark::kMillisecond)->Iterations(1);
BENCHMARK(intoFiles)->Name("files/data store")->UseRealTime()->Unit(benchmark::kMillisecond)->Iterations(1);
BENCHMARK_MAIN();

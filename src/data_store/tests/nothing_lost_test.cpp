// Records arrive during failures. All accepted records must be stored exactly once and unchanged.
#include "data_store/library.h"
#include "data_store/store/data_processor.h"
#include "dbgate/dbgate.h"
#include "dbgate/testing/installation.h"
#include "dbgate/testing/postgresql_server.h"
#include "zarvo_taskmgr/process.h"
#include "zarvo_taskmgr/testing/child_process.h"
#include <algorithm>
#include <atomic>
#include <csignal>
#include <fstream>
#include <functional>
#include <gmock/gmock.h>
#include <iostream>
#include <mutex>
#include <thread>

using namespace std::chrono_literals;

namespace {

// Written to the configuration in the fixture, and used by the tests to decide how many records
// are enough to overfill the queue.
constexpr int QUEUE = 300; // maximum number of records that wait

// Derives the whole record from its number, so that a stored row can be checked knowing only that
// number. Number 85 gives port 85 % 40 = 5, minute 85 / 40 = 2 and the values 85 and -85. No two
// numbers share both resource and time. Group 7 and granularity 15 lead to the table
// PMS_7_15_R_20000.
ReportPtr record(int number) {
    auto one = std::make_unique<StructResourceData>();
    one->uDevID = 12;
    one->strResID = "NE=12,PORT=" + std::to_string(number % 40);
    one->varMonitorTime = refl::CDateTime(2026, 1, 1) + std::chrono::minutes(number / 40);
    one->uIndiGroupID = 7;
    one->uGranularity = 15;
    for (const u32 id : {1001, 1002}) {
        auto& value = one->lstIndiValue.emplace_back();
        value.uIndiID = id;
        value.strValue = std::to_string(id == 1001 ? number : -number);
    }
    return one;
}

// Passes numbered records to the store, several thousand per second, until it is stopped or a record is rejected.
class Feeder {
public:
    // The insert function must take the record, leaving the pointer empty, when it accepts it, and
    // must leave it in place when it rejects it. Both functions are copied into three threads;
    // insert is called by them concurrently, accepted only under the lock.
    explicit Feeder(std::function<u32(ReportPtr&)> insert, std::function<void(int)> accepted = {}) {
        for (int i = 0; i < 3; ++i)
            m_threads.emplace_back([=, this] {
                while (!m_stop) {
                    const int number = ++m_next;
                    ReportPtr one = record(number);
                    const u32 code = insert(one);
                    // The returned code and the ownership of the record must agree: the record is
                    // gone after Ok and still here after ProcessStopping.
                    EXPECT_EQ(code, one ? rc::ProcessStopping : rc::Ok);
                    if (one) return;
                    // Held to the end of the iteration, including the pause, so the threads
                    // together accept at most one record per 100 microseconds. It also keeps the
                    // output of the callback from being mixed.
                    std::lock_guard lock(m_lock);
                    m_accepted.push_back(number);
                    if (accepted) accepted(number);
                    std::this_thread::sleep_for(100us);
                }
            });
    }
    ~Feeder() { stop(); }
    // Returns only after that many records were accepted in total, so the store has to accept
    // records again at some point.
    void waitFor(std::size_t accepted) {
        const auto count = [this] {
            std::lock_guard lock(m_lock);
            return m_accepted.size();
        };
        while (count() < accepted) std::this_thread::sleep_for(1ms);
    }
    // Joins the threads first, so nothing is added while the numbers are sorted. The joinable
    // check allows the second call that the destructor makes.
    std::vector<int> stop() {
        m_stop = true;
        for (auto& thread : m_threads)
            if (thread.joinable()) thread.join();
        std::ranges::sort(m_accepted);
        return m_accepted;
    }

private:
    std::atomic<bool> m_stop = false;
    std::atomic<int> m_next = 0;
    std::mutex m_lock;
    std::vector<int> m_accepted;
    std::vector<std::thread> m_threads;
};

enum class Store { Sqlite, Postgresql, Files };

class NothingLost : public testing::TestWithParam<Store> {
protected:
    NothingLost() {
        if (GetParam() == Store::Files)
            installation.run("INSERT INTO PMS_CONFIG VALUES ('PM', 'DATA_SAVE_STYLE', '2')");
        const auto folder = installation.root / "etc/oss_cfg/pms/qzw/revadi/conf";
        std::filesystem::create_directories(folder);
        // Has to be in place before a test creates a processor or starts the other process.
        std::ofstream(folder / "pm_data_store.cfg") << "MAX_DB_RECORDS_AGG = " << QUEUE << "\n";
    }

    // Both variants return sorted numbers and keep duplicates, so comparing with the accepted
    // numbers reveals lost records as well as repeated ones.
    std::vector<int> stored() { return GetParam() == Store::Files ? storedInFiles() : storedInDatabase(); }

    std::vector<int> storedInFiles() {
        std::vector<int> numbers;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(installation.root / "common/pms/data")) {
            std::ifstream file(entry.path());
            std::string line;
            std::getline(std::getline(file, line), line); // the headers
            while (entry.is_regular_file() && std::getline(file, line)) {
                // The last column holds the negated number: a line that ends in ",85,-85" gives
                // 85. The record is then built again from it and the complete line compared.
                const int number = -std::stoi(line.substr(line.rfind(',') + 1));
                const ReportPtr sent = record(number);
                EXPECT_EQ(line, "12,NE-12,\"" + sent->strResID + "\",\"\"," +
                                    sent->varMonitorTime.AsString("%Y-%m-%d %H:%M") + ",15," + std::to_string(number) +
                                    ",-" + std::to_string(number));
                numbers.push_back(number);
            }
        }
        std::ranges::sort(numbers);
        return numbers;
    }

    // A row whose LOGIC_ID has no resource drops out of the join and is therefore noticed as a
    // lost record.
    std::vector<int> storedInDatabase() {
        dao::CSqlSession session;
        dao::CCursorTable rows;
        const auto status =
            session.ExecSql_OnlyForFrame("test", dao::SQL_SELECT,
                                         "SELECT I1001, I1002, COLLECT_TIME, RES_ID FROM PMDataDB.PMS_7_15_R_20000 T"
                                         " JOIN PMS_RESOURCE R ON R.LOGIC_ID = T.LOGIC_ID ORDER BY I1001",
                                         {}, &rows);
        EXPECT_EQ(status.GetErrCode(), 0) << status.GetErrText();
        std::vector<int> numbers;
        while (rows.FetchNextRow()) {
            const int number = numbers.emplace_back(rows[0].as<int>());
            const ReportPtr sent = record(number);
            EXPECT_EQ(rows[1].as<int>(), -number);
            EXPECT_EQ(rows[2].as<refl::CDateTime>(), sent->varMonitorTime);
            EXPECT_EQ(rows[3].AsString(), sent->strResID);
        }
        return numbers;
    }

    // The processor is declared before the feeder, so the feeder's threads have ended before the
    // processor is destroyed, even if an exception leaves this function.
    void survives(const std::function<void()>& trouble) {
        CDataProcessorInterface processor(CDataProcessorInterface::mode());
        Feeder feeder([&](ReportPtr& one) { return processor.insertPMSAggData(one); });
        feeder.waitFor(QUEUE);
        processor.waitUntilStored(); // the table exists now
        trouble();
        feeder.waitFor(3 * QUEUE); // more than the queue can hold in the meantime
        processor.finish();        // while more records arrive
        // A record that was accepted during finish() but not stored would make the two lists
        // differ.
        EXPECT_EQ(stored(), feeder.stop());
    }

    // Another process stores records and is sent a signal.
    std::vector<int> acceptedUntil(int signal, const std::string& program = "Feeds") {
        // Starts this same executable again, with a filter that selects one of the disabled tests
        // at the end.
        ChildProcess process(std::filesystem::read_symlink("/proc/self/exe"),
                             {"--gtest_also_run_disabled_tests", "--gtest_filter=StoringProcess.DISABLED_" + program});
        std::vector<int> numbers;
        for (std::string line; !(line = process.readLine()).empty();) {
            if (!line.starts_with("accepted ")) continue;
            numbers.push_back(std::stoi(line.substr(9)));
            // True once, at the 2000th line. Reading goes on afterwards, because records accepted
            // before the process ends count too.
            if (numbers.size() == 2000) process.signal(signal);
        }
        EXPECT_EQ(process.wait(), signal == SIGKILL ? -SIGKILL : 0);
        std::ranges::sort(numbers);
        return numbers;
    }

    // The Files variant still needs a database for its configuration and uses SQLite.
    TestInstallation installation{GetParam() == Store::Postgresql ? Database::Postgresql : Database::Sqlite};
};
std::string storeName(const testing::TestParamInfo<Store>& info) {
    return info.param == Store::Sqlite ? "Sqlite" : info.param == Store::Postgresql ? "Postgresql" : "Files";
}
INSTANTIATE_TEST_SUITE_P(Stores, NothingLost, testing::Values(Store::Sqlite, Store::Postgresql, Store::Files),
                         storeName);

// Set by the signal handler and polled by feed().
std::atomic<bool> told = false;

} // namespace

TEST_P(NothingLost, WhileTheStoreIsUnavailable) {
    survives([&] {
        if (GetParam() == Store::Postgresql) {
            PostgresqlServer::instance().stop();
            std::this_thread::sleep_for(1500ms);
            PostgresqlServer::instance().start();
            return;
        }
        {
            // The inner block ends the disk trouble before the next trouble, the lock, begins.
            const FullDisk full;
            std::this_thread::sleep_for(1500ms);
        }
        dao::CSqlSession session; // like another process that uses the database
        const dao::CTransaction lock(session);
        std::this_thread::sleep_for(500ms);
    });
}

TEST_P(NothingLost, WhileConnectionsBreak) {
    if (GetParam() != Store::Postgresql) GTEST_SKIP();
    survives([&] {
        const BreakingConnections trouble;
        std::this_thread::sleep_for(1500ms);
    });
}

TEST_P(NothingLost, WhileTheServerCannotOpenItsFiles) {
    if (GetParam() != Store::Postgresql) GTEST_SKIP();
    survives([&] {
        // Asks the server where the table's file lies, which requires that the server runs on this
        // machine and that the test may change the file's permissions.
        const std::filesystem::path table = installation.value(
            "SELECT current_setting('data_directory') || '/' || pg_relation_filepath('PMDataDB.PMS_7_15_R_20000')");
        std::filesystem::permissions(table, std::filesystem::perms::none);
        PostgresqlServer::instance().breakConnections(); // new ones open it again
        std::this_thread::sleep_for(1500ms);
        // Without this the store could never write again and waiting for more accepted records
        // would not end.
        std::filesystem::permissions(table, std::filesystem::perms::owner_read | std::filesystem::perms::owner_write);
    });
}

TEST_P(NothingLost, WhenTheProcessIsStopped) {
    const std::vector<int> accepted = acceptedUntil(SIGTERM);
    EXPECT_EQ(stored(), accepted);
}

TEST_P(NothingLost, WhenTheProcessEndsWithoutShutdown) {
    const std::vector<int> accepted = acceptedUntil(SIGTERM, "FeedsAndEnds");
    EXPECT_EQ(stored(), accepted);
}

TEST_P(NothingLost, ExceptForTheQueueWhenTheProcessIsKilled) {
    const std::vector<int> accepted = acceptedUntil(SIGKILL);
    std::vector<int> there = stored(), missing;
    // Needs both lists sorted, which acceptedUntil() and stored() ensure.
    std::ranges::set_difference(accepted, there, std::back_inserter(missing));
    // That is 600 records at most: 300 waiting and 300 being written.
    EXPECT_LE(missing.size(), 2u * QUEUE);  // those in the queue, and those that writers were storing
    if (GetParam() == Store::Files) return; // there, a record that is passed twice is stored twice

    CDataProcessorInterface processor(CDataProcessorInterface::Database);
    // Records that are already stored must not appear twice, while the missing ones must be added.
    for (const int number : accepted) { // all of them once more
        ReportPtr one = record(number);
        ASSERT_EQ(processor.insertPMSAggData(one), rc::Ok);
    }
    processor.finish();
    // The expectation is built from what was stored, not from the accepted list, because a record
    // may have been stored before its line was printed.
    there.insert(there.end(), missing.begin(), missing.end());
    std::ranges::sort(there);
    EXPECT_EQ(stored(), there);
}

// The other process.
namespace {

void feed() {
    std::signal(SIGTERM, [](int) { told = true; });
    EXPECT_EQ(PMSInitDataAccessInfoLib(), 1);
    Feeder feeder([](ReportPtr& one) { return u32(insertPMSAggData(one, 0, nullptr)); },
                  [](int number) { std::cout << "accepted " << number << std::endl; });
    while (!told) std::this_thread::sleep_for(1ms);
}

} // namespace

// Disabled so that ordinary runs leave it out; acceptedUntil() starts it. The feeder is already
// gone when the library is shut down, because feed() has returned.
TEST(StoringProcess, DISABLED_Feeds) {
    feed();
    ZarvoSetExitFlag();
    PMSFinishDataAccessInfoLib();
}

// Leaves out the shutdown calls, so the waiting records have to be stored while the process ends
// normally.
TEST(StoringProcess, DISABLED_FeedsAndEnds) { feed(); }

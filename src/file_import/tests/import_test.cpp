/*
 * Tests the import from archive to database table, on each supported database. The fixture sets up
 * an installation, put() places archives in its drop directory, and the tests call parseFiles()
 * and removeFiles() directly. Results are read in two places: the tables, and the names in the
 * directory, where .bak marks an archive that is done. Later tests interrupt the import by killing
 * its process or stopping the database, and then expect each row exactly once.
 */
#include "data_store/library.h"
#include "dbgate/testing/installation.h"
#include "dbgate/testing/postgresql_server.h"
#include "file_import/import_task.h"
#include "file_import/indicator_details.h"
#include "tracelog/log_capture.h"
#include "zarvo_taskmgr/testing/child_process.h"

#include <algorithm>
#include <csignal>
#include <fstream>
#include <thread>

namespace fs = std::filesystem;
using namespace std::chrono_literals;

namespace {

// Makes the protected steps callable, so that a test decides when they run.
struct Task : TransPMFileTask { // called without its timers
    Task() : TransPMFileTask(nullptr, "import") {}
    using TransPMFileTask::parseFiles;
    using TransPMFileTask::removeFiles;
};

// Device 12, and a time and a period of 15 minutes for the DATA lines that follow. A later TIME
// line in the same text replaces the time and period.
const std::string kHead = "VERSION,2.0\nNEINFO,12\nTIME,202403011015,15\n";

class Import : public testing::TestWithParam<Database> {
protected:
    Import() {
        // Indicator 1001 goes to group 20 and the others to group 10. The group is part of the
        // table name, so values of 1001 are found in PMS_20_15_R_20000 and those of 1002 in
        // PMS_10_15_R_20000.
        installation.run("INSERT INTO TDT_INDICATOR_GROUP (INDICATOR_GRP_ID, PMS_RES_TYPE_ID, GRP_NAME) VALUES "
                         "(10, 100, 'ten'), (20, 100, 'twenty'); UPDATE TDT_INDICATOR SET INDICATOR_GRP_ID = "
                         "CASE INDICATOR_ID WHEN 1001 THEN 20 ELSE 10 END");
        fs::create_directories(drop);
        // Must follow the update above, since the groups are read here.
        TransPMFileCollectionDBInterface::init();
    }
    // Runs before the members are destroyed, so the library is shut down while the installation
    // still exists.
    ~Import() override { PMSFinishDataAccessInfoLib(); }

    void put(const std::string& archive, const std::string& text) const {
        // The archive is written under a name that the import doesn't look for and renamed when it
        // is complete, so an import never meets a half-written one.
        const fs::path source = installation.root / "source/d", arriving = drop / (archive + ".part");
        fs::create_directories(source);
        fs::create_directories(arriving.parent_path());
        std::ofstream(source / "x.csv") << text;
        ASSERT_EQ(
            std::system(("tar -C " + source.parent_path().string() + " -czf " + arriving.string() + " d").c_str()), 0);
        fs::rename(arriving, drop / archive);
    }
    bool isThere(const std::string& name) const { return fs::exists(drop / name); }
    // Archives with 1,000 resources each; all values are different.
    void putMany(int archives) const {
        for (int archive = 0; archive < archives; ++archive) {
            std::string text = kHead;
            // Archive 2 holds R2000 to R2999, and the value of each resource is its own number,
            // which rightRows() relies on.
            for (int i = archive * 1000; i < archive * 1000 + 1000; ++i)
                text += "DATA,,R" + std::to_string(i) + ",port,1001:" + std::to_string(i) + "\n";
            put(std::to_string(archive) + ".tar.gz", text);
        }
    }
    // Counts the rows whose value matches the number in the resource's name. A lost or mixed-up
    // row lowers the count, and a duplicate raises it.
    std::string rightRows() const {
        return installation.value("SELECT COUNT(*) FROM PMDataDB.PMS_20_15_R_20000 T JOIN PMS_RESOURCE R ON R.LOGIC_ID "
                                  "= T.LOGIC_ID WHERE RES_ID = 'R' || CAST(CAST(I1001 AS INTEGER) AS TEXT)");
    }
    // Looks only at the top level of the directory, which is where putMany() places its archives.
    int imported() const {
        return static_cast<int>(std::ranges::count_if(
            fs::directory_iterator(drop), [](const auto& entry) { return entry.path().extension() == ".bak"; }));
    }

    // Declared first because the path below is built from its root.
    const TestInstallation installation{GetParam()};
    const fs::path drop = installation.root / "vyk/trans/EM_PMDataFile";
    Task task;
};
INSTANTIATE_TEST_SUITE_P(Databases, Import, bothDatabases, databaseName);

} // namespace

TEST_P(Import, StoresDataOfArchives) {
    const LogCapture log(4);
    put("a.tar.gz", kHead + "DATA,,R1,GE0/0/1,1001:5,1002:7,9999:1\n");
    // Shows that subdirectories are searched, and that the suffix is compared without a dot before
    // it.
    put("deep/er/atar.gz", kHead + "DATA,,R2,GE0/0/2,1001:6\n");
    // The name contains a byte that isn't valid UTF-8, and the value has a sign and spaces; it
    // must still arrive as 8.
    put("odd.tar.gz", kHead + "DATA,,R6,GE \xfc,1001: +8 \n");
    // Makes 3 minutes a valid period. Of the three periods in the next archive, 20 is valid as a
    // multiple of five and 3 through this row, while 17 is dropped.
    installation.run("INSERT INTO PMS_CUSTOM_PERIOD VALUES (1, 3)");
    put("period.tar.gz", kHead + "TIME,202403011015,17\nDATA,,R7,GE0/0/7,1001:6\n"
                                 "TIME,202403011020,20\nDATA,,R7,GE0/0/7,1001:6\n"
                                 "TIME,202403011021,3\nDATA,,R7,GE0/0/7,1001:6\n");
    // An unknown version is logged, but the archive still counts as done and gets its .bak,
    // because trying again wouldn't help.
    put("new.tar.gz", "VERSION,3.0\n" + kHead + "DATA,,R3,GE0/0/3,1001:6\n");
    put("other.tgz", kHead + "DATA,,R4,GE0/0/4,1001:6\n");
    put("late.tar.gz", kHead + "DATA,,R5,GE0/0/5,1001:6\n");
    const auto size = fs::file_size(drop / "late.tar.gz");
    fs::copy(drop / "late.tar.gz", installation.root / "late");
    // Without its last 10 bytes the archive cannot be read to the end, so nothing of it may be
    // stored and it must keep its name.
    fs::resize_file(drop / "late.tar.gz", size - 10); // still incomplete
    // A link to the parent directory forms a cycle, which the search must survive.
    fs::create_directory_symlink("..", drop / "loop");
    put("../linked.tar.gz", kHead + "DATA,,R8,GE0/0/8,1001:9\n");
    fs::create_symlink("../linked.tar.gz", drop / "link.tar.gz");
    task.parseFiles();

    const auto value = [&](const char* column, const char* resource, const char* table) {
        return installation.value(std::string("SELECT ") + column + " FROM PMDataDB.PMS_" + table +
                                  "_15_R_20000 T JOIN PMS_RESOURCE R ON R.LOGIC_ID = T.LOGIC_ID WHERE RES_ID = '" +
                                  resource + "' AND RES_NAME LIKE 'GE%' AND NE_ID = 12");
    };
    EXPECT_EQ(value("I1002", "R1", "10"), "7");
    EXPECT_EQ(value("I1001", "R1", "20"), "5");
    EXPECT_EQ(value("COLLECT_TIME", "R1", "20"), "2024-03-01 10:15:00");
    EXPECT_EQ(value("I1001", "R2", "20"), "6");
    EXPECT_EQ(value("I1001", "R6", "20"), "8");
    // The rows of R1, R2, R6 and R8. R8's archive lies outside the drop directory and is reached
    // through a symbolic link.
    EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMDataDB.PMS_20_15_R_20000"), "4");
    EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMDataDB.PMS_20_20_R_20000"), "1");
    EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMDataDB.PMS_20_3_R_20000"), "1");
    EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMS_PARTITION_POLICY WHERE PERIOD_MINUTES = 17"), "0");
    EXPECT_TRUE(log.has("Indicator 9999 not supported!"));
    EXPECT_TRUE(log.has("file d/x.csv in new.tar.gz is unkown format."));
    for (const char* const name :
         {"a.tar.gz.bak", "deep/er/atar.gz.bak", "period.tar.gz.bak", "new.tar.gz.bak", "other.tgz", "late.tar.gz"})
        EXPECT_TRUE(isThere(name)) << name;

    // Now the whole archive arrives under the same name, and the next run must import it.
    fs::copy(installation.root / "late", drop / "late.tar.gz", fs::copy_options::overwrite_existing);
    // Ten seconds more than the default age of 7,200 seconds. The other .bak files are new and
    // must stay.
    fs::last_write_time(drop / "a.tar.gz.bak", fs::file_time_type::clock::now() - 7210s);
    fs::last_write_time(drop / "deep/er/atar.gz.bak", fs::file_time_type::clock::now() - 7210s);
    task.parseFiles();
    task.removeFiles();
    EXPECT_EQ(value("I1001", "R5", "20"), "6");
    for (const char* const name : {"late.tar.gz.bak", "new.tar.gz.bak", "other.tgz"})
        EXPECT_TRUE(isThere(name)) << name;
    for (const char* const name : {"a.tar.gz.bak", "deep/er/atar.gz.bak"}) EXPECT_FALSE(isThere(name)) << name;
}

TEST_P(Import, WaitsForTheConfiguration) {
    putMany(1);
    // Each table belongs to one of the two configuration queries. The failure of either must hold
    // back all archives, although the fixture has already read the details once.
    for (const std::string table : {"TDT_INDICATOR", "PMS_CUSTOM_PERIOD"}) {
        installation.run("ALTER TABLE " + table + " RENAME TO AWAY");
        task.parseFiles();
        EXPECT_EQ(imported(), 0) << table;
        installation.run("ALTER TABLE AWAY RENAME TO " + table);
    }
    // With both tables back, the same archive is imported without further help.
    task.parseFiles();
    EXPECT_EQ(imported(), 1);
    EXPECT_EQ(rightRows(), "1000");
}

TEST_P(Import, SupportsNewIndicators) {
    put("a.tar.gz", kHead + "DATA,,R1,port,1001:5\n");
    task.parseFiles();
    // Added between two runs of the same task, so the second run succeeds only if it reads the
    // indicators again.
    installation.run("INSERT INTO TDT_INDICATOR (INDICATOR_ID, INDICATOR_GRP_ID, INDICATOR_NAME, COLUMN_NAME) VALUES "
                     "(1009, 20, 'new', 'I1009')");
    put("b.tar.gz", kHead + "DATA,,R1,port,1009:6\n");
    task.parseFiles();
    // Both archives have the same resource, time and period, so their values must share a row: 5 +
    // 6 = 11. In separate rows, the sum would be null.
    EXPECT_EQ(installation.value("SELECT I1001 + I1009 FROM PMDataDB.PMS_20_15_R_20000"), "11");
}

TEST_P(Import, ContinuesAfterItWasKilled) {
    constexpr int archives = 20;
    // With three threads, several archives can be in progress when the process is killed.
    installation.run("INSERT INTO PMS_CONFIG VALUES ('PM', 'PM_DATAFILE_THREAD_NUMBER', '3')");
    putMany(archives);
    // Kills the import after at least 5, 10 and 15 of the 20 archives. SIGKILL leaves the process
    // no chance to tidy up.
    for (int part = 1; part <= 3; ++part) {
        ChildProcess process("/proc/self/exe",
                             {"--gtest_also_run_disabled_tests", "--gtest_filter=ImportProcess.DISABLED_Runs"});
        while (imported() < part * archives / 4) std::this_thread::sleep_for(1ms);
        process.signal(SIGKILL);
        process.wait();
    }
    // Makes sure that the last run still has something to do; otherwise the test would prove
    // nothing about continuing.
    EXPECT_LT(imported(), archives);
    task.parseFiles();
    EXPECT_EQ(imported(), archives);
    // Archives that were partly stored when the process died are imported again, and this must not
    // add rows twice.
    EXPECT_EQ(rightRows(), std::to_string(archives * 1000));
}

// The body of the child process above. The prefix keeps it out of normal runs, and without the
// fixture it doesn't set up an installation of its own.
TEST(ImportProcess, DISABLED_Runs) { Task().parseFiles(); }

TEST_P(Import, KeepsArchivesWhileTheDatabaseIsUnavailable) {
    if (GetParam() == Database::Sqlite) GTEST_SKIP() << "is never away";
    putMany(10);
    // In a thread of its own, because parseFiles() returns only after the last archive.
    std::thread import([&] { task.parseFiles(); });
    while (imported() < 2) std::this_thread::sleep_for(1ms);
    PostgresqlServer::instance().stop();
    std::this_thread::sleep_for(1500ms);
    // While nothing can be stored, archives must not be marked as done.
    EXPECT_LT(imported(), 10);
    PostgresqlServer::instance().start();
    import.join();
    // The same call of parseFiles() finishes the work once the server is back; no second run is
    // needed.
    EXPECT_EQ(imported(), 10);
    EXPECT_EQ(rightRows(), "10000");
}

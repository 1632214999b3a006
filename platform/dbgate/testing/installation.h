#pragma once

// A new installation for a test: a directory with the installed configuration files, which PM_ROOT names, and both
// databases with their schema and the seed data.
//
//   TestInstallation installation;                          // on SQLite, within milliseconds
//   dao::CSqlSession session;
//   installation.run("INSERT INTO PMS_CONFIG VALUES ('PM', 'SOME_KEY', '1')");
//
// Code that uses the database in an unusual way should be tested on both products. The first test on PostgreSQL starts
// a server, which is used by all tests of the program:
//
//   class StoreTest : public testing::TestWithParam<Database> {
//       TestInstallation installation{GetParam()};
//   };
//   INSTANTIATE_TEST_SUITE_P(Databases, StoreTest, bothDatabases, databaseName);
//
// In the library's CMakeLists.txt, before pm_library(): set(PM_TEST_LINK dbgate_testing)
#include <filesystem>
#include <gtest/gtest.h>
#include <string>
#include <sys/resource.h>

enum class Database { Sqlite, Postgresql };
inline const auto bothDatabases = testing::Values(Database::Sqlite, Database::Postgresql);
std::string databaseName(const testing::TestParamInfo<Database>&);

struct InstalledDatabases {                             // those of the installation in the environment
    void run(const std::string& commands) const;        // if the database rejects a command, the test fails
    std::string value(const std::string& select) const; // first column of the first row; "" if there is none
};

class TestInstallation : public InstalledDatabases { // only one at a time
public:
    explicit TestInstallation(Database = Database::Sqlite);
    ~TestInstallation();
    TestInstallation(const TestInstallation&) = delete;
    TestInstallation& operator=(const TestInstallation&) = delete;

    const std::filesystem::path root;
};

class FullDisk { // while it exists, files of this process can't grow
public:
    FullDisk();
    ~FullDisk();
    FullDisk(const FullDisk&) = delete;

private:
    rlimit m_before{};
};

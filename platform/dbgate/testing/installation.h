#pragma once

// A fresh installation for a test: a directory as PM_ROOT with the shipped configuration, and both databases with their
// schema and the seed data.
//
//   TestInstallation installation;                          // on SQLite, within milliseconds
//   dao::CSqlSession session;
//   installation.run("INSERT INTO PMS_CONFIG VALUES ('PM', 'SOME_KEY', '1')");
//
// What touches the database in a way of its own should run on both products. The first case on PostgreSQL starts a
// server, which serves all cases of the program:
//
//   class StoreTest : public testing::TestWithParam<Database> {
//       TestInstallation installation{GetParam()};
//   };
//   INSTANTIATE_TEST_SUITE_P(Databases, StoreTest, bothDatabases, databaseName);
//
// In the library's CMakeLists.txt, in front of pm_library(): set(PM_TEST_LINK dbgate_testing)
#include <filesystem>
#include <gtest/gtest.h>
#include <string>
#include <sys/resource.h>

enum class Database { Sqlite, Postgresql };
inline const auto bothDatabases = testing::Values(Database::Sqlite, Database::Postgresql);
std::string databaseName(const testing::TestParamInfo<Database>&);

struct InstalledDatabases {                             // of the installation that the environment names
    void run(const std::string& commands) const;        // what the database refuses fails the test
    std::string value(const std::string& select) const; // first column of the first row; "" without one
};

class TestInstallation : public InstalledDatabases { // one at a time
public:
    explicit TestInstallation(Database = Database::Sqlite);
    ~TestInstallation();
    TestInstallation(const TestInstallation&) = delete;
    TestInstallation& operator=(const TestInstallation&) = delete;

    const std::filesystem::path root;
};

class FullDisk { // while it lives, no file of this process grows
public:
    FullDisk();
    ~FullDisk();
    FullDisk(const FullDisk&) = delete;

private:
    rlimit m_before{};
};

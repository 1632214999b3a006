/*
 * Builds a separate installation for one test and removes it afterwards. The environment variables
 * PM_ROOT and PM_DATABASE carry its location, so two installations at once would overwrite each
 * other's settings. SQLite databases are created in the new directory, while PostgreSQL ones are
 * copies that the shared server makes.
 */
#include "dbgate/testing/installation.h"

#include "databases.h"
#include "dbgate/configuration.h"
#include "dbgate/dbgate.h"
#include "dbgate/testing/postgresql_server.h"

#include <csignal>
#include <cstdlib>

namespace fs = std::filesystem;

namespace {

fs::path newRoot() {
    // mkdtemp replaces the X characters in place, so it needs a writable string.
    std::string name = fs::temp_directory_path() / "pm-XXXXXX";
    const fs::path root = mkdtemp(name.data());
    fs::copy(PM_SOURCE_DIR "/config", root, fs::copy_options::recursive);
    return root;
}

} // namespace

std::string databaseName(const testing::TestParamInfo<Database>& info) {
    return info.param == Database::Sqlite ? "Sqlite" : "Postgresql";
}

TestInstallation::TestInstallation(Database database) : root(newRoot()) {
    setenv("PM_ROOT", root.c_str(), 1);
    const bool sqlite = database == Database::Sqlite;
    setenv("PM_DATABASE",
           (sqlite ? "sqlite:" + (root / "db").string() : PostgresqlServer::instance().newDatabase()).c_str(), 1);
    dao::ForgetInstallation();
    if (sqlite) MakeDatabases(PM_SOURCE_DIR "/database");
}

TestInstallation::~TestInstallation() {
    dao::ForgetInstallation();
    unsetenv("PM_DATABASE");
    unsetenv("PM_ROOT");
    // With an error code, a failed removal doesn't throw out of the destructor.
    std::error_code error;
    fs::remove_all(root, error);
}

void InstalledDatabases::run(const std::string& commands) const {
    dao::CSqlSession session;
    const auto status = session.ExecSql_OnlyForFrame("test", dao::SQL_ANY, commands);
    EXPECT_EQ(status.GetErrCode(), 0) << status.GetErrText() << " in\n" << commands;
}

std::string InstalledDatabases::value(const std::string& select) const {
    dao::CSqlSession session;
    dao::CCursorTable rows;
    const auto status = session.ExecSql_OnlyForFrame("test", dao::SQL_SELECT, select, {}, &rows);
    EXPECT_EQ(status.GetErrCode(), 0) << status.GetErrText() << " in\n" << select;
    return rows.FetchNextRow() ? rows[0].AsString() : "";
}

FullDisk::FullDisk() {
    // Otherwise the signal for exceeding the limit would end the process; ignored, it lets the
    // write fail with EFBIG.
    std::signal(SIGXFSZ, SIG_IGN);
    getrlimit(RLIMIT_FSIZE, &m_before);
    // Only the soft limit drops to one byte. The hard limit stays, so the destructor may raise the
    // soft one again.
    const rlimit full{1, m_before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
}

FullDisk::~FullDisk() { setrlimit(RLIMIT_FSIZE, &m_before); }

/*
 * Creates the configuration and data databases of an installation, in SQLite or PostgreSQL, and
 * applies numbered upgrade scripts. MakeDatabases() picks the system by the prefix of the
 * connection, runs the schema scripts, adds the status tables and ends with the upgrades.
 * UpgradeDatabases() can also run alone on existing databases and continues after the last number
 * recorded there. The schema is committed before the later steps, which use sessions of their own.
 * Failures are thrown as exceptions.
 */
#include "databases.h"

#include "dbgate/configuration.h"
#include "dbgate/dbgate.h"

#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <fstream>
#include <libpq-fe.h>
#include <memory>
#include <sqlite3.h>
#include <sstream>
#include <stdexcept>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {

// An empty file is an error too, because inserting no characters makes the output stream fail.
std::string read(const fs::path& path) {
    std::ifstream file(path);
    std::ostringstream text;
    if (!file || !(text << file.rdbuf())) throw std::runtime_error("cannot read " + path.string());
    return text.str();
}

// A new file, which is deleted again unless it is kept.
class NewFile {
public:
    explicit NewFile(fs::path path) : m_path(std::move(path)) {
        // O_EXCL refuses a file that already exists. The exception then leaves the constructor, so
        // the destructor does not run and the existing database is not deleted.
        const int file = open(m_path.c_str(), O_CREAT | O_EXCL | O_RDWR | O_CLOEXEC, 0600); // it will contain secrets
        if (file < 0) throw std::runtime_error("cannot create " + m_path.string() + ": " + std::strerror(errno));
        close(file);
    }
    ~NewFile() {
        if (m_kept) return;
        // In WAL mode SQLite keeps two more files beside the database, which have to go with it.
        for (const char* end : {"", "-wal", "-shm"}) unlink((m_path.string() + end).c_str());
    }
    NewFile(const NewFile&) = delete;
    void run(const std::string& script) const {
        sqlite3* file = nullptr;
        sqlite3_open(m_path.c_str(), &file);
        const std::unique_ptr<sqlite3, decltype(&sqlite3_close)> closed(file, sqlite3_close);
        // The journal mode comes before BEGIN because it cannot be switched to WAL within a
        // transaction. The line break keeps a comment at the end of the script from swallowing
        // COMMIT. If a statement fails, COMMIT is not reached and closing the file rolls
        // everything back.
        if (sqlite3_exec(file, ("PRAGMA journal_mode = WAL; BEGIN;" + script + "\n;COMMIT;").c_str(), nullptr, nullptr,
                         nullptr))
            throw std::runtime_error(m_path.string() + ": " + sqlite3_errmsg(file));
    }
    void keep() { m_kept = true; }

private:
    fs::path m_path;
    bool m_kept = false;
};

void makeSqlite(const fs::path& folder, const fs::path& scripts) {
    // All scripts are read before a file is created, so a missing one leaves nothing behind.
    const std::string schema = read(scripts / "pmsdb.sql") + read(scripts / "seed.sql");
    const std::string dataSchema = read(scripts / "pmdatadb.sql");
    fs::create_directories(folder);
    NewFile config(folder / "PMSDB.db"), data(folder / "PMDataDB.db");
    config.run(schema);
    data.run(dataSchema);
    // Both files are kept only after both scripts have succeeded; a failure in the second also
    // deletes the first.
    config.keep();
    data.keep();
}

void makePostgresql(const std::string& target, const fs::path& scripts) {
    const std::unique_ptr<PGconn, decltype(&PQfinish)> server(PQconnectdb(target.c_str()), PQfinish);
    if (PQstatus(server.get()) != CONNECTION_OK) throw std::runtime_error(PQerrorMessage(server.get()));
    // Runs one or more commands and returns the first field of the last result, or an empty string
    // if it has no rows.
    const auto run = [&](const std::string& commands) {
        const std::unique_ptr<PGresult, decltype(&PQclear)> result(PQexec(server.get(), commands.c_str()), PQclear);
        const auto status = PQresultStatus(result.get());
        if (status != PGRES_COMMAND_OK && status != PGRES_TUPLES_OK)
            throw std::runtime_error(PQerrorMessage(server.get()));
        return std::string(PQntuples(result.get()) ? PQgetvalue(result.get(), 0, 0) : "");
    };
    // The C collation compares text byte by byte, as SQLite does by default.
    const std::string collation = run("SELECT datcollate FROM pg_database WHERE datname = current_database()");
    if (collation != "C" && collation != "POSIX")
        throw std::runtime_error(
            "the database must have the C collation, as created by createdb --locale=C --template=template0");
    const std::string name = dao::DefaultDBName();
    // Both schemas are made in one transaction. An exception closes the connection before COMMIT,
    // and the server then discards them.
    run("BEGIN");
    // The search path puts the unqualified names of the scripts into the new schema and is reset
    // by COMMIT. The domain supplies a type name that PostgreSQL does not have.
    run("CREATE SCHEMA " + name + "; SET LOCAL search_path = " + name + "; CREATE DOMAIN DATETIME AS TIMESTAMP;" +
        read(scripts / "pmsdb.sql") + read(scripts / "seed.sql"));
    run("CREATE SCHEMA PMDataDB; SET LOCAL search_path = PMDataDB;" + read(scripts / "pmdatadb.sql"));
    run("COMMIT");
}

// Each resource type has a table with the alarm status of its monitoring instances.
void makeStatusTables() {
    dao::CSqlSession session;
    dao::CCursorTable types;
    auto status = session.ExecSql_OnlyForFrame("resource types", dao::SQL_SELECT,
                                               "SELECT PMS_RES_TYPE_ID FROM {PMSDBName}.TDT_RESOURCE_TYPE", {}, &types);
    // Stops at the first error, which is thrown below, or after the last type. Type 100 gets the
    // table PMS_SV_100_MONINST.
    while (status.GetErrCode() == 0 && types.FetchNextRow()) {
        std::string type;
        types >> type;
        status = session.ExecSql_OnlyForFrame("alarm status table", dao::SQL_ANY, R"(
            CREATE TABLE PMS_SV_{type}_MONINST (
              MONITOR_INST_ID BIGINT NOT NULL PRIMARY KEY, LOGIC_ID BIGINT NOT NULL,
              ALARM_STATUS INTEGER NOT NULL DEFAULT 0 -- 0 none recorded, 1 to 7 lowest open level, 8 no open alarm
            );
            CREATE INDEX PMS_SV_{type}_MONINST_LOGIC ON PMS_SV_{type}_MONINST (LOGIC_ID))",
                                              {{"type", type}});
    }
    if (status.GetErrCode()) throw std::runtime_error(status.GetErrText());
}

} // namespace

void MakeDatabases(const fs::path& scripts) {
    const std::string target = dao::ConnectionOfInstallation();
    if (target.starts_with("sqlite:"))
        makeSqlite(target.substr(7), scripts);
    else if (target.starts_with("postgresql:"))
        makePostgresql(target.substr(11), scripts);
    else
        throw std::runtime_error("PM_DATABASE begins with neither sqlite: nor postgresql:");
    makeStatusTables();
    UpgradeDatabases(scripts);
}

void UpgradeDatabases(const fs::path& scripts) {
    // A missing upgrade script normally means that there are no more upgrades. Without this check,
    // a wrong folder would pass for an up-to-date database.
    if (!fs::exists(scripts / "pmsdb.sql")) throw std::runtime_error("the schema is not in " + scripts.string());
    dao::CSqlSession session;
    dao::CCursorTable rows;
    auto status = session.ExecSql_OnlyForFrame(
        "upgrades", dao::SQL_SELECT, "SELECT ID_VALUE FROM PMS_ID_VALUE WHERE ID_NAME = 'Upgrade'", {}, &rows);
    // Without a recorded number, the upgrades start with upgrade-1.sql.
    int number = rows.FetchNextRow() ? rows[0].as<int>() : 0;
    while (status.GetErrCode() == 0) {
        // With 2 recorded, upgrade-3.sql is next. The first number without a script ends the
        // upgrades, so the numbers must have no gaps.
        const fs::path script = scripts / ("upgrade-" + std::to_string(++number) + ".sql");
        if (!fs::exists(script)) return;
        // The number is recorded in the same call as the script, so that the next run continues
        // after it. The line break before the semicolon ends a comment in the script's last line.
        status = session.ExecSql_OnlyForFrame("upgrade", dao::SQL_ANY, read(script) + R"(
            ;INSERT INTO PMS_ID_VALUE (ID_NAME, ID_VALUE) VALUES ('Upgrade', :number)
               ON CONFLICT (ID_NAME) DO UPDATE SET ID_VALUE = excluded.ID_VALUE)",
                                              {{"number", number}});
    }
    // Reached only after an error. The number is still 0 if reading the recorded one failed, and
    // then no upgrade is named.
    throw std::runtime_error((number ? "upgrade " + std::to_string(number) + ": " : "") + status.GetErrText());
}

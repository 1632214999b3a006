#include <soci/sqlite3/soci-sqlite3.h> // declares the driver in its own namespace, so it must come first

#include "dbgate/connection.h"

#include <cstring>
#include <unistd.h>

namespace dao {
namespace {

using namespace sqlite_api;

// Without the statistics, which nothing reads, allocations don't share a lock. This must happen before the first
// connection of the process.
[[maybe_unused]] const int withoutStatistics = sqlite3_config(SQLITE_CONFIG_MEMSTATUS, 0);

class SqliteConnection : public Connection {
public:
    SqliteConnection(const Configuration& configuration, const std::string& folder)
        : Connection(Product::Sqlite, configuration, soci::sqlite3, "db=\"" + folder + "/PMSDB.db\" timeout=30"),
          m_driver(static_cast<soci::sqlite3_session_backend*>(m_session.get_backend())->conn_) {
        sqlite3_extended_result_codes(m_driver, 1);
        sqlite3_db_config(m_driver, SQLITE_DBCONFIG_MAINDBNAME, configuration.defaultDBName.c_str());
        const std::string data = folder + "/PMDataDB.db";
        m_session << "ATTACH :file AS PMDataDB", soci::use(data, "file");
        for (const std::string& database : {configuration.defaultDBName, std::string("PMDataDB")}) {
            m_session << "PRAGMA " << database << ".journal_mode = WAL";
            m_session << "PRAGMA " << database << ".synchronous = NORMAL";
        }
        m_session << "PRAGMA case_sensitive_like = ON"; // as PostgreSQL compares
    }

    bool isAlive() const override { return true; }
    bool hasTransaction() const override { return !sqlite3_get_autocommit(m_driver); }

private:
    void readRows(soci::details::statement_backend& backend, bool hasRow, ResultSet* rows) override {
        auto& statement = static_cast<soci::sqlite3_statement_backend&>(backend);
        sqlite3_stmt* const row = statement.stmt_;
        const int columns = rows ? sqlite3_column_count(row) : 0;
        if (rows && rows->columns() == 0)
            for (int i = 0; i < columns; ++i) rows->addColumn(sqlite3_column_name(row, i));
        for (; columns && hasRow; hasRow = statement.fetch(1) == soci::details::statement_backend::ef_success) {
            for (int i = 0; i < columns; ++i) {
                switch (sqlite3_column_type(row, i)) {
                case SQLITE_NULL: rows->addNull(); break;
                case SQLITE_INTEGER: rows->add(static_cast<std::int64_t>(sqlite3_column_int64(row, i))); break;
                case SQLITE_FLOAT: rows->add(sqlite3_column_double(row, i)); break;
                default: {
                    const auto* text = reinterpret_cast<const char*>(sqlite3_column_text(row, i));
                    rows->add(std::string_view(text, static_cast<std::size_t>(sqlite3_column_bytes(row, i))));
                }
                }
            }
        }
        sqlite3_reset(row); // otherwise its read lock would remain until the statement runs again
    }

    // After a statement that changes nothing, sqlite3_changes returns the number for the previous change.
    long long changesBefore() const override { return sqlite3_total_changes(m_driver); }
    long long changes(soci::details::statement_backend&, long long before) const override {
        return sqlite3_total_changes(m_driver) - before;
    }

    CExecStatus statusOf(const soci::soci_error& error) const override {
        const auto* own = dynamic_cast<const soci::sqlite3_soci_error*>(&error);
        if (!own) return {CExecStatus::Failed, CExecStatus::Other, error.get_error_message()};
        const std::string text = sqlite3_errmsg(m_driver);
        long dbmsCode = CExecStatus::Other;
        switch (own->result()) {
        case SQLITE_CONSTRAINT_PRIMARYKEY:
        case SQLITE_CONSTRAINT_UNIQUE:
        case SQLITE_CONSTRAINT_ROWID: dbmsCode = CExecStatus::DuplicateKey; break;
        case SQLITE_ERROR:
            if (text.ends_with("already exists")) dbmsCode = CExecStatus::AlreadyExists;
            if (text.starts_with("no such table")) dbmsCode = CExecStatus::NoSuchTable;
        }
        // A full disk is reported as an I/O error if the cause is a quota or the shared memory.
        const int primary = own->result() & 0xff;
        const bool passes = primary == SQLITE_BUSY || primary == SQLITE_LOCKED || primary == SQLITE_FULL ||
                            primary == SQLITE_IOERR || primary == SQLITE_CANTOPEN || primary == SQLITE_READONLY;
        return {passes ? CExecStatus::MayWorkLater : CExecStatus::Failed, dbmsCode, text};
    }

    sqlite3* const m_driver;
};

} // namespace

std::unique_ptr<Connection> openSqlite(const Configuration& configuration, const std::string& folder) {
    for (const char* file : {"/PMSDB.db", "/PMDataDB.db"}) // the driver would create a missing one without tables
        if (access((folder + file).c_str(), R_OK | W_OK) != 0)
            throw CExecStatus(CExecStatus::MayWorkLater, CExecStatus::Other,
                              "no database " + folder + file + ": " + std::strerror(errno));
    return std::make_unique<SqliteConnection>(configuration, folder);
}

} // namespace dao

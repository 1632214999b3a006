#pragma once

#include "dbgate/configuration.h"
#include "dbgate/rows.h"
#include "dbgate/sql_text.h"

#include <memory>
#include <soci/soci.h>
#include <string>
#include <unordered_map>

namespace dao {

// A connection to both databases. Functions that depend on the product are virtual; everything else is implemented
// here, with SOCI. Failures are thrown as a CExecStatus.
class Connection {
public:
    static std::unique_ptr<Connection> open(const Configuration&);
    virtual ~Connection();

    const Configuration& configuration() const { return m_configuration; }
    Product product() const { return m_product; }
    virtual bool isAlive() const = 0;
    virtual bool isStillThere() const { return isAlive(); } // checks the server's side, for connections that were idle
    virtual bool hasTransaction() const = 0;                // as the database sees it: some failures end a transaction

    // Runs all of the commands or none. With `keep`, they stay prepared. In a batch, rows with a duplicate key are
    // skipped; the status reports this, and the number of rows done.
    CExecStatus run(const std::vector<SqlCommand>&, const refl::CGnlClass& params, bool keep, ResultSet* rows);

    // Throws if the database would reject the command. Only runs it if it creates a table.
    void prepareOnly(const SqlCommand&, const refl::CGnlClass& names);

    void begin(); // inside another transaction: a savepoint
    void commit();
    void rollback() noexcept;

protected:
    Connection(Product, const Configuration&, const soci::backend_factory&, const std::string& target);

    // Moves all rows to `rows`. `hasRow`: the first row has already been fetched.
    virtual void readRows(soci::details::statement_backend&, bool hasRow, ResultSet* rows) = 0;
    virtual long long changesBefore() const { return 0; }
    virtual long long changes(soci::details::statement_backend&, long long before) const = 0;
    virtual CExecStatus statusOf(const soci::soci_error&) const = 0;

    // Runs a prepared statement for each row of the call; returns the number of rows changed.
    virtual long long execute(soci::statement&, const SqlCall&, ResultSet* rows);

    soci::session m_session;

private:
    struct Done {
        long long rows = 0;
        bool skippedDuplicates = false;
    };
    Done runCall(const SqlCall&, bool keep, ResultSet* rows);
    Done runRowByRow(const SqlCall&, bool keep, ResultSet* rows);
    long long runOnce(const SqlCall&, bool keep, ResultSet* rows);
    void command(const std::string& text);
    soci::statement& kept(const std::string& text);

    const Configuration& m_configuration;
    const Product m_product;
    int m_transactions = 0;
    std::unordered_map<std::string, soci::statement> m_kept;
};

std::unique_ptr<Connection> openSqlite(const Configuration&, const std::string& folder);
std::unique_ptr<Connection> openPostgresql(const Configuration&, const std::string& target);

} // namespace dao

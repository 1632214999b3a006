#pragma once

#include "dbgate/configuration.h"
#include "dbgate/rows.h"
#include "dbgate/sql_text.h"

#include <memory>
#include <soci/soci.h>
#include <string>
#include <unordered_map>

namespace dao {

// One connection to both databases. What the products do differently is virtual; everything else happens here, on SOCI.
// A failure is thrown, as a CExecStatus.
class Connection {
public:
    static std::unique_ptr<Connection> open(const Configuration&);
    virtual ~Connection();

    const Configuration& configuration() const { return m_configuration; }
    Product product() const { return m_product; }
    virtual bool isAlive() const = 0;
    virtual bool isStillThere() const { return isAlive(); } // asks the server's side, for a connection that was idle
    virtual bool hasTransaction() const = 0;                // as the database sees it; some failures end one

    // Runs the commands, all or none of them. Those that are kept stay prepared. A duplicate key in a batch skips its
    // row; the status tells, and counts the rows done.
    CExecStatus run(const std::vector<SqlCommand>&, const refl::CGnlClass& params, bool keep, ResultSet* rows);

    // Throws when the database would refuse the command. Runs it only when it makes a table.
    void prepareOnly(const SqlCommand&, const refl::CGnlClass& names);

    void begin(); // inside another transaction: a savepoint
    void commit();
    void rollback() noexcept;

protected:
    Connection(Product, const Configuration&, const soci::backend_factory&, const std::string& target);

    // Moves all rows to `rows`, where the caller wants them. `hasRow`: the first one is there.
    virtual void readRows(soci::details::statement_backend&, bool hasRow, ResultSet* rows) = 0;
    virtual long long changesBefore() const { return 0; }
    virtual long long changes(soci::details::statement_backend&, long long before) const = 0;
    virtual CExecStatus statusOf(const soci::soci_error&) const = 0;

    // Runs a prepared statement for each row of the call; gives the rows changed.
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

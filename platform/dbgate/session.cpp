/*
 * Runs a session's statements on a pooled connection and reports failures as a status. Statements,
 * BEGIN, COMMIT and statement checks pass through withConnection, which takes the connection,
 * decides on a second try and catches what the work throws. CTransaction objects count themselves
 * in the session's m_transactions. Once the transaction is gone from the database, m_lost makes
 * further calls fail until the last of these objects has closed.
 */
#include "dbgate/connection.h"
#include "dbgate/dbgate.h"
#include "dbgate/pool.h"
#include "dbgate/statements.h"
#include "tracelog/tracelog.h"

#include <algorithm>
#include <atomic>

namespace dao {
namespace {

std::atomic<unsigned> s_outages = 0;

CExecStatus failed(std::string text) { return {CExecStatus::Failed, CExecStatus::Other, std::move(text)}; }

} // namespace

CSqlSession::CSqlSession() = default;

CSqlSession::~CSqlSession() {
    if (m_connection) Pool::instance().giveBack(std::move(m_connection));
}

// Work that returns a status, even a failed one, ends the call at once. Only exceptions reach the
// code that decides on another try.
CExecStatus CSqlSession::withConnection(std::string_view label, Effect effect,
                                        const std::function<CExecStatus(Connection&)>& work) {
    if (m_lost) return *m_lost;
    CExecStatus status;
    // A second try could carry out a change twice, or go on outside a transaction that died with
    // the first connection.
    const int tries = effect == Effect::Reads && m_transactions == 0 ? 2 : 1;
    for (int i = 0; i < tries; ++i) {
        try {
            // Configurations are compared by address. A connection with an outdated one is
            // dropped, not given back to the pool, but an open transaction keeps its connection
            // because its uncommitted work exists only there.
            if (m_connection && !m_connection->hasTransaction() && &m_connection->configuration() != &configuration())
                m_connection.reset();
            if (!m_connection) m_connection = Pool::instance().take();
            return work(*m_connection);
        } catch (const CExecStatus& failure) {
            status = failure;
        } catch (const std::exception& error) {
            status = failed(error.what());
        }
        // Without m_lost, the next statement would take a new connection and run outside the
        // transaction.
        if (m_transactions > 0 && !(m_connection && m_connection->hasTransaction())) m_lost = status;
        // No connection means that the pool gave none, and a live one that the statement itself
        // failed. Only a dead connection is worth replacing.
        if (!m_connection || m_connection->isAlive()) break;
        Pool::instance().giveBack(std::move(m_connection));
    }
    if (status.GetErrCode() == CExecStatus::MayWorkLater) ++s_outages;
    if (LogProcess::isDebugEnabled()) LogProcess::Debug(std::string(label) + ": " + status.GetErrText());
    return status;
}

CExecStatus CSqlSession::run(std::string_view id, const refl::CGnlClass& params, ResultSet* rows, Effect effect) {
    return withConnection(id, effect, [&](Connection& connection) {
        // The product is known only once there is a connection, so the text is looked up here and
        // not before.
        const auto statement = findStatement(id, connection.product());
        if (!statement) return failed("there is no statement " + std::string(id));
        if (LogProcess::isTraceEnabled()) LogProcess::Trace(std::string(id) + ": " + statement->text);
        return connection.run(statement->commands, params, true, rows);
    });
}

CExecStatus CSqlSession::ExecAnySql_Impl(std::string_view id, const refl::CGnlClass& params, CCursorTable* rows) {
    ResultSet result;
    // Passed as Writes, so it is tried only once, whatever the statement does.
    const CExecStatus status = run(id, params, rows ? &result : nullptr, Effect::Writes);
    // Done after a failure too, so that the cursor doesn't keep the rows of an earlier call.
    if (rows) rows->setResult(std::move(result));
    return status;
}

CExecStatus CSqlSession::ExecSql_OnlyForFrame(std::string_view id, SqlTypeEnum type, const std::string& text,
                                              const refl::CGnlClass& params, CCursorTable* rows) {
    ResultSet result;
    const Effect effect = type == SQL_SELECT ? Effect::Reads : Effect::Writes;
    const CExecStatus status = withConnection(id, effect, [&](Connection& connection) {
        LogProcess::Trace(id);
        return connection.run(parseSql(text), params, false, rows ? &result : nullptr);
    });
    if (rows) rows->setResult(std::move(result));
    return status;
}

long CSqlSession::JoinAnySql_Impl(std::string_view id, const refl::CGnlClass& params, std::string& text) {
    text.clear();
    const CExecStatus status = withConnection(id, Effect::Reads, [&](Connection& connection) {
        const auto statement = findStatement(id, connection.product());
        if (!statement) return failed("there is no statement " + std::string(id));
        // Collected separately, so that text stays empty if a later command fails.
        std::string joined;
        for (const auto& command : statement->commands) {
            if (!joined.empty()) joined += ";\n";
            joined += fillIn(command, params, connection.product(), Fill::Literals).text;
        }
        text = std::move(joined);
        return CExecStatus();
    });
    return status.GetErrCode();
}

CTransaction::CTransaction(CSqlSession& session) : m_session(session) {
    // Counted first, so that withConnection already treats BEGIN as part of a transaction and
    // records its loss.
    ++m_session.m_transactions;
    const CExecStatus status =
        m_session.withConnection("BEGIN", CSqlSession::Effect::Writes, [](Connection& connection) {
            connection.begin();
            return CExecStatus();
        });
    m_begun = status.GetErrCode() == 0;
    // Needed when a nested BEGIN fails while the outer transaction is still open: withConnection
    // records no loss then, yet the statements that follow must not run.
    if (!m_begun) m_session.m_lost = status;
}

CTransaction::~CTransaction() {
    if (m_open) close();
}

CExecStatus CTransaction::Commit() {
    if (!m_open) return failed("the transaction has ended already");
    // After a loss this returns the stored error without committing. m_begun stays true unless the
    // commit succeeds, so close() then rolls back.
    const CExecStatus status =
        m_session.withConnection("COMMIT", CSqlSession::Effect::Writes, [this](Connection& connection) {
            connection.commit();
            m_begun = false;
            return CExecStatus();
        });
    close();
    return status;
}

void CTransaction::close() { // rolls back whatever was not committed
    m_open = false;
    // Calls the connection directly, because withConnection refuses all work once m_lost is set.
    if (m_begun && m_session.m_connection) m_session.m_connection->rollback();
    // With two nested transactions, closing the inner one goes from 2 to 1 and keeps m_lost;
    // closing the outer one clears it.
    if (--m_session.m_transactions == 0) m_session.m_lost.reset();
}

unsigned Outages() { return s_outages; }

// Errors other than MayWorkLater give false. As the SELECT is a read, a dead connection is
// replaced once before the answer.
bool IsAway() {
    return CSqlSession().ExecSql_OnlyForFrame("IsAway", SQL_SELECT, "SELECT 1").GetErrCode() ==
           CExecStatus::MayWorkLater;
}

std::vector<CColumn> TableColumns(CSqlSession& session, std::string_view table, CExecStatus* status) {
    static const StatementFile statements("dbgate", R"(
-- name: TableColumns [sqlite]
SELECT upper(name) AS name, upper(type) AS type FROM pragma_table_info(:table, :db) ORDER BY cid

-- name: TableColumns [postgresql]
SELECT upper(column_name) AS name, upper(data_type) AS type FROM information_schema.columns
 WHERE upper(table_name) = upper(:table) AND upper(table_schema) = upper(:db) ORDER BY ordinal_position
)");
    const auto dot = table.find('.');
    std::vector<CColumn> columns;
    for (const std::string_view db : {std::string_view(DefaultDBName()), std::string_view("PMDataDB")}) {
        const bool qualified = dot != std::string_view::npos;
        const auto asked = session.Select(
            "dbgate::TableColumns",
            {{"db", qualified ? table.substr(0, dot) : db}, {"table", qualified ? table.substr(dot + 1) : table}},
            columns);
        if (status) *status = asked;
        // "A.T" is asked for once, as table T in A. Plain "T" is looked for in the default
        // database and then in PMDataDB. An error ends the search, because empty columns then
        // don't show that the table is missing.
        if (!columns.empty() || qualified || asked.GetErrCode() != 0) break;
    }
    return columns;
}

CExecStatus StatementCheck::prepare(CSqlSession& session, std::string_view id) {
    return session.withConnection(id, CSqlSession::Effect::Writes, [&](Connection& connection) {
        const auto statement = findStatement(id, connection.product());
        if (!statement) return failed("there is no text for this product");
        // The first command that throws ends the check, and withConnection turns the exception
        // into the status.
        for (const auto& command : statement->commands) connection.prepareOnly(command, statement->examples);
        return CExecStatus();
    });
}

std::string AutoAssembleSqlID(std::string_view source, std::string_view method, int number) {
    return std::string(source) + "::" + std::string(method) + "_" + std::to_string(number);
}

void Del_comma_FromTail(std::string& text) {
    // "a, b, \n" becomes "a, b", as the blanks behind the comma go with it. Without a final comma,
    // the text keeps its blanks.
    const auto end = text.find_last_not_of(" \t\r\n");
    if (end != std::string::npos && text[end] == ',') text.resize(end);
}

} // namespace dao

#include "dbgate/connection.h"

#include <algorithm>
#include <array>

namespace dao {
namespace {

constexpr std::size_t kMostKept = 300;

// Undoes its work unless it is committed.
class Unit {
public:
    Unit(Connection& connection, bool wanted) : m_connection(wanted ? &connection : nullptr) {
        if (m_connection) m_connection->begin();
    }
    ~Unit() {
        if (m_connection) m_connection->rollback();
    }
    Unit(const Unit&) = delete;
    void commit() {
        if (m_connection) m_connection->commit();
        m_connection = nullptr;
    }

private:
    Connection* m_connection;
};

} // namespace

std::unique_ptr<Connection> Connection::open(const Configuration& configuration) {
    const std::string& target = configuration.connection;
    try {
        if (target.starts_with("sqlite:")) return openSqlite(configuration, target.substr(7));
        if (target.starts_with("postgresql:")) return openPostgresql(configuration, target.substr(11));
    } catch (const soci::soci_error& error) {
        std::string text = error.get_error_message();
        std::ranges::replace(text, '\n', ' '); // the driver's reason is in the second line
        throw CExecStatus(CExecStatus::MayWorkLater, CExecStatus::Other, text);
    }
    throw CExecStatus(CExecStatus::Failed, CExecStatus::Other,
                      "PM_DATABASE begins with neither sqlite: nor postgresql:");
}

Connection::Connection(Product product, const Configuration& configuration, const soci::backend_factory& factory,
                       const std::string& target)
    : m_session(factory, target),
      m_configuration(configuration),
      m_product(product) {}

Connection::~Connection() = default;

CExecStatus Connection::run(const std::vector<SqlCommand>& commands, const refl::CGnlClass& params, bool keep,
                            ResultSet* rows) {
    if (commands.empty()) throw CExecStatus(CExecStatus::Failed, CExecStatus::Other, "the statement is empty");
    std::vector<SqlCall> calls;
    for (const auto& command : commands) calls.push_back(fillIn(command, params, m_product, Fill::Placeholders));

    // After a failed statement, PostgreSQL aborts the transaction, unless there was a savepoint before the statement.
    Unit all(*this, calls.size() > 1 || (m_transactions > 0 && m_product == Product::Postgresql));
    Done total;
    for (const SqlCall& call : calls) {
        ResultSet result;
        const Done done = runCall(call, keep, rows ? &result : nullptr);
        total.rows += done.rows;
        total.skippedDuplicates |= done.skippedDuplicates;
        if (result.columns()) *rows = std::move(result);
    }
    all.commit();

    CExecStatus status;
    if (total.skippedDuplicates) status = {CExecStatus::Failed, CExecStatus::DuplicateKey, "some rows already exist"};
    status.SetRowsDone(static_cast<long>(total.rows));
    return status;
}

Connection::Done Connection::runCall(const SqlCall& call, bool keep, ResultSet* rows) {
    if (call.rows == 0) return {};
    if (call.rows == 1) return {runOnce(call, keep, rows)};
    if (!rows) {
        try {
            Unit batch(*this, true);
            const Done done{runOnce(call, keep, nullptr)};
            batch.commit();
            return done;
        } catch (const CExecStatus& status) {
            if (status.GetDBMSErrCode() != CExecStatus::DuplicateKey) throw;
        }
    }
    return runRowByRow(call, keep, rows);
}

Connection::Done Connection::runRowByRow(const SqlCall& call, bool keep, ResultSet* rows) {
    Done done;
    Unit batch(*this, true);
    for (std::size_t row = 0; row < call.rows; ++row) {
        SqlCall single;
        single.text = call.text;
        for (const auto& binding : call.bindings)
            single.bindings.push_back({binding.placeholder, &single.own.emplace_back(binding.values->row(row))});
        try {
            Unit one(*this, m_product == Product::Postgresql);
            done.rows += runOnce(single, true, rows);
            one.commit();
        } catch (const CExecStatus& status) {
            if (status.GetDBMSErrCode() != CExecStatus::DuplicateKey) throw;
            done.skippedDuplicates = true;
        }
    }
    batch.commit();
    if (!keep) m_kept.erase(call.text);
    return done;
}

long long Connection::runOnce(const SqlCall& call, bool keep, ResultSet* rows) {
    try {
        if (keep) return execute(kept(call.text), call, rows);
        soci::statement statement(m_session);
        statement.alloc();
        statement.prepare(call.text,
                          call.rows > 1 ? soci::details::st_repeatable_query : soci::details::st_one_time_query);
        return execute(statement, call, rows);
    } catch (const soci::soci_error& error) {
        CExecStatus status = statusOf(error);
        if (status.GetDBMSErrCode() != CExecStatus::DuplicateKey) m_kept.erase(call.text); // the table may have changed
        throw status;
    }
}

long long Connection::execute(soci::statement& statement, const SqlCall& call, ResultSet* rows) {
    // Always bound as vectors: if SOCI has bound a statement to single values, it can't run a batch later, and the
    // reverse.
    std::deque<std::vector<soci::indicator>> indicators;
    std::deque<std::vector<std::string>> texts;
    struct CleanUp {
        soci::statement& statement;
        ~CleanUp() { statement.bind_clean_up(); }
    } cleanUp{statement};

    for (const auto& [placeholder, column] : call.bindings) {
        const auto use = [&](const auto& values) {
            if (!column->hasNulls()) return statement.exchange(soci::use(values, placeholder));
            auto& nulls = indicators.emplace_back(values.size(), soci::i_ok);
            for (std::size_t row = 0; row < nulls.size(); ++row)
                if (column->isNull(row)) nulls[row] = soci::i_null;
            statement.exchange(soci::use(values, nulls, placeholder));
        };
        if (m_product == Product::Postgresql && column->type() == ColumnType::Real) {
            // SOCI would write 0.1 with twenty digits, and NUMERIC stores all of them.
            auto& exact = texts.emplace_back();
            for (std::size_t row = 0; row < column->size(); ++row) exact.push_back(column->text(row));
            use(exact);
        } else {
            std::visit(use, column->values());
        }
    }
    statement.define_and_bind();
    const long long before = changesBefore();
    const bool hasRow = statement.execute(true);
    readRows(*statement.get_backend(), hasRow, rows);
    return changes(*statement.get_backend(), before);
}

soci::statement& Connection::kept(const std::string& text) {
    const auto found = m_kept.find(text);
    if (found != m_kept.end()) return found->second;
    if (m_kept.size() >= kMostKept) m_kept.erase(m_kept.begin());
    soci::statement statement(m_session);
    statement.alloc();
    statement.prepare(text, soci::details::st_repeatable_query);
    return m_kept.emplace(text, std::move(statement)).first->second;
}

void Connection::prepareOnly(const SqlCommand& sql, const refl::CGnlClass& names) {
    const std::string text = fillIn(sql, names, m_product, Fill::Nothing).text;
    try {
        soci::statement statement(m_session);
        statement.alloc();
        statement.prepare(text, soci::details::st_repeatable_query);
    } catch (const soci::soci_error& error) {
        throw statusOf(error);
    }
    const auto begin = text.find_first_not_of(" \n");
    if (begin != std::string::npos && text.compare(begin, 6, "CREATE") == 0) command(text);
}

void Connection::command(const std::string& text) {
    try {
        m_session << text;
    } catch (const soci::soci_error& error) {
        throw statusOf(error);
    }
}

void Connection::begin() {
    // With SQLite's plain BEGIN, a write after a read fails if another session has written in between.
    if (m_transactions == 0)
        command(m_product == Product::Sqlite ? "BEGIN IMMEDIATE" : "BEGIN");
    else
        command("SAVEPOINT s" + std::to_string(m_transactions));
    ++m_transactions;
}

void Connection::commit() {
    if (!hasTransaction())
        throw CExecStatus(CExecStatus::MayWorkLater, CExecStatus::Other, "the database has ended the transaction");
    command(m_transactions == 1 ? "COMMIT" : "RELEASE s" + std::to_string(m_transactions - 1));
    --m_transactions;
}

void Connection::rollback() noexcept {
    --m_transactions;
    try {
        const std::string savepoint = "s" + std::to_string(m_transactions);
        if (m_transactions) command("ROLLBACK TO " + savepoint);
        command(m_transactions ? "RELEASE " + savepoint : "ROLLBACK");
    } catch (...) { // the database has already ended the transaction
    }
}

} // namespace dao

#include "dbgate/connection.h"
#include "zarvo_sdk/free.h"

#include <algorithm>
#include <charconv>
#include <optional>
#include <soci/postgresql/soci-postgresql.h>

namespace dao {
namespace {

// The types of result columns, as numbered by the server.
enum Oid { Bool = 16, Int8 = 20, Int2 = 21, Int4 = 23, Float4 = 700, Float8 = 701 };

template <class T> T number(std::string_view text) {
    T value{};
    std::from_chars(text.data(), text.data() + text.size(), value);
    return value;
}

long long rowsChanged(const PGresult* result) { // not counting selected rows
    const std::string_view command = PQcmdStatus(const_cast<PGresult*>(result));
    return command.starts_with("SELECT") ? 0 : number<long long>(PQcmdTuples(const_cast<PGresult*>(result)));
}

class PostgresqlConnection : public Connection {
public:
    PostgresqlConnection(const Configuration& configuration, const std::string& target)
        : Connection(Product::Postgresql, configuration, soci::postgresql, target),
          m_driver(static_cast<soci::postgresql_session_backend*>(m_session.get_backend())->conn_) {
        m_session << "SET search_path = " << configuration.defaultDBName << ", PMDataDB";
        m_session << "SET datestyle = ISO";
        PQsetNoticeProcessor(
            m_driver, [](void*, const char*) {}, nullptr); // otherwise they would be written to standard error
        // Until the server notices that this host has disappeared, it keeps the locks of open transactions.
        PQclear(PQexec(m_driver, "SET tcp_keepalives_idle = 10; SET tcp_keepalives_interval = 5; "
                                 "SET tcp_keepalives_count = 3"));
        PQclear(PQexec(m_driver, "SET tcp_user_timeout = 30000")); // servers before version 12 refuse this
    }

    bool isAlive() const override { return PQstatus(m_driver) == CONNECTION_OK; }
    bool isStillThere() const override { // reads pending messages, and notices if the server has closed the connection
        return PQconsumeInput(m_driver) && PQconsumeInput(m_driver) && isAlive();
    }
    bool hasTransaction() const override { return PQtransactionStatus(m_driver) == PQTRANS_INTRANS; }

private:
    void readRows(soci::details::statement_backend& backend, bool hasRow, ResultSet* rows) override {
        const PGresult* const result = static_cast<soci::postgresql_statement_backend&>(backend).result_;
        if (!rows) return;
        const int columns = PQnfields(result);
        if (rows->columns() == 0)
            for (int i = 0; i < columns; ++i) rows->addColumn(PQfname(result, i));
        const int count = hasRow ? PQntuples(result) : 0;
        for (int row = 0; row < count; ++row) {
            for (int i = 0; i < columns; ++i) {
                if (PQgetisnull(result, row, i)) {
                    rows->addNull();
                    continue;
                }
                const std::string_view text(PQgetvalue(result, row, i),
                                            static_cast<std::size_t>(PQgetlength(result, row, i)));
                switch (PQftype(result, i)) {
                case Bool: rows->add(std::int64_t(text == "t")); break;
                case Int2:
                case Int4:
                case Int8: rows->add(number<std::int64_t>(text)); break;
                case Float4:
                case Float8: rows->add(number<double>(text)); break;
                default: rows->add(text);
                }
            }
        }
    }

    // Sends all rows of a batch together. SOCI would wait for the answer to each row.
    long long execute(soci::statement& statement, const SqlCall& call, ResultSet* rows) override {
        if (call.rows == 1) return Connection::execute(statement, call, rows);
        const auto& backend = static_cast<soci::postgresql_statement_backend&>(*statement.get_backend());
        std::vector<const ValueColumn*> columns; // in the order of $1, $2 ...
        for (const std::string& name : backend.names_)
            columns.push_back(std::ranges::find(call.bindings, name, &SqlCall::Binding::placeholder)->values);

        PQenterPipelineMode(m_driver);
        bool sent = true;
        std::vector<std::string> texts(columns.size());
        std::vector<const char*> values(columns.size());
        for (std::size_t row = 0; sent && row < call.rows; ++row) {
            for (std::size_t i = 0; i < columns.size(); ++i) {
                texts[i] = columns[i]->text(row);
                values[i] = columns[i]->isNull(row) ? nullptr : texts[i].c_str();
            }
            sent = PQsendQueryPrepared(m_driver, backend.statementName_.c_str(), static_cast<int>(values.size()),
                                       values.data(), nullptr, nullptr, 0);
        }
        PQpipelineSync(m_driver);

        long long changed = 0;
        std::optional<soci::postgresql_soci_error> error;
        for (bool more = true; more && isAlive();) {
            PGresult* const result = PQgetResult(m_driver); // null after the result of each row
            if (const char* state = PQresultErrorField(result, PG_DIAG_SQLSTATE))
                error.emplace(PQresultErrorMessage(result), state);
            else if (result)
                changed += rowsChanged(result);
            more = PQresultStatus(result) != PGRES_PIPELINE_SYNC;
            PQclear(result);
        }
        PQexitPipelineMode(m_driver);
        if (error) throw *error;
        if (!sent || !isAlive()) throw soci::postgresql_soci_error(PQerrorMessage(m_driver), "08000");
        return changed;
    }

    long long changes(soci::details::statement_backend& backend, long long) const override {
        return rowsChanged(static_cast<soci::postgresql_statement_backend&>(backend).result_);
    }

    CExecStatus statusOf(const soci::soci_error& error) const override {
        std::string text = error.get_error_message();
        text.resize(std::min(text.find('\n'), text.size())); // the other lines contain keys and parts of the statement
        if (const auto reason = text.find("ERROR:  "); reason != std::string::npos) text.erase(0, reason + 8);
        const auto* own = dynamic_cast<const soci::postgresql_soci_error*>(&error);
        const std::string state = own ? own->sqlstate() : "";
        const std::string_view kind = std::string_view(state).substr(0, 2);

        if (kind == "22") // this message quotes the value that doesn't fit its column
            if (const auto from = text.find('"'), to = text.rfind('"'); from != to)
                text.replace(from, to - from + 1, "...");
        // A standby server, a locked table, or a file that the server can't open, for instance because the disk became
        // read-only. Missing privileges have the same state, but no path in the message.
        const bool isKeptOut =
            state == "25006" || state == "55P03" || (state == "42501" && text.find('/') != text.npos);
        constexpr std::string_view passing[] = {"08", "40", "53", "57", "58"}; // 58: I/O errors
        if (!isAlive() || isKeptOut || std::ranges::find(passing, kind) != std::end(passing))
            return {CExecStatus::MayWorkLater, CExecStatus::Other, text};
        const long dbmsCode = state == "23505"   ? CExecStatus::DuplicateKey
                              : state == "42P07" ? CExecStatus::AlreadyExists
                              : state == "42P01" ? CExecStatus::NoSuchTable
                                                 : CExecStatus::Other;
        return {CExecStatus::Failed, dbmsCode, text};
    }

    PGconn* const m_driver;
};

// Notices within half a minute if a server disappears. Settings in the installation's string take precedence.
constexpr const char* kTimeouts =
    "connect_timeout=10&keepalives_idle=10&keepalives_interval=5&keepalives_count=3&tcp_user_timeout=30000";

// SOCI splits the parameters at blanks, even within quotes, so it gets them as a URI, which contains none.
std::string asUri(const std::string& parameters) {
    const std::unique_ptr<PQconninfoOption, Free<PQconninfoFree>> options(PQconninfoParse(parameters.c_str(), nullptr));
    if (!options) // the driver's reason could contain a part of the password
        throw CExecStatus(CExecStatus::MayWorkLater, CExecStatus::Other, "PM_DATABASE contains invalid parameters");
    std::string uri = std::string("postgresql://?") + kTimeouts;
    for (const PQconninfoOption* option = options.get(); option->keyword; ++option) {
        if (!option->val) continue;
        uri.append("&").append(option->keyword).append("=");
        for (const unsigned char c : std::string_view(option->val))
            for (const char part : {'%', "0123456789ABCDEF"[c >> 4], "0123456789ABCDEF"[c & 15]}) uri += part;
    }
    return uri;
}

} // namespace

std::unique_ptr<Connection> openPostgresql(const Configuration& configuration, const std::string& target) {
    return std::make_unique<PostgresqlConnection>(configuration, asUri(target));
}

} // namespace dao

#include "dbgate/connection.h"

#include <algorithm>
#include <charconv>
#include <soci/postgresql/soci-postgresql.h>

namespace dao {
namespace {

// Types of result columns, as the server numbers them.
enum Oid { Bool = 16, Int8 = 20, Int2 = 21, Int4 = 23, Float4 = 700, Float8 = 701 };

template <class T> T number(std::string_view text) {
    T value{};
    std::from_chars(text.data(), text.data() + text.size(), value);
    return value;
}

class PostgresqlConnection : public Connection {
public:
    PostgresqlConnection(const Configuration& configuration, const std::string& target)
        : Connection(Product::Postgresql, configuration, soci::postgresql, target),
          m_driver(static_cast<soci::postgresql_session_backend*>(m_session.get_backend())->conn_) {
        m_session << "SET search_path = " << configuration.defaultDBName << ", PMDataDB";
        m_session << "SET datestyle = ISO";
        m_session << "SET client_min_messages = ERROR"; // notices would go to standard error
    }

    bool isAlive() const override { return PQstatus(m_driver) == CONNECTION_OK; }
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

    long long changes(soci::details::statement_backend& backend, long long) const override {
        auto& statement = static_cast<soci::postgresql_statement_backend&>(backend);
        const PGresult* const result = statement.result_;
        const bool reads = result && std::string_view(PQcmdStatus(const_cast<PGresult*>(result))).starts_with("SELECT");
        return reads ? 0 : statement.get_affected_rows();
    }

    CExecStatus statusOf(const soci::soci_error& error) const override {
        std::string text = error.get_error_message();
        text.resize(std::min(text.find('\n'), text.size())); // the lines below show keys and parts of the statement
        if (const auto reason = text.find("ERROR:  "); reason != std::string::npos) text.erase(0, reason + 8);
        const auto* own = dynamic_cast<const soci::postgresql_soci_error*>(&error);
        const std::string state = own ? own->sqlstate() : "";
        const std::string_view kind = std::string_view(state).substr(0, 2);

        if (kind == "22") // a value that doesn't fit its column stands there in quotes
            if (const auto from = text.find('"'), to = text.rfind('"'); from != to)
                text.replace(from, to - from + 1, "...");
        if (!isAlive() || kind == "08" || kind == "40" || kind == "53" || kind == "57")
            return {CExecStatus::MayWorkLater, CExecStatus::Other, text};
        const long dbmsCode = state == "23505"   ? CExecStatus::DuplicateKey
                              : state == "42P07" ? CExecStatus::AlreadyExists
                              : state == "42P01" ? CExecStatus::NoSuchTable
                                                 : CExecStatus::Other;
        return {CExecStatus::Failed, dbmsCode, text};
    }

    PGconn* const m_driver;
};

} // namespace

std::unique_ptr<Connection> openPostgresql(const Configuration& configuration, const std::string& target) {
    return std::make_unique<PostgresqlConnection>(configuration, target);
}

} // namespace dao

#pragma once

// Sessions with the two databases of an installation, PMSDB and PMDataDB, on SQLite or PostgreSQL.
//
//   dao::CSqlSession session;
//   dao::CCursorTable rows;
//   const auto status = session.Select("CGrxCommonInterfacesDAO::getTDTNameForNE", {{"ulDeviceId", deviceId}}, rows);
//   if (status.GetErrCode() == 0 && rows.FetchNextRow()) rows >> tdtName;
//
// The identifier names a statement in sql/CGrxCommonInterfacesDAO.sql of the library that asks; README.md tells how
// statements are written. Nothing here throws.
#include "dbgate/parameter.h"
#include "dbgate/rows.h"

#include <functional>
#include <memory>
#include <optional>

namespace dao {

inline const refl::CGnlClass no_param;

enum SqlTypeEnum { SQL_SELECT = 0, SQL_ANY = 4 }; // one that only reads, or any other

class Connection;

// A statement that only reads is put again when its connection breaks outside a transaction, so that a lost connection
// costs no answer. Whether one that writes has been carried out then, nobody knows: it fails.
class ZARVO_API CSqlSession { // one thread at a time
public:
    CSqlSession();  // takes a connection at its first statement
    ~CSqlSession(); // gives it back
    CSqlSession(const CSqlSession&) = delete;
    CSqlSession& operator=(const CSqlSession&) = delete;

    // Out: CCursorTable, CColumnTable, or a container of records. It holds the whole result, so the session is free for
    // other statements while its rows are read; after a failure it is empty.
    template <class Out> CExecStatus Select(std::string_view id, const refl::CGnlClass& params, Out& out) {
        ResultSet result;
        CExecStatus status = run(id, params, &result, Effect::Reads);
        if constexpr (std::same_as<Out, CCursorTable> || std::same_as<Out, CColumnTable>)
            out.setResult(std::move(result));
        else
            out = recordsOf<Out>(result);
        return status;
    }
    CExecStatus Insert(std::string_view id, const refl::CGnlClass& params) {
        return run(id, params, nullptr, Effect::Writes);
    }
    CExecStatus Update(std::string_view id, const refl::CGnlClass& params) {
        return run(id, params, nullptr, Effect::Writes);
    }
    CExecStatus Delete(std::string_view id, const refl::CGnlClass& params) {
        return run(id, params, nullptr, Effect::Writes);
    }
    CExecStatus ExecAnySql_Impl(std::string_view id, const refl::CGnlClass& params, CCursorTable* rows = nullptr);

    // For outside callers: the statement's text with literals in place of its parameters. Such texts can be combined,
    // and run later. 0, or an error code with the text empty.
    long JoinAnySql_Impl(std::string_view id, const refl::CGnlClass& params, std::string& text);

    // Runs a text that the program assembled, written like those of the statement files. `id` is a label for the log.
    CExecStatus ExecSql_OnlyForFrame(std::string_view id, SqlTypeEnum, const std::string& text,
                                     const refl::CGnlClass& params = no_param, CCursorTable* rows = nullptr);

private:
    friend class CTransaction;
    friend struct StatementCheck;
    enum class Effect : char { Reads, Writes };
    CExecStatus withConnection(std::string_view label, Effect, const std::function<CExecStatus(Connection&)>& work);
    CExecStatus run(std::string_view id, const refl::CGnlClass& params, ResultSet* rows, Effect);

    std::unique_ptr<Connection> m_connection;
    int m_transactions = 0;            // open ones, one inside the other
    std::optional<CExecStatus> m_lost; // what ended the outermost before its time; until it closes, nothing runs
};

// Undone unless committed. Inside another one it is a savepoint. On SQLite the same thread must not write through
// another session meanwhile: it would wait for itself.
class ZARVO_API CTransaction {
public:
    explicit CTransaction(CSqlSession&);
    ~CTransaction();
    CTransaction(const CTransaction&) = delete;
    CTransaction& operator=(const CTransaction&) = delete;
    CExecStatus Commit();

private:
    void close();

    CSqlSession& m_session;
    bool m_open = true, m_begun = false;
};

ZARVO_API unsigned Outages(); // how many statements of this process have found the database away
ZARVO_API bool IsAway();      // asks it: before others are told of a change that has to be stored

struct CColumn {
    std::string name, type;
};
// In table order, upper case; none: no such table, if `status` is a success. The table may be qualified.
ZARVO_API std::vector<CColumn> TableColumns(CSqlSession&, std::string_view table, CExecStatus* status = nullptr);
ZARVO_API bool IsName(std::string_view);      // letters, digits and "_", at most one "."
ZARVO_API const std::string& DefaultDBName(); // "PMSDB"; what GetPMSDBName answers

ZARVO_API std::string AutoAssembleSqlID(std::string_view source, std::string_view method, int number); // label for logs
// For outside callers: takes the last comma away, and the blanks behind it.
ZARVO_API void Del_comma_FromTail(std::string&);

// Statements of a file override the built-in ones while the object lives. The file is written like theirs, with whole
// identifiers as names; where it doesn't exist, nothing changes.
class ZARVO_API CSpecifyPathOf_dbgate_xml_OnlyForPlugin_WhenLoadModule {
public:
    explicit CSpecifyPathOf_dbgate_xml_OnlyForPlugin_WhenLoadModule(const std::string& path);
    ~CSpecifyPathOf_dbgate_xml_OnlyForPlugin_WhenLoadModule();
    CSpecifyPathOf_dbgate_xml_OnlyForPlugin_WhenLoadModule(
        const CSpecifyPathOf_dbgate_xml_OnlyForPlugin_WhenLoadModule&) = delete;

private:
    std::shared_ptr<const void> m_statements;
};

} // namespace dao

namespace impl_dao {
using CSqlSession_Impl = dao::CSqlSession;
}

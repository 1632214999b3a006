#pragma once

// Sessions with the two databases of an installation, PMSDB and PMDataDB, on SQLite or PostgreSQL.
//
//   dao::CSqlSession session;
//   dao::CCursorTable rows;
//   const auto status = session.Select("CGrxCommonInterfacesDAO::getTDTNameForNE", {{"ulDeviceId", deviceId}}, rows);
//   if (status.GetErrCode() == 0 && rows.FetchNextRow()) rows >> tdtName;
//
// The identifier refers to a statement in sql/CGrxCommonInterfacesDAO.sql of the calling library. README.md describes
// how to write statements. Nothing here throws.
#include "dbgate/parameter.h"
#include "dbgate/rows.h"

#include <functional>
#include <memory>
#include <optional>

namespace dao {

inline const refl::CGnlClass no_param;

enum SqlTypeEnum { SQL_SELECT = 0, SQL_ANY = 4 }; // a statement that only reads, or any other

class Connection;

// If a connection breaks outside a transaction, statements that only read are repeated, so the caller doesn't notice.
// Other statements fail, because they may or may not have been executed.
class ZARVO_API CSqlSession { // one thread at a time
public:
    CSqlSession();  // gets a connection for its first statement
    ~CSqlSession(); // returns it
    CSqlSession(const CSqlSession&) = delete;
    CSqlSession& operator=(const CSqlSession&) = delete;

    // Out is CCursorTable, CColumnTable, or a container of records. It contains the whole result, so the session can
    // run other statements while the rows are read. After a failure it is empty.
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

    // For outside callers: gets a statement's text with its parameters replaced by literals. Such texts can be combined
    // and run later. Returns 0, or an error code and an empty text.
    long JoinAnySql_Impl(std::string_view id, const refl::CGnlClass& params, std::string& text);

    // Runs SQL that the program has assembled, with the syntax of statement files. `id` is a label for the log.
    CExecStatus ExecSql_OnlyForFrame(std::string_view id, SqlTypeEnum, const std::string& text,
                                     const refl::CGnlClass& params = no_param, CCursorTable* rows = nullptr);

private:
    friend class CTransaction;
    friend struct StatementCheck;
    enum class Effect : char { Reads, Writes };
    CExecStatus withConnection(std::string_view label, Effect, const std::function<CExecStatus(Connection&)>& work);
    CExecStatus run(std::string_view id, const refl::CGnlClass& params, ResultSet* rows, Effect);

    std::unique_ptr<Connection> m_connection;
    int m_transactions = 0; // number of nested open ones
    // The failure that ended the outermost one early; nothing runs until that one is closed.
    std::optional<CExecStatus> m_lost;
};

// Rolled back unless committed. Inside another transaction, it is a savepoint. On SQLite, the same thread must not
// write through another session in the meantime, because it would wait for itself.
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

ZARVO_API unsigned Outages(); // how many statements of this process have failed because the database was unavailable
ZARVO_API bool IsAway(); // queries the database; call this before telling others about a change that must be stored

struct CColumn {
    std::string name, type;
};
// In the order of the table, in upper case. Empty: the table doesn't exist, if `status` is a success. The name may be
// qualified.
ZARVO_API std::vector<CColumn> TableColumns(CSqlSession&, std::string_view table, CExecStatus* status = nullptr);
ZARVO_API bool IsName(std::string_view);      // letters, digits and "_", at most one "."
ZARVO_API const std::string& DefaultDBName(); // "PMSDB"; returned by GetPMSDBName

ZARVO_API std::string AutoAssembleSqlID(std::string_view source, std::string_view method, int number); // label for logs
// For outside callers: removes the last comma and the blanks after it.
ZARVO_API void Del_comma_FromTail(std::string&);

// While this object exists, the statements in a file override the built-in ones. The file has the same syntax, but
// complete identifiers as names. If the file doesn't exist, nothing changes.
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

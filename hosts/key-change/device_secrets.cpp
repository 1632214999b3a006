/*
 * Moves the secrets in the device tables to the latest key, one column after another, inside a
 * single transaction. Each column is read completely, converted in memory and written back with
 * one statement. The commit comes only after the last column, so a database error leaves all
 * columns as they were.
 */
#include "device_secrets.h"

#include "dbgate/dbgate.h"
#include "zarvo_cipher/zarvo_cipher.h"

#include <iostream>

namespace {

struct Column {
    const char *table, *name;
};
constexpr Column kColumns[] = {{"INV_SNMP_PARA", "GET_COMMUNITY"}, {"INV_SNMP_PARA", "SET_COMMUNITY"},
                               {"INV_SNMP_PARA", "AUTH_PWD"},      {"INV_SNMP_PARA", "PRIV_PWD"},
                               {"INV_DEV_ACCESS", "LOGIN_PWD"},    {"INV_DEV_ACCESS", "FTP_PWD"}};

dao::CExecStatus convert(dao::CSqlSession& session, const Column& column, std::vector<std::string>& unreadable) {
    const refl::CGnlClass names = {{"table", column.table}, {"column", column.name}};
    dao::CCursorTable rows;
    const auto status = session.ExecSql_OnlyForFrame(
        "device secrets", dao::SQL_SELECT, "SELECT DEV_ID, {column} FROM {table} WHERE {column} <> ''", names, &rows);
    std::vector<long> devices;
    std::vector<std::string> before, after;
    while (rows.FetchNextRow()) {
        std::string converted;
        // A value that cannot be converted is reported and left out of the update; it does not
        // stop the others.
        if (ZARVOAESCipher::keyTransform(rows[1].AsString(), converted) != 0) {
            unreadable.push_back(std::string(column.name) + " of device " + rows[0].AsString());
            continue;
        }
        devices.push_back(rows[0].as<long>());
        before.push_back(rows[1].AsString());
        after.push_back(std::move(converted));
    }
    // With nothing converted there is nothing to write, and the status of the query is the result.
    if (status.GetErrCode() != 0 || devices.empty()) return status;
    // The three arrays belong together by position: entry i holds the device, its old value and
    // its new one.
    return session.ExecSql_OnlyForFrame( // secrets that were changed in the meantime are kept
        "device secrets", dao::SQL_ANY,
        "UPDATE {table} SET {column} = :after WHERE DEV_ID = :devices AND {column} = :before",
        {names[0], names[1], {"after", after}, {"devices", devices}, {"before", before}});
}

} // namespace

bool convertDeviceSecrets(std::vector<std::string>& unreadable) {
    dao::CSqlSession session;
    dao::CTransaction transaction(session);
    dao::CExecStatus status;
    // After the first error the remaining columns are skipped, and so is the commit.
    for (const Column& column : kColumns)
        if (status.GetErrCode() == 0) status = convert(session, column, unreadable);
    if (status.GetErrCode() == 0) status = transaction.Commit();
    if (status.GetErrCode() != 0) std::cerr << "key-change: " << status.GetErrText() << '\n';
    return status.GetErrCode() == 0;
}

#include "dao_plugins/keychange/key_change_handler.h"

#include "tracelog/tracelog.h"
#include "zarvo_cipher/zarvo_cipher.h"

std::string PMSKeyChangeHandler::getPMSDBName() {
    dao::CSqlSession session;
    dao::CCursorTable rows;
    // Some blanks in these two texts are no-break spaces, because operators' log filters expect them.
    if (session.Select("PMSKeyChangeHandlerDAO::getPMSDBName__ExecSql", dao::no_param, rows).GetErrCode() != 0) {
        LogProcess::Error(0, "Fail\u00a0to\u00a0get\u00a0PMSDB\u00a0name\u00a0from\u00a0DBA_USERS.");
        return "";
    }
    if (rows.GetRowNum() == 0) {
        LogProcess::Error(0, "Read zero row\u00a0from\u00a0DBA_USERS.");
        return "";
    }
    std::string name;
    while (!name.ends_with("_1") && rows.FetchNextRow()) rows >> name;
    if (rows.GetRowNum() == 1 || name.ends_with("_1")) return name;
    LogProcess::Error(0, "There are more than one PMSDB, but no one end with \"_1\".");
    return "";
}

int PMSKeyChangeHandler::ConnectDB(const std::string& database) {
    dao::CSqlSession session;
    dao::CCursorTable rows;
    const auto status = session.Select("PMSKeyChangeHandlerDAO::ConnectDB__ExecSql", {dao::CParam(database)}, rows);
    const int code = static_cast<int>(status.GetErrCode());
    if (code != 0)
        LogProcess::Error(0, "PMSKeyChangeHandler::ConnectDB Change to DB " + database +
                                 " failed: " + std::to_string(code));
    return code;
}

int PMSKeyChangeHandler::connect(std::string& database) {
    database = getPMSDBName();
    const int code = ConnectDB(database);
    if (code != 0) LogProcess::Error(0, "Fail to Connect DB. Result is " + std::to_string(code));
    return code;
}

int PMSKeyChangeHandler::GetDBData() {
    std::string database;
    if (const int code = connect(database)) return code;
    Rows rows;
    const auto status = m_session.Select("PMSKeyChangeHandlerDAO::GetDBData__WrapSql", {{"PMSDBName", database}}, rows);
    if (status.GetErrCode() != 0) {
        LogProcess::Error(0,
                          "Fail in PMSKeyChangeHandlerDAO::GetDBData__WrapSql: " + std::to_string(status.GetErrCode()));
        return -1;
    }
    int failures = 0;
    for (StKeyChangeRow& row : rows) {
        if (row.DATA_ATTR_VALUE.empty()) continue;
        StKeyChangeRow converted{row.DATA_RES_ID, row.DATA_ATTR_ID, "", row.DATA_ATTR_VALUE};
        if (ZARVOAESCipher::keyTransform(row.DATA_ATTR_VALUE, converted.DATA_ATTR_VALUE) != 0) {
            ++failures;
            LogProcess::Error(0, "PMSKeyChangeHandler::GetDBDataByTableCol keyTransform failed:" + row.DATA_RES_ID +
                                     ',' + std::to_string(row.DATA_ATTR_ID));
            continue;
        }
        row.replaced = converted.DATA_ATTR_VALUE;
        m_converted.push_back(std::move(converted));
        m_before.push_front(std::move(row));
    }
    if (failures > 0)
        LogProcess::Info("PMSKeyChangeHandler::" + std::to_string(failures) + " record keyTransform failed");
    return 0;
}

int PMSKeyChangeHandler::UpdateDB(const Rows& rows) {
    std::string database;
    if (const int code = connect(database)) return code;
    for (const StKeyChangeRow& row : rows) {
        const auto status = m_session.Update("PMSKeyChangeHandlerDAO::UpdateDB__WrapSql",
                                             {{"PMSDBName", database},
                                              {"in_it_DATA_ATTR_ID", row.DATA_ATTR_ID},
                                              {"in_it_DATA_ATTR_VALUE", row.DATA_ATTR_VALUE},
                                              {"replaced", row.replaced},
                                              {"in_it_DATA_RES_ID", row.DATA_RES_ID}});
        if (const int code = static_cast<int>(status.GetErrCode())) {
            LogProcess::Error(0, "Fail when PMSKeyChangeHandlerDAO::UpdateDB__WrapSql:" + std::to_string(code));
            return code;
        }
    }
    return 0;
}

int PMSKeyChangeHandler::Update() {
    LogProcess::Info("PMSKeyChangeHandler::Update in.");
    if (const int code = GetDBData()) {
        LogProcess::Error(0, "PMSKeyChangeHandler::Update GetDBData failed!");
        return code;
    }
    const int code = UpdateDB(m_converted);
    if (code == 0)
        LogProcess::Info("PMSKeyChangeHandler::Update UpdateDB success");
    else
        LogProcess::Error(0, "PMSKeyChangeHandler::Update UpdateDB failed!");
    return code;
}

int PMSKeyChangeHandler::Rollback() {
    LogProcess::Info("PMSKeyChangeHandler::Rollback in.");
    const int code = UpdateDB(m_before);
    if (code == 0)
        LogProcess::Info("PMSKeyChangeHandler::Rollback success");
    else
        LogProcess::Error(0, "PMSKeyChangeHandler::Rollback failed!");
    return code;
}

/*
 * Logs database statements and failed connections through CPMSLogger. The result code decides
 * between the error line, which adds the status's error code, and the plain one.
 */
#include "loggers/db_logger.h"
#include "common/result_codes.h"
#include "dbgate/dbgate.h"

void CDBLogger::logDBQueryInfo(const std::string& query, const dao::CExecStatus& status, unsigned long code,
                               EnLogLevel level, const LocationInfo& location) {
    const bool enabled = CPMSLogger::isEnabled(level);
    // A failure keeps the caller's level if that is enabled, and otherwise becomes an Error.
    if (code != 0)
        CPMSLogger::writeLog({enabled ? level : EnLogLevel::Error, code, location},
                             "DB_OUERY_EXEC_ERROR: DB Query : %s, status.errorCode:%ld", query.c_str(),
                             status.GetErrCode());
    else if (enabled)
        CPMSLogger::writeLog({level, code, location}, "DB_OUERY_EXEC: DB Query : %s", query.c_str());
}

void CDBLogger::logDBConnectionError(EnLogLevel level, const LocationInfo& location) {
    CPMSLogger::writeLog({level, rc::NoConnection, location}, "GET_DB_CONNECTION_ERROR: : Failed to get DB Connection");
}

#pragma once

#include "loggers/pms_logger.h"

namespace dao {
class CExecStatus;
}

namespace ZARVO_API CDBLogger {

// For outside callers. `query` names or describes the statement; bound values do not belong in it. Failures are logged
// whatever the level is.
void logDBQueryInfo(const std::string& query, const dao::CExecStatus& status, unsigned long code, EnLogLevel level,
                    const LocationInfo& location = std::source_location::current());
void logDBConnectionError(EnLogLevel level, const LocationInfo& location = std::source_location::current());

} // namespace CDBLogger

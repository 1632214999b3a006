#pragma once

#include "loggers/pms_logger.h"

namespace dao {
class CExecStatus;
}

namespace ZARVO_API CDBLogger {

// For outside callers. `query` is the name or description of the statement; it must not contain bound values. Failures
// are logged regardless of the log level.
void logDBQueryInfo(const std::string& query, const dao::CExecStatus& status, unsigned long code, EnLogLevel level,
                    const LocationInfo& location = std::source_location::current());
void logDBConnectionError(EnLogLevel level, const LocationInfo& location = std::source_location::current());

} // namespace CDBLogger

#pragma once

#include "asnkit/asnkit.h"
#include "loggers/pms_logger.h"

// Logs messages exchanged with other services. If the code is not 0, they are logged regardless of the log level.
namespace ZARVO_API CAsnInfoLogger {

void logAsnInfo(const AsnType& message, unsigned long code, EnLogLevel level,
                const LocationInfo& location = std::source_location::current());
void logAsnOperInfo(const AsnType& request, const AsnType& response, unsigned long code, EnLogLevel level,
                    const LocationInfo& location = std::source_location::current());

} // namespace CAsnInfoLogger

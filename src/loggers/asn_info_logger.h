#pragma once

#include "asnkit/asnkit.h"
#include "loggers/pms_logger.h"

// Messages exchanged with other services. With a code that is not 0 they are logged whatever the level is.
namespace ZARVO_API CAsnInfoLogger {

void logAsnInfo(const AsnType& message, unsigned long code, EnLogLevel level,
                const LocationInfo& location = std::source_location::current());
void logAsnOperInfo(const AsnType& request, const AsnType& response, unsigned long code, EnLogLevel level,
                    const LocationInfo& location = std::source_location::current());

} // namespace CAsnInfoLogger

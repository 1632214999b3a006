#pragma once

#include "loggers/pms_logger.h"

namespace ZARVO_API CConfigInfoLogger {

// For outside callers: remembers the value of a setting and writes a line when it has changed.
void logConfigUpdateValue(const std::string& key, const std::string& value,
                          const LocationInfo& location = std::source_location::current());

} // namespace CConfigInfoLogger

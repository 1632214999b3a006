#pragma once

#include "loggers/pms_logger.h"

namespace ZARVO_API CConfigInfoLogger {

// For outside callers: stores the value of a setting, and logs it when it changes.
void logConfigUpdateValue(const std::string& key, const std::string& value,
                          const LocationInfo& location = std::source_location::current());

} // namespace CConfigInfoLogger

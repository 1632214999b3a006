#pragma once

#include "tracelog/tracelog.h"
#include <cstdarg>
#include <cstdint>
#include <string>

enum class EnLogLevel : std::uint32_t { Trace = 1, Debug, Info, Warn, Error, Fatal };

// The service's log lines. A line names the place that wrote it in its own text, as a last "%s":
//   CPMSLogger::PMSLogger(EnLogLevel::Warn, 0, "No answer from %u. %s", id, CPMSLogger::prepareLocationInfo().c_str());
namespace ZARVO_API CPMSLogger {

// Levels 2 to 5; the code is shown with errors only. At most 4095 characters are written.
void PMSLogger(EnLogLevel level, unsigned long code, const char* format, ...) __attribute__((format(printf, 3, 4)));
void PMSFlushLog(EnLogLevel level, unsigned long code, const char* format, va_list arguments)
    __attribute__((format(printf, 3, 0)));

std::string
prepareLocationInfo(const LocationInfo& location = std::source_location::current()); // "CFoo::bar|foo.cpp:29"

} // namespace CPMSLogger

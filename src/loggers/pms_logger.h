#pragma once

#include "tracelog/tracelog.h"
#include <cstdarg>
#include <cstdint>
#include <string>

enum class EnLogLevel : std::uint32_t { Trace = 1, Debug, Info, Warn, Error, Fatal };

// The service's log lines. A line names the place that wrote it behind its text; these two write the same:
//   CPMSLogger::PMSLogger(EnLogLevel::Warn, 0, "No answer from %u. %s", id, CPMSLogger::prepareLocationInfo().c_str());
//   CPMSLogger::writeLog({EnLogLevel::Warn}, "No answer from %u.", id);
namespace ZARVO_API CPMSLogger {

bool isEnabled(EnLogLevel level);

// Levels 2 to 5; only errors show the code. At most 4095 characters are written.
void PMSLogger(EnLogLevel level, unsigned long code, const char* format, ...) __attribute__((format(printf, 3, 4)));
void PMSFlushLog(EnLogLevel level, unsigned long code, const char* format, va_list arguments)
    __attribute__((format(printf, 3, 0)));

// "CFoo::bar|foo.cpp:29"
std::string prepareLocationInfo(const LocationInfo& location = std::source_location::current());

struct Line {
    EnLogLevel level;
    unsigned long code = 0;
    LocationInfo location = std::source_location::current();
};
void writeLog(const Line& line, const char* format, ...) __attribute__((format(printf, 2, 3)));

} // namespace CPMSLogger

#pragma once

#include "tracelog/tracelog.h"
#include <cstdarg>
#include <cstdint>
#include <string>

enum class EnLogLevel : std::uint32_t { Trace = 1, Debug, Info, Warn, Error, Fatal };

// The service's log lines. A line names the place that wrote it, before its text and behind it; these two write the
// same:
//   CPMSLogger::PMSLogger(EnLogLevel::Warn, 0, "No answer from %u. %s", id, CPMSLogger::prepareLocationInfo().c_str());
//   CPMSLogger::writeLog({EnLogLevel::Warn}, "No answer from %u.", id);
// A helper that logs for its callers takes their place as its last parameter,
// const LocationInfo& place = std::source_location::current(), and hands it on.
namespace ZARVO_API CPMSLogger {

bool isEnabled(EnLogLevel level);

// A level that remembers where it was named.
struct Level {
    EnLogLevel level;
    LocationInfo location;
    Level(EnLogLevel named, const LocationInfo& place = std::source_location::current())
        : level(named),
          location(place) {}
};

// Levels 2 to 5; only errors show the code. At most 4095 characters are written.
void PMSLogger(const Level& level, unsigned long code, const char* format, ...) __attribute__((format(printf, 3, 4)));
void PMSFlushLog(const Level& level, unsigned long code, const char* format, va_list arguments)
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

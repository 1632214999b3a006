#pragma once

#include "tracelog/tracelog.h"
#include <cstdarg>
#include <cstdint>
#include <string>

enum class EnLogLevel : std::uint32_t { Trace = 1, Debug, Info, Warn, Error, Fatal };

// The service's log lines. Each contains its place in the code, before and after the text. These two calls write the
// same:
//   CPMSLogger::PMSLogger(EnLogLevel::Warn, 0, "No answer from %u. %s", id, CPMSLogger::prepareLocationInfo().c_str());
//   CPMSLogger::writeLog({EnLogLevel::Warn}, "No answer from %u.", id);
// A helper that logs for its callers should have the last parameter const LocationInfo& place =
// std::source_location::current(), and pass it on. The line then contains the caller's place.
namespace ZARVO_API CPMSLogger {

bool isEnabled(EnLogLevel level);

// A level, together with the place where it was written.
struct Level {
    EnLogLevel level;
    LocationInfo location;
    Level(EnLogLevel named, const LocationInfo& place = std::source_location::current())
        : level(named),
          location(place) {}
};

// Levels 2 to 5; the code is only logged for errors. Texts are truncated after 4095 characters.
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

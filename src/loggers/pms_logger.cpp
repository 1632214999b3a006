/*
 * Formats log lines and hands them to LogProcess. PMSLogger and writeLog both end in PMSFlushLog,
 * which checks the level, formats the text and picks the LogProcess function; writeLog first
 * appends the place to the format.
 */
#include "loggers/pms_logger.h"
#include "safe_cstring/safe_cstring.h"
#include <cstring>

namespace {
// Trace, Fatal and unknown values are not off, so they reach the switch in PMSFlushLog and its
// warning about the level.
bool isOff(EnLogLevel level) {
    return level >= EnLogLevel::Debug && level <= EnLogLevel::Error && !CPMSLogger::isEnabled(level);
}
} // namespace

void CPMSLogger::PMSLogger(const Level& level, unsigned long code, const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    PMSFlushLog(level, code, format, arguments);
    va_end(arguments);
}

void CPMSLogger::PMSFlushLog(const Level& at, unsigned long code, const char* format, va_list arguments) {
    const auto& [level, place] = at;
    if (isOff(level)) return;

    char text[4096];
    if (vsnprintf_s(text, sizeof text, sizeof text - 1, format, arguments) < 0)
        LogProcess::Info("vsnprintf_s operation faild", place);
    // Drops the whole line, not just the address.
    if (std::strstr(text, "CM MAC")) return; // addresses of subscribers' modems stay out of the log

    switch (level) {
    case EnLogLevel::Debug: return LogProcess::Debug(text, place);
    case EnLogLevel::Info: return LogProcess::Info(text, place);
    case EnLogLevel::Warn: return LogProcess::Warn(text, place);
    case EnLogLevel::Error: return LogProcess::Error(static_cast<unsigned>(code), text, place);
    default: LogProcess::Warn("Log Level is not correct.", place);
    }
}

std::string CPMSLogger::prepareLocationInfo(const LocationInfo& location) {
    return location.getClassName() + "::" + location.getMethodName() + "|" + location.getFileAndLine();
}

void CPMSLogger::writeLog(const Line& line, const char* format, ...) {
    // PMSFlushLog checks again, but this saves building the format for a disabled level.
    if (isOff(line.level)) return;
    std::string whole = std::string(format) + ' ';
    // The place becomes part of the format, so its percent signs are doubled: "a%b" turns into
    // "a%%b". Otherwise they would consume arguments.
    for (const char c : prepareLocationInfo(line.location)) whole.append(c == '%' ? 2 : 1, c);
    va_list arguments;
    va_start(arguments, format);
    PMSFlushLog({line.level, line.location}, line.code, whole.c_str(), arguments);
    va_end(arguments);
}

bool CPMSLogger::isEnabled(EnLogLevel level) {
    switch (level) {
    case EnLogLevel::Trace: return LogProcess::isTraceEnabled();
    case EnLogLevel::Debug: return LogProcess::isDebugEnabled();
    case EnLogLevel::Info: return LogProcess::isInfoEnabled();
    case EnLogLevel::Warn: return LogProcess::isWarnEnabled();
    case EnLogLevel::Error: return LogProcess::isErrorEnabled();
    case EnLogLevel::Fatal: return LogProcess::isFatalEnabled();
    }
    // Reached only by values outside the enumeration.
    return false;
}

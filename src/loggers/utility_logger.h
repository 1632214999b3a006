#pragma once

#include "loggers/pms_logger.h"
#include <chrono>

// Logs the time that is spent in its scope.
class ZARVO_API CUtilityLogger {
public:
    explicit CUtilityLogger(const LocationInfo& location = std::source_location::current());
    explicit CUtilityLogger(const std::string& text, const LocationInfo& location = std::source_location::current());
    ~CUtilityLogger();
    CUtilityLogger(const CUtilityLogger&) = delete;
    CUtilityLogger& operator=(const CUtilityLogger&) = delete;

private:
    std::chrono::steady_clock::time_point m_start = std::chrono::steady_clock::now();
    LocationInfo m_location;
    std::string m_text;
};

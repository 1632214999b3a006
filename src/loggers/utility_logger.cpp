#include "loggers/utility_logger.h"

CUtilityLogger::CUtilityLogger(const LocationInfo& location) : m_location(location) {}

CUtilityLogger::CUtilityLogger(const std::string& text, const LocationInfo& location)
    : m_location(location),
      m_text(text) {
    CPMSLogger::writeLog({EnLogLevel::Warn, 0, m_location}, "FUNC_EXEC_TIME : Start %s", m_text.c_str());
}

CUtilityLogger::~CUtilityLogger() {
    const auto taken =
        std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now() - m_start);
    CPMSLogger::writeLog({EnLogLevel::Info, 0, m_location},
                         "FUNC_EXEC_TIME : Finish %s The Time taken by method %s::%s is %lld MilliSeconds",
                         m_text.c_str(), m_location.getClassName().c_str(), m_location.getMethodName().c_str(),
                         static_cast<long long>(taken.count()));
}

/*
 * Remembers the last value of each setting in a map shared by all threads, and logs a line when a
 * call brings a different one. Passwords are masked in that line.
 */
#include "loggers/config_info_logger.h"
#include <map>
#include <mutex>
#include <utility>

namespace {
std::map<std::string, std::string> m_MapConfigItem; // the last value of each key
std::mutex m_MutexConfigMap;

bool isPassword(const std::string& key) {
    return key.find("PWD") != std::string::npos || key.find("PASSWORD") != std::string::npos;
}
} // namespace

void CConfigInfoLogger::logConfigUpdateValue(const std::string& key, const std::string& value,
                                             const LocationInfo& location) {
    const bool info = LogProcess::isInfoEnabled();
    if (!info && !LogProcess::isWarnEnabled()) return;

    // After the swap, this holds the earlier value and the map the new one. A new key yields an
    // empty string, so its first non-empty value counts as a change.
    std::string old = value;
    {
        std::lock_guard lock(m_MutexConfigMap);
        std::swap(m_MapConfigItem[key], old);
    }
    if (old == value) return;
    const auto shown = [&](const std::string& text) {
        return isPassword(key) && !text.empty() ? "******" : text.c_str();
    };
    CPMSLogger::writeLog({info ? EnLogLevel::Info : EnLogLevel::Warn, 0, location},
                         "CONFIG_VALUE : The Config Value for %s is updated from %s to %s", key.c_str(), shown(old),
                         shown(value));
}

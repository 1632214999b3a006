/*
 * Checks values against a reference kept for each pair of resource and indicator. Worker threads
 * pass queued values to msgProcess, which can also be called directly. The first value becomes the
 * reference, and later ones don't move it.
 */
#include "snmp_collector/reports/CAnalyzeDataReliability.h"

#include "common/constants.h"
#include "loggers/pms_logger.h"
#include "snmp_collector/settings.h"

#include <cmath>

CAnalyzeDataReliability& CAnalyzeDataReliability::getInstance() {
    static CAnalyzeDataReliability instance;
    return instance;
}

CAnalyzeDataReliability::CAnalyzeDataReliability() : m_maxVariation(setting("DATA_RELIABLE_MAX_VARIATION")) {
    activate(setting("DATA_RELIABLE_PROCESSOR_THREAD_COUNT"));
}

bool CAnalyzeDataReliability::msgProcess(const StDataReliabilityInfo& info) {
    long double reference = 0;
    {
        // The workers share the map, so the reference is copied out and compared after the lock is
        // released.
        const std::lock_guard lock(m_lock);
        const auto [known, isNew] = m_references.try_emplace({info.strResId, info.ulIndicatorId}, info.ldValue);
        if (isNew) return true;
        reference = known->second;
    }
    if (isInvalidValue(info.ldValue) || isInvalidValue(reference)) return true;
    // With a reference of 200 and 10 percent, 180 to 220 is accepted. fabs keeps the margin
    // positive for negative references.
    const long double most = std::fabs(reference) * m_maxVariation / 100;
    if (info.ldValue <= static_cast<double>(reference + most) && info.ldValue >= static_cast<double>(reference - most))
        return true;
    std::string text = info.strResId + ", Indicator ID : " + std::to_string(info.ulIndicatorId);
    for (const std::string& extra : info.lstExtraInfo) text += '\n' + extra;
    CPMSLogger::writeLog({EnLogLevel::Warn}, "%s", text.c_str());
    return false;
}

/*
 * Combines the records of short collection periods into one record per target period. The first
 * good record inside a period opens a window, later ones are added to it, and the window is sent
 * to the data queue when its end is reached or passed. Open windows are kept by resource and
 * target period, so one resource can feed several periods. A window is closed by incoming records,
 * not by a timer.
 */
#include "snmp_collector/reports/CHAAPDataCollectProcessor.h"

#include "common/constants.h"
#include "loggers/pms_logger.h"
#include "snmp_collector/indicators/indicator_values.h"
#include "snmp_collector/reports/CDataCollectionQueue.h"

#include <algorithm>
#include <cstdlib>

namespace {

constexpr u32 kDateTimeType = 7; // values of this type are not combined

int minuteOf(refl::CDateTime time) { // of the day
    const std::tm local = time.As_tm();
    return local.tm_hour * 60 + local.tm_min;
}
// Windows are aligned to local midnight: for a period of 15, 10:30 is minute 630 and ends one,
// while 10:20 doesn't.
bool isWindowEnd(const StructResourceData& record, u32 period) { return minuteOf(record.varMonitorTime) % period == 0; }

long double numberOf(const StIndicatorValue& value) {
    return value.strValue ? std::strtold(value.strValue->c_str(), nullptr) : FORMULA_INVALID_VALUE;
}

} // namespace

// One thread, because m_mapHaapData is used without a lock and the records of a window build on
// each other.
CHAAPDataCollectProcessor::CHAAPDataCollectProcessor(CDataCollectionQueue& queue) : m_pDataQueue(queue) { activate(1); }

void CHAAPDataCollectProcessor::processMsg(StHAAPResData& item) {
    try {
        processHAAPResData(std::move(item));
    } catch (const std::exception& e) {
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Caught an exception in CHAAPDataCollectProcessor: %s", e.what());
    }
}

void CHAAPDataCollectProcessor::processHAAPResData(StHAAPResData item) {
    if (item.uTargetPeriod == 0) item.uTargetPeriod = 15;
    StructResourceData& record = item.resData;
    if (record.strResID.empty() || record.uCollType == EnCollectionType::Tca) return; // thresholds store nothing
    const StHAAPDataKey key(record.strResID, item.uTargetPeriod);
    const auto open = m_mapHaapData.find(key);
    if (open == m_mapHaapData.end()) return handleFirstRawDataReport(key, std::move(item));

    StHAAPDataValue& window = open->second;
    // Take a window of 15 minutes that ends at 10:15. A record of 10:10 is added, and one of 10:15
    // is added and closes it. If that one is missing, a record of 10:20 closes the window and
    // opens the next, which ends at 10:30.
    const bool isOfNext = window.varWindowTime < record.varMonitorTime;
    const bool ends = isOfNext || isWindowEnd(record, window.uPeriod);
    if (!isOfNext && record.uErrCode == rc::Ok) {
        accumulateHAAPDataValue(record, window);
        // Moved only after its values were added and `ends` was worked out, as both read the
        // record. The last good record thus supplies the times and the indicator list of the
        // result.
        window.resData = std::move(record);
    } else if (ends) { // without a value at its end
        window.resData.varMonitorTime = window.varWindowTime;
        window.resData.varNEMonitorTime = window.varWindowNETime;
    }
    if (!ends) return;
    // The window must still exist during this call, which reads the combined values from it, so it
    // is erased afterwards.
    sendHaapDataResultToReportHandler(std::move(window.resData), window.uPeriod, &window);
    m_mapHaapData.erase(open);
    if (isOfNext) handleFirstRawDataReport(key, std::move(item));
}

void CHAAPDataCollectProcessor::handleFirstRawDataReport(const StHAAPDataKey& key, StHAAPResData item) {
    StructResourceData& record = item.resData;
    // A first record that falls on the end of a period has nothing to be combined with and is sent
    // at once, even if its collection failed.
    if (isWindowEnd(record, item.uTargetPeriod))
        return sendHaapDataResultToReportHandler(std::move(record), item.uTargetPeriod, nullptr);
    if (record.uErrCode != rc::Ok) return;
    // For 10:20 and a period of 15, minute 620 leaves a remainder of 5, so 10 minutes remain until
    // 10:30.
    const auto rest = std::chrono::minutes(item.uTargetPeriod - minuteOf(record.varMonitorTime) % item.uTargetPeriod);
    StHAAPDataValue window{.uPeriod = item.uTargetPeriod};
    window.varWindowTime = record.varMonitorTime + rest;
    window.varWindowNETime = record.varNEMonitorTime + rest;
    accumulateHAAPDataValue(record, window);
    window.resData = std::move(record);
    m_mapHaapData.emplace(key, std::move(window));
}

void CHAAPDataCollectProcessor::accumulateHAAPDataValue(const StructResourceData& record, StHAAPDataValue& window) {
    for (const StIndicatorValue& value : record.lstIndiValue) {
        const auto known =
            std::ranges::find(window.lstHaapIndiData, value.uIndiID, &std::pair<u32, long double>::first);
        if (known == window.lstHaapIndiData.end()) {
            if (value.uValueType != kDateTimeType) window.lstHaapIndiData.emplace_back(value.uIndiID, numberOf(value));
        } else if (value.strValue) {
            // Values of 5 and 7 give 12, but 7 if the unit is "number". An invalid total is
            // replaced, so that the first valid value starts the sum.
            const bool replaces = isInvalidValue(known->second) || value.strUnit == "number";
            const long double number = numberOf(value);
            if (replaces)
                known->second = number;
            else if (!isInvalidValue(number))
                known->second += number;
        }
    }
}

void CHAAPDataCollectProcessor::sendHaapDataResultToReportHandler(StructResourceData record, u32 period,
                                                                  const StHAAPDataValue* window) {
    record.uGranularity = period;
    record.bFinalValue = true;
    // Without a window the values stay as collected. With one, an indicator that has no combined
    // value, such as a date, keeps the text of the last good record.
    if (window)
        for (StIndicatorValue& value : record.lstIndiValue) {
            const auto combined =
                std::ranges::find(window->lstHaapIndiData, value.uIndiID, &std::pair<u32, long double>::first);
            if (combined != window->lstHaapIndiData.end()) value.strValue = valueText(combined->second, true);
        }
    if (CPMSLogger::isEnabled(EnLogLevel::Debug))
        CPMSLogger::writeLog(
            {EnLogLevel::Debug},
            "sendHaapDataResultToReportHandler : the Res_ID(%s), the Granularity(%u), the time (%s),ErrorCode(%u)",
            record.strResID.c_str(), period, record.varMonitorTime.AsString("%d/%m/%Y %H:%M:%S").c_str(),
            record.uErrCode);
    m_pDataQueue.addToQueue(std::make_unique<StructResourceData>(std::move(record)));
}

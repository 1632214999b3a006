// Creates a record from the values of a round.
#include "snmp_collector/polling/CDataCollectionHandler.h"

#include "loggers/pms_logger.h"
#include "snmp_collector/indicators/CMaxMinInfoMgr.h"
#include "snmp_collector/indicators/indicator_values.h"
#include "snmp_collector/polling/record_parts.h"
#include "snmp_collector/reports/CQorvaneDataCollectionQueue.h"
#include "snmp_collector/reports/CSnmpDataReportHandler.h"

#include <algorithm>
#include <cstdlib>

using namespace std::chrono_literals;

namespace {

// Names and units are cut to this number of characters in the records.
constexpr std::size_t kLongestName = 19;
constexpr int kWholeNumber = 1;

} // namespace

StIndicatorValue describe(const StructIndicatorInfo& indicator) {
    StIndicatorValue value;
    value.uIndiID = indicator.ulIndicatorID;
    value.uValueType = indicator.nValueType;
    value.usPrecision = indicator.usPrecision;
    value.uAttr = indicator.nAttr;
    value.strIndiName = indicator.strIndiName.substr(0, kLongestName);
    value.strUnit = indicator.strUnit.substr(0, kLongestName);
    return value;
}

namespace {

std::string fillIndiValue(long double value, const StructIndicatorInfo& indicator) {
    // An invalid value skips the limits, since they would turn it into a number that looks
    // measured.
    if (!isInvalidValue(value)) {
        // Percentages are limited, not rejected: 104 becomes 100 and -3 becomes 0, except for
        // value types 4 and 5, which may be negative. Other units are checked against the
        // configured range.
        if (indicator.strUnit != "%") {
            checkMaxMinValue(indicator, value);
        } else if (value > 100) {
            CPMSLogger::writeLog({EnLogLevel::Warn},
                                 "Invalid percentage value: %Lf, which is greater than 100. IndicatorID :%u", value,
                                 indicator.ulIndicatorID);
            value = 100;
        } else if (value < 0 && indicator.nValueType != 4 && indicator.nValueType != 5) {
            CPMSLogger::writeLog({EnLogLevel::Warn},
                                 "Invalid percentage value %Lf, which is less than 0. IndicatorID : %u", value,
                                 indicator.ulIndicatorID);
            value = 0;
        }
    }
    const bool isWhole = indicator.nValueType == kWholeNumber;
    // Checked again because the range check may have made the value invalid. What remains are high
    // precisions, where small numbers need an exponent: 0.00000123 becomes 1.2E-06.
    if (indicator.usPrecision <= 9 || (isWhole && value >= 0) || isInvalidValue(value))
        return valueText(value, isWhole);
    char text[64];
    std::snprintf(text, sizeof text, "%.1LE", value);
    return text;
}

// Whether the value is a text of the device, even if it consists of digits: 001122334455 is an address, not a number.
bool isText(const IndicatorResult& result, const StructIndicatorInfo& indicator) {
    const int type = indicator.nValueType;
    // With more than one formula item the result has been calculated, so it is no longer the text
    // that the device sent.
    const bool isHexText = (type == 7 || type == 11 || type == 13) && indicator.formulaItems.size() == 1;
    return result.kind == IndicatorResult::Text || (isHexText && !result.text.empty());
}

} // namespace

void checkMaxMinValue(const StructIndicatorInfo& indicator, long double& value) {
    constexpr long double tolerance = 1e-8L; // 1e9 * 0.000001 is slightly more than 1000
    CMaxMinInfoMgr::Range range;
    // The order matters: `range` is filled by the call and may be read only if that succeeded. A
    // value without a configured range stays as it is, and the tolerance applies at both ends.
    if (isInvalidValue(value) || !indicator.bMaxMinSupport ||
        CMaxMinInfoMgr::getInstance().getMaxMinValue(indicator.ulIndicatorID, range) != rc::Ok ||
        (value <= range.maximum + tolerance && value >= range.minimum - tolerance))
        return;
    CPMSLogger::writeLog({EnLogLevel::Warn},
                         "Indicator value is out of Max/Min range. IndicatorID: %u, Actual Value: %Lf, Max_Value: %Lf, "
                         "Min_Value: %Lf.",
                         indicator.ulIndicatorID, value, range.maximum, range.minimum);
    // Unlike a percentage, the value isn't moved to the limit, because the true value is unknown.
    value = FORMULA_INVALID_VALUE;
}

ReportPtr newReport(const StCollectRound& round) {
    const CollectionPtr collection = round.pCollectTask->pStPMCollection->get();
    auto record = std::make_unique<StructResourceData>();
    record->uDevID = collection->oPMRes.uNeID;
    record->strResID = collection->oCollectionIndex.strResID;
    record->strResName = collection->oPMRes.strResName;
    // Both times start with the collect time. clockReport and addReportToDB may replace
    // varMonitorTime by the time of the device, while varNEMonitorTime keeps this one here.
    record->varMonitorTime = round.varCollectTime;
    record->varNEMonitorTime = round.varCollectTime;
    record->uIndiGroupID = collection->oCollectionIndex.ulIndiGroupID;
    record->uGranularity = round.pCollectTask->uCollectPeriod;
    record->uCollType = collection->oCollectionIndex.enColType;
    if (record->uCollType == EnCollectionType::DataAndTca && !isPolled(collection->uMonitorStatus))
        record->uCollType = EnCollectionType::Tca; // only read for the thresholds
    record->uErrCode = round.uiResult;
    return record;
}

bool CDataCollectionHandler::addReportToDB(StCollectRound& round) {
    StCollectRes& resource = *round.pCollectRes;
    const auto interval = round.uiReqType == EnReqType::Test ? 0ms : round.pCollectTask->ulRespInterval;
    ReportPtr record = newReport(round);
    bool hasValue = false;
    StBandwidthUse bandwidthUse;
    {
        // Held while the samples are evaluated, so that they can't change between two indicators
        // of the same record.
        std::unique_lock lock(resource.pMibObjList->m_lock);
        for (const CollectPlan::Indicator& planned : resource.pPlan->lstSnmpIndiConf) {
            const StructIndicatorInfo& indicator = *planned.pInfo;
            StIndicatorValue value = describe(indicator);
            // Calculated from the values that were added before it, so its position in the plan
            // matters. It doesn't set hasValue, since it isn't a reading of its own.
            if (indicator.ulIndicatorID == kMaximumBandwidthUse) {
                value.strValue = fillIndiValue(bandwidthUse.calculateMaxBWUtilization(), indicator);
            } else {
                IndicatorResult result = evaluate(planned, resource, interval);
                // A counter is lower than before. The unfinished record is discarded, and a second
                // run creates it again as a first collection. The result tells handleDataReport to
                // keep this state for the next period.
                if (result.kind == IndicatorResult::Backwards) { // those before it were reset too, so it starts again
                    resource.bFirstCollection = true;
                    // The second run takes the same lock, so it must be released first.
                    lock.unlock();
                    addReportToDB(round);
                    return true;
                }
                // One usable value is enough to keep the whole record; the others are then sent as
                // invalid.
                hasValue |= result.kind == IndicatorResult::Number || result.kind == IndicatorResult::Text;
                value.strValue =
                    isText(result, indicator)
                        ? std::move(result.text)
                        : fillIndiValue(result.kind == IndicatorResult::Number ? result.value : FORMULA_INVALID_VALUE,
                                        indicator);
            }
            // Must come before the next line, which moves the text away.
            bandwidthUse.add(indicator.ulIndicatorID, *value.strValue);
            record->lstIndiValue.push_back(std::move(value));
        }
    }
    if (resource.pMendPara && !resource.pMendPara->strRecordTimeOid.empty())
        record->varMonitorTime = resource.pMendPara->varLatestRecordTime;
    // If the collect time is 10:15 and the device's latest record is from 10:00, the record is
    // marked as mended, even in an ordinary round.
    const bool isMended = round.uiReqType == EnReqType::Mending || record->varMonitorTime != round.varCollectTime;
    record->uReportKind = isMended ? 2 : 0;
    sendReportRecord(round, std::move(record), hasValue);
    return false;
}

void CDataCollectionHandler::sendReportRecord(StCollectRound& round, ReportPtr record, bool hasValue) {
    constexpr int forRemoteSystem = 2;
    const CollectionPtr collection = round.pCollectTask->pStPMCollection->get();
    // Checked first, so these records leave unchanged, including tests and records without a
    // value.
    if (collection->usQDVSInstance == forRemoteSystem)
        return CQorvaneDataCollectionQueue::getInstance().addToQueue(std::move(record));
    auto& reports = CSnmpDataReportHandler::getInstance();
    if (round.uiReqType == EnReqType::Test)
        return reports.handleCollectionReportForTestTask(*record, *round.pCollectTask, *round.pCollectRes);
    // The record is still sent, but as an error: the code replaces the values and the name.
    if (!hasValue) {
        record->uErrCode = rc::NoValue;
        record->lstIndiValue.clear();
        record->strResName.clear();
    }
    // A record that is read only for thresholds keeps its type. The first change can't trigger the
    // second, because TrendAndTca isn't Data.
    if (round.pCollectRes->bTrend) {
        if (record->uCollType == EnCollectionType::DataAndTca) record->uCollType = EnCollectionType::TrendAndTca;
        if (record->uCollType == EnCollectionType::Data) record->uCollType = EnCollectionType::Trend;
    }
    reports.handleCollectionReport(std::move(record), round.pCollectTask->uHaapPeriod);
}

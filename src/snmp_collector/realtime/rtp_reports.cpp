// Creates the report for the client from a complete round.
#include "common/constants.h"
#include "pm_common/database.h"
#include "pm_common/texts.h"
#include "snmp_collector/indicators/indicator_values.h"
#include "snmp_collector/polling/record_parts.h"
#include "snmp_collector/realtime/CRTPDataCollectionHandler.h"

#include <algorithm>
#include <cstdlib>
#include <sstream>

using namespace std::chrono_literals;

namespace {

// For these types, computeRawMaxMinValues() keeps a percentage below 0 instead of raising it to 0.
bool mayBeNegative(const StructIndicatorInfo& indicator) {
    return indicator.nValueType == 4 || indicator.nValueType == 5;
}

// Percentages are limited to their range; other values outside their range become invalid.
long double computeRawMaxMinValues(long double value, const StructIndicatorInfo& indicator, bool isQLT5400) {
    if (isInvalidValue(value)) return value;
    long double checked = value;
    checkMaxMinValue(indicator, checked);
    if (indicator.strUnit != "%") return checked;
    // 103 becomes 100, except on a QLT5400 whose indicator limits accept it: there 103 is kept.
    // Below, -2 becomes 0 unless the type may be negative. The result is taken from value, not
    // from checked, so 50 % passes even if the indicator's limits rejected it.
    if (value > 100 && (isInvalidValue(checked) || !isQLT5400)) return 100;
    return value < 0 && !mayBeNegative(indicator) ? 0 : value;
}

// The caller must hold the lock of the resource's objects.
void prepareReportData(StRTPCollectRound& round, refl::CDateTime time, std::chrono::milliseconds interval,
                       qPMSRTP::QAsnRTPDataRpt& report) {
    const StRTPCollectRes& resource = *round.pCollectRes;
    const bool isQLT5400 = CCommonDBInterface::isQLT5400DevType(resource.pDeviceInfo->get()->usDevTypeID);
    // Each call adds one entry, so a one-second report gets an entry for every second that it
    // covers.
    auto& entry = CRTPCommonFunctions::addResData(report, *round.pCollectTask->pReqInfo, time, rc::Ok);
    StBandwidthUse bandwidthUse;
    for (const CollectPlan::Indicator& planned : resource.pPlan->lstSnmpIndiConf) {
        const StructIndicatorInfo& indicator = *planned.pInfo;
        auto& value = entry.indiValueList.Append();
        value.indiID = indicator.ulIndicatorID;
        // The maximum bandwidth use comes from the values already written to this entry, so it
        // covers the indicators that precede it in the plan. For other indicators evaluate()
        // replaces this result.
        IndicatorResult result{IndicatorResult::Number, bandwidthUse.calculateMaxBWUtilization(), {}};
        if (indicator.ulIndicatorID != kMaximumBandwidthUse) result = evaluate(planned, resource, interval);
        // The entry keeps the indicator ID that was set above, but its value stays unset.
        if (result.kind == IndicatorResult::Backwards) continue; // no value
        value.indiValue = AsnOcts(fillComputedIndiValueInAsn(result, indicator, isQLT5400));
        bandwidthUse.add(indicator.ulIndicatorID, value.indiValue);
    }
}

} // namespace

std::string fillComputedIndiValueInAsn(const IndicatorResult& result, const StructIndicatorInfo& indicator,
                                       bool isQLT5400) {
    // Types 1 and 4 are written without decimals, 2, 3 and 5 with the indicator's precision, and
    // 12 in scientific form. Other types use the result's own text, or six decimals if it has
    // none. A negative value of type 1 also takes that last way.
    constexpr int wholeNumber = 1, scientific = 12, negativeWholeNumber = 4;
    const long double value = computeRawMaxMinValues(result.value, indicator, isQLT5400);
    // A precision of 16 or more counts as no decimals.
    const int type = indicator.nValueType, decimals = indicator.usPrecision < 16 ? indicator.usPrecision : 0;
    if ((type == wholeNumber && value >= 0) || type == negativeWholeNumber) return fixedText(value, 0);
    if (type != 2 && type != 3 && type != 5 && type != scientific) {
        const bool isText = result.kind == IndicatorResult::Text || !result.text.empty();
        return isText ? result.text : fixedText(value, 6);
    }
    // Invalid values skip both exponent formats and are left to fixedText() at the end.
    if (!isInvalidValue(value)) {
        if (type == scientific) {
            double rounded = static_cast<double>(value);
            CPMSCommonFunctions::convDatatoScientific(rounded);
            std::ostringstream out;
            // The classic locale keeps the decimal point and omits digit grouping, whatever the
            // global locale is.
            out.imbue(std::locale::classic());
            out << rounded;
            return out.str();
        }
        // A precision from 10 to 15 selects an exponent with one decimal: 12345 becomes 1.2E+04.
        if (decimals >= 10) {
            char buffer[64];
            std::snprintf(buffer, sizeof buffer, "%.1LE", value);
            return buffer;
        }
    }
    return fixedText(value, decimals);
}

void CRTPDataCollectionHandler::handleRTPReport(StRTPCollectRound& round) {
    StRTPCollectRes& resource = *round.pCollectRes;
    qPMSRTP::QAsnRTPDataRpt report;
    {
        const std::lock_guard lock(resource.pMibObjList->m_lock);
        if (resource.bFirstCollection.exchange(false)) return; // the next round has an earlier sample to subtract
        prepareReportData(round, round.varCollectTime, round.pCollectTask->ulRespInterval, report);
    }
    // Sent after the lock is released, so that sending doesn't hold up others who need the
    // resource's objects.
    CRTPCommonFunctions::sendRTPreport(*round.pCollectTask->pReqInfo, report);
}

void CRTPDataCollectionHandler::handle1SecRTPReport(StRTPCollectRound& round) {
    StRTPCollectRes& resource = *round.pCollectRes;
    qPMSRTP::QAsnRTPDataRpt report;
    {
        const std::lock_guard lock(resource.pMibObjList->m_lock);
        for (auto& [time, samples] : round.mapOneSecValues) {
            // All samples of a second are stored before its values are calculated, because an
            // indicator may need several objects. In the first round, the first second serves as
            // the base: 10 seconds give 9 entries.
            for (StRTPCollectRound::Sample& sample : samples)
                resource.pMibObjList->objects[sample.object].pushValue(std::move(sample.value));
            if (!resource.bFirstCollection.exchange(false)) prepareReportData(round, time, 1s, report);
        }
    }
    // The report is empty if the first round brought a single second, and then nothing is sent.
    if (!report.resDataList.empty()) CRTPCommonFunctions::sendRTPreport(*round.pCollectTask->pReqInfo, report);
}

// Clock measurements: an answer contains a series, and each of its samples becomes a record.
#include "messages/commands.h"
#include "snmp_collector/polling/CDataCollectionHandler.h"

#include "common/constants.h"
#include "loggers/pms_logger.h"
#include "messages/asncommon.h"
#include "snmp_collector/SnmpCollAppMgr.h"
#include "snmp_collector/indicators/CDataCollectionCommonFunctions.h"
#include "snmp_collector/indicators/CSnmpIndi.h"
#include "snmp_collector/indicators/indicator_values.h"
#include "snmp_collector/polling/record_parts.h"

#include <map>

namespace {

// The types differ in the layout of their records: TIE and TOFF have a time and a value, in
// opposite order, while the other two have a time, an observation interval and a value.
enum BitsType { TIE = 1, TOFF = 2, MTIE = 3, MTIEOther = 4 };

constexpr std::size_t kDigits = 8;                      // digits in a field: 32 bits in hexadecimal
constexpr std::size_t kSeriesWidth = 2, kMTIEWidth = 3; // number of fields in a record
// A field with this content has no value. reportIntervals also uses it to fill the places of
// objects that sent nothing.
constexpr u32 kMissing = 0x7FEEEEEE;

// The default argument is evaluated where refuse is called, so the log shows the place of the
// caller.
void refuse(const char* why, const LocationInfo& place = std::source_location::current()) {
    LogProcess::Error(rc::Failed, why, place);
}

// Reads the records in a text: their number, followed by the records, which have `width` fields. If the text contains
// other characters, it is rejected, and `valid` becomes false, which also rejects the texts after it in the report.
std::vector<std::vector<u32>> readRecords(const StSnmpValue& value, std::size_t width, bool& valid) {
    using CDataCollectionCommonFunctions::hexStringToNumber;
    std::vector<std::vector<u32>> records;
    const auto* text = std::get_if<std::string>(&value);
    // A missing or empty text gives no records but leaves `valid` unchanged, so the texts after it
    // are still read.
    if (!text || text->empty()) {
        refuse(text ? "BITS szData is EMPTY" : "BITS szData is NULL");
        return records;
    }
    std::string_view rest = *text;
    const auto next = [&] {
        const auto field = static_cast<u32>(hexStringToNumber(rest.substr(0, kDigits), valid));
        // Limited to what is left, since removing more characters than a string_view has is
        // undefined.
        rest.remove_prefix(std::min(kDigits, rest.size()));
        return field;
    };
    // For a width of 2, the text 00000002 followed by 32 digits gives two records of 16 digits. If
    // the number were 00000005, the same text would still give two, because the loop also stops
    // when no complete record is left.
    const u32 count = next();
    if (!valid) refuse("BITS szData value has the special characters:'.' ");
    if (valid && count == 0) refuse(width == kMTIEWidth ? "BITS szData value is empty" : "BITS szData has zero values");
    while (valid && records.size() < count && rest.size() >= width * kDigits) {
        std::vector<u32> record(width);
        for (u32& field : record) field = next();
        // A record with an invalid character is dropped, but those read before it are kept and
        // returned.
        if (valid) records.push_back(std::move(record));
    }
    return records;
}

// The field is a signed number in two's complement: FFFFFFFF becomes -1.
std::int32_t sampleValue(u32 field) {
    return field == kMissing ? static_cast<std::int32_t>(FORMULA_INVALID_VALUE) : static_cast<std::int32_t>(field);
}

// The operand "A" is the sample; all others are 0.
StIndicatorValue valueOf(const StructIndicatorInfo& indicator, std::int32_t sample) {
    StFormulaValues values;
    if (indicator.perfVarList)
        for (const std::string& operand : *indicator.perfVarList) {
            const std::string_view rule = CSnmpIndi::getRulePart(operand);
            // Operands that don't fit into the array are left out instead of being written past
            // its end.
            if (values.ulCount < values.ldValues.size())
                values.ldValues[values.ulCount++] = rule == "A" || rule == "a" ? sample : 0;
        }
    long double result = anotherCompute(indicator.formulaItems, values, indicator.isConditionFormula);
    // Must come before the conversion to text, because it may replace the result by the invalid
    // value.
    checkMaxMinValue(indicator, result);
    StIndicatorValue value = describe(indicator);
    value.strValue = fixedText(result, 5);
    return value;
}

ReportPtr clockReport(const StCollectRound& round, u32 seconds) {
    ReportPtr record = newReport(round);
    // A sample without a time keeps the collect time of the round, which newReport has already
    // set.
    if (seconds != 0) record->varMonitorTime = refl::CDateTime(std::int64_t{seconds}, 0);
    return record;
}

void dumpPMDataForTOFF(const std::string& resId) { // the series is long, so the data manager must write it immediately
    constexpr int toffIndicator = 87001;
    ASNCommon::AsnResourceIdIndicatorId message;
    message.strResId = AsnOcts(resId);
    message.indicatorId = toffIndicator;
    const StReceiverIdentity dataManager{.cmdCode = cmd::DumpData, .procId = 3010, .taskMgrId = 3};
    // The result is 0 on success. A failure is just logged, since the records have already been
    // passed on.
    if (CPMSCommonFunctions::sendExternalReqMsg(message, dataManager,
                                                {.procId = kSnmpCollectorProcess, .taskMgrId = 1}))
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Send Test Result to sever failed.");
}

// Sends a record for each sample, and returns their number.
std::size_t reportSamples(CDataCollectionHandler& handler, StCollectRound& round, int bitsType) {
    // Declared outside the loop because one rejected text also stops the reading of the following
    // ones.
    bool valid = true;
    std::size_t samples = 0;
    for (const auto& [first, answer] : round.lstBitsValues) {
        if (answer.empty()) continue;
        // The records are read from the first binding of an answer; further bindings are ignored
        // here.
        for (const auto& fields : readRecords(answer.front().stValue, kSeriesWidth, valid)) {
            // The fields 5 and 9 mean time 5 and value 9 for TIE, but value 5 and time 9 for TOFF.
            const auto [time, value] =
                bitsType == TIE ? std::pair(fields[0], fields[1]) : std::pair(fields[1], fields[0]);
            ReportPtr record = clockReport(round, time);
            for (const auto& indicator : round.pCollectRes->pPlan->lstSnmpIndiConf)
                record->lstIndiValue.push_back(valueOf(*indicator.pInfo, sampleValue(value)));
            // `true` keeps the record as it is, even if its values are invalid, so
            // sendReportRecord doesn't turn it into an error record.
            handler.sendReportRecord(round, std::move(record), true);
            ++samples;
        }
    }
    constexpr std::size_t longSeries = 20;
    if (bitsType == TOFF && samples >= longSeries)
        dumpPMDataForTOFF(round.pCollectTask->pStPMCollection->get()->oCollectionIndex.strResID);
    return samples;
}

// Sends a record for each time and observation interval, with a value from each object. Returns their number.
std::size_t reportIntervals(CDataCollectionHandler& handler, StCollectRound& round, int bitsType) {
    bool valid = true;
    // Collects the values of different objects that belong to the same time and interval. The map
    // is sorted, so the records are sent by time, and by interval within a time.
    std::map<std::pair<u32, u32>, std::vector<std::int32_t>> byTimeAndInterval;
    for (const auto& [first, answer] : round.lstBitsValues)
        for (std::size_t place = first; const StOidValue& item : answer) {
            for (const auto& fields : readRecords(item.stValue, kMTIEWidth, valid)) {
                auto& values = byTimeAndInterval[{fields[0], fields[1]}];
                // If the object at place 2 is the first with a value for this key, places 0 and 1
                // are filled with the invalid value, and its own value follows at index 2. Without
                // this it would be assigned to the first indicator.
                if (values.size() < place) values.resize(place, sampleValue(kMissing));
                values.push_back(sampleValue(fields[2]));
            }
            ++place; // objects without a series are counted too
        }
    const auto& indicators = round.pCollectRes->pPlan->lstSnmpIndiConf;
    // For MTIE the interval is a count of steps of 0.05, so 20 becomes 1. For the other type it is
    // used unchanged.
    const float scale = bitsType == MTIE ? 0.05f : 1.0f;
    for (const auto& [key, values] : byTimeAndInterval) {
        ReportPtr record = clockReport(round, key.first);
        // Values and indicators are matched by position. If the last objects sent nothing,
        // `values` is shorter, and the record has no entries for their indicators.
        for (std::size_t i = 0; i < std::min(indicators.size(), values.size()); ++i)
            record->lstIndiValue.push_back(valueOf(*indicators[i].pInfo, values[i]));
        // The interval has no indicator of its own, so it is added after the others under id 0,
        // which distinguishes records of the same time.
        StIndicatorValue offset{
            .uIndiID = 0, .uValueType = 1, .usPrecision = 5, .strIndiName = "OFFSET", .strUnit = ""};
        offset.strValue = fixedText(static_cast<float>(key.second) * scale, 6);
        record->lstIndiValue.push_back(std::move(offset));
        handler.sendReportRecord(round, std::move(record), true);
    }
    return byTimeAndInterval.size();
}

} // namespace

void CDataCollectionHandler::handleBITSDataReport(StCollectRound& round, int bitsType) {
    std::size_t records = 0;
    if (bitsType == TIE || bitsType == TOFF)
        records = reportSamples(*this, round, bitsType);
    else if (bitsType == MTIE || bitsType == MTIEOther)
        records = reportIntervals(*this, round, bitsType);
    // Also reached if the type is none of the four, or if the texts were rejected or contained no
    // complete record. The period is then reported as missing.
    if (records == 0) reportFailure(round, rc::NoValue);
}

/*
 * Builds the OIDs to request by replacing the placeholders of OID templates. A plain MIB index is
 * inserted as a whole, while a complex one, such as "/name=value/name=value", is split into values
 * that each fill the placeholder of their name. An SLA template needs two steps: the object in its
 * brackets is read from the device, and the answer then takes the place of the brackets.
 * fillComplexOIDInfo does both steps; apart from logging, the other functions only work on text.
 */
#include "snmp_collector/indicators/CDataCollectionCommonFunctions.h"

#include "loggers/pms_logger.h"
#include "pm_common/texts.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"

#include <algorithm>
#include <array>

namespace CDataCollectionCommonFunctions {
namespace {

// Later occurrences stay, and a text without the placeholder is not changed.
void replaceFirst(std::string& text, std::string_view placeholder, std::string_view value) {
    if (const auto at = text.find(placeholder); at != text.npos) text.replace(at, placeholder.size(), value);
}

bool isComplex(std::string_view mibIndex) { return mibIndex.starts_with('/'); }

// If the index has its own dot, the template's dot is replaced too.
std::string_view indexPlaceholder(std::string_view mibIndex) { return mibIndex.starts_with('.') ? DOT_INDEX : INDEX; }

// Has to run before the values are inserted, because that would fill the placeholder this looks
// for. A type other than "1" replaces the whole OID, not just the placeholder.
void specialHandlingHQosBeforeParse(std::string& oid, const NamedValues& values) {
    const auto at = oid.find(HQOS_TYPE);
    // At position 0 there is no dot in front that could be erased, and at - 1 would wrap around.
    if (at == oid.npos || at == 0) return;
    const auto type = std::ranges::find(values, ATTR_HQOS_TYPE, &NamedValues::value_type::first);
    if (type == values.end()) return;
    if (type->second != "1")
        oid = CAR_BW;
    else
        oid.erase(at - 1, HQOS_TYPE.size() + 1); // including its dot
}

// Has to run after the values are inserted: a placeholder that is still there got no value from
// the index. The whole OID is replaced.
void specialHandlingHQosAfterParse(std::string& oid) {
    if (oid.find(DOT_CARTYPE) == oid.npos) return;
    oid = CAR_BW;
    CPMSLogger::writeLog({EnLogLevel::Warn}, "Some constant value is not coming from Index, relpace 0 as default.");
}

u32 badSlaTemplate(const char* what, const char* where) {
    CPMSLogger::writeLog({EnLogLevel::Warn}, "%s:the SLA's syntax isn't correct in %s().", what, where);
    return rc::NoSlaTemplate;
}

} // namespace

// Tells whether a completed template is requested from the device or is a constant. A text that
// still has one of the value placeholders got no value from the index and counts as 0. An empty
// text is a RealOid, so callers must still check whether the OID is valid.
MibIndexType getMibIndexType(std::string_view text) {
    if (text.empty()) return RealOid;
    if (CPMSCommonFunctions::isNumeric(text)) return ConstantNumber;
    const bool isValue = std::ranges::find(VALUE_PLACEHOLDERS, text) != VALUE_PLACEHOLDERS.end() ||
                         containsAny(text, std::array{TRAFFIC_LIMIT, GRANULARITY, ASSURED_BW});
    return isValue ? ConstantZero : RealOid;
}

// "/a=1/b=.2.3" gives a = "1" and b = "2.3"; one leading dot of a value is dropped. Parts without
// "=" are skipped, but count towards the limit, after which the rest is ignored. A plain index
// gives no values.
NamedValues parseComplexMibIndex(std::string_view mibIndex) {
    constexpr int most = 100;
    NamedValues values;
    if (!isComplex(mibIndex)) return values;
    mibIndex.remove_prefix(1);
    for (int i = 0; i < most; ++i) {
        const auto end = mibIndex.find('/');
        const std::string_view part = mibIndex.substr(0, end);
        // The search starts at 1, so a part with an empty name, such as "=5", is skipped.
        if (const auto equals = part.find('=', 1); equals != part.npos) {
            std::string_view value = part.substr(equals + 1);
            if (value.starts_with('.')) value.remove_prefix(1);
            values.emplace_back(part.substr(0, equals), value);
        }
        if (end == mibIndex.npos) break;
        mibIndex.remove_prefix(end + 1);
    }
    return values;
}

std::string replaceComplexPlaceholders(std::string text, const NamedValues& values) {
    for (const auto& [name, value] : values) {
        if (text == name) {
            text = value;
            continue;
        }
        const std::string placeholder = name.starts_with('<') ? name : '<' + name + '>';
        for (std::size_t at = 0; (at = text.find(placeholder, at)) != text.npos; at += value.size())
            // Continues after the value, because that may contain the placeholder's name.
            text.replace(at, placeholder.size(), value);
    }
    return text;
}

// Does not split a complex index into its values, as CalculateTotalOid does.
std::string getCompleteOID(std::string oidTemplate, u32 granularity, const std::string& mibIndex) {
    replaceFirst(oidTemplate, indexPlaceholder(mibIndex), mibIndex);
    replaceFirst(oidTemplate, DOT_GRANULARITY, '.' + std::to_string(granularity));
    return oidTemplate;
}

std::string CalculateTotalOid(const std::string& mibIndex, std::string oid, std::optional<int> historyIndex,
                              u32 granularity) {
    if (!isComplex(mibIndex)) replaceFirst(oid, indexPlaceholder(mibIndex), mibIndex);
    replaceFirst(oid, DOT_GRANULARITY, '.' + std::to_string(granularity));
    // The history index is the last part of the OID. If the HQoS handling below replaces the whole
    // OID, it is lost along with the rest.
    if (historyIndex) oid += '.' + std::to_string(*historyIndex);
    // A plain index is finished here. An empty one goes on although it has no values, because the
    // handling after the replacement applies to it too.
    if (!mibIndex.empty() && !isComplex(mibIndex)) return oid;

    const NamedValues values = parseComplexMibIndex(mibIndex);
    specialHandlingHQosBeforeParse(oid, values);
    oid = replaceComplexPlaceholders(std::move(oid), values);
    specialHandlingHQosAfterParse(oid);
    return oid;
}

std::string CalculateBitsTotalOid(const std::string& mibIndex, std::string oid) {
    if (!isComplex(mibIndex)) replaceFirst(oid, indexPlaceholder(mibIndex), mibIndex);
    replaceFirst(oid, DOT_TIMEBEGIN, ".0"); // 0 to 0 means the latest measurement
    replaceFirst(oid, DOT_TIMEEND, ".0");
    return replaceComplexPlaceholders(std::move(oid), parseComplexMibIndex(mibIndex));
}

// rc::PlainTemplate means that there is no opening bracket, which createSLAPduToSend treats as an
// ordinary template. The other errors mean that the brackets are malformed or do not contain the
// placeholder of the index. oid changes only on success.
u32 getSLALastestDataIndexOID(const std::string& slaTemplate, const std::string& mibIndex, std::string& oid) {
    constexpr auto where = "getSLALastestDataIndexOID";
    const auto open = slaTemplate.find('['), close = slaTemplate.find(']');
    if (open == slaTemplate.npos) {
        badSlaTemplate("No1", where);
        return rc::PlainTemplate;
    }
    if (close == slaTemplate.npos) return badSlaTemplate("No2", where);
    if (close < open) return badSlaTemplate("No3", where);
    std::string found = slaTemplate.substr(open + 1, close - open - 1);
    const std::string_view placeholder = indexPlaceholder(mibIndex);
    if (found.find(placeholder) == found.npos) return badSlaTemplate("No4", where);
    replaceFirst(found, placeholder, mibIndex);
    oid = std::move(found);
    return rc::Ok;
}

u32 getSLADataOID(const std::string& slaTemplate, const std::string& mibIndex, const std::string& latestIndex,
                  std::string& oid) {
    const auto open = slaTemplate.find('['), close = slaTemplate.find(']');
    if (open == slaTemplate.npos || close == slaTemplate.npos) return rc::NoSlaTemplate;
    if (close < open) return badSlaTemplate("No3", "getSLADataOID");
    // The character before the bracket is dropped unchecked, so it has to be a dot. With the
    // latest index ".1.5", "1.2.[...].9" gives "1.2" + ".1.5" + ".9". The MIB index is only
    // inserted before the brackets.
    std::string prefix = slaTemplate.substr(0, open == 0 ? 0 : open - 1); // the latest index includes the dot
    replaceFirst(prefix, indexPlaceholder(mibIndex), mibIndex);
    oid = prefix + latestIndex + slaTemplate.substr(close + 1);
    return rc::Ok;
}

// Waits for an answer from the device. A template without brackets is an error here, and oid is
// set only if all steps succeed.
u32 fillComplexOIDInfo(const std::string& slaTemplate, u32 devId, const std::string& mibIndex, std::string& oid,
                       u32 indiGroupId) {
    DevicePtr device;
    if (const u32 code = CSnmpDeviceInfo::getInstance().getDevInfoByDevID(devId, device); code != rc::Ok) {
        CPMSLogger::writeLog({EnLogLevel::Error, code}, "Get dev info,Failed. dev Id:%u", devId);
        return code;
    }
    std::string indexOid, latestIndex;
    if (const u32 code = getLastestDataIndex(*device, slaTemplate, mibIndex, indexOid, latestIndex, indiGroupId)) {
        CPMSLogger::writeLog({EnLogLevel::Error, code}, "Failed to get the SLA latest data index");
        return code;
    }
    const u32 code = getSLADataOID(slaTemplate, mibIndex, latestIndex, oid);
    if (code != rc::Ok) CPMSLogger::writeLog({EnLogLevel::Error, code}, "Failed to form the SLA OID");
    return code;
}

} // namespace CDataCollectionCommonFunctions

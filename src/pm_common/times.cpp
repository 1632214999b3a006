#include "pm_common/times.h"

#include "asnkit/asnkit.h"
#include "pm_common/devices.h"
#include "pm_common/zone_info.h"

#include <chrono>

using refl::CDateTime;

namespace {

CDateTime parsed(const std::string& text, const char* format, bool utc) {
    std::tm fields{};
    fields.tm_isdst = -1;
    const char* end = strptime(text.c_str(), format, &fields);
    return end && *end == '\0' ? CDateTime(fields, utc) : CDateTime::Null();
}

bool assignIfValid(const CDateTime& time, CDateTime& out) {
    if (time.isValid()) out = time;
    return time.isValid();
}

_ZARVOSDateTime clockOf(const CDateTime& time, bool utc) {
    const std::tm t = time.As_tm(utc);
    return {t.tm_year + 1900, t.tm_mon + 1, t.tm_mday, t.tm_hour, t.tm_min, t.tm_sec};
}

CDateTime atClock(const _ZARVOSDateTime& clock, const CDateTime& fractionOf, bool utc) {
    const int ms = static_cast<int>(fractionOf.msecs() - fractionOf.secs() * 1000);
    return {clock.year, clock.month, clock.day, clock.hour, clock.minute, clock.second, ms, utc};
}

// If the device shows the same time as the server, nothing is converted. Splitting the value into its parts would lose
// the information which of two equal hours is meant.
bool showsServerTime(const CZoneInfo& zone, const CDateTime& time) {
    _ZARVOSDateTime there;
    return !time.isValid() ||
           (zone.StandardTimeToLocalTime(clockOf(time, true), there) && there == clockOf(time, false));
}

} // namespace

namespace CPMSCommonFunctions {

CDateTime getCurrentUTCTime() { return CDateTime::Now(); }
void getUTCVarDateTime(const CDateTime& local, CDateTime& utc) { utc = local; }
void getVarDateTimeFrmVarDBDateTime(const CDateTime& stored, CDateTime& out) { out = stored; }

bool convUTCTimetoNETime(CDateTime& time, uint32_t devId) {
    CZoneInfo zone;
    if (CDeviceAdapterInterfaces::GetZoneInfo(devId, zone) != 0) return false;
    if (showsServerTime(zone, time)) return true;
    _ZARVOSDateTime there;
    return zone.StandardTimeToLocalTime(clockOf(time, true), there) && assignIfValid(atClock(there, time, false), time);
}

bool convNETimetoUTCTime(CDateTime& time, uint32_t devId) {
    CZoneInfo zone;
    if (CDeviceAdapterInterfaces::GetZoneInfo(devId, zone) != 0) return false;
    if (showsServerTime(zone, time)) return true;
    _ZARVOSDateTime utc;
    return zone.LocalTimeToStandardTime(clockOf(time, false), utc) && assignIfValid(atClock(utc, time, true), time);
}

void ACETimeToVarDateTime(const std::tm& localTime, CDateTime& out) { out = CDateTime(localTime, false); }

void UTCString2CDateTime(const std::string& utcText, CDateTime& out) {
    assignIfValid(parsed(utcText, "%Y-%m-%d %H:%M:%S", true), out);
}

bool getVarDateTimeFromAsnOcts(const AsnOcts& utcText, CDateTime& out) {
    return assignIfValid(parsed(utcText.text(), "%Y-%m-%d %H:%M:%S", true), out);
}

void getVardateTimeFrmStringDateTime(const std::string& localText, CDateTime& out) {
    assignIfValid(parsed(localText, "%H:%M:%S %d/%m/%Y", false), out);
}

UTCTime CDateTimetoUTC(const CDateTime& time, int firstYear) {
    const int year = time.As_tm(true).tm_year + 1900;
    // Two digits for the year are ambiguous.
    if (!time.isValid() || year < firstYear || year >= firstYear + 100) return {};
    return UTCTime(time.AsString("%y%m%d%H%M%SZ", true));
}

CDateTime GetDateTime(const CDateTime& time) {
    const std::tm t = time.As_tm(false);
    return time.isValid() ? CDateTime(t.tm_year + 1900, t.tm_mon + 1, t.tm_mday) : time;
}

int getdaysInMonthYear(int month, int year) {
    const auto last = std::chrono::year(year) / std::chrono::month(month) / std::chrono::last;
    return last.ok() ? static_cast<int>(unsigned(last.day())) : 0;
}

} // namespace CPMSCommonFunctions

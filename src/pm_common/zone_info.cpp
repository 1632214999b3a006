#include "pm_common/zone_info.h"

#include "tracelog/tracelog.h"
#include "typereflect/DateTime.h"

#include <algorithm>
#include <charconv>
#include <optional>

using namespace std::chrono;
using refl::CDateTime;

namespace {

struct Zone {
    seconds offset{0}, daylightOffset{0};
    StZoneRule start, end;
};

// Parses the rules that the C library accepts in TZ: "CET-1CEST,M3.5.0,M10.5.0/3", "<+0530>-5:30".
class PosixRule {
public:
    explicit PosixRule(std::string_view text) : m_rest(text) {}

    std::optional<Zone> zone() {
        Zone zone;
        const auto west = name() ? time() : std::nullopt;
        if (!west) return std::nullopt;
        zone.offset = -*west;
        if (m_rest.empty()) return zone;

        if (!name()) return std::nullopt;
        zone.daylightOffset = zone.offset + hours(1);
        if (!m_rest.empty() && !m_rest.starts_with(',')) {
            const auto daylightWest = time();
            if (!daylightWest) return std::nullopt;
            zone.daylightOffset = -*daylightWest;
        }
        if (m_rest.empty()) m_rest = ",M3.2.0,M11.1.0"; // the default of the C library
        const auto start = change(), end = start ? change() : std::nullopt;
        if (!end || !m_rest.empty()) return std::nullopt;
        zone.start = *start;
        zone.end = *end;
        return zone;
    }

private:
    bool skip(char c) {
        if (!m_rest.starts_with(c)) return false;
        m_rest.remove_prefix(1);
        return true;
    }
    bool name() { // CET, <+0530>
        const bool quoted = skip('<');
        const auto end = std::find_if_not(m_rest.begin(), m_rest.end(), [&](unsigned char c) {
            return (c | 0x20) >= 'a' ? (c | 0x20) <= 'z' : quoted && c != '>';
        });
        const auto size = static_cast<std::size_t>(end - m_rest.begin());
        m_rest.remove_prefix(size);
        return size >= 3 && (!quoted || skip('>'));
    }
    std::optional<int> number(int from, int to) {
        int value = 0;
        const auto [end, error] = std::from_chars(m_rest.data(), m_rest.data() + m_rest.size(), value);
        if (error != std::errc() || m_rest.starts_with('-') || value < from || value > to) return std::nullopt;
        m_rest.remove_prefix(static_cast<std::size_t>(end - m_rest.data()));
        return value;
    }
    std::optional<seconds> time() { // [+-]hh[:mm[:ss]]
        const int sign = skip('-') ? -1 : 1;
        if (sign > 0) skip('+');
        const auto hour = number(0, 167);
        const auto minute = hour && skip(':') ? number(0, 59) : 0;
        const auto second = minute && skip(':') ? number(0, 59) : 0;
        if (!hour || !minute || !second) return std::nullopt;
        return sign * (hours(*hour) + minutes(*minute) + seconds(*second));
    }
    std::optional<StZoneRule> change() { // ,Mm.w.d[/time] ,Jn[/time] ,n[/time]
        StZoneRule rule;
        if (!skip(',')) return std::nullopt;
        if (skip('M')) {
            const auto month = number(1, 12);
            const auto week = skip('.') ? number(1, 5) : std::nullopt;
            const auto day = skip('.') ? number(0, 6) : std::nullopt;
            if (!month || !week || !day) return std::nullopt;
            rule = {.month = *month, .weekOfMonth = *week, .dayOfWeek = *day, .type = 1};
        } else {
            const bool withoutLeapDay = skip('J'); // starts at 1 and never counts 29 February; otherwise it starts at 0
            const auto day = withoutLeapDay ? number(1, 365) : number(0, 365);
            if (!day) return std::nullopt;
            rule = {.month = 1, .day = *day + 1};
            if (withoutLeapDay) {
                const year_month_day date = sys_days(year(2001) / 1 / 1) + days(*day - 1);
                rule.month = static_cast<int>(unsigned(date.month()));
                rule.day = static_cast<int>(unsigned(date.day()));
            }
        }
        const auto at = skip('/') ? time() : hours(2);
        if (!at) return std::nullopt;
        rule.second = static_cast<int>(at->count());
        return rule;
    }

    std::string_view m_rest;
};

bool happens(const StZoneRule& rule) { return rule.month >= 1 && rule.month <= 12; }

// Returns the time of a change in a year, when clocks are `offset` ahead of UTC.
sys_seconds momentOf(const StZoneRule& rule, year in, seconds offset) {
    const year_month month = in / rule.month;
    sys_days date = sys_days(month / 1) + days(std::max(rule.day, 1) - 1);
    if (rule.type == 1) {
        const weekday day(static_cast<unsigned>(rule.dayOfWeek) % 7);
        const auto week = static_cast<unsigned>(std::max(rule.weekOfMonth, 1));
        date = week >= 5 ? sys_days(month / day[last]) : sys_days(month / day[week]);
    }
    return date + hours(rule.hour) + minutes(rule.minute) + seconds(rule.second) - offset;
}

CDateTime timeOf(const _ZARVOSDateTime& t, bool utc) {
    return {t.year, t.month, t.day, t.hour, t.minute, t.second, 0, utc};
}

bool show(const CDateTime& time, bool utc, _ZARVOSDateTime& clock) {
    const std::tm t = time.As_tm(utc);
    if (time.isValid()) clock = {t.tm_year + 1900, t.tm_mon + 1, t.tm_mday, t.tm_hour, t.tm_min, t.tm_sec};
    return time.isValid();
}

} // namespace

CZoneInfo::CZoneInfo(int offsetMinutes, int daylightMinutes, const StZoneRule& start, const StZoneRule& end)
    : m_isServers(false),
      m_offset(minutes(offsetMinutes)),
      m_daylightOffset(minutes(daylightMinutes)),
      m_start(start),
      m_end(end) {}

CZoneInfo::CZoneInfo(const std::string& posixRule) {
    const auto zone = PosixRule(posixRule).zone();
    if (!zone) {
        LogProcess::Warn("\"" + posixRule + "\" is not a time zone, the server's is used");
        return;
    }
    m_isServers = false;
    m_offset = zone->offset;
    m_daylightOffset = zone->daylightOffset;
    m_start = zone->start;
    m_end = zone->end;
}

std::chrono::seconds CZoneInfo::offsetAt(sys_seconds utc) const {
    if (!happens(m_start) || !happens(m_end)) return m_offset;
    const year now = year_month_day(floor<days>(utc + m_offset)).year();
    const sys_seconds start = momentOf(m_start, now, m_offset), end = momentOf(m_end, now, m_daylightOffset);
    const bool daylight = start < end ? start <= utc && utc < end : utc < end || start <= utc;
    return daylight ? m_daylightOffset : m_offset;
}

bool CZoneInfo::StandardTimeToLocalTime(const _ZARVOSDateTime& utc, _ZARVOSDateTime& local) const {
    const CDateTime time = timeOf(utc, true);
    if (m_isServers || !time.isValid()) return show(time, false, local);
    return show(time + offsetAt(sys_seconds(seconds(time.secs()))), true, local);
}

bool CZoneInfo::LocalTimeToStandardTime(const _ZARVOSDateTime& local, _ZARVOSDateTime& utc) const {
    if (m_isServers) return show(timeOf(local, false), true, utc);
    const CDateTime time = timeOf(local, true);
    // If an hour occurs twice, the first one is meant. A time that is skipped is read as if the clock had not changed
    // yet.
    const auto [smaller, larger] = std::minmax({m_offset, m_daylightOffset});
    const sys_seconds first(seconds(time.secs()) - larger);
    return show(time - (offsetAt(first) == larger ? larger : smaller), true, utc);
}

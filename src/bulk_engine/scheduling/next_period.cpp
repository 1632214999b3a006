#include "bulk_engine/scheduling/next_period.h"

#include "collect_core/library.h"
#include "device_info/lookups.h"
#include "loggers/pms_logger.h"
#include "pm_common/schedules.h"
#include "pm_common/times.h"

#include <optional>

using refl::CDateTime;
using namespace CPMSCommonFunctions;

namespace {

constexpr u32 kSixHours = 360, kDay = 1440, kWeek = 10080; // minutes
enum PolicyType { EveryDay = 0, Weekdays = 1, DaysOfMonth = 2 };

CDateTime at(CDateTime date, CDateTime time) { // the day of one at the hour and minute of the other
    const std::tm day = date.As_tm(), clock = time.As_tm();
    return {day.tm_year + 1900, day.tm_mon + 1, day.tm_mday, clock.tm_hour, clock.tm_min};
}
CDateTime dayAfter(CDateTime date, int days = 1) { // by noon, which a change of the clock does not move away
    return GetDateTime(at(date, CDateTime(2000, 1, 1, 12)) + std::chrono::hours(24 * days));
}
CDateTime firstOfNextMonth(CDateTime date) {
    const std::tm day = date.As_tm();
    return day.tm_mon == 11 ? CDateTime(day.tm_year + 1901, 1, 1) : CDateTime(day.tm_year + 1900, day.tm_mon + 2, 1);
}

// The first day from `date` on that the policy names; days of the month are looked for in this month alone.
std::optional<CDateTime> listedDay(const stSchedulePolicyInfo& policy, CDateTime date) {
    const int month = date.As_tm().tm_mon;
    const int last = policy.nScheduleType == DaysOfMonth ? 31 : 7;
    for (int i = 0; i < last; ++i) {
        const CDateTime day = dayAfter(date, i);
        const std::tm fields = day.As_tm();
        if (policy.nScheduleType == DaysOfMonth && fields.tm_mon != month) break;
        if (IsTodayCollectDay(policy, GetWeekDay(day), fields.tm_mday)) return day;
    }
    return std::nullopt;
}

} // namespace

CDateTime calculateNextPeriod(const stSchedulePolicyInfo& policy, u32 granularity, CDateTime start, CDateTime now) {
    std::list<std::string> texts;
    GetTimeSegmentList(texts, policy);
    texts.sort();
    std::list<CDateTime> begins, ends;
    getVarTimeListFromStringList(texts, begins, ends);
    for (std::list<CDateTime>* times : {&begins, &ends})
        for (CDateTime& time : *times) time = at(now, time);
    const CDateTime first = begins.empty() ? GetDateTime(now) : begins.front();

    const CDateTime today = GetDateTime(now), from = std::max(today, GetDateTime(start));
    if (granularity == kWeek) {
        if (start > now) return at(from, first);
        const int days = (GetWeekDay(start) - GetWeekDay(now) + 7) % 7;
        return at(dayAfter(now, days == 0 ? 7 : days), first);
    }
    if (policy.nScheduleType < EveryDay || policy.nScheduleType > DaysOfMonth) {
        LogProcess::Warn("Error in caculateNextCollectTime(), no this collect type");
        return at(from, first);
    }
    if (policy.nScheduleType == Weekdays && policy.lstDays.empty()) {
        LogProcess::Warn("Error in firCollectDate.incrementHour(), lstDays is empty list");
        return at(from, first);
    }
    // Without a day left in the month its days are looked at anew on the first of the next one.
    const CDateTime day = listedDay(policy, from).value_or(firstOfNextMonth(from));
    if (day > today) return at(day, first);
    bool isOver = false; // for today
    const CDateTime next = getNextCollectTime(now, start, granularity, begins, ends, isOver);
    return isOver ? at(listedDay(policy, dayAfter(today)).value_or(firstOfNextMonth(today)), next) : next;
}

NextPeriods::NextPeriods(CDateTime now, const std::list<u32>& devIds) : m_now(now) {
    if (!devIds.empty()) PMSGetNEZoneInfo(devIds, m_zones);
}

const CZoneInfo* NextPeriods::zoneOf(const StScheduleKey& key) const {
    if (key.ulGranularity == kSixHours || key.ulGranularity == kDay) return nullptr;
    const auto zone = m_zones.find(key.ulDevID);
    if (zone != m_zones.end()) return &zone->second;
    LogProcess::Warn("Failed to convert to NE time for collection StartTime");
    return nullptr;
}

const stSchedulePolicyInfo& NextPeriods::policy(u32 id) {
    if (const auto known = m_policies.find(id); known != m_policies.end()) return known->second;
    std::shared_ptr<const stSchedulePolicyInfo> stored;
    if (id != 0 && getSchedulePolicyByID(id, stored) != rc::Ok)
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Failed to get the Policy Info,For Policy ID : %d", id);
    return m_policies.emplace(id, stored ? *stored : defaultSchedulePolicy(id)).first->second;
}

CDateTime NextPeriods::getNextPeriod(const StScheduleKey& key) {
    const CZoneInfo* const zone = zoneOf(key);
    CDateTime start = key.varStartTime, now = m_now;
    if (zone) {
        convUTCTimetoNETime(start, *zone);
        convUTCTimetoNETime(now, *zone);
    }
    if (key.ulGranularity != kWeek) start = std::max(start, now); // what has begun is due with all others
    const auto [known, isNew] = m_known.try_emplace({key.ulScheduleID, key.ulGranularity, start, now});
    if (isNew) known->second = calculateNextPeriod(policy(key.ulScheduleID), key.ulGranularity, start, now);
    CDateTime next = known->second;
    if (zone) convNETimetoUTCTime(next, *zone);
    // A policy without days would have it due at once, again and again.
    return next > m_now ? next : m_now + std::chrono::minutes(key.ulGranularity);
}

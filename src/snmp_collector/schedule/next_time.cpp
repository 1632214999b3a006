#include "snmp_collector/schedule/CSnmpCollectionSchedule.h"

#include "collect_core/library.h"
#include "common/constants.h"
#include "loggers/pms_logger.h"
#include "pm_common/clock.h"

using namespace std::chrono_literals;
using CPMSCommonFunctions::IsTodayCollectDay;

namespace {

constexpr u32 kHour = 60, kDay = 1440; // minutes
constexpr int kLongestWait = 366;      // in days; any day of the month occurs within two months

// Returns the date of `date` with the hour and minute of `time`.
refl::CDateTime at(refl::CDateTime date, refl::CDateTime time) {
    const std::tm day = date.As_tm(), clock = time.As_tm();
    return {day.tm_year + 1900, day.tm_mon + 1, day.tm_mday, clock.tm_hour, clock.tm_min};
}

// Calculations with days use noon, because a change of the clock never moves it to another day.
refl::CDateTime noonOf(refl::CDateTime time) { return at(time, refl::CDateTime(2000, 1, 1, 12)); }
refl::CDateTime midnightOf(refl::CDateTime time) { return at(time, refl::CDateTime(2000, 1, 1)); }

int wholeDays(u32 period) { return period % kDay == 0 ? static_cast<int>(period / kDay) : 0; }

// Days since the begin of the current period, which has this number of days. Weeks begin on Monday.
int daysSinceBegin(refl::CDateTime time, int days) {
    using namespace std::chrono;
    const std::tm fields = time.As_tm();
    const sys_days date = year(fields.tm_year + 1900) / (fields.tm_mon + 1) / fields.tm_mday;
    return static_cast<int>((date - sys_days(1970y / January / 5)).count() % days);
}

refl::CDateTime later(refl::CDateTime begin, u32 period) {
    // Days can have 23 to 25 hours.
    if (const int days = wholeDays(period)) return midnightOf(noonOf(begin) + 24h * days);
    return begin + std::chrono::minutes(period);
}

bool collectsOn(const stSchedulePolicyInfo& policy, refl::CDateTime date) {
    return IsTodayCollectDay(policy, CPMSCommonFunctions::GetWeekDay(date), date.As_tm().tm_mday);
}

// Whether it is collected on an earlier day of the same period.
bool isCollectedBefore(const stSchedulePolicyInfo& policy, refl::CDateTime day, int days) {
    for (int earlier = daysSinceBegin(day, days); earlier > 0; --earlier)
        if (collectsOn(policy, day - 24h * earlier)) return true;
    return false;
}

} // namespace

refl::CDateTime withoutSeconds(refl::CDateTime time) { return refl::CDateTime(time.secs() - time.As_tm().tm_sec, 0); }

refl::CDateTime beginOfPeriod(refl::CDateTime time, u32 period) {
    if (const int days = wholeDays(period)) return midnightOf(noonOf(time) - 24h * daysSinceBegin(time, days));
    const u32 minute = time.As_tm().tm_min, ofDay = time.As_tm().tm_hour * 60 + minute;
    return time - std::chrono::minutes(0 < period && period <= kHour ? ofDay % period : minute);
}

refl::CDateTime caculateNextCollectTime(const StCollectTask& task, refl::CDateTime periodTime, bool isNext,
                                        NextTimeRule rule) {
    refl::CDateTime now = withoutSeconds(CollectClock::instance().now());
    const CollectionPtr collection = task.pStPMCollection->get();
    const u32 period = task.uCollectPeriod;
    const refl::CDateTime begin = collection->varStartTime;
    const bool isAhead = begin > CollectClock::instance().now(); // due with the first period after that time
    if (isAhead) {
        if (begin >= MAX_VARDBDATE) return MAX_VARDBDATE;
        now = beginOfPeriod(withoutSeconds(begin), period);
        if (now < begin) now = later(now, period);
        periodTime = now;
        isNext = false;
    }
    const refl::CDateTime current = periodTime == MAX_VARDBDATE ? now : periodTime;
    const bool isPlain = rule == NextTimeRule::PlainPeriod && period > 0 && collection->varStartTime <= current &&
                         current < collection->varEndTime;
    // Periods of hours and days can be requested at any minute, so the calculation starts at their begin.
    if (collection->uScheduleID == 0 && isPlain)
        return isAhead ? current : later(period < kHour ? current : beginOfPeriod(current, period), period);

    std::shared_ptr<const stSchedulePolicyInfo> policy;
    if (collection->uScheduleID != 0 && getSchedulePolicyByID(collection->uScheduleID, policy) != rc::Ok) {
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Failed to get the Policy Info,For Policy ID: %u",
                             collection->uScheduleID);
        policy.reset();
    }
    if (!policy) policy = std::make_shared<const stSchedulePolicyInfo>(defaultSchedulePolicy(collection->uScheduleID));
    std::list<std::string> texts;
    CPMSCommonFunctions::GetTimeSegmentList(texts, *policy);
    if (texts.empty()) {
        LogProcess::Warn("StartTime/EndTime format is not proper");
        return isPlain ? current + std::chrono::minutes(period) : current;
    }
    std::list<StartAndEndTime> segments;
    CPMSCommonFunctions::GetVarTimeListFromStringList(texts, segments);
    const refl::CDateTime due = getNextCollectTimeUseCycleType(*policy, segments, period, false, now);
    // The current period may still be due, for instance a day that is collected at 18:00.
    return isNext && due <= now ? getNextCollectTimeUseCycleType(*policy, segments, period, true, now) : due;
}

refl::CDateTime getNextCollectTimeUseCycleType(const stSchedulePolicyInfo& policy,
                                               const std::list<StartAndEndTime>& segments, u32 period, bool isNext,
                                               refl::CDateTime now) {
    const refl::CDateTime base = beginOfPeriod(now, period);
    const refl::CDateTime wanted = isNext ? later(base, period) : base;
    if (segments.empty()) return wanted;

    const bool isToday = now.As_tm().tm_yday == wanted.As_tm().tm_yday;
    if (isToday && collectsOn(policy, wanted))
        for (const StartAndEndTime& segment : segments) {
            const refl::CDateTime end = at(base, segment.end);
            if (wanted >= end) continue;
            refl::CDateTime begin = at(base, segment.begin);
            if (wanted >= begin) return wanted;
            if (CPMSCommonFunctions::GetTimeOnTheHour(begin, end, period)) return begin;
        }

    // Finds the first day of the schedule, starting tomorrow. If the period is a week, only the first matching day of a
    // week counts. If a day doesn't have the time, the clocks may go forward then, so one more day is tried.
    const refl::CDateTime noon = noonOf(now);
    for (int i = 1, tried = 0; i <= kLongestWait && tried < 2; ++i) {
        const refl::CDateTime day = noon + 24h * i;
        if (!collectsOn(policy, day) || isCollectedBefore(policy, day, std::max(wholeDays(period), 1))) continue;
        for (const StartAndEndTime& segment : segments) {
            refl::CDateTime begin = at(day, segment.begin);
            if (CPMSCommonFunctions::GetTimeOnTheHour(begin, at(day, segment.end), period)) return begin;
        }
        ++tried;
    }
    return MAX_VARDBDATE;
}

void CSnmpCollectionSchedule::caculateTimeAndUpdateTask(const ScheduledTask& task) {
    setNextTime(task, caculateNextCollectTime(*task, MAX_VARDBDATE, true, NextTimeRule::Policy));
}

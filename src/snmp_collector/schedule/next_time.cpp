#include "snmp_collector/schedule/CSnmpCollectionSchedule.h"

#include "collect_core/library.h"
#include "common/constants.h"
#include "loggers/pms_logger.h"
#include "pm_common/clock.h"

using namespace std::chrono_literals;
using CPMSCommonFunctions::IsTodayCollectDay;

namespace {

constexpr u32 kHour = 60, kDay = 1440; // minutes
constexpr int kLongestWait = 366;      // days: every day of the month comes within two months

// The day of `date` at the hour and minute of `time`.
refl::CDateTime at(refl::CDateTime date, refl::CDateTime time) {
    const std::tm day = date.As_tm(), clock = time.As_tm();
    return {day.tm_year + 1900, day.tm_mon + 1, day.tm_mday, clock.tm_hour, clock.tm_min};
}

// By the clock on the wall: some days have 23 or 25 hours.
refl::CDateTime later(refl::CDateTime begin, u32 period) {
    if (period <= kHour) return begin + std::chrono::minutes(period);
    const std::tm clock = begin.As_tm();
    u32 minute = clock.tm_hour * 60 + clock.tm_min + period;
    if (period < kDay) minute = std::min(minute, kDay);
    const refl::CDateTime noon = at(begin, refl::CDateTime(2000, 1, 1, 12));
    return at(noon + 24h * (minute / kDay), refl::CDateTime(2000, 1, 1, minute % kDay / 60, minute % 60));
}

bool collectsOn(const stSchedulePolicyInfo& policy, refl::CDateTime date) {
    return IsTodayCollectDay(policy, CPMSCommonFunctions::GetWeekDay(date), date.As_tm().tm_mday);
}

} // namespace

refl::CDateTime withoutSeconds(refl::CDateTime time) { return refl::CDateTime(time.secs() - time.As_tm().tm_sec, 0); }

// Periods are counted from midnight.
refl::CDateTime beginOfPeriod(refl::CDateTime time, u32 period) {
    const std::tm fields = time.As_tm();
    const u32 minute = fields.tm_hour * 60 + fields.tm_min;
    if (period <= kHour) return time - std::chrono::minutes(period == 0 ? fields.tm_min : minute % period);
    const u32 begin = period < kDay ? minute - minute % period : 0;
    return at(time, refl::CDateTime(2000, 1, 1, begin / 60, begin % 60));
}

refl::CDateTime caculateNextCollectTime(const StCollectTask& task, refl::CDateTime periodTime, bool isNext,
                                        NextTimeRule rule) {
    refl::CDateTime now = withoutSeconds(CollectClock::instance().now());
    const CollectionPtr collection = task.pStPMCollection->get();
    const u32 period = task.uCollectPeriod;
    if (const refl::CDateTime begin = collection->varStartTime; begin > now) { // the first period from then on
        if (begin >= MAX_VARDBDATE) return MAX_VARDBDATE;
        now = beginOfPeriod(withoutSeconds(begin), period);
        if (now < begin) now = later(now, period);
        periodTime = now;
        isNext = false;
    }
    const refl::CDateTime current = periodTime == MAX_VARDBDATE ? now : periodTime;
    const bool isPlain = rule == NextTimeRule::PlainPeriod && period > 0 && collection->varStartTime <= current &&
                         current < collection->varEndTime;
    if (collection->uScheduleID == 0 && isPlain) // hours and days are due at any minute, so it has to be their first
        return !isNext && current > CollectClock::instance().now()
                   ? current
                   : later(period < kHour ? current : beginOfPeriod(current, period), period);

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
    return getNextCollectTimeUseCycleType(*policy, segments, period, isNext, now);
}

refl::CDateTime getNextCollectTimeUseCycleType(const stSchedulePolicyInfo& policy,
                                               const std::list<StartAndEndTime>& segments, u32 period, bool isNext,
                                               refl::CDateTime now) {
    const refl::CDateTime base = beginOfPeriod(now, period);
    const refl::CDateTime wanted = isNext ? later(base, period) : base;
    if (segments.empty()) return wanted;

    const bool isToday = period < kDay && base.As_tm().tm_yday == wanted.As_tm().tm_yday;
    if (isToday && collectsOn(policy, wanted))
        for (const StartAndEndTime& segment : segments) {
            const refl::CDateTime end = at(base, segment.end);
            if (wanted >= end) continue;
            refl::CDateTime begin = at(base, segment.begin);
            if (wanted >= begin) return wanted;
            if (CPMSCommonFunctions::GetTimeOnTheHour(begin, end, period)) return begin;
        }

    // The first day from tomorrow on that the policy names; by noon, which a change of the clock does not move away.
    const refl::CDateTime noon = at(base, refl::CDateTime(2000, 1, 1, 12));
    for (int i = std::max(1u, period / kDay), last = i + kLongestWait; i < last; ++i) {
        const refl::CDateTime day = noon + 24h * i;
        if (!collectsOn(policy, day)) continue;
        for (const StartAndEndTime& segment : segments) {
            refl::CDateTime begin = at(day, segment.begin);
            if (CPMSCommonFunctions::GetTimeOnTheHour(begin, at(day, segment.end), period)) return begin;
        }
        return MAX_VARDBDATE; // no segment can hold a period
    }
    return MAX_VARDBDATE;
}

void CSnmpCollectionSchedule::caculateTimeAndUpdateTask(const ScheduledTask& task) {
    setNextTime(task, caculateNextCollectTime(*task, MAX_VARDBDATE, true, NextTimeRule::Policy));
}

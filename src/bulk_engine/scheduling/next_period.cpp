/*
 * Finds the time at which the collections of a key are next due, in two layers.
 * calculateNextPeriod works purely in the local time of one clock, and NextPeriods converts
 * between that clock and UTC and corrects the result if the offset changes before the due time.
 * readZones fills a zone map shared by all objects, and the constructor copies the zones it needs
 * from there, so a device's zone must have been read before the object is created. Policies and
 * results are cached in the object without a lock, so one object must not be used by several
 * threads at once.
 */
#include "bulk_engine/scheduling/next_period.h"

#include "collect_core/library.h"
#include "device_info/lookups.h"
#include "loggers/pms_logger.h"
#include "pm_common/schedules.h"

#include <cstdio>
#include <mutex>
#include <optional>

using refl::CDateTime;
using namespace CPMSCommonFunctions;
using namespace std::chrono_literals;

namespace {

constexpr u32 kSixHours = 360, kDay = 1440, kWeek = 10080; // minutes
constexpr std::chrono::hours kOneDay{24};
enum PolicyType { EveryDay = 0, Weekdays = 1, DaysOfMonth = 2 };

std::tm fieldsOf(CDateTime clock) { return clock.As_tm(true); }
// Cutting off the remainder gives midnight because local times are stored as if they were UTC:
// 90000 s becomes 86400 s.
CDateTime dayOf(CDateTime clock) { return CDateTime(clock.secs() - clock.secs() % 86400, 0); }
// tm_wday starts at 0 for Sunday, so the helper receives 1 to 7.
int weekdayOf(CDateTime clock) { return makeWeekdayNormally(fieldsOf(clock).tm_wday + 1); }
CDateTime firstOfNextMonth(CDateTime clock) {
    const std::tm day = fieldsOf(clock);
    // tm_mon counts from 0, so the next month is tm_mon + 2 in calendar numbering. December (11)
    // leads to January of the following year, tm_year + 1901.
    return day.tm_mon == 11 ? CDateTime(day.tm_year + 1901, 1, 1, 0, 0, 0, 0, true)
                            : CDateTime(day.tm_year + 1900, day.tm_mon + 2, 1, 0, 0, 0, 0, true);
}

// The first day in the policy, starting with `day`. Days of the month are only searched in this month.
std::optional<CDateTime> listedDay(const stSchedulePolicyInfo& policy, CDateTime day) {
    const int month = fieldsOf(day).tm_mon;
    // Seven days contain each weekday once, and 31 days cover the longest month.
    const int last = policy.nScheduleType == DaysOfMonth ? 31 : 7;
    for (int i = 0; i < last; ++i, day += kOneDay) {
        const std::tm fields = fieldsOf(day);
        if (policy.nScheduleType == DaysOfMonth && fields.tm_mon != month) break;
        if (IsTodayCollectDay(policy, weekdayOf(day), fields.tm_mday)) return day;
    }
    return std::nullopt;
}

struct Segments { // of a day
    std::list<CDateTime> begins, ends;
};
Segments segmentsOf(const stSchedulePolicyInfo& policy, CDateTime day, int granularity) {
    std::list<std::string> texts;
    GetTimeSegmentList(texts, policy);
    Segments segments;
    for (const std::string& text : texts) {
        int hour = 0, minute = 0, endHour = 0, endMinute = 0;
        std::sscanf(text.c_str(), "%d:%d,%d:%d", &hour, &minute, &endHour, &endMinute);
        const std::chrono::minutes end(endHour * 60 + endMinute);
        int begin = hour * 60 + minute;
        // Moves a begin that is off the grid to the next full period of the day. With 15 minutes
        // and 8:10, begin is 490, 490 % 15 is 10, and 5 minutes are added: 8:15.
        if (granularity < int(kDay) && minute % granularity != 0) begin += granularity - begin % granularity;
        segments.begins.push_back(day + std::chrono::minutes(begin));
        // An end of 0:00 means the end of the day. It is stored as 23:59, so that it doesn't lie
        // before the begin.
        segments.ends.push_back(day + (end == 0min ? kOneDay - 1min : end));
    }
    return segments;
}

// The offset of the zone's local time from UTC.
std::chrono::seconds aheadAt(CDateTime time, const CZoneInfo& zone) {
    const std::tm utc = fieldsOf(time);
    _ZARVOSDateTime there;
    zone.StandardTimeToLocalTime({utc.tm_year + 1900, utc.tm_mon + 1, utc.tm_mday, utc.tm_hour, utc.tm_min, utc.tm_sec},
                                 there);
    const CDateTime clock(there.year, there.month, there.day, there.hour, there.minute, there.second, 0, true);
    // The local fields were read back as if they were UTC, so the difference is the offset: 12:00
    // UTC and 14:00 local time give 7200 s. West of UTC it is negative.
    return std::chrono::seconds(clock.secs() - time.secs());
}

} // namespace

CDateTime calculateNextPeriod(const stSchedulePolicyInfo& policy, u32 granularity, CDateTime start, CDateTime now) {
    // A start in the past has no effect on the day at which the search begins; a future one moves
    // it to the day of the start.
    const CDateTime today = dayOf(now), from = std::max(today, dayOf(start));
    const auto [begins, ends] = segmentsOf(policy, today, int(granularity));
    const auto first = begins.empty() ? 0ms : begins.front() - today; // time of day

    if (granularity == kWeek) {
        if (from > today) return from + first;
        // Weekly collections stay on the weekday of their start. If that weekday was two days ago,
        // (-2 + 7) % 7 = 5 days remain. On the weekday itself, the result is 0 and the next one is
        // a full week away.
        const int days = (weekdayOf(start) - weekdayOf(now) + 7) % 7;
        return today + kOneDay * (days == 0 ? 7 : days) + first;
    }
    if (policy.nScheduleType < EveryDay || policy.nScheduleType > DaysOfMonth) {
        LogProcess::Warn("Error in caculateNextCollectTime(), no this collect type");
        return from + first;
    }
    if (policy.nScheduleType == Weekdays && policy.lstDays.empty()) {
        LogProcess::Warn("Error in firCollectDate.incrementHour(), lstDays is empty list");
        return from + first;
    }
    // If no day is left in this month, the search continues on the first of the next month.
    const CDateTime day = listedDay(policy, from).value_or(firstOfNextMonth(from));
    // A later day begins with its first segment. Which periods have already passed matters just
    // for today.
    if (day > today) return day + first;
    bool isOver = false; // no period is left today
    const CDateTime next = getNextCollectTime(now, start, granularity, begins, ends, isOver, true);
    // On the last day of a month, tomorrow already belongs to the next month, so listedDay
    // searches that one.
    return isOver ? listedDay(policy, today + kOneDay).value_or(firstOfNextMonth(today)) + first : next;
}

static std::mutex zonesLock;
static std::map<u32, CZoneInfo> zones;

void NextPeriods::readZones(const std::list<u32>& devIds) {
    std::map<u32, CZoneInfo> fresh;
    if (devIds.empty() || PMSGetNEZoneInfo(devIds, fresh) != rc::Ok) return;
    // Locked after the database has answered, so that constructors don't wait for the query.
    const std::lock_guard lock(zonesLock);
    for (const auto& [devId, zone] : fresh) zones.insert_or_assign(devId, zone); // there may be thousands of others
}

NextPeriods::NextPeriods(CDateTime now, const std::list<u32>& devIds) : m_now(now) {
    // The copies let zoneOf work without the lock, and one object keeps the same zones even if
    // readZones runs meanwhile. Devices whose zone hasn't been read are left out here, and zoneOf
    // falls back to the server's.
    const std::lock_guard lock(zonesLock);
    for (const u32 devId : devIds)
        if (const auto zone = zones.find(devId); zone != zones.end()) m_zones.insert(*zone);
}

const CZoneInfo& NextPeriods::zoneOf(const StScheduleKey& key) const {
    static const CZoneInfo servers;
    if (key.ulGranularity == kSixHours || key.ulGranularity == kDay) return servers;
    const auto zone = m_zones.find(key.ulDevID);
    if (zone != m_zones.end()) return zone->second;
    LogProcess::Warn("Failed to convert to NE time for collection StartTime");
    return servers;
}

// A policy that can't be read is replaced by the default one and cached as well, so each id is
// looked up once per object. The reference stays valid because a std::map doesn't move its
// elements.
const stSchedulePolicyInfo& NextPeriods::policy(u32 id) {
    if (const auto known = m_policies.find(id); known != m_policies.end()) return known->second;
    std::shared_ptr<const stSchedulePolicyInfo> stored;
    if (id != 0 && getSchedulePolicyByID(id, stored) != rc::Ok)
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Failed to get the Policy Info,For Policy ID : %d", id);
    return m_policies.emplace(id, stored ? *stored : defaultSchedulePolicy(id)).first->second;
}

// Calculates the next time for a clock with a constant offset from UTC. `start` is in the time of that clock.
CDateTime NextPeriods::nextAfter(CDateTime time, const StScheduleKey& key, CDateTime start,
                                 std::chrono::seconds ahead) {
    const CDateTime now = time + ahead;
    // Collections that have already started are due together.
    if (key.ulGranularity != kWeek) start = std::max(start, now);
    // Raising past starts to now also lets keys with different starts share one result. Now is
    // part of the cache key because devices with other offsets have another local time.
    const auto [known, isNew] = m_known.try_emplace({key.ulScheduleID, key.ulGranularity, start, now});
    if (isNew) known->second = calculateNextPeriod(policy(key.ulScheduleID), key.ulGranularity, start, now);
    // With a policy without days, it would otherwise be due again and again.
    return known->second > now ? known->second - ahead : time + std::chrono::minutes(key.ulGranularity);
}

CDateTime NextPeriods::getNextPeriod(const StScheduleKey& key) {
    const CZoneInfo& zone = zoneOf(key);
    // Stays in place for collections that have already begun. Weekly ones need their real start,
    // since its weekday decides the day.
    CDateTime start = CDateTime::Null(); // long ago
    if (key.ulGranularity == kWeek || key.varStartTime > m_now)
        start = key.varStartTime + aheadAt(key.varStartTime, zone);
    const std::chrono::seconds ahead = aheadAt(m_now, zone);
    const CDateTime next = nextAfter(m_now, key, start, ahead);
    const std::chrono::seconds changed = aheadAt(next, zone);
    if (changed == ahead) return next;

    // Daylight saving begins or ends before that time. From then on, the new offset applies.
    CDateTime afterChange = m_now;
    // Repeats until the result lies after the change. Say the offset grows from 1 h to 2 h at
    // 01:00 UTC and the local time is 02:30. With the new offset that is 00:30 UTC, still before
    // the change, so the search goes on from there.
    do afterChange = nextAfter(afterChange, key, start, changed);
    while (aheadAt(afterChange, zone) == ahead);
    // In the same example, next is 01:30 UTC, and 01:30 + 1 h - 2 h = 00:30 UTC still has the old
    // offset, because the clock skips 02:30. The collection is then due at 01:30 UTC, 03:30 on the
    // new clock, unless afterChange is earlier.
    const bool isLeftOut = aheadAt(next + ahead - changed, zone) == ahead; // this local time doesn't exist on that day
    return isLeftOut ? std::min(next, afterChange) : afterChange;
}

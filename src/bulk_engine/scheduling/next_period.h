#pragma once

#include "bulk_engine/scheduling/timeline.h"
#include "common/schedule.h"
#include "pm_common/zone_info.h"

// Calculates when the collections of a key are due after `now`. Periods of up to an hour and weekly ones follow the
// device's clock, those of 6 and 24 hours the server's. Use one object for many keys, because it caches results that
// they share.
class NextPeriods {
public:
    // Uses the devices' time zones as they were last read.
    NextPeriods(refl::CDateTime now, const std::list<u32>& devIds);
    // Call this before collections are added, because the schedule doesn't wait for the database. If reading fails, the
    // old ones are kept.
    static void readZones(const std::list<u32>& devIds);
    refl::CDateTime getNextPeriod(const StScheduleKey&);

private:
    const stSchedulePolicyInfo& policy(u32 id);
    const CZoneInfo& zoneOf(const StScheduleKey&) const;
    refl::CDateTime nextAfter(refl::CDateTime, const StScheduleKey&, refl::CDateTime start, std::chrono::seconds ahead);

    const refl::CDateTime m_now;
    std::map<u32, CZoneInfo> m_zones;
    std::map<u32, stSchedulePolicyInfo> m_policies;
    std::map<std::tuple<u32, u32, refl::CDateTime, refl::CDateTime>, refl::CDateTime> m_known;
};

// All times are local times of the clock that the schedule follows, stored in the UTC fields, so that every day has 24
// hours.
refl::CDateTime calculateNextPeriod(const stSchedulePolicyInfo&, u32 granularity, refl::CDateTime start,
                                    refl::CDateTime now);

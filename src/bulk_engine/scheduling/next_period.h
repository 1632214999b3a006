#pragma once

#include "bulk_engine/scheduling/timeline.h"
#include "common/schedule.h"
#include "pm_common/zone_info.h"

// When the collections of a key are due after `now`. Periods of up to an hour and the weekly one follow the clock of
// the device, those of 6 and 24 hours the server's. One object serves many keys: what they share is worked out once.
class NextPeriods {
public:
    NextPeriods(refl::CDateTime now, const std::list<u32>& devIds); // with the devices' clocks as they were last read
    static void readZones(const std::list<u32>& devIds);            // when that fails, they stay as they were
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

// All times as the clock shows them that the schedule follows: in their UTC fields, by which each day has 24 hours.
refl::CDateTime calculateNextPeriod(const stSchedulePolicyInfo&, u32 granularity, refl::CDateTime start,
                                    refl::CDateTime now);

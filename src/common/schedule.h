#pragma once

#include "zarvo_sdk/types.h"
#include <array>
#include <list>
#include <string>

struct stSchedulePolicyInfo {
    struct Segment { // "08:30", "12:00"; both empty: not used; end "00:00": midnight
        std::string strBeginTime, strEndTime;
    };
    u32 ulSchedulePolicyID = 0;
    int nScheduleType = 0;    // 0 every day, 1 weekdays, 2 days of the month
    std::string strDayString; // lstDays, separated by commas
    std::list<int> lstDays;
    std::array<Segment, 3> arrTimeSegment;
};
// Every day, 00:00 to 23:59.
inline stSchedulePolicyInfo defaultSchedulePolicy(u32 id) {
    stSchedulePolicyInfo policy{.ulSchedulePolicyID = id};
    policy.arrTimeSegment[0] = {"00:00", "23:59"};
    return policy;
}

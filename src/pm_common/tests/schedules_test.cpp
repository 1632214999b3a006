#include "pm_common/schedules.h"

#include "common/schedule.h"
#include "pm_common/times.h"
#include "server_zone.h"

#include <gmock/gmock.h>

#include <optional>

using namespace CPMSCommonFunctions;
using refl::CDateTime;
using testing::ElementsAre;

namespace {

CDateTime at(const std::string& clock) { // on 15 June, in local time
    return {2026,
            6,
            15,
            std::stoi(clock.substr(0, 2)),
            std::stoi(clock.substr(3, 2)),
            clock.size() > 5 ? std::stoi(clock.substr(6)) : 0};
}

class Schedules : public testing::TestWithParam<const char*> {
    ServerZone zone{GetParam()};
};

} // namespace

TEST_P(Schedules, NextTimeOfAPeriod) {
    const std::list<CDateTime> begins{at("08:00"), at("14:10")}, ends{at("12:00"), at("18:00")};
    const struct {
        const char *now, *start;
        uint32_t period;
        const char* next;
        bool spanDay;
    } cases[] = {
        {"07:10", "00:00", 15, "08:00", false},   // before the first segment
        {"08:00", "00:00", 15, "08:15", false},   // never the current time
        {"08:07:30", "00:00", 5, "08:10", false}, // inside the first segment
        {"08:07", "10:01", 15, "10:15", false},   // not before the start
        {"11:59", "00:00", 15, "12:00", false},   // a segment includes its end
        {"12:00", "00:00", 15, "14:10", false},   // between two segments: the begin of the second, even if it isn't on
                                                  // the grid
        {"14:10", "00:00", 60, "15:00", false},
        {"17:59", "00:00", 60, "18:00", false},
        {"18:00", "00:00", 5, "08:00", true},  // after the last segment: tomorrow
        {"09:00", "00:00", 0, "14:10", false}, // without a grid: only the begins of segments
        {"07:00", "00:00", 1440, "08:00", true},
    };
    for (const auto& c : cases) {
        bool spanDay = !c.spanDay;
        EXPECT_EQ(getNextCollectTime(at(c.now), at(c.start), c.period, begins, ends, spanDay).AsString("%H:%M:%S"),
                  at(c.next).AsString("%H:%M:%S"))
            << c.now << " " << c.period;
        EXPECT_EQ(spanDay, c.spanDay) << c.now << " " << c.period;
    }
}

TEST_P(Schedules, CandidatesMoveUpToTheGrid) {
    const struct {
        const char* candidate;
        uint32_t period;
        const char* moved;
        bool inside; // at or before 18:00
    } cases[] = {{"08:00", 15, "08:00", true},   {"08:07:30", 15, "08:15", true}, {"17:46", 15, "18:00", true},
                 {"17:46", 60, "18:00", true},   {"18:00:01", 5, "18:05", false}, {"08:07", 0, "08:07", true},
                 {"08:07", 1440, "08:07", true}, {"19:00", 1440, "19:00", false}};
    for (const auto& c : cases) {
        CDateTime candidate = at(c.candidate);
        EXPECT_EQ(GetTimeOnTheHour(candidate, at("18:00"), c.period), c.inside) << c.candidate << " " << c.period;
        EXPECT_EQ(candidate, at(c.moved)) << c.candidate << " " << c.period;
    }
}

TEST_P(Schedules, SegmentsOfAPolicy) {
    stSchedulePolicyInfo policy;
    policy.arrTimeSegment = {{{"08:30", "12:00"}, {"", ""}, {"18:00", "00:00"}}};
    std::list<std::string> texts;
    GetTimeSegmentList(texts, policy);
    EXPECT_THAT(texts, ElementsAre("08:30,12:00", "18:00,00:00"));

    std::list<StartAndEndTime> segments;
    GetVarTimeListFromStringList(texts, segments);
    ASSERT_EQ(segments.size(), 2u);
    const std::string today = CDateTime::Now().AsString("%Y-%m-%d ");
    EXPECT_EQ(segments.front().begin.AsString("%Y-%m-%d %H:%M"), today + "08:30");
    EXPECT_EQ(segments.back().end.AsString("%Y-%m-%d %H:%M"), today + "23:59");

    for (const stSchedulePolicyInfo::Segment& bad :
         {stSchedulePolicyInfo::Segment{"8", "12:00"}, {"08:30", ""}, {"24:00", "25:00"}}) {
        policy.arrTimeSegment[1] = bad;
        GetTimeSegmentList(texts, policy);
        EXPECT_TRUE(texts.empty()) << bad.strBeginTime;
    }
}

TEST_P(Schedules, DaysAreInLocalTime) {
    const CDateTime monday(2026, 6, 15, 0, 30); // still Sunday in UTC
    EXPECT_EQ(GetWeekDay(monday), 1);
    EXPECT_EQ(GetWeekDay(CDateTime(2026, 6, 14, 23, 30)), 7);
    EXPECT_EQ(GetDateTime(monday + std::chrono::hours(5)), CDateTime(2026, 6, 15));

    stSchedulePolicyInfo policy{.nScheduleType = 1, .lstDays = {1, 3}};
    EXPECT_TRUE(IsTodayCollectDay(policy, GetWeekDay(monday), 15));
    EXPECT_FALSE(IsTodayCollectDay(policy, 7, 3));
    policy.nScheduleType = 2;
    EXPECT_TRUE(IsTodayCollectDay(policy, 7, 3));
    policy.nScheduleType = 0;
    EXPECT_TRUE(IsTodayCollectDay(policy, 7, 30));
}

INSTANTIATE_TEST_SUITE_P(Zones, Schedules, testing::Values(kIndia, kBerlin),
                         [](const auto& info) { return info.index == 0 ? "India" : "Berlin"; });

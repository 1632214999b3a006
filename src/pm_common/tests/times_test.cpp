#include "pm_common/times.h"

#include "asnkit/asnkit.h"
#include "pm_common/schedules.h"
#include "pm_common/zone_info.h"
#include "server_zone.h"

#include <gtest/gtest.h>

using namespace CPMSCommonFunctions;
using refl::CDateTime;

namespace {

_ZARVOSDateTime utc(int month, int day, int hour, int minute = 0) { return {2026, month, day, hour, minute, 0}; }

std::string text(const _ZARVOSDateTime& t) {
    char buffer[32];
    std::snprintf(buffer, sizeof buffer, "%02d-%02d %02d:%02d", t.month, t.day, t.hour, t.minute);
    return buffer;
}

} // namespace

TEST(Zones, AgreeWithTheSystemsConversion) {
    // Compares both conversions with the system's, for one hour of every day in a year.
    for (const char* rule : {"UTC0", kIndia, kBerlin, "EST5EDT,M3.2.0,M11.1.0", "EST5EDT", "<-03>3",
                             "AEST-10AEDT,M10.1.0,M4.1.0/3", "IST-1GMT0,M10.5.0,M3.5.0/1", "XXX3YYY,J60/0,J300/0",
                             "XXX3YYY,59/0,299/0", "<+1030>-10:30<+11>-11,M10.1.0,M4.1.0"}) {
        const CZoneInfo own(rule);
        const ServerZone zone(rule);
        const CZoneInfo servers;
        for (CDateTime time(2024, 1, 1, 0, 30, 0, 0, true); time < CDateTime(2025, 1, 1, 0, 0, 0, 0, true);
             time += std::chrono::hours(25)) {
            const std::tm t = time.As_tm(true);
            const _ZARVOSDateTime asked{t.tm_year + 1900, t.tm_mon + 1, t.tm_mday, t.tm_hour, t.tm_min, t.tm_sec};
            _ZARVOSDateTime a, b, back;
            ASSERT_TRUE(own.StandardTimeToLocalTime(asked, a) && servers.StandardTimeToLocalTime(asked, b));
            ASSERT_EQ(text(a), text(b)) << rule << " at " << text(asked);
            ASSERT_TRUE(own.LocalTimeToStandardTime(a, back));
            ASSERT_EQ(text(back), text(asked)) << rule;
        }
    }
}

TEST(Zones, RulesOfARemoteSystem) {
    const CZoneInfo berlin(60, 120, {.month = 3, .hour = 2, .weekOfMonth = 5, .type = 1},
                           {.month = 10, .hour = 3, .weekOfMonth = 5, .type = 1});
    const CZoneInfo fixed(330, 0, {}, {});
    _ZARVOSDateTime local;
    ASSERT_TRUE(berlin.StandardTimeToLocalTime(utc(3, 29, 0, 59), local));
    EXPECT_EQ(text(local), "03-29 01:59");
    ASSERT_TRUE(berlin.StandardTimeToLocalTime(utc(3, 29, 1), local));
    EXPECT_EQ(text(local), "03-29 03:00");
    ASSERT_TRUE(fixed.StandardTimeToLocalTime(utc(6, 30, 20), local));
    EXPECT_EQ(text(local), "07-01 01:30");
    EXPECT_FALSE(fixed.StandardTimeToLocalTime(utc(2, 30, 0), local));
    EXPECT_FALSE(fixed.LocalTimeToStandardTime(utc(13, 1, 0), local));
    EXPECT_EQ(text(local), "07-01 01:30"); // not changed
}

TEST(Times, TextsOfMessagesAndTraps) {
    const ServerZone zone(kIndia);
    const CDateTime before(2000, 1, 1);
    CDateTime time = before;
    EXPECT_TRUE(getVarDateTimeFromAsnOcts("2026-01-31 10:15:00", time));
    EXPECT_EQ(time, CDateTime(2026, 1, 31, 10, 15, 0, 0, true));
    time = before;
    for (const char* bad : {"", "2026-02-30 10:15:00", "2026-01-31 10:15", "2026-01-31 10:15:00 x", "yesterday"}) {
        EXPECT_FALSE(getVarDateTimeFromAsnOcts(bad, time)) << bad;
        EXPECT_EQ(time, before);
    }
    getVardateTimeFrmStringDateTime("10:15:00 31/01/2026", time);
    EXPECT_EQ(time, CDateTime(2026, 1, 31, 10, 15));
    ACETimeToVarDateTime({.tm_mday = 31, .tm_mon = 1, .tm_year = 126}, time);
    EXPECT_FALSE(time.isValid());

    EXPECT_EQ(CDateTimetoUTC(CDateTime(2026, 1, 31, 10, 15, 7, 0, true), 1980), UTCTime("260131101507Z"));
    EXPECT_EQ(CDateTimetoUTC(CDateTime(1979, 12, 31, 0, 0, 0, 0, true), 1980), UTCTime());
    EXPECT_EQ(getdaysInMonthYear(2, 2028), 29);
    EXPECT_EQ(getdaysInMonthYear(13, 2028), 0);
}

/*
 * Checks CDateTime against the zone rules of the C library, CValue conversions between numbers,
 * text and times, and the field names that forEachField reports. The time tests switch TZ, which
 * belongs to the whole process, so they share a fixture that sets UTC after each of them. Most
 * checks convert a value there and back, or compare it with a literal worked out by hand.
 */
#include "typereflect/Fields.h"
#include "typereflect/Value.h"

#include <gtest/gtest.h>

#include <cstdlib>

using namespace std::chrono_literals;

namespace refl {
namespace {

// setenv() alone changes only the environment. tzset() makes the C library take over the new zone
// at once, as localtime_r() and others need not look at TZ again.
void useZone(const char* zone) {
    setenv("TZ", zone, 1);
    tzset();
}

class DateTimes : public ::testing::Test {
protected:
    void TearDown() override { useZone("UTC"); }
};

constexpr const char* kFormat = "%Y-%m-%d %H:%M:%S";

TEST_F(DateTimes, FlagSelectsTheTimeZone) {
    // The sign in a POSIX zone is reversed: IST-5:30 lies 5:30 east of Greenwich, so 02:15 there
    // is 20:45 UTC on the day before. The two Berlin rows for 29 March are neighbouring seconds,
    // 00:59:59 and 01:00:00 UTC, on both sides of the jump from 02:00 to 03:00. The last row lies
    // beyond the range of a 32-bit time_t.
    const struct {
        const char *zone, *local, *utc;
    } cases[] = {
        {"UTC", "2026-01-31 10:15:00", "2026-01-31 10:15:00"},
        {"IST-5:30", "2026-01-31 02:15:00", "2026-01-30 20:45:00"},
        {"IST-5:30", "1900-01-01 00:00:00", "1899-12-31 18:30:00"},
        {"Europe/Berlin", "2026-01-31 10:15:00", "2026-01-31 09:15:00"},
        {"Europe/Berlin", "2026-07-31 10:15:00", "2026-07-31 08:15:00"},
        {"Europe/Berlin", "2026-03-29 01:59:59", "2026-03-29 00:59:59"},
        {"Europe/Berlin", "2026-03-29 03:00:00", "2026-03-29 01:00:00"},
        {"Europe/Berlin", "2026-10-25 03:00:00", "2026-10-25 02:00:00"},
        {"America/St_Johns", "2048-02-29 23:30:00", "2048-03-01 03:00:00"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.zone) + " " + c.local);
        useZone(c.zone);
        // strptime() leaves tm_isdst at 0 here, also for the July row. That row still expects
        // summer time, 08:15 UTC, so the constructor must not simply believe the 0.
        std::tm fields{};
        ASSERT_TRUE(strptime(c.local, kFormat, &fields));
        const CDateTime local(fields, false);
        EXPECT_EQ(local.AsString(kFormat, true), c.utc);
        EXPECT_EQ(local.AsString(kFormat), c.local);
        EXPECT_EQ(CDateTime(local.As_tm(), false), local);
        EXPECT_EQ(CDateTime(local.As_tm(true), true), local);
        // Text without a zone is read as UTC, whatever TZ says.
        EXPECT_EQ(CValue(c.utc).as<CDateTime>(), local);
    }
}

TEST_F(DateTimes, RepeatedAndSkippedHours) {
    useZone("Europe/Berlin");
    // 00:30 UTC is 02:30 in summer time; an hour later it is 02:30 again, in winter time.
    const CDateTime first(2026, 10, 25, 0, 30, 0, 0, true), second = first + 1h;
    EXPECT_EQ(first.AsString("%H:%M"), second.AsString("%H:%M"));
    // The clock fields of both times are equal, so only tm_isdst can lead back to the right one.
    // Without it, as below, the earlier is chosen.
    EXPECT_EQ(CDateTime(first.As_tm(), false), first);
    EXPECT_EQ(CDateTime(second.As_tm(), false), second);
    EXPECT_EQ(CDateTime(2026, 10, 25, 2, 30), first);

    // 02:30 does not exist on this day. Taken with the winter offset it is 01:30 UTC, which summer
    // time shows as 03:30.
    EXPECT_EQ(CDateTime(2026, 3, 29, 2, 30).AsString(kFormat), "2026-03-29 03:30:00");
    useZone("Asia/Beirut"); // the first hour of this day is skipped
    EXPECT_EQ(CDateTime(2026, 3, 29).AsString(kFormat), "2026-03-29 01:00:00");
}

TEST_F(DateTimes, ImpossibleAndUnsetTimesAreNull) {
    // Each row has a field just outside its range. mktime() would carry it over into the next or
    // previous unit, such as 29 February 2026 into 1 March; here the result must be null.
    for (const auto& [month, day, hour, minute, second] : {std::tuple{2, 29, 0, 0, 0},
                                                           {4, 31, 0, 0, 0},
                                                           {13, 1, 0, 0, 0},
                                                           {0, 1, 0, 0, 0},
                                                           {1, 0, 0, 0, 0},
                                                           {1, 1, 24, 0, 0},
                                                           {1, 1, -1, 0, 0},
                                                           {1, 1, 0, 60, 0},
                                                           {1, 1, 0, 0, 60}})
        EXPECT_FALSE(CDateTime(2026, month, day, hour, minute, second).isValid()) << month << '/' << day << ' ' << hour;
    // These seconds still fit into 64 bits, but not once they are counted in milliseconds.
    EXPECT_FALSE(CDateTime(9223372036854775806, 0).isValid());

    CDateTime unset = CDateTime::Null();
    // Null stays null in arithmetic, and it sorts before every real time tried here.
    EXPECT_FALSE((unset += 15min).isValid());
    EXPECT_EQ(unset.secs(), 0);
    EXPECT_EQ(unset.AsString(kFormat), "");
    EXPECT_LT(unset, CDateTime(1900, 1, 1));
    EXPECT_FALSE((CDateTime::Now() + std::chrono::milliseconds::max()).isValid());
}

TEST_F(DateTimes, Arithmetic) {
    CDateTime time(1969, 12, 31, 23, 59, 59, 250, true);
    // The time is 750 ms before 1970. Whole seconds are rounded down, to -1, not towards zero.
    EXPECT_EQ(time.msecs(), -750);
    EXPECT_EQ(time.secs(), -1);
    EXPECT_EQ((time + 15min - time), 15min);
    EXPECT_EQ(time.AddMin(1).AsString("%H:%M:%S", true), "00:00:59");
    EXPECT_EQ(time.AsString("", true), "");
    // The default constructor gives the current time, unlike Null().
    EXPECT_LT(std::chrono::abs(CDateTime() - CDateTime::Now()), 1min);
}

TEST(Value, ConvertsBetweenNumberTextAndTime) {
    // The underlying type is a character type, so this shows that enums are converted as numbers:
    // "2" and not the character with code 2.
    enum class Kind : std::uint8_t { second = 2 };
    EXPECT_EQ(CValue(4294967295u).as<int>(), -1);
    EXPECT_EQ(CValue(-1).as<std::uint32_t>(), 4294967295u);
    EXPECT_EQ(CValue(" 17").as<Kind>(), static_cast<Kind>(17));
    EXPECT_EQ(CValue(Kind::second).AsString(), "2");
    // Fractions are cut off towards zero, but bool is decided before that: 0.5 is true.
    EXPECT_EQ(CValue("-3.99").as<int>(), -3);
    EXPECT_EQ(CValue("1e3").as<long>(), 1000);
    EXPECT_EQ(CValue("+0.5").as<double>(), 0.5);
    EXPECT_TRUE(CValue("0.5").as<bool>());
    EXPECT_EQ(CValue("PORT").as<int>(), 0);
    // A plain cast of a double that is out of range would be undefined in C++.
    EXPECT_EQ(CValue(1e300).as<std::int64_t>(), -1);

    // The largest 64-bit number; going through a double would round it to 2^64.
    const std::uint64_t counter = 18446744073709551615u;
    EXPECT_EQ(CValue(counter).AsString(), "18446744073709551615");
    EXPECT_EQ(CValue(counter).as<std::uint64_t>(), counter);

    // 0.3 must not show its binary error. The last literal is already rounded by the compiler,
    // because a double cannot hold 2^53 + 1; all 16 digits are expected.
    for (const auto& [number, text] : {std::pair{0.3, "0.3"},
                                       {100000.0, "100000"},
                                       {1e22, "1e+22"},
                                       {1e-7, "1e-07"},
                                       {123456789.125, "123456789.125"},
                                       {0.0, "0"},
                                       {-9007199254740993.0, "-9007199254740992"}})
        EXPECT_EQ(CValue(number).AsString(), text);

    // The half second is dropped. Incomplete dates, as below, are refused and not filled up.
    EXPECT_EQ(CValue("2026-01-31 10:15:00.5").as<CDateTime>(), CDateTime(2026, 1, 31, 10, 15, 0, 0, true));
    for (const char* text : {"", "2026", "2026-01-31 10", "2026-01-31 10:15", "2026-02-30 10:15:00", "31/01/2026"})
        EXPECT_FALSE(CValue(text).as<CDateTime>().isValid()) << text;
    EXPECT_EQ(CValue(CDateTime(1700000000, 999)).AsString(), "2023-11-14 22:13:20");
    EXPECT_EQ(CValue(CDateTime(1700000000, 999)).as<long>(), 1700000000);
}

template <class T> struct Pair {
    T first;
    std::string second;
};

TEST(Fields, NamesOfLocalAndTemplateStructs) {
    struct Local {
        int first;
        std::string second;
    };
    // The record is passed by value, so the callback gets fields it could change.
    const auto names = [](auto record) {
        std::string names;
        refl::forEachField(record, [&](std::string_view name, auto&) { names += std::string(name) + ' '; });
        return names;
    };
    // Local cannot be named outside this function, so its field names have to be found without any
    // declaration at namespace scope.
    EXPECT_EQ(names(Local{}), "first second ");
    EXPECT_EQ(names(Pair<Local>{}), "first second ");
}

TEST(Value, NullBecomesZeroOrEmpty) {
    const CValue null = std::optional<int>();
    EXPECT_TRUE(null.isNull());
    EXPECT_EQ(null.as<int>(), 0);
    EXPECT_EQ(null.as<std::string>(), "");
    EXPECT_FALSE(null.as<CDateTime>().isValid());
    // Only an optional keeps null apart from 0 or empty text.
    EXPECT_FALSE(null.as<std::optional<int>>());
    EXPECT_EQ(CValue(std::optional<std::string>("x")).as<std::optional<std::string>>(), "x");
}

} // namespace
} // namespace refl

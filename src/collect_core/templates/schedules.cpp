/*
 * Loads one schedule policy from the database and turns time texts such as "08:30,12:00" into
 * pairs of date-times. The row callback of the query fills the whole policy: it splits the day
 * text into numbers and keeps the three time segments as text. Converting segments is a separate
 * path: parseTimeSegement reads four numbers from a text, and getVarTimeListFromStrList puts them
 * on the day of a reference time.
 */
#include "collect_core/templates/schedules.h"
#include "data_store/query.h"
#include "pm_common/times.h"
#include "pm_common/whole_number.h"
#include <cstdio>

namespace {

// Zero stands for a piece that is not a number, so a day 0 is reported and dropped as well. "1,,3"
// gives 1 and 3 without a warning, "1,x,3" gives the same days with one.
std::list<int> parseDays(const std::string& text) {
    std::list<int> days;
    forEachPiece(text, ",", [&](std::string_view piece) {
        if (piece.empty()) return;
        if (const int day = wholeNumber<int>(piece).value_or(0); day != 0)
            days.push_back(day);
        else
            LogProcess::Warn("Day format is wrong:" + text);
    });
    return days;
}

} // namespace

u32 CDBConfigReaderInterface::getSchedulePolicyByID(u32 policyId, stSchedulePolicyInfo& policy) {
    using Text = std::string;
    return query(
        "CDBConfigReaderInterfaceDAO::getSchedulePolicyByID__WrapSql", {{"uSchedulePolicyID", policyId}},
        [&](u32 id, int type, Text days, Text begin1, Text end1, Text begin2, Text end2, Text begin3, Text end3) {
            policy = {id, type, days, parseDays(days), {{{begin1, end1}, {begin2, end2}, {begin3, end3}}}};
        },
        {.failed = {rc::QueryFailed, Say::Warn}, .empty = {rc::NoRows, Say::Warn, "Schedule Policy Info not found"}});
}

void parseTimeSegement(const std::string& segment, u32& beginHour, u32& beginMinute, u32& endHour, u32& endMinute) {
    u32 time[4];
    // The numbers go to a local array first, so a text with fewer than four of them changes none
    // of the outputs.
    if (std::sscanf(segment.c_str(), "%2u:%2u,%2u:%2u", &time[0], &time[1], &time[2], &time[3]) != 4) return;
    beginHour = time[0];
    beginMinute = time[1];
    // An end of 00:00 would lie before the begin on the same day, so "22:00,00:00" becomes 22:00
    // to 23:59.
    const bool midnight = time[2] == 0 && time[3] == 0;
    endHour = midnight ? 23 : time[2];
    endMinute = midnight ? 59 : time[3];
}

u32 getVarTimeListFromStrList(const std::list<std::string>& segments, std::list<refl::CDateTime>& begins,
                              std::list<refl::CDateTime>& ends, int granularity, const refl::CDateTime& reference) {
    const std::tm midnight = CPMSCommonFunctions::GetDateTime(reference).As_tm();
    const auto timeOfDay = [&](u32 hour, u32 minute) {
        std::tm time = midnight;
        time.tm_hour = int(hour);
        time.tm_min = int(minute);
        return refl::CDateTime(time, false);
    };
    u32 beginHour = 0, beginMinute = 0, endHour = 0, endMinute = 0;
    for (const std::string& segment : segments) {
        parseTimeSegement(segment, beginHour, beginMinute, endHour, endMinute);
        refl::CDateTime begin = timeOfDay(beginHour, beginMinute);
        // With a granularity of 15, 08:20 is minute 500 of the day; 500 % 15 is 5, so 10 minutes
        // are added and the begin is 08:30. Minute 0 passes for any granularity. The check for > 0
        // also prevents a division by zero.
        if (granularity > 0 && beginMinute % u32(granularity) != 0)
            begin.AddMin(granularity - int(beginHour * 60 + beginMinute) % granularity);
        // Both lists get one entry for each segment, so entries at the same position belong
        // together.
        begins.push_back(begin);
        ends.push_back(timeOfDay(endHour, endMinute));
    }
    return 0;
}

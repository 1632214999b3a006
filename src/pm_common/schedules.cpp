#include "pm_common/schedules.h"

#include "common/schedule.h"
#include "pm_common/times.h"
#include "pm_common/whole_number.h"

#include <algorithm>
#include <optional>

using refl::CDateTime;
using namespace std::chrono;

namespace {

constexpr uint32_t kDay = 1440; // minutes

bool hasGrid(uint32_t period) { return period > 0 && period < kDay; }

// Converts "08:30" to minutes.
std::optional<int> timeOfDay(std::string_view text) {
    const std::size_t colon = text.find(':');
    if (colon == std::string_view::npos) return std::nullopt;
    const auto hour = wholeNumber<int>(text.substr(0, colon)), minute = wholeNumber<int>(text.substr(colon + 1));
    if (!hour || !minute || *hour < 0 || *hour > 23 || *minute < 0 || *minute > 59) return std::nullopt;
    return *hour * 60 + *minute;
}

CDateTime onDayOf(const CDateTime& day, int minutes) {
    const std::tm t = day.As_tm(false);
    return {t.tm_year + 1900, t.tm_mon + 1, t.tm_mday, minutes / 60, minutes % 60};
}

std::list<StartAndEndTime> segmentsOfToday(const std::list<std::string>& texts) {
    const CDateTime today = CDateTime::Now();
    std::list<StartAndEndTime> segments;
    for (const std::string& text : texts) {
        const std::size_t comma = std::min(text.find(','), text.size());
        const auto begin = timeOfDay(std::string_view(text).substr(0, comma));
        const auto end = timeOfDay(std::string_view(text).substr(std::min(comma + 1, text.size())));
        if (begin && end) segments.push_back({onDayOf(today, *begin), onDayOf(today, *end == 0 ? kDay - 1 : *end)});
    }
    return segments;
}

// Moves the time to the next point of the grid, which begins at midnight.
CDateTime onGrid(const CDateTime& time, uint32_t period, bool utc = false) {
    const std::tm t = time.As_tm(utc);
    const int64_t step = period * 60'000ll;
    const int64_t past = ((t.tm_hour * 60 + t.tm_min) * 60 + t.tm_sec) * 1000ll + (time.msecs() - time.secs() * 1000);
    return time + milliseconds((step - past % step) % step);
}

} // namespace

namespace CPMSCommonFunctions {

void GetTimeSegmentList(std::list<std::string>& out, const stSchedulePolicyInfo& policy) {
    out.clear();
    for (const auto& [begin, end] : policy.arrTimeSegment) {
        if (begin.empty() && end.empty()) continue;
        if (!timeOfDay(begin) || !timeOfDay(end)) return out.clear();
        out.push_back(begin + ',' + end);
    }
    out.sort([](std::string_view a, std::string_view b) {
        return timeOfDay(a.substr(0, a.find(','))) < timeOfDay(b.substr(0, b.find(',')));
    });
}

void GetVarTimeListFromStringList(const std::list<std::string>& texts, std::list<StartAndEndTime>& out) {
    out = segmentsOfToday(texts);
}

void getVarTimeListFromStringList(const std::list<std::string>& texts, std::list<CDateTime>& begins,
                                  std::list<CDateTime>& ends) {
    begins.clear();
    ends.clear();
    for (const auto& [begin, end] : segmentsOfToday(texts)) {
        begins.push_back(begin);
        ends.push_back(end);
    }
}

int makeWeekdayNormally(int cWeekdayPlus1) { return cWeekdayPlus1 == 1 ? 7 : cWeekdayPlus1 - 1; }

int GetWeekDay(const CDateTime& time) { return makeWeekdayNormally(time.As_tm(false).tm_wday + 1); }

bool IsTodayCollectDay(const stSchedulePolicyInfo& policy, int weekday, int dayOfMonth) {
    const auto listed = [&](int day) { return std::ranges::find(policy.lstDays, day) != policy.lstDays.end(); };
    switch (policy.nScheduleType) {
    case 0: return true;
    case 1: return listed(weekday);
    case 2: return listed(dayOfMonth);
    default: return false;
    }
}

bool GetTimeOnTheHour(CDateTime& candidate, const CDateTime& segmentEnd, uint32_t period) {
    if (hasGrid(period)) candidate = onGrid(candidate, period);
    return candidate <= segmentEnd;
}

CDateTime getNextCollectTime(const CDateTime& now, const CDateTime& start, uint32_t period,
                             const std::list<CDateTime>& begins, const std::list<CDateTime>& ends, bool& spanDay,
                             bool utc) {
    const CDateTime earliest = std::max(now + milliseconds(1), start);
    std::optional<CDateTime> next;
    if (period < kDay) {
        for (auto begin = begins.begin(), end = ends.begin(); begin != begins.end() && end != ends.end();
             ++begin, ++end) {
            CDateTime candidate = std::max(*begin, earliest);
            if (candidate != *begin) {
                if (!hasGrid(period)) continue;
                candidate = onGrid(candidate, period, utc);
            }
            if (candidate <= *end) next = next ? std::min(*next, candidate) : candidate;
        }
    }
    spanDay = !next;
    if (next) return *next;
    return begins.empty() ? GetDateTime(now) : begins.front();
}

} // namespace CPMSCommonFunctions

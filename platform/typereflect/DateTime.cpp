#include "typereflect/DateTime.h"

using namespace std::chrono;

namespace refl {
namespace {

// The range of dates whose years have at most four digits.
constexpr std::int64_t kFirst = sys_days(year(1) / 1 / 1).time_since_epoch() / milliseconds(1);
constexpr std::int64_t kEnd = sys_days(year(10000) / 1 / 1).time_since_epoch() / milliseconds(1);

std::tm localFields(std::time_t time) {
    std::tm fields{};
    localtime_r(&time, &fields);
    return fields;
}

// Returns the time at which the server's clock shows `local`, which is counted as if local time were UTC. Where the
// clock is changed, the result of mktime would depend on earlier calls.
std::time_t fromLocal(std::time_t local, int isDst) {
    constexpr std::time_t day = 86400;
    const std::time_t before = local - localFields(local - day).tm_gmtoff;
    const std::time_t after = local - localFields(local + day).tm_gmtoff;
    if (before == after) return before;
    const auto shows = [&](std::time_t time) { return time + localFields(time).tm_gmtoff == local; };
    if (!shows(after)) return before; // the clock has not changed yet, or the hour doesn't exist
    if (!shows(before)) return after;
    return isDst >= 0 && (isDst > 0) == (localFields(after).tm_isdst > 0) ? after : before;
}

} // namespace

CDateTime::CDateTime(int year, int month, int day, int hour, int minute, int second, int ms, bool utc)
    : CDateTime(std::tm{.tm_sec = second,
                        .tm_min = minute,
                        .tm_hour = hour,
                        .tm_mday = day,
                        .tm_mon = month - 1,
                        .tm_year = year - 1900,
                        .tm_isdst = -1},
                utc) {
    if (ms < 0 || ms > 999)
        m_ms = kNull;
    else
        *this += milliseconds(ms);
}

CDateTime::CDateTime(const std::tm& fields, bool utc) : m_ms(kNull) {
    const auto in = [](int value, int end) { return value >= 0 && value < end; };
    if (fields.tm_year < 1 - 1900 || fields.tm_year > 9999 - 1900 || !in(fields.tm_mon, 12) ||
        !in(fields.tm_mday, 32) || !in(fields.tm_hour, 24) || !in(fields.tm_min, 60) || !in(fields.tm_sec, 60))
        return;
    const auto date = year(fields.tm_year + 1900) / (fields.tm_mon + 1) / fields.tm_mday;
    if (!date.ok()) return;
    const std::time_t time = (sys_days(date) + hours(fields.tm_hour) + minutes(fields.tm_min) + seconds(fields.tm_sec))
                                 .time_since_epoch()
                                 .count();
    *this = CDateTime(utc ? time : fromLocal(time, fields.tm_isdst), 0);
}

CDateTime::CDateTime(std::int64_t seconds, std::int64_t milliseconds) : m_ms(kNull) {
    std::int64_t ms;
    if (__builtin_mul_overflow(seconds, 1000, &ms) || __builtin_add_overflow(ms, milliseconds, &ms)) return;
    if (ms >= kFirst && ms < kEnd) m_ms = ms;
}

CDateTime CDateTime::Now() {
    return CDateTime(duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count());
}

std::int64_t CDateTime::secs() const { return floor<seconds>(milliseconds(msecs())).count(); }

std::tm CDateTime::As_tm(bool utc) const {
    std::tm fields{};
    const std::time_t time = secs();
    if (isValid()) utc ? gmtime_r(&time, &fields) : localtime_r(&time, &fields);
    return fields;
}

std::string CDateTime::AsString(const char* strftimeFormat, bool utc) const {
    if (!isValid()) return {};
    const std::tm fields = As_tm(utc);
    // strftime returns 0 both for an empty text and for a small buffer. The leading blank distinguishes them.
    const std::string format = std::string(" ") + strftimeFormat;
    std::string text(format.size() + 64, '\0');
    std::size_t size;
    while ((size = std::strftime(text.data(), text.size(), format.c_str(), &fields)) == 0) text.resize(2 * text.size());
    return text.substr(1, size - 1);
}

CDateTime& CDateTime::operator+=(milliseconds by) {
    std::int64_t ms;
    if (isValid()) *this = __builtin_add_overflow(m_ms, by.count(), &ms) ? Null() : CDateTime(0, ms);
    return *this;
}

} // namespace refl

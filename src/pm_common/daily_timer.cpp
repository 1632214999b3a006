/*
 * Works out when an hour of the day comes next, and has an hourly timer compare that time with the
 * current clock.
 */
#include "pm_common/daily_timer.h"

#include "pm_common/clock.h"

using namespace std::chrono_literals;

namespace {

refl::CDateTime onDayOf(const refl::CDateTime& time, int hour) {
    const std::tm day = time.As_tm();
    return {day.tm_year + 1900, day.tm_mon + 1, day.tm_mday, hour};
}

} // namespace

// For hour 3, 02:10 gives 03:00 today and 03:20 gives 03:00 tomorrow.
refl::CDateTime nextAt(int hour, const refl::CDateTime& now) {
    const refl::CDateTime today = onDayOf(now, hour);
    return today >= now ? today : onDayOf(daysBefore(now, -1), hour);
}

refl::CDateTime daysBefore(const refl::CDateTime& now, int days) { return onDayOf(now, 12) - 24h * days; }

// Checks the time every hour, because some days have 23 or 25 hours.
CTimerHandlerTask::Registration everyDayAt(int hour, std::function<void()> call) {
    const refl::CDateTime now = CollectClock::instance().now(), first = nextAt(hour, now);
    const auto look = [hour, next = first, call = std::move(call)]() mutable {
        const refl::CDateTime now = CollectClock::instance().now();
        if (now < next) {
            next = std::min(next, nextAt(hour, now)); // the clock may have been set back
            return;
        }
        // Without the extra second, a look at exactly this hour would get the same time again and
        // call twice.
        next = nextAt(hour, now + 1s);
        call();
    };
    // Rounded up, so that the first look doesn't come just before the hour.
    return CTimerHandlerTask::instance()->registerForTimer(
        look, std::chrono::ceil<std::chrono::seconds>(first - now).count(), 3600);
}

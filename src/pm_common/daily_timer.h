#pragma once

#include "pm_common/threads.h"
#include "typereflect/DateTime.h"

// Calls a function once a day, when the server's clock reaches this hour, even if the clock is changed.
[[nodiscard]] ZARVO_API CTimerHandlerTask::Registration everyDayAt(int hour, std::function<void()> call);

ZARVO_API refl::CDateTime nextAt(int hour, const refl::CDateTime& now); // returns `now` if the hour is just beginning
// Counts from noon, so that the result is correct even if a day in between had 23 or 25 hours.
ZARVO_API refl::CDateTime daysBefore(const refl::CDateTime& now, int days);

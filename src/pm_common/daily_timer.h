#pragma once

#include "pm_common/threads.h"
#include "typereflect/DateTime.h"

// Calls once a day, when the server's clock shows this hour, also after it has been changed.
[[nodiscard]] ZARVO_API CTimerHandlerTask::Registration everyDayAt(int hour, std::function<void()> call);

ZARVO_API refl::CDateTime nextAt(int hour, const refl::CDateTime& now); // now itself when the hour begins
// At noon, so that it is this day of the calendar also where one between had 23 or 25 hours.
ZARVO_API refl::CDateTime daysBefore(const refl::CDateTime& now, int days);

#pragma once

#include "pm_common/threads.h"
#include "typereflect/DateTime.h"

// Calls once a day, when the server's clock shows this hour, also after it has been changed.
[[nodiscard]] ZARVO_API CTimerHandlerTask::Registration everyDayAt(int hour, std::function<void()> call);

ZARVO_API refl::CDateTime nextAt(int hour, const refl::CDateTime& now); // now itself when the hour begins

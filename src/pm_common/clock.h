#pragma once

#include "typereflect/DateTime.h"
#include "zarvo_sdk/export.h"

#include <chrono>

// The current time, for schedules and response times. Tests can change it.
struct ZARVO_API CollectClock {
    virtual ~CollectClock() = default;
    virtual refl::CDateTime now() const { return refl::CDateTime::Now(); }
    virtual std::chrono::steady_clock::time_point steady() const { return std::chrono::steady_clock::now(); }

    static const CollectClock& instance();          // the process's clock
    static void replace(const CollectClock* other); // null: use the real clock again
};

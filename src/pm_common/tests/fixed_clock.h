#pragma once

#include "pm_common/clock.h"

struct FixedClock : CollectClock { // stands still until a test moves it
    explicit FixedClock(refl::CDateTime start) : time(start) { CollectClock::replace(this); }
    ~FixedClock() override { CollectClock::replace(nullptr); }
    refl::CDateTime now() const override { return time; }
    refl::CDateTime time;
};
